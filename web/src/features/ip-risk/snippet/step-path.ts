/** Draws a series as a step line, without adding values between Keepa's observations. */
import { roundTo } from "#shared/arithmetic.ts";
import { isFiniteNumber } from "#ui/chart/chart-series.ts";
import { quantileOfSorted } from "#ui/chart/value-axis.ts";
import { type Point, stepValueAt } from "./step-points.ts";

export type Scale = (value: number) => number;

export interface ValueRange {
  lo: number;
  hi: number;
  /** Whether some values are outside the range. */
  clipped: boolean;
}

const EPSILON = 1e-9;

export const roundTenth = (value: number) => roundTo(value, 1);

/**
 * Returns where one end of the axis goes. If the outermost value is a spike, the axis ends just outside the typical
 * values.
 */
function cutOffSpike(outermost: number, typical: number, typicalRange: number): number {
  const distance = outermost - typical;
  const isSpike = Math.abs(distance) > 1.5 * typicalRange;
  return isSpike ? typical + Math.sign(distance) * 0.15 * typicalRange : outermost;
}

/**
 * Returns the range of the y-axis. It cuts off spikes that would flatten the rest of the line, but always includes the
 * `extra` values. For counts, it starts at 0.
 */
export function snippetYRange(
  values: readonly unknown[],
  unit: string,
  extra: readonly unknown[] = [],
): ValueRange {
  const sorted = values.filter(isFiniteNumber).sort((a, b) => a - b);
  if (sorted.length === 0) return { lo: 0, hi: 1, clipped: false };
  const isCount = unit === "count";
  const min = sorted[0]!;
  const max = sorted.at(-1)!;
  const typicalMin = quantileOfSorted(sorted, 0.02);
  const typicalMax = quantileOfSorted(sorted, 0.98);
  const typicalRange = Math.max(typicalMax - typicalMin, 0.05 * Math.abs(typicalMax), isCount ? 1 : 0.01);

  const extraNumbers = extra.filter(isFiniteNumber);
  let bottom = Math.min(isCount ? 0 : cutOffSpike(min, typicalMin, typicalRange), ...extraNumbers);
  let top = Math.max(cutOffSpike(max, typicalMax, typicalRange), ...extraNumbers);
  const clipped = max > top + EPSILON || min < bottom - EPSILON;

  if (isCount) top = Math.max(top, 1);
  else if (top - bottom < EPSILON) {
    const margin = 0.05 * Math.abs(top) || 1;
    bottom -= margin;
    top += margin;
  }
  const padding = 0.08 * (top - bottom);
  return { lo: isCount ? bottom : bottom - padding, hi: top + padding, clipped };
}

/** Returns the points in a period, starting with the value that applies at its start. */
export function getPointsWithin(points: readonly Point[], from: number, to: number): Point[] {
  const startValue = stepValueAt(points, from);
  const laterPoints = points.filter(([at]) => at > from && at <= to);
  return startValue === undefined ? laterPoints : [[from, startValue], ...laterPoints];
}

/**
 * Returns the SVG path of a step line. Each value lasts until the next point, and gaps stay empty. Points in the same
 * pixel column are merged into one vertical line.
 */
export function snippetStepPath(
  points: readonly Point[],
  from: number,
  to: number,
  toX: Scale,
  toY: Scale,
): string {
  let path = "";
  let isOpen = false;
  let column: { x: number; first: number; low: number; high: number; last: number } | undefined;

  function endColumn() {
    if (!column) return;
    const { x, first, low, high, last } = column;
    path += isOpen ? `H${x}V${first}` : `M${x} ${first}`;
    [first, low, high, last].forEach((y, i, all) => {
      if (i > 0 && y !== all[i - 1]) path += `V${y}`;
    });
    isOpen = true;
    column = undefined;
  }

  for (const [at, value] of [...getPointsWithin(points, from, to), [to, null] as const]) {
    const x = Math.round(toX(at));
    if (value === null || x !== column?.x) endColumn();
    if (value === null) {
      if (isOpen) path += `H${x}`;
      isOpen = false;
      continue;
    }
    const y = roundTenth(toY(value));
    column ??= { x, first: y, low: y, high: y, last: y };
    Object.assign(column, { low: Math.min(column.low, y), high: Math.max(column.high, y), last: y });
  }
  return path;
}
