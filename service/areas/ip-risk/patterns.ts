/** Finds unusual changes in the seller count. Like Keepa, it only sees the readings, not their causes. */
import type { IpRiskCategory, IpRiskSensitivity, IpRiskStrength } from "#core/api/records/ip-risk.ts";
import { DAY } from "#service/kernel/clock.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { type History, pairsOf, type Reading, share } from "./history.ts";

/**
 * The minimum for a finding: the percentage and number of sellers lost, how many days they stay away, and the number of
 * short visits.
 */
export const THRESHOLDS: Record<IpRiskSensitivity, Record<"percent" | "lost" | "days" | "visits", number>> = {
  conservative: { percent: 70, lost: 5, days: 10, visits: 4 },
  balanced: { percent: 50, lost: 3, days: 5, visits: 3 },
  aggressive: { percent: 30, lost: 2, days: 2, visits: 2 },
};
export const STRONG = { percent: 60, lost: 4 };
export const LEAST_COVERAGE = 50;

const LONGEST_STOCKOUT = 14 * DAY;
const DECLINE_READINGS = 10;
const VISITS_APART = 12 * DAY;

export interface Drop {
  kind: "crash" | "drop" | "uncertain" | "decline" | "gradual";
  before: Reading;
  after: Reading;
  lost: number;
  percent: number;
  /** The first reading at which more than half of the lost sellers were back. */
  recovery?: Reading;
  daysDown: number;
  finding: boolean;
  strength: IpRiskStrength;
}

/** Finds short periods without any offer. Longer ones look like a cleared listing instead. */
export function findStockouts({ readings, now }: History) {
  return pairsOf(readings)
    .filter(([before, after]) => before.offerCount > 0 && after.offerCount === 0)
    .map(([before, after]) => {
      const end = readings.find(({ at, offerCount }) => at > after.at && offerCount > 0)?.at ?? now;
      return { before, after, end };
    })
    .filter(({ after, end }) => end - after.at < LONGEST_STOCKOUT);
}

export function findDrops(history: History, sensitivity: IpRiskSensitivity): Drop[] {
  const { readings, now } = history;
  const least = THRESHOLDS[sensitivity];
  const stockouts = findStockouts(history);

  function measure(before: Reading, after: Reading, isSudden: boolean): Drop[] {
    const lost = before.count - after.count;
    const percent = share(lost, before.count);
    if (lost < least.lost || percent < least.percent * (isSudden ? 0.7 : 1)) return [];
    if (stockouts.some((out) => out.after.at <= after.at && out.end > before.at)) return [];

    const recovery = readings.find(({ at, count }) => at > after.at && count > after.count + lost / 2);
    const daysDown = Math.floor(((recovery?.at ?? now) - after.at) / DAY);
    // Include ongoing drops. Otherwise, new drops would only show up days later.
    const lasts = isSudden ? !recovery || daysDown >= least.days : daysDown >= 4 * least.days;
    const finding = percent >= least.percent && lasts;
    const isLarge = percent >= STRONG.percent && lost >= STRONG.lost;
    const isTimed = after.at - before.at < 3 * DAY;
    const suddenKind = isTimed ? (isLarge ? "crash" : "drop") : "uncertain";
    const kind = isSudden ? suddenKind : finding ? "decline" : "gradual";
    const strength = finding ? (kind === "crash" ? "strong" : "moderate") : "weak";
    return [{ kind, before, after, lost, percent, recovery, daysDown, finding, strength }];
  }

  const drops = pairsOf(readings).flatMap(([before, after]) => measure(before, after, true));
  readings.slice(DECLINE_READINGS).forEach((after, i) => {
    const before = readings[i]!;
    const isTold = drops.some((drop) => drop.before.at <= after.at && drop.after.at >= before.at);
    if (!isTold) drops.push(...measure(before, after, false));
  });
  return drops.sort((a, b) => a.after.at - b.after.at);
}

/** Finds short visits, and groups those that closely follow each other. */
export function findVisits({ readings }: History, sensitivity: IpRiskSensitivity) {
  const spells: Reading[][] = [];
  for (const reading of readings.filter(({ blip }) => blip?.cause === "visit")) {
    const spell = spells.at(-1);
    if (spell && reading.at - spell[0]!.at < VISITS_APART) spell.push(reading);
    else spells.push([reading]);
  }
  return spells.map((visits) => ({ visits, finding: visits.length >= THRESHOLDS[sensitivity].visits }));
}

export function categoryOf({ coverage, product }: History, drops: readonly Drop[]): IpRiskCategory {
  if (coverage < LEAST_COVERAGE) return "insufficient_data";
  if (drops.some(({ strength }) => strength === "strong"))
    return isOnComplaintsList(product) ? "high" : "elevated";
  return drops.some(({ finding }) => finding) ? "moderate" : "low";
}
