import { cloneElement, isValidElement, type ReactElement, type ReactNode, useId, useState } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from "./tooltip.tsx";

const EXPLAINED_STYLE =
  "cursor-help underline decoration-current/55 decoration-dotted decoration-1 underline-offset-3";

interface ExplainTextProps {
  /** The explanation. Without it, the children are rendered as normal text. */
  why?: ReactNode;
  children?: ReactNode;
  className?: string;
  tooltipClassName?: string;
  /** Adds the explanation to the only child, which must be focusable. */
  asChild?: boolean;
}

/** Text with an explanation in a tooltip, which appears on hover and focus. */
export function ExplainText({ why, children, className, tooltipClassName, asChild }: ExplainTextProps) {
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  if (!why) return className ? <span className={className}>{children}</span> : children;

  // Leave out the description while the tooltip is open, because the tooltip already describes the trigger.
  const describedBy = isOpen ? undefined : id;
  const description = (
    <span id={id} hidden>
      {why}
    </span>
  );
  const explainedChild = asChild && isValidElement<Explainable>(children) ? children : null;
  const trigger = explainedChild ? (
    addExplanation(explainedChild, describedBy, className)
  ) : (
    <span
      data-slot="explain-text"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the explanation must be within the keyboard's reach
      tabIndex={0}
      aria-describedby={describedBy}
      className={mergeClasses(
        EXPLAINED_STYLE,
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
      {explainedChild && description}
    </TooltipProvider>
  );
}

interface Explainable {
  className?: string;
  "aria-describedby"?: string;
  "data-explain"?: string;
}

function addExplanation(child: ReactElement<Explainable>, describedBy?: string, className?: string) {
  const { "aria-describedby": ownDescription, className: ownClass } = child.props;
  return cloneElement(child, {
    "aria-describedby": [ownDescription, describedBy].filter(Boolean).join(" ") || undefined,
    "data-explain": "",
    className: mergeClasses(ownClass, EXPLAINED_STYLE, className),
  });
}

interface UnknownValueProps {
  why?: ReactNode;
  children?: ReactNode;
  className?: string;
}

/** Shown in place of an unknown value. `why` explains it in a tooltip. */
export const UnknownValue = ({ why, children = "Unknown", className }: UnknownValueProps) => (
  <span data-unknown="true" className={mergeClasses("font-medium text-ink-3", className)}>
    <ExplainText why={why}>{children}</ExplainText>
  </span>
);

export const PlainUnknownValue = ({ why, className }: Omit<UnknownValueProps, "children">) => (
  <UnknownValue why={why || undefined} className={mergeClasses("font-normal", className)} />
);
