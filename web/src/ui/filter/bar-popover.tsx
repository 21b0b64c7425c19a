import { type ReactNode, useRef } from "react";
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from "../overlay/popover.tsx";

interface BarPopoverProps {
  label: string;
  /** The button that opens the popover. It can disappear while the popover is open. */
  button: ReactNode;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  className: string;
  children: ReactNode;
}

/**
 * A popover in the filter bar. Choosing an option can move the bar's buttons, but the popover stays in place, so that
 * the next option is still under the pointer.
 */
export function BarPopover({ label, button, open, onOpenChange, className, children }: BarPopoverProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  const anchor = useRef({ getBoundingClientRect: () => new DOMRect() });

  const pinAnchor = (button: HTMLElement) => {
    const bar = button.closest("[data-slot=filter-bar]")!;
    const initialBar = bar.getBoundingClientRect();
    const { x, y, width, height } = button.getBoundingClientRect();
    const virtualElement = {
      /** The popover updates its position when this element is scrolled. */
      contextElement: bar,
      getBoundingClientRect() {
        const currentBar = bar.getBoundingClientRect();
        return new DOMRect(x + currentBar.x - initialBar.x, y + currentBar.y - initialBar.y, width, height);
      },
    };
    anchor.current = virtualElement;
  };

  return (
    <Popover
      open={open}
      onOpenChange={(open) => {
        if (open && trigger.current) pinAnchor(trigger.current);
        onOpenChange(open);
      }}
    >
      <PopoverAnchor virtualRef={anchor} />
      {button && (
        <PopoverTrigger ref={trigger} asChild>
          {button}
        </PopoverTrigger>
      )}
      <PopoverContent align="start" aria-label={label} className={className}>
        {children}
      </PopoverContent>
    </Popover>
  );
}
