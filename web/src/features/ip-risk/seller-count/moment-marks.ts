import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { groupedNumbers, type Interval, mergeIntervals } from "#ui/chart/event-marks.ts";
import { isContextEvent } from "../wording/labels.ts";
import { parseIpRiskTime } from "../wording/times.ts";

const MOST_SHADED = 0.35;

/**
 * Returns where to mark the events. Context events are only marked while they are active. Events without a mark are
 * counted in `hidden`.
 */
export function flaggedMomentMarks(
  events: readonly Pick<IpRiskEvent, "id" | "type" | "at" | "start" | "end">[],
  activeId: string | undefined,
  toPixel: (time: number) => number,
  [from, to]: Interval,
) {
  const markable = events.flatMap((event, i) => {
    const time = parseIpRiskTime(event.at);
    const active = event.id === activeId;
    if (Number.isNaN(time) || (isContextEvent(event) && !active)) return [];
    const span: Interval = [parseIpRiskTime(event.start), parseIpRiskTime(event.end)];
    return { id: event.id, number: i + 1, time, active, span };
  });
  const lines = markable.filter(({ time }) => time >= from && time <= to);

  return {
    bands: shortestWithin(mergeIntervals(markable.filter(({ active }) => !active).map(({ span }) => span)), [
      from,
      to,
    ]),
    active: markable.find(({ active, span }) => active && span[1] > span[0])?.span,
    lines,
    tabs: groupedNumbers(lines, toPixel),
    hidden: events.length - markable.length,
  };
}

/** Leaves out the longest periods if shading them too would cover most of the chart. */
function shortestWithin(spans: readonly Interval[], [from, to]: Interval): Interval[] {
  const lengthOf = ([start, end]: Interval) => end - start;
  let budget = (to - from) * MOST_SHADED;
  return spans
    .map(([start, end]): Interval => [Math.max(from, start), Math.min(to, end)])
    .filter((span) => lengthOf(span) > 0)
    .sort((a, b) => lengthOf(a) - lengthOf(b))
    .filter((span) => {
      budget -= lengthOf(span);
      return budget >= 0;
    })
    .sort((a, b) => a[0] - b[0]);
}
