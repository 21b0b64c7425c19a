import { getMean, roundTo } from "#shared/arithmetic.ts";

/** The value at a percentile, given as a share from 0 to 1. The values don't need to be sorted. */
export const getPercentile = (values: readonly number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.round(share * (values.length - 1))]!;

/** In percent, to one decimal place. */
export const getChangePct = (from: number, to: number) => roundTo((100 * (to - from)) / from, 1);

/** Whether a figure changed by at least an amount, and by at least a percentage. Allows for floating-point errors. */
export const hasChangedBy = (previous: number, current: number, minAmount: number, minPercent: number) =>
  previous !== current &&
  Math.abs(current - previous) + 1e-9 >= Math.max(minAmount, (Math.abs(previous) * minPercent) / 100);

/**
 * Summarizes daily values, oldest first. The trend compares the last quarter with the first. Null if there are no
 * values.
 */
export function calculateStatistics(values: readonly number[]) {
  if (values.length === 0) return null;
  const mean = getMean(values);
  const standardDeviation = Math.sqrt(getMean(values.map((value) => (value - mean) ** 2)));
  const quarterLength = Math.floor(values.length / 4);
  return {
    min: Math.min(...values),
    max: Math.max(...values),
    volatility_pct: mean > 0 ? roundTo((100 * standardDeviation) / mean, 1) : 0,
    trend_pct:
      quarterLength > 0
        ? getChangePct(getMean(values.slice(0, quarterLength)), getMean(values.slice(-quarterLength)))
        : null,
  };
}

/**
 * Averages daily values that end with today's. Today isn't over yet, so its value is only used if there is no other
 * value.
 */
export function averagePastDays(values: readonly (number | null)[]): number | null {
  const pastValues = values.slice(0, -1).filter((value) => value !== null);
  return pastValues.length > 0 ? getMean(pastValues) : (values.at(-1) ?? null);
}

export function getMedian(values: readonly number[]): number | null {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return sorted.length > 0 ? (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2 : null;
}

export const getRoundedAverage = (values: readonly number[], decimals = 0) =>
  values.length > 0 ? roundTo(getMean(values), decimals) : null;

export function getRoundedMedian(values: readonly number[], decimals = 0): number | null {
  const middle = getMedian(values);
  return middle === null ? null : roundTo(middle, decimals);
}

/** The percentage of items that meet a condition. Null if there are no items. */
export const getPercentage = <T>(items: readonly T[], isMatch: (item: T) => boolean) =>
  items.length > 0 ? roundTo((100 * items.filter(isMatch).length) / items.length, 1) : null;

/** Counts how often each name occurs. The most frequent comes first. */
export const countNames = (names: readonly string[]): [name: string, count: number][] =>
  Array.from(
    Map.groupBy(names, (name) => name),
    ([name, occurrences]): [string, number] => [name, occurrences.length],
  ).sort((a, b) => b[1] - a[1]);
