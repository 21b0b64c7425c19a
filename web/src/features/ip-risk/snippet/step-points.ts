import type { StepPoints } from "#core/api/records/ip-risk.ts";
import { parseIpRiskTime } from "../wording/times.ts";

export type Point = readonly [at: number, value: number | null];

export const parsePoints = (points: StepPoints): Point[] =>
  points
    .map(([at, value]): Point => [parseIpRiskTime(at), value ?? null])
    .filter(([at]) => Number.isFinite(at));

/** Returns the value at a time, null in a gap, or undefined before the first point. */
export function stepValueAt(points: readonly Point[], time: number): number | null | undefined {
  const nextIndex = points.findIndex(([at]) => at > time);
  const pastPoints = nextIndex < 0 ? points : points.slice(0, nextIndex);
  return pastPoints.at(-1)?.[1];
}

/** Returns the value at a time. In a gap, this is the last known value. Returns null before the first known value. */
export const lastKnownValueAt = (points: readonly Point[], time: number) =>
  stepValueAt(
    points.filter(([, value]) => value !== null),
    time,
  ) ?? null;
