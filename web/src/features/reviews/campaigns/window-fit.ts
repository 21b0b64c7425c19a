/*
 * Works out where a send day falls relative to the review window for an assumed delivery time, and
 * puts the result into words. The object from `reviewWindowFit` is what `reviewWindowText` takes,
 * so the text uses the same rounded days that were compared.
 */
import { clamp } from "#shared/arithmetic.ts";
import { REVIEW_WINDOW } from "../page/vocabulary.ts";

const TIMELINE_DAYS = REVIEW_WINDOW.checkUntil;

/** Returns a day's position on the timeline, in percent. */
export const toTimelinePercent = (day: number) => Math.round((day / TIMELINE_DAYS) * 1000) / 10;

/** Checks whether a send day is in Amazon's window if delivery takes this many days. */
export function reviewWindowFit(sendDay: number, deliveryDays: number) {
  // Holds days to the timeline before they are compared. If the window would close after the
  // timeline ends, `close` becomes the last day and no send day can count as "after".
  const toTimelineDay = (day: number) => clamp(Math.round(day), 0, TIMELINE_DAYS);
  const delivery = toTimelineDay(deliveryDays);
  const open = toTimelineDay(delivery + REVIEW_WINDOW.open);
  const close = toTimelineDay(delivery + REVIEW_WINDOW.close);
  const send = toTimelineDay(sendDay);
  // Both ends belong to the window. If it opens 5 and closes 30 days after delivery, a delivery on
  // day 3 gives days 8 to 33: day 7 is before, 8 and 33 are inside, and 34 is after.
  let fit: "before" | "inside" | "after" = "inside";
  if (send < open) fit = "before";
  else if (send > close) fit = "after";
  return { delivery, open, close, send, fit };
}

export function reviewWindowText({
  fit,
  delivery,
  open,
  close,
  send,
}: ReturnType<typeof reviewWindowFit>): string {
  // Has no default, so a new kind of fit needs its own case here to keep the return type a string.
  switch (fit) {
    case "inside":
      return `Day ${send} is inside Amazon's window (days ${open}–${close}) for a delivery on day ${delivery}.`;
    case "before":
      return `Day ${send} comes before Amazon's window opens on day ${open}: Amazon won't offer the request yet, so Zanquill checks again every 2 days until it does (or until day ${TIMELINE_DAYS}).`;
    case "after":
      return `Day ${send} is after Amazon's window closes on day ${close} for a delivery on day ${delivery}: the request would be ineligible.`;
  }
}
