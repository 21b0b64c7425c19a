import { meanOf, rounded } from "#shared/arithmetic.ts";

/** The value at a percentile, given as a share from 0 to 1. The values don't need to be sorted. */
export const percentileOf = (values: readonly number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.round(share * (values.length - 1))]!;

/** In percent, to one decimal place. */
export const changePct = (from: number, to: number) => rounded((100 * (to - from)) / from, 1);

/** Whether a figure changed by at least an amount, and by at least a percentage. Allows for floating-point errors. */
export const hasMovedBy = (old: number, now: number, least: number, percent: number) =>
  old !== now && Math.abs(now - old) + 1e-9 >= Math.max(least, (Math.abs(old) * percent) / 100);

/**
 * Summarizes daily values, oldest first. The trend compares the last quarter with the first. Null if there are no
 * values.
 */
export function statisticsOf(values: readonly number[]) {
  if (values.length === 0) return null;
  const mean = meanOf(values);
  const spread = Math.sqrt(meanOf(values.map((value) => (value - mean) ** 2)));
  const quarter = Math.floor(values.length / 4);
  return {
    min: Math.min(...values),
    max: Math.max(...values),
    volatility_pct: mean > 0 ? rounded((100 * spread) / mean, 1) : 0,
    trend_pct:
      quarter > 0 ? changePct(meanOf(values.slice(0, quarter)), meanOf(values.slice(-quarter))) : null,
  };
}

/**
 * Averages daily values that end with today's. Today isn't over yet, so its value is only used if there is no other
 * value.
 */
export function averageOfDays(values: readonly (number | null)[]): number | null {
  const past = values.slice(0, -1).filter((value) => value !== null);
  return past.length > 0 ? meanOf(past) : (values.at(-1) ?? null);
}

export function median(values: readonly number[]): number | null {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return sorted.length > 0 ? (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2 : null;
}

export const averageOf = (values: readonly number[], decimals = 0) =>
  values.length > 0 ? rounded(meanOf(values), decimals) : null;

export function roundedMedian(values: readonly number[], decimals = 0): number | null {
  const middle = median(values);
  return middle === null ? null : rounded(middle, decimals);
}

/** The percentage of items that meet a condition. Null if there are no items. */
export const shareOf = <T>(all: readonly T[], holds: (item: T) => boolean) =>
  all.length > 0 ? rounded((100 * all.filter(holds).length) / all.length, 1) : null;

/** Counts how often each name occurs. The most frequent comes first. */
export const tally = (names: readonly string[]): [name: string, count: number][] =>
  Array.from(
    Map.groupBy(names, (name) => name),
    ([name, all]): [string, number] => [name, all.length],
  ).sort((a, b) => b[1] - a[1]);
