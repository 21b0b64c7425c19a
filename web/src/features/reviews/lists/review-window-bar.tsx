/*
 * Draws an order's age as a marker on a small bar, next to the badge for its window state.
 * Positions are percentages of a scale from day 0 to `checkUntil`, which keeps the marker and the
 * shaded spans aligned.
 */
import type { ReviewOrder } from "#core/api/records/reviews.ts";
import { clamp } from "#shared/arithmetic.ts";
import { WindowStateBadge } from "../page/review-parts.tsx";
import { REVIEW_WINDOW, WINDOW_STATES } from "../page/vocabulary.ts";

const { open: openDay, close: closeDay, checkUntil } = REVIEW_WINDOW;
/**
 * Clamping keeps the marker on the bar: a negative age sits at 0%, and an age beyond `checkUntil`
 * at 100%.
 */
const toPercent = (days: number) => `${(100 * clamp(days, 0, checkUntil)) / checkUntil}%`;

/** Shows how far an order is into Amazon's window. */
export function ReviewWindowBar({ window }: Pick<ReviewOrder, "window">) {
  // A status without an entry in the map reads as "unknown" instead of breaking the label.
  const statusLabel = WINDOW_STATES.get(window.status)?.label.toLowerCase() ?? "unknown";
  return (
    <>
      <WindowStateBadge window={window} />
      <div
        role="img"
        aria-label={`Day ${window.age_days} after ordering: ${statusLabel} (window estimated as days ${openDay}–${closeDay}, later only if delivery was late)`}
        className="relative my-1.5 h-1.5 w-32 rounded-pill bg-track *:absolute"
      >
        <span
          className="inset-y-0 bg-positive/45"
          style={{ left: toPercent(openDay), width: toPercent(closeDay - openDay) }}
        />
        <span
          className="inset-y-0 right-0 rounded-r-pill bg-warning/30"
          style={{ left: toPercent(closeDay) }}
        />
        <span
          className="-inset-y-0.5 -ml-px w-0.5 rounded-pill bg-ink"
          style={{ left: toPercent(window.age_days) }}
        />
      </div>
    </>
  );
}
