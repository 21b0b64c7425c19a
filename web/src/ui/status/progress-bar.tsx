/*
 * Draws a horizontal bar that fills in proportion to a percentage.
 */
import { Progress } from "radix-ui";
import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";

interface ProgressBarProps extends ComponentProps<typeof Progress.Root> {
  /** From 0 to 100. */
  value?: number | null;
}

/**
 * The indicator is as wide as the track and is shifted left by the missing part: 30 gives -70%, so
 * 30% stays visible. Null counts as 0.
 */
export const ProgressBar = ({ value, className, ...attributes }: ProgressBarProps) => (
  <Progress.Root
    data-slot="progress"
    value={value ?? 0}
    className={mergeClasses("h-1 w-full overflow-hidden rounded-pill bg-track aura:h-2", className)}
    {...attributes}
  >
    <Progress.Indicator
      className="size-full rounded-pill bg-accent transition-transform duration-300"
      style={{ transform: `translateX(${(value ?? 0) - 100}%)` }}
    />
  </Progress.Root>
);
