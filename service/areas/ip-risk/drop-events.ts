/*
 * Describes one drop in the seller count as events. `createDropEvents` compares the Buy Box
 * winners before and after the drop, writes the event for the drop itself, and can add one for a
 * Buy Box shift and one for the sellers' return. The small checks for price cuts, Amazon's entry
 * and Buy Box shifts are exported, so that other parts of an assessment judge a drop by the same
 * rules. The texts name what coincided with a drop without claiming a cause.
 */
import type { IpRiskSensitivity } from "#core/api/records/ip-risk.ts";
import { DAY, HOUR, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { formatCount } from "#shared/format.ts";
import type { EventDraft } from "./event-draft.ts";
import { type History, type Reading, roundToTenth } from "./history.ts";
import { getSellerName } from "./participation.ts";
import { type Drop, STRONG_DROP, THRESHOLDS } from "./patterns.ts";
import { filterTexts, formatPercentage } from "./words.ts";

const MAX_NAMED_SELLERS = 4;

/**
 * The price must fall by more than 15%: from 100 to 84 counts, to 85 doesn't. If either reading
 * has no price, it isn't a cut.
 */
export const isPriceCut = ({ before, after }: Drop) =>
  before.price !== null && after.price !== null && after.price < 0.85 * before.price;

export const isAmazonEntry = ({ before, after }: Drop) => !before.hasAmazon && after.hasAmazon;

/**
 * Takes the first offer as the winner, so this depends on the order in which `getOffers` returns
 * them. Without offers, the result is undefined.
 */
const findBuyBoxWinner = ({ world, product }: History, at: number) => world.getOffers(product, at)[0]?.seller;

/**
 * Going from a winner to no offers, or the reverse, also counts as a shift. No offers at both
 * times doesn't.
 */
export const shiftsBuyBox = (history: History, { before, after }: Drop) =>
  findBuyBoxWinner(history, before.at)?.id !== findBuyBoxWinner(history, after.at)?.id;

export const describeOutcome = ({ recovery, daysDown }: Drop) =>
  recovery ? `Most were back after ${formatCount(daysDown, "day")}.` : "The count has not recovered since.";

function describeDepartedSellers({ world, product }: History, { before, after }: Drop): string {
  // Sellers are compared by ID between the two readings. Amazon's own offer is skipped below,
  // because the text is about third-party sellers.
  const remainingIds = new Set(world.getOffers(product, after.at).map(({ seller }) => seller.id));
  const names = world
    .getOffers(product, before.at)
    .filter(({ seller, fulfillment }) => fulfillment !== "AMZ" && !remainingIds.has(seller.id))
    .map(({ seller }) => getSellerName(seller));
  // Six departed sellers become four names "and 2 more".
  const moreText = names.length > MAX_NAMED_SELLERS ? ` and ${names.length - MAX_NAMED_SELLERS} more` : "";
  return `Gone: ${names.slice(0, MAX_NAMED_SELLERS).join(", ")}${moreText}.`;
}

/**
 * Returns the event for a drop. If the drop is a finding, also returns what followed it. Only `enrich` reveals which
 * sellers left.
 */
export function createDropEvents(
  history: History,
  drop: Drop,
  sensitivity: IpRiskSensitivity,
  enrich: boolean,
): EventDraft[] {
  // The text needs a winner after the drop. If no offers remain, there is nobody to name, so no
  // shift is reported.
  const winner = findBuyBoxWinner(history, drop.after.at);
  const shiftText =
    winner && shiftsBuyBox(history, drop) ? `The Buy Box went to ${getSellerName(winner)}.` : undefined;

  // The drop's own event always comes first. A shift after a drop that isn't strong only appears
  // in its `supporting` texts. The separate shift event has the same time as the drop, so
  // `buildIndicators` treats both as one episode and doesn't add points twice.
  const events = [createSellerDropEvent(history, drop, sensitivity, enrich, shiftText)];
  if (shiftText && drop.strength === "strong") events.push(createBuyBoxShiftEvent(drop, shiftText));
  // A recovery after a drop that isn't a finding gets no event of its own, but the drop's
  // explanation still mentions it.
  if (drop.recovery && drop.isFinding) events.push(createSellerReturnEvent(drop, drop.recovery));
  return events;
}

function createSellerDropEvent(
  history: History,
  drop: Drop,
  sensitivity: IpRiskSensitivity,
  enrich: boolean,
  shiftText: string | undefined,
): EventDraft {
  const { kind, before, after, lost, percent, recovery, daysDown, isFinding, strength } = drop;
  const thresholds = THRESHOLDS[sensitivity];
  const hours = roundToTenth((after.at - before.at) / HOUR);
  // Slow drops have no `timing`, because the sellers didn't leave between two neighboring
  // readings.
  const isSlow = kind === "decline" || kind === "gradual";
  // Drops can also be too small to count.
  const isLargeEnough = percent >= thresholds.percent;
  // The percentage was reached, but the drop still isn't a finding. This only affects the text
  // about a recovery.
  const isTooBrief = isLargeEnough && !isFinding;
  const detail = `${lost} of ${before.count} third-party sellers left ${isSlow ? "one after another" : "between two of Keepa's readings"}.`;
  // An exit is only called coordinated if the drop is a crash and the offer records were read. In
  // `values`, the time between the readings is in hours below 48 and in days from there on: 36.4
  // becomes 36 hours, and 60 becomes 3 days.
  return {
    type: enrich && kind === "crash" ? "coordinated_exit" : "seller_drop",
    kind,
    title: `Sellers fell from ${before.count} to ${after.count}`,
    detail,
    explanation: `${detail} ${describeOutcome(drop)} Keepa shows that they left, not why.`,
    // The event starts right after the last reading with the old count.
    start: before.at + MINUTE,
    at: after.at,
    strength,
    finding: isFinding,
    timing: isSlow ? null : { after: toIsoString(before.at), by: toIsoString(after.at), max_hours: hours },
    why: filterTexts(
      `${formatPercentage(percent)} of the sellers left. At this sensitivity, a drop counts if at least ${thresholds.percent}% and ${thresholds.lost} sellers leave.`,
      recovery &&
        `The count stayed down for ${formatCount(daysDown, "day")}${isTooBrief ? ", too briefly to count" : ""}.`,
      strength === "strong" &&
        `Losing at least ${STRONG_DROP.percent}% and ${STRONG_DROP.lost} sellers at once is rated strong.`,
      kind === "uncertain" && "Keepa didn't check the listing for days, so this can't be rated as sudden.",
    ),
    supporting: filterTexts(
      enrich && describeDepartedSellers(history, drop),
      shiftText,
      after.hasAmazon && "Amazon kept its own offer.",
    ),
    counterevidence: filterTexts(
      isPriceCut(drop) && "The Buy Box price fell sharply at the same time, so sellers may have pulled out.",
      isAmazonEntry(drop) && "Amazon started selling at the same time.",
      recovery && "The count recovered, as it would after a supplier's shortage.",
    ),
    values: {
      before: before.count,
      after: after.count,
      lost_pct: percent,
      ...(hours < 48 ? { hours: Math.round(hours) } : { days: Math.round(hours / 24) }),
    },
    alternatives: filterTexts(
      "brand_policy",
      "supply",
      isPriceCut(drop) && "price",
      isAmazonEntry(drop) && "amazon",
      kind === "uncertain" && "data_gap",
    ),
  };
}

/**
 * Reuses the sentence from the drop's `supporting` texts, so both events name the same winner.
 */
const createBuyBoxShiftEvent = ({ after }: Drop, detail: string): EventDraft => ({
  type: "buy_box_shift",
  title: "The Buy Box changed hands",
  detail,
  at: after.at,
  alternatives: ["price"],
});

/**
 * `recovery` is a separate parameter because a drop may have none. The caller checks that before
 * it passes the reading on.
 */
const createSellerReturnEvent = ({ after, daysDown }: Drop, recovery: Reading): EventDraft => ({
  type: "seller_return",
  title: `Sellers rose to ${recovery.count} again`,
  detail: `Over half of the lost offers were back ${formatCount(daysDown, "day")} after the drop.`,
  at: recovery.at,
  values: {
    before: after.count,
    after: recovery.count,
    days: Math.round((recovery.at - after.at) / DAY),
  },
  alternatives: ["supply"],
});
