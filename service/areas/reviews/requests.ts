/** An order's review request, and Amazon's simulated response to it. Each order can only have one request. */
import type { ReviewRequestState } from "#core/api/records/reviews.ts";
import { DAY } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import type { Order } from "#service/shop/orders.ts";
import { getReviewWindow } from "./orders.ts";

export interface StoredRequest {
  /** The order's id. */
  id: string;
  /** Null for manual requests. */
  campaign: string | null;
  state: ReviewRequestState;
  /** The due time if it's scheduled. Otherwise, the time at which it entered its current state. */
  at: number;
  reason: string | null;
  code: string | null;
}

const OUTCOMES = {
  sent: { reason: null, code: null },
  sending: { reason: "Amazon hasn't answered yet.", code: null },
  ineligible: { reason: "Amazon doesn't offer a review request for this order.", code: null },
  failed: {
    reason: "Amazon couldn't take the request. Nothing was sent: you can try again.",
    code: "ServiceUnavailable",
  },
  unknown: {
    reason: "Amazon's answer never arrived, so it may have received the request. Re-check it.",
    code: null,
  },
};
export type Outcome = keyof typeof OUTCOMES;

export function setOutcome(request: StoredRequest, state: Outcome, at: number): StoredRequest {
  return Object.assign(request, { state, at }, OUTCOMES[state]);
}

/** Whether Amazon has received the request, or may have received it. If so, it's never sent again. */
export const wasSubmitted = (request: StoredRequest | undefined) =>
  request?.state === "sending" || request?.state === "sent" || request?.state === "unknown";

const getRandomPercent = (name: string) => hash(`review ${name}`) % 100;

/** Amazon's window starts at the delivery. In this simulation, one order in eight is delivered days late. */
function getAmazonWindowStatus(order: Order, time: number) {
  const randomNumber = hash(`delivery ${order.id}`);
  const lateDays = randomNumber % 8 === 0 ? 2 + (Math.floor(randomNumber / 8) % 13) : 0;
  return getReviewWindow(order.at + lateDays * DAY, time).status;
}

export const isTooEarly = (order: Order, time: number) => getAmazonWindowStatus(order, time) === "too_early";

export const isOffered = (order: Order | undefined, time: number) =>
  !!order &&
  !order.cancelled &&
  getAmazonWindowStatus(order, time) === "likely_open" &&
  getRandomPercent(order.id) < 95;

/**
 * Simulates sending a campaign's request. A few attempts fail and are retried immediately. A few get no response, and
 * those aren't retried.
 */
export function simulateOutcome(order: Order | undefined, time: number): Outcome {
  if (!order || !isOffered(order, time)) return "ineligible";
  for (const attempt of [1, 2, 3]) {
    const randomPercent = getRandomPercent(`${order.id} ${attempt}`);
    if (randomPercent >= 4) return randomPercent < 5 ? "unknown" : "sent";
  }
  return "failed";
}

/** Whether Amazon received a request that got no response. */
export const wasReceived = ({ id }: StoredRequest) => hash(`arrival ${id}`) % 2 === 0;

export function countByState(requests: Iterable<StoredRequest>): Partial<Record<ReviewRequestState, number>> {
  const counts: Partial<Record<ReviewRequestState, number>> = {};
  for (const { state } of requests) counts[state] = (counts[state] ?? 0) + 1;
  return counts;
}
