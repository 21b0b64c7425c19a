/** Groups items that are less than `minDistance` pixels from the first item of their group. */
export function groupByPixelDistance<T>(
  items: readonly T[],
  getPosition: (item: T) => number,
  toPixel: (position: number) => number,
  minDistance = 16,
): T[][] {
  const groups: T[][] = [];
  for (const item of items.toSorted((a, b) => getPosition(a) - getPosition(b))) {
    const group = groups.at(-1);
    const isNear =
      group && Math.abs(toPixel(getPosition(item)) - toPixel(getPosition(group[0]!))) < minDistance;
    if (isNear) group.push(item);
    else groups.push([item]);
  }
  return groups;
}

/** Numbers that are closer together than this, in pixels, share a label such as "2–4". */
const MIN_LABEL_DISTANCE = 30;

export const createMarkLabels = (
  marks: readonly { number: number; time: number }[],
  toPixel: (time: number) => number,
): { time: number; text: string }[] =>
  groupByPixelDistance(marks, ({ time }) => time, toPixel, MIN_LABEL_DISTANCE).map((group) => {
    const numbers = group.map(({ number }) => number);
    const [lowest, highest] = [Math.min(...numbers), Math.max(...numbers)];
    return {
      time: group[0]!.time,
      text: lowest === highest ? String(lowest) : `${lowest}–${highest}`,
    };
  });

export type Interval = readonly [start: number, end: number];

/** Joins intervals that overlap or touch. */
export function mergeIntervals(intervals: readonly Interval[]): Interval[] {
  const merged: [number, number][] = [];
  for (const [start, end] of intervals.filter(([a, b]) => b > a).sort((a, b) => a[0] - b[0])) {
    const last = merged.at(-1);
    if (last && start <= last[1]) last[1] = Math.max(last[1], end);
    else merged.push([start, end]);
  }
  return merged;
}
