import { clamp } from "#shared/arithmetic.ts";
import { type BucketRow, isFiniteNumber } from "./chart-series.ts";

export interface ValueDomain {
  min: number;
  max: number;
  ticks: number[];
  /** Whether outliers above or below the range were left out. */
  clippedHigh: boolean;
  clippedLow: boolean;
}

const STEPS = [1, 2, 2.5, 5, 10];
/** Prevents rounding errors from adding an extra tick. */
const TOLERANCE = 1e-9;

/** Returns about `count` round numbers that cover the range between two values. */
export function niceTicks(a: number, b: number, count = 5): number[] {
  if (!Number.isFinite(a) || !Number.isFinite(b)) return [];
  let [low, high] = a < b ? [a, b] : [b, a];
  if (low === high) {
    const padding = Math.abs(low) * 0.05 || 1;
    low -= padding;
    high += padding;
  }
  const rawStep = (high - low) / Math.max(1, count - 1);
  const magnitude = 10 ** Math.floor(Math.log10(rawStep));
  const step = magnitude * (STEPS.find((factor) => factor * magnitude >= rawStep) ?? 10);
  const first = Math.floor(low / step + TOLERANCE);
  const last = Math.ceil(high / step - TOLERANCE);
  return Array.from({ length: last - first + 1 }, (_, n) => Number(((first + n) * step).toFixed(10)));
}

export function quantileOfSorted(sorted: readonly number[], quantile: number): number {
  const position = clamp(quantile, 0, 1) * (sorted.length - 1);
  const lowerValue = sorted[Math.floor(position)]!;
  return lowerValue + (sorted[Math.ceil(position)]! - lowerValue) * (position % 1);
}

interface DomainOptions {
  /** The fraction of values at each end that can be outliers. */
  trim?: number;
  /** How far an outlier must be from the other values to be left out, as a fraction of the other values' range. */
  fence?: number;
  includeZero?: boolean;
  nonNegative?: boolean;
  /** The axis doesn't go beyond this value, unless the data does. */
  ceiling?: number;
  tickCount?: number;
}

/** Returns the distance between two values. If they are the same, returns a tenth of their size instead. */
const getSpan = (low: number, high: number) => high - low || Math.abs(high) / 10 || 1;

/** Returns the range of a value axis. It ignores outliers, which `clipMarkers` can mark. */
export function robustDomain(
  values: readonly unknown[],
  {
    trim = 0.01,
    fence = 0.35,
    includeZero = false,
    nonNegative = true,
    ceiling = Infinity,
    tickCount = 5,
  }: DomainOptions = {},
): ValueDomain | null {
  const sorted = values.filter(isFiniteNumber).sort((a, b) => a - b);
  if (!sorted.length) return null;
  const lowest = sorted[0]!;
  const highest = sorted.at(-1)!;
  const usualLow = quantileOfSorted(sorted, trim);
  const usualHigh = quantileOfSorted(sorted, 1 - trim);
  const margin = fence * getSpan(usualLow, usualHigh);
  const clippedHigh = highest > usualHigh + margin;
  const clippedLow = !includeZero && lowest < usualLow - margin;

  let bottom = clippedLow ? usualLow : lowest;
  let top = clippedHigh ? usualHigh : highest;
  const padding = 0.06 * getSpan(bottom, top);
  bottom -= padding;
  top += padding;
  if (highest <= ceiling) top = Math.min(ceiling, top);
  if (includeZero) bottom = Math.min(0, bottom);
  if (nonNegative) bottom = Math.max(0, bottom);

  const ticks = niceTicks(bottom, top, tickCount);
  return { min: ticks[0]!, max: ticks.at(-1)!, ticks, clippedHigh, clippedLow };
}

/**
 * For each value outside the range, adds the limit that it exceeds, as `<key>^` (the maximum) or `<key>_` (the
 * minimum).
 */
export const clipMarkers = (
  rows: readonly BucketRow[],
  keys: readonly string[],
  { min, max }: Pick<ValueDomain, "min" | "max">,
): BucketRow[] =>
  rows.map((row) => {
    const markedRow = { ...row };
    for (const key of keys) {
      const value = row[key] ?? null;
      markedRow[`${key}^`] = value !== null && value > max ? max : null;
      markedRow[`${key}_`] = value !== null && value < min ? min : null;
    }
    return markedRow;
  });
