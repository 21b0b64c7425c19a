/** Finds unusual changes in the seller count. Like Keepa, it only sees the readings, not their causes. */
import type { IpRiskCategory, IpRiskSensitivity, IpRiskStrength } from "#core/api/records/ip-risk.ts";
import { DAY } from "#service/kernel/clock.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { getAdjacentPairs, getPercentage, type History, type Reading } from "./history.ts";

type Thresholds = Record<"percent" | "lost" | "days" | "visits", number>;

/**
 * The minimum for a finding: the percentage and number of sellers lost, how many days they stay away, and the number of
 * short visits.
 */
export const THRESHOLDS: Record<IpRiskSensitivity, Thresholds> = {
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

type DropSpeed = "sudden" | "gradual";

export function findDrops(history: History, sensitivity: IpRiskSensitivity): Drop[] {
  const { readings } = history;
  const thresholds = THRESHOLDS[sensitivity];
  const stockouts = findStockouts(history);
  const drops: Drop[] = [];

  /** Skips drops that are too small, and those during a stockout. */
  function addDrop(before: Reading, after: Reading, speed: DropSpeed): void {
    const lost = before.count - after.count;
    // Slightly smaller sudden drops are listed too, but aren't findings.
    const minPercent = speed === "sudden" ? 0.7 * thresholds.percent : thresholds.percent;
    if (lost < thresholds.lost || getPercentage(lost, before.count) < minPercent) return;
    const isStockout = stockouts.some(
      (stockout) => stockout.after.at <= after.at && stockout.end > before.at,
    );
    if (!isStockout) drops.push(measureDrop(history, before, after, speed, thresholds));
  }

  for (const [before, after] of getAdjacentPairs(readings)) addDrop(before, after, "sudden");
  readings.slice(DECLINE_READINGS).forEach((after, i) => {
    const before = readings[i]!;
    const isReported = drops.some((drop) => drop.before.at <= after.at && drop.after.at >= before.at);
    if (!isReported) addDrop(before, after, "gradual");
  });
  return drops.sort((a, b) => a.after.at - b.after.at);
}

function measureDrop(
  { readings, now }: History,
  before: Reading,
  after: Reading,
  speed: DropSpeed,
  thresholds: Thresholds,
): Drop {
  const lost = before.count - after.count;
  const percent = getPercentage(lost, before.count);
  const recovery = readings.find(({ at, count }) => at > after.at && count > after.count + lost / 2);
  const daysDown = Math.floor(((recovery?.at ?? now) - after.at) / DAY);
  const minDays = speed === "sudden" ? thresholds.days : 4 * thresholds.days;
  // Include these, because new drops would only show up days later otherwise.
  const isOngoingSuddenDrop = speed === "sudden" && !recovery;
  const isLasting = isOngoingSuddenDrop || daysDown >= minDays;
  const isFinding = percent >= thresholds.percent && isLasting;

  let kind: Drop["kind"];
  if (speed === "gradual") kind = isFinding ? "decline" : "gradual";
  else if (after.at - before.at >= 3 * DAY) kind = "uncertain";
  else kind = percent >= STRONG_DROP.percent && lost >= STRONG_DROP.lost ? "crash" : "drop";

  let strength: IpRiskStrength = "weak";
  if (isFinding) strength = kind === "crash" ? "strong" : "moderate";

  return { kind, before, after, lost, percent, recovery, daysDown, isFinding, strength };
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
