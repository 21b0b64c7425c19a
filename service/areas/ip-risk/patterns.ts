/** Finds unusual changes in the seller count. Like Keepa, it only sees the readings, not their causes. */
import type { IpRiskCategory, IpRiskSensitivity, IpRiskStrength } from "#core/api/records/ip-risk.ts";
import { DAY } from "#service/kernel/clock.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { getAdjacentPairs, getPercentage, type History, type Reading } from "./history.ts";

/**
 * The minimum for a finding: the percentage and number of sellers lost, how many days they stay away, and the number of
 * short visits.
 */
export const THRESHOLDS: Record<IpRiskSensitivity, Record<"percent" | "lost" | "days" | "visits", number>> = {
  conservative: { percent: 70, lost: 5, days: 10, visits: 4 },
  balanced: { percent: 50, lost: 3, days: 5, visits: 3 },
  aggressive: { percent: 30, lost: 2, days: 2, visits: 2 },
};
export const STRONG_DROP = { percent: 60, lost: 4 };
export const MIN_COVERAGE = 50;

const MAX_STOCKOUT = 14 * DAY;
const DECLINE_READINGS = 10;
const VISIT_GROUP_PERIOD = 12 * DAY;

export interface Drop {
  kind: "crash" | "drop" | "uncertain" | "decline" | "gradual";
  before: Reading;
  after: Reading;
  lost: number;
  percent: number;
  /** The first reading at which more than half of the lost sellers were back. */
  recovery?: Reading;
  daysDown: number;
  isFinding: boolean;
  strength: IpRiskStrength;
}

/** Finds short periods without any offer. Longer ones look like a cleared listing instead. */
export function findStockouts({ readings, now }: History) {
  return getAdjacentPairs(readings)
    .filter(([before, after]) => before.offerCount > 0 && after.offerCount === 0)
    .map(([before, after]) => {
      const end = readings.find(({ at, offerCount }) => at > after.at && offerCount > 0)?.at ?? now;
      return { before, after, end };
    })
    .filter(({ after, end }) => end - after.at < MAX_STOCKOUT);
}

export function findDrops(history: History, sensitivity: IpRiskSensitivity): Drop[] {
  const { readings, now } = history;
  const thresholds = THRESHOLDS[sensitivity];
  const stockouts = findStockouts(history);

  function measureDrop(before: Reading, after: Reading, isSudden: boolean): Drop[] {
    const lost = before.count - after.count;
    const percent = getPercentage(lost, before.count);
    if (lost < thresholds.lost || percent < thresholds.percent * (isSudden ? 0.7 : 1)) return [];
    if (stockouts.some((stockout) => stockout.after.at <= after.at && stockout.end > before.at)) return [];

    const recovery = readings.find(({ at, count }) => at > after.at && count > after.count + lost / 2);
    const daysDown = Math.floor(((recovery?.at ?? now) - after.at) / DAY);
    // Include ongoing drops. Otherwise, new drops would only show up days later.
    const isLasting = isSudden ? !recovery || daysDown >= thresholds.days : daysDown >= 4 * thresholds.days;
    const isFinding = percent >= thresholds.percent && isLasting;
    const isLarge = percent >= STRONG_DROP.percent && lost >= STRONG_DROP.lost;
    const isTimeKnown = after.at - before.at < 3 * DAY;
    const suddenKind = isTimeKnown ? (isLarge ? "crash" : "drop") : "uncertain";
    const kind = isSudden ? suddenKind : isFinding ? "decline" : "gradual";
    const strength = isFinding ? (kind === "crash" ? "strong" : "moderate") : "weak";
    return [{ kind, before, after, lost, percent, recovery, daysDown, isFinding, strength }];
  }

  const drops = getAdjacentPairs(readings).flatMap(([before, after]) => measureDrop(before, after, true));
  readings.slice(DECLINE_READINGS).forEach((after, i) => {
    const before = readings[i]!;
    const isReported = drops.some((drop) => drop.before.at <= after.at && drop.after.at >= before.at);
    if (!isReported) drops.push(...measureDrop(before, after, false));
  });
  return drops.sort((a, b) => a.after.at - b.after.at);
}

/** Finds short visits, and groups those that closely follow each other. */
export function findVisits({ readings }: History, sensitivity: IpRiskSensitivity) {
  const groups: Reading[][] = [];
  for (const reading of readings.filter(({ blip }) => blip?.cause === "visit")) {
    const group = groups.at(-1);
    if (group && reading.at - group[0]!.at < VISIT_GROUP_PERIOD) group.push(reading);
    else groups.push([reading]);
  }
  return groups.map((visits) => ({ visits, isFinding: visits.length >= THRESHOLDS[sensitivity].visits }));
}

export function getCategory({ coverage, product }: History, drops: readonly Drop[]): IpRiskCategory {
  if (coverage < MIN_COVERAGE) return "insufficient_data";
  if (drops.some(({ strength }) => strength === "strong"))
    return isOnComplaintsList(product) ? "high" : "elevated";
  return drops.some(({ isFinding }) => isFinding) ? "moderate" : "low";
}
