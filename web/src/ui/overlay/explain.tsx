import { cloneElement, isValidElement, type ReactElement, type ReactNode, useId, useState } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from "./tooltip.tsx";

const EXPLAINED =
  "cursor-help underline decoration-current/55 decoration-dotted decoration-1 underline-offset-3";

interface ExplainTextProps {
  /** The explanation; without one the children stand as they are. */
  why?: ReactNode;
  children?: ReactNode;
  className?: string;
  tooltipClassName?: string;
  /** Makes the one child, which must be focusable, the trigger. */
  asChild?: boolean;
}

export function ExplainText({ why, children, className, tooltipClassName, asChild }: ExplainTextProps) {
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  if (!why) return className ? <span className={className}>{children}</span> : children;

  // The open tooltip describes the trigger by itself.
  const describedBy = isOpen ? undefined : id;
  const description = (
    <span id={id} hidden>
      {why}
    </span>
  );
  const trigger =
    asChild && isValidElement(children) ? (
      explained(children as ReactElement<Explainable>, describedBy, className)
    ) : (
      <span
        data-slot="explain-text"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the explanation must be within the keyboard's reach
        tabIndex={0}
        aria-describedby={describedBy}
        className={mergeClasses(
          EXPLAINED,
          "rounded-[2px] outline-focus focus-visible:outline-2 focus-visible:outline-offset-2",
          className,
        )}
      >
        {children}
        {description}
      </span>
    );

  return (
    <TooltipProvider delayDuration={300}>
      <Tooltip onOpenChange={setOpen}>
        <TooltipTrigger asChild>{trigger}</TooltipTrigger>
        <TooltipContent className={mergeClasses("text-left leading-snug", tooltipClassName)}>
          {why}
        </TooltipContent>
      </Tooltip>
      {trigger.props["data-slot"] !== "explain-text" && description}
    </TooltipProvider>
  );
}

interface Explainable {
  className?: string;
  "aria-describedby"?: string;
  "data-slot"?: string;
  "data-explain"?: string;
}

function explained(child: ReactElement<Explainable>, describedBy?: string, className?: string) {
  const { "aria-describedby": own, className: ownClass } = child.props;
  return cloneElement(child, {
    "aria-describedby": [own, describedBy].filter(Boolean).join(" ") || undefined,
    "data-explain": "",
    className: mergeClasses(ownClass, EXPLAINED, className),
  });
}

interface UnknownValueProps {
  why?: ReactNode;
  children?: ReactNode;
  className?: string;
}

/** A value that isn't known, and why. */
export const UnknownValue = ({ why, children = "Unknown", className }: UnknownValueProps) => (
  <span data-unknown="true" className={mergeClasses("font-medium text-ink-3", className)}>
    <ExplainText why={why}>{children}</ExplainText>
  </span>
);

export const PlainUnknownValue = ({ why, className }: Omit<UnknownValueProps, "children">) => (
  <UnknownValue why={why || undefined} className={mergeClasses("font-normal", className)} />
);
