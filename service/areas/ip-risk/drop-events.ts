import type { IpRiskSensitivity } from "#core/api/records/ip-risk.ts";
import { DAY, HOUR, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { formatCount } from "#shared/format.ts";
import type { EventDraft } from "./event-draft.ts";
import { type History, roundToTenth } from "./history.ts";
import { getSellerName } from "./participation.ts";
import { type Drop, STRONG_DROP, THRESHOLDS } from "./patterns.ts";
import { filterTexts, formatPercentage } from "./words.ts";

export const isPriceCut = ({ before, after }: Drop) =>
  before.price !== null && after.price !== null && after.price < 0.85 * before.price;

export const isAmazonEntry = ({ before, after }: Drop) => !before.hasAmazon && after.hasAmazon;

const findBuyBoxWinner = ({ world, product }: History, at: number) => world.getOffers(product, at)[0]?.seller;

export const shiftsBuyBox = (history: History, { before, after }: Drop) =>
  findBuyBoxWinner(history, before.at)?.id !== findBuyBoxWinner(history, after.at)?.id;

export const describeOutcome = ({ recovery, daysDown }: Drop) =>
  recovery ? `Most were back after ${formatCount(daysDown, "day")}.` : "The count has not recovered since.";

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
  const { world, product } = history;
  const { kind, before, after, lost, percent, recovery, daysDown, isFinding, strength } = drop;
  const thresholds = THRESHOLDS[sensitivity];
  const hours = roundToTenth((after.at - before.at) / HOUR);
  const isSlow = kind === "decline" || kind === "gradual";
  const remainingIds = new Set(world.getOffers(product, after.at).map(({ seller }) => seller.id));
  const departedOffers = world
    .getOffers(product, before.at)
    .filter(({ seller, fulfillment }) => fulfillment !== "AMZ" && !remainingIds.has(seller.id));
  const winner = findBuyBoxWinner(history, after.at);
  const shiftText = winner && shiftsBuyBox(history, drop) && `The Buy Box went to ${getSellerName(winner)}.`;
  const detail = `${lost} of ${before.count} third-party sellers left ${isSlow ? "one after another" : "between two of Keepa's readings"}.`;

  const events: EventDraft[] = [
    {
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
          `The count stayed down for ${formatCount(daysDown, "day")}${isFinding || percent < thresholds.percent ? "" : ", too briefly to count"}.`,
        strength === "strong" &&
          `Losing at least ${STRONG_DROP.percent}% and ${STRONG_DROP.lost} sellers at once is rated strong.`,
        kind === "uncertain" && "Keepa didn't check the listing for days, so this can't be rated as sudden.",
      ),
      supporting: filterTexts(
        enrich &&
          `Gone: ${departedOffers
            .slice(0, 4)
            .map(({ seller }) => getSellerName(seller))
            .join(", ")}${departedOffers.length > 4 ? ` and ${departedOffers.length - 4} more` : ""}.`,
        shiftText,
        after.hasAmazon && "Amazon kept its own offer.",
      ),
      counterevidence: filterTexts(
        isPriceCut(drop) &&
          "The Buy Box price fell sharply at the same time, so sellers may have pulled out.",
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
    },
  ];
  if (shiftText && strength === "strong") {
    events.push({
      type: "buy_box_shift",
      title: "The Buy Box changed hands",
      detail: shiftText,
      at: after.at,
      alternatives: ["price"],
    });
  }
  if (recovery && isFinding) {
    events.push({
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
  }
  return events;
}
