/*
 * Draws a score as a horizontal meter. A null score gives an empty bar with aria-valuenow 0, just
 * like a real zero, so only aria-valuetext tells the two apart, by saying "Unknown".
 */
import { clampPercent } from "#shared/arithmetic.ts";
import { mergeClasses } from "#ui/merge-classes.ts";

interface ScoreBarProps {
  label: string;
  /** Out of 100. */
  score: number | null;
  className?: string;
}

export const ScoreBar = ({ label, score, className }: ScoreBarProps) => (
  <span
    role="meter"
    aria-label={label}
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={Math.round(score ?? 0)}
    aria-valuetext={score == null ? "Unknown" : `${Math.round(score)} of 100`}
    className={mergeClasses("block h-1.5 overflow-hidden rounded-pill bg-track", className)}
  >
    <span
      className="block h-full rounded-pill bg-chart-1"
      style={{ width: `${clampPercent(score ?? 0)}%` }}
    />
  </span>
);
