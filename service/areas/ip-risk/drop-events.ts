import type { IpRiskSensitivity } from "#core/api/records/ip-risk.ts";
import { DAY, HOUR, iso, MINUTE } from "#service/kernel/clock.ts";
import { countOf } from "#shared/format.ts";
import type { Happening } from "./happening.ts";
import { type History, tenth } from "./history.ts";
import { sellerName } from "./participation.ts";
import { type Drop, STRONG, THRESHOLDS } from "./patterns.ts";
import { percentText, those } from "./words.ts";

export const isPriceCut = ({ before, after }: Drop) =>
  before.price !== null && after.price !== null && after.price < 0.85 * before.price;

export const isAmazonEntry = ({ before, after }: Drop) => !before.hasAmazon && after.hasAmazon;

const winnerAt = ({ world, product }: History, at: number) => world.offers(product, at)[0]?.seller;

export const shiftsBuyBox = (history: History, { before, after }: Drop) =>
  winnerAt(history, before.at)?.id !== winnerAt(history, after.at)?.id;

export const outcomeOf = ({ recovery, daysDown }: Drop) =>
  recovery ? `Most were back after ${countOf(daysDown, "day")}.` : "The count has not recovered since.";

/**
 * Returns the event for a drop. If the drop is a finding, also returns what followed it. Only `enrich` reveals which
 * sellers left.
 */
export function dropEvents(
  history: History,
  drop: Drop,
  sensitivity: IpRiskSensitivity,
  enrich: boolean,
): Happening[] {
  const { world, product } = history;
  const { kind, before, after, lost, percent, recovery, daysDown, finding, strength } = drop;
  const least = THRESHOLDS[sensitivity];
  const hours = tenth((after.at - before.at) / HOUR);
  const isSlow = kind === "decline" || kind === "gradual";
  const stayed = new Set(world.offers(product, after.at).map(({ seller }) => seller.id));
  const left = world
    .offers(product, before.at)
    .filter(({ seller, fulfillment }) => fulfillment !== "AMZ" && !stayed.has(seller.id));
  const winner = winnerAt(history, after.at);
  const shift = winner && shiftsBuyBox(history, drop) && `The Buy Box went to ${sellerName(winner)}.`;
  const detail = `${lost} of ${before.count} third-party sellers left ${isSlow ? "one after another" : "between two of Keepa's readings"}.`;

  const events: Happening[] = [
    {
      type: enrich && kind === "crash" ? "coordinated_exit" : "seller_drop",
      kind,
      title: `Sellers fell from ${before.count} to ${after.count}`,
      detail,
      explanation: `${detail} ${outcomeOf(drop)} Keepa shows that they left, not why.`,
      // The event starts right after the last reading with the old count.
      start: before.at + MINUTE,
      at: after.at,
      strength,
      finding,
      timing: isSlow ? null : { after: iso(before.at), by: iso(after.at), max_hours: hours },
      why: those(
        `${percentText(percent)} of the sellers left. At this sensitivity, a drop counts if at least ${least.percent}% and ${least.lost} sellers leave.`,
        recovery &&
          `The count stayed down for ${countOf(daysDown, "day")}${finding || percent < least.percent ? "" : ", too briefly to count"}.`,
        strength === "strong" &&
          `Losing at least ${STRONG.percent}% and ${STRONG.lost} sellers at once is rated strong.`,
        kind === "uncertain" && "Keepa didn't check the listing for days, so this can't be rated as sudden.",
      ),
      supporting: those(
        enrich &&
          `Gone: ${left
            .slice(0, 4)
            .map(({ seller }) => sellerName(seller))
            .join(", ")}${left.length > 4 ? ` and ${left.length - 4} more` : ""}.`,
        shift,
        after.hasAmazon && "Amazon kept its own offer.",
      ),
      counterevidence: those(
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
      alternatives: those(
        "brand_policy",
        "supply",
        isPriceCut(drop) && "price",
        isAmazonEntry(drop) && "amazon",
        kind === "uncertain" && "data_gap",
      ),
    },
  ];
  if (shift && strength === "strong") {
    events.push({
      type: "buy_box_shift",
      title: "The Buy Box changed hands",
      detail: shift,
      at: after.at,
      alternatives: ["price"],
    });
  }
  if (recovery && finding) {
    events.push({
      type: "seller_return",
      title: `Sellers rose to ${recovery.count} again`,
      detail: `Over half of the lost offers were back ${countOf(daysDown, "day")} after the drop.`,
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
