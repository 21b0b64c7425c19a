import { meanOf, rounded } from "#shared/arithmetic.ts";

/** The value that this share of all lies below; they needn't be sorted. */
export const percentileOf = (values: readonly number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.round(share * (values.length - 1))]!;

/** In percent, to one decimal. */
export const changePct = (from: number, to: number) => rounded((100 * (to - from)) / from, 1);

/** Whether a figure has moved by both, a share of the old one and an amount. A sum's last speck doesn't count. */
export const hasMovedBy = (old: number, now: number, least: number, percent: number) =>
  old !== now && Math.abs(now - old) + 1e-9 >= Math.max(least, (Math.abs(old) * percent) / 100);

/** Of daily values, the oldest first; null for none. The trend sets the last quarter against the first. */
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

/** Of daily values that end with today's. Each counts for as long as it held, so today's only while it is the only one. */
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

/** The share for which something holds, in percent; null of nothing. */
export const shareOf = <T>(all: readonly T[], holds: (item: T) => boolean) =>
  all.length > 0 ? rounded((100 * all.filter(holds).length) / all.length, 1) : null;

/** Each name with how often it stands there, the most frequent first. */
export const tally = (names: readonly string[]): [name: string, count: number][] =>
  Array.from(
    Map.groupBy(names, (name) => name),
    ([name, all]): [string, number] => [name, all.length],
  ).sort((a, b) => b[1] - a[1]);
