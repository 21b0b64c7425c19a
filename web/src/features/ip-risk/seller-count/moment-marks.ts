import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { createMarkLabels, type Interval, mergeIntervals } from "#ui/chart/event-marks.ts";
import { isContextEvent } from "../wording/labels.ts";
import { parseIpRiskTime } from "../wording/times.ts";

const MAX_SHADED_SHARE = 0.35;

interface MarkableEvent {
  id: string;
  /** The event's position in the list, starting at 1. */
  number: number;
  time: number;
  active: boolean;
  span: Interval;
}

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
  const markableEvents: MarkableEvent[] = [];
  for (const [i, event] of events.entries()) {
    const time = parseIpRiskTime(event.at);
    const active = event.id === activeId;
    if (Number.isNaN(time) || (isContextEvent(event) && !active)) continue;
    const span: Interval = [parseIpRiskTime(event.start), parseIpRiskTime(event.end)];
    markableEvents.push({ id: event.id, number: i + 1, time, active, span });
  }
  const lines = markableEvents.filter(({ time }) => time >= from && time <= to);
  const inactiveSpans = markableEvents.filter(({ active }) => !active).map(({ span }) => span);

  return {
    bands: pickShortestSpans(mergeIntervals(inactiveSpans), [from, to]),
    active: markableEvents.find(({ active, span: [start, end] }) => active && end > start)?.span,
    lines,
    numberLabels: createMarkLabels(lines, toPixel),
    hidden: events.length - markableEvents.length,
  };
}

/** Leaves out the longest periods if shading them too would cover most of the chart. */
function pickShortestSpans(spans: readonly Interval[], [from, to]: Interval): Interval[] {
  const getLength = ([start, end]: Interval) => end - start;
  const visibleSpans = spans
    .map(([start, end]): Interval => [Math.max(from, start), Math.min(to, end)])
    .filter((span) => getLength(span) > 0)
    .sort((a, b) => getLength(a) - getLength(b));

  const pickedSpans: Interval[] = [];
  let remainingLength = (to - from) * MAX_SHADED_SHARE;
  for (const span of visibleSpans) {
    remainingLength -= getLength(span);
    if (remainingLength < 0) break;
    pickedSpans.push(span);
  }
  return pickedSpans.sort((a, b) => a[0] - b[0]);
}
