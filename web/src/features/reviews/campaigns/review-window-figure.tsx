/*
 * Draws a timeline with the review window, the delivery day and the send day, and a slider for the
 * assumed delivery time. Moving the slider recomputes the fit, and the bar, markers, colours and
 * sentence are all drawn from that one result, so they can't disagree. The slider's value stays in
 * this component and is not passed to the caller.
 */
import { useState } from "react";
import { clamp } from "#shared/arithmetic.ts";
import { formatCount } from "#shared/format.ts";
import { reviewWindowFit, reviewWindowText, toTimelinePercent } from "./window-fit.ts";

/**
 * Placed on the same scale as the markers, which ends at `TIMELINE_DAYS` in window-fit.ts. A tick
 * past that end would be held at 100% and overlap the last one, so change the two together.
 */
const REVIEW_WINDOW_TICKS = [0, 5, 10, 15, 20, 25, 30, 35, 40, 45];

/** Returns the CSS position of a day on the timeline. `min` and `max` keep labels from being cut off at the ends. */
const getDayStyle = (day: number, min = 0, max = 100) => ({
  left: `${clamp(toTimelinePercent(day), min, max)}%`,
});

/** Shows whether the send day is in Amazon's window, for a delivery time that the user can adjust. */
export function ReviewWindowFigure({ sendDay }: { sendDay: number }) {
  // Starts at 3 days as an assumption. The slider limits it to whole days from 0 to 14.
  const [deliveryDays, setDeliveryDays] = useState(3);
  const windowFit = reviewWindowFit(sendDay, deliveryDays);
  // These days are already rounded and held to the timeline, so the text may show a different
  // number than the `sendDay` passed in if that lies outside it.
  const { delivery, open, close, send } = windowFit;
  const isInside = windowFit.fit === "inside";
  // Marks sit at their exact position, but their labels are held further in: for a send day of 0
  // the dot is at 0% and its label at 8%. The bar is at least 0.5% wide, so it stays visible when
  // opening and closing fall on the same day at the end of the timeline.
  return (
    <figure className="grid gap-2 rounded-card bg-well p-4 text-ink-2 text-label">
      <figcaption className="flex justify-between gap-4">
        <span className="font-medium text-ink">Amazon's review window</span>
        <span>Days after the order date</span>
      </figcaption>
      <div className="relative mx-2 mt-6 mb-5 h-2 rounded-pill bg-line *:absolute *:whitespace-nowrap">
        <span
          title={`Amazon's window: days ${open}–${close}`}
          className="inset-y-0 rounded-pill bg-positive/55"
          style={{
            ...getDayStyle(open),
            width: `${Math.max(toTimelinePercent(close) - toTimelinePercent(open), 0.5)}%`,
          }}
        />
        <span className="-inset-y-1 w-px bg-ink-2" style={getDayStyle(delivery)} />
        <span className="bottom-3.5 -translate-x-1/2" style={getDayStyle(delivery, 6, 92)}>
          Delivered day {delivery}
        </span>
        <span
          title={`Send day ${send}`}
          className={`-top-1 size-4 -translate-x-1/2 rounded-pill ring-2 ring-panel ${isInside ? "bg-accent" : "bg-warning"}`}
          style={getDayStyle(send)}
        />
        <span
          className={`top-4 -translate-x-1/2 font-medium ${isInside ? "text-ink" : "text-warning"}`}
          style={getDayStyle(send, 8, 90)}
        >
          Send day {send}
        </span>
      </div>
      <div aria-hidden="true" className="relative mx-2 h-4 text-meta">
        {REVIEW_WINDOW_TICKS.map((day) => (
          <span key={day} className="absolute -translate-x-1/2" style={getDayStyle(day)}>
            {day}
          </span>
        ))}
      </div>
      <p className={isInside ? undefined : "text-warning"}>{reviewWindowText(windowFit)}</p>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        If delivery takes
        <input
          type="range"
          min={0}
          max={14}
          aria-label="Assumed days from order to delivery (illustration only)"
          className="w-36 accent-accent"
          value={deliveryDays}
          onChange={({ target }) => setDeliveryDays(target.valueAsNumber)}
        />
        <span className="font-medium text-ink">{formatCount(deliveryDays, "day")}</span>
        <span className="w-full">
          Illustration only: Amazon checks the real delivery date when it's sent.
        </span>
      </div>
    </figure>
  );
}
