import { clampPercent } from "#shared/arithmetic.ts";
import { mergeClasses } from "../merge-classes.ts";

interface PercentTrackProps {
  percent: number;
  /** The class name that colors the filled part. */
  fillClassName?: string;
  className?: string;
}

/** A thin bar for a percentage. Screen readers skip it, so show the number beside it. */
export const PercentTrack = ({ percent, fillClassName = "bg-accent", className }: PercentTrackProps) => (
  <span
    aria-hidden="true"
    className={mergeClasses("block h-1.5 overflow-hidden rounded-pill bg-track", className)}
  >
    <span
      className={`block h-full rounded-pill ${fillClassName}`}
      style={{ width: `${clampPercent(percent)}%` }}
    />
  </span>
);
