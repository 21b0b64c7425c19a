import type { ReviewOrder } from "#core/api/records/reviews.ts";
import { clamp } from "#shared/arithmetic.ts";
import { WindowStateBadge } from "../page/review-parts.tsx";
import { REVIEW_WINDOW, WINDOW_STATES } from "../page/vocabulary.ts";

const { open, close, checkUntil } = REVIEW_WINDOW;
const along = (days: number) => `${(100 * clamp(days, 0, checkUntil)) / checkUntil}%`;

/** Shows how far an order is into Amazon's window. */
export function ReviewWindowBar({ window }: Pick<ReviewOrder, "window">) {
  const state = WINDOW_STATES.get(window.status)?.label.toLowerCase() ?? "unknown";
  return (
    <>
      <WindowStateBadge window={window} />
      <div
        role="img"
        aria-label={`Day ${window.age_days} after ordering: ${state} (window estimated as days ${open}–${close}, later only if delivery was late)`}
        className="relative my-1.5 h-1.5 w-32 rounded-pill bg-track *:absolute"
      >
        <span
          className="inset-y-0 bg-positive/45"
          style={{ left: along(open), width: along(close - open) }}
        />
        <span className="inset-y-0 right-0 rounded-r-pill bg-warning/30" style={{ left: along(close) }} />
        <span
          className="-inset-y-0.5 -ml-px w-0.5 rounded-pill bg-ink"
          style={{ left: along(window.age_days) }}
        />
      </div>
    </>
  );
}
