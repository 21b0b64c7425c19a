import { X } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Button } from "../controls/button.tsx";
import { scrollToFocusAfterTab, useDialogFocusReturn } from "../keyboard/focus.ts";
import { mergeClasses } from "../merge-classes.ts";

/** Dims the page behind a dialog or sheet. */
const SCRIM_CLASS = "ui-scrim fixed inset-0 z-50 transition-opacity duration-150 starting:opacity-0";

interface ModalContentProps extends ComponentProps<typeof Primitive.Content> {
  kind: "dialog" | "sheet";
}

/** The base component for dialogs and sheets. It dims the page, and returns the focus when it closes. */
export function ModalContent({
  kind,
  onOpenAutoFocus,
  onCloseAutoFocus,
  className,
  ...attributes
}: ModalContentProps) {
  const focusHandlers = useDialogFocusReturn(onOpenAutoFocus, onCloseAutoFocus);
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot={`${kind}-overlay`} className={SCRIM_CLASS} />
      <Primitive.Content
        data-slot={`${kind}-content`}
        className={mergeClasses(
          "fixed z-50 overflow-y-auto bg-raised text-copy text-ink shadow-pop border border-float-edge outline-none ease-out starting:opacity-0",
          // Panels inside have the same background color, so they need a visible border.
          "aura:[--edge:var(--rule)]",
          className,
        )}
        onKeyUp={scrollToFocusAfterTab}
        {...attributes}
        {...focusHandlers}
      />
    </Primitive.Portal>
  );
}

export const CornerCloseButton = ({ className, ...attributes }: ComponentProps<typeof Button>) => (
  <Button
    variant="plain"
    size="icon-sm"
    className={mergeClasses("absolute top-3 right-3 aura:top-4 aura:right-4", className)}
    {...attributes}
  >
    <X aria-hidden="true" />
    <span className="sr-only">Close</span>
  </Button>
);
