/** Calculates the coordinates and labels of a small chart that shows the history around an event. */

import type { HiddenMarkers, IpRiskSnippet } from "#core/api/records/ip-risk.ts";
import { clamp, sumBy } from "#shared/arithmetic.ts";
import { DAY_MS } from "#shared/durations.ts";
import { parseIpRiskTime } from "../wording/times.ts";
import { pickSnippetBands } from "./bands.ts";
import { isFlag, pickSnippetSeries, type SnippetSeries } from "./series.ts";
import {
  getPointsWithin,
  roundTenth,
  type Scale,
  snippetStepPath,
  snippetYRange,
  type ValueRange,
} from "./step-path.ts";
import { stepValueAt } from "./step-points.ts";
import { snippetAxisValue, snippetTimeTick } from "./texts.ts";

/**
 * Derived from the return value, so a change to `buildSnippetGeometry` reaches the components that
 * use this type.
 */
export type SnippetGeometry = ReturnType<typeof buildSnippetGeometry>;
export type LineStyle = "primary" | "primary2" | "context";
type Anchor = "start" | "middle" | "end";

export type SnippetLegendEntry = { key: string; label: string; note?: string } & (
  | { kind: "line"; style: LineStyle }
  | { kind: "band"; band: "stockout" | "gap" }
  | { kind: "strip" | "focus" | "span" }
);

/** The period, and the area of the chart that shows it. */
interface Frame {
  start: number;
  end: number;
  plot: Record<"x0" | "x1" | "y0" | "y1", number>;
  /**
   * Converts a time to an x coordinate. Times outside the period end up on the edge of the plot.
   */
  toX: Scale;
}

const STRIP_SPACING = 8;

/**
 * Values are clamped first, so nothing is drawn outside the target range. `|| 1` prevents a
 * division by zero when `low` equals `high`; the result is then `from`. For a plot from 38 to 350,
 * the middle of the period becomes 38 + 0.5 * 312 = 194.
 */
const createScale =
  (low: number, high: number, from: number, to: number): Scale =>
  (value) =>
    from + ((clamp(value, low, high) - low) / (high - low || 1)) * (to - from);

/**
 * The bottom edge comes first, because y grows downwards in an SVG.
 */
const createYScale = ({ lo, hi }: ValueRange, { plot }: Frame) => createScale(lo, hi, plot.y1, plot.y0);

/**
 * All parts share one time scale, while lines may differ in their value scale. The flagged moment
 * has to be found before the lines and bands: the axis must include its value, and the bands are
 * chosen by their distance to it. Whatever isn't drawn is counted in `hiddenMarkers`, which the
 * caption can mention.
 */
export function buildSnippetGeometry(
  snippet: IpRiskSnippet,
  focusAt: string | null,
  { width = 360, height = 176 } = {},
) {
  const series = pickSnippetSeries(snippet);
  const flags = series.filter(isFlag);
  const start = parseIpRiskTime(snippet.from);
  // At least a millisecond after the start, so the period is never empty or reversed.
  const end = Math.max(parseIpRiskTime(snippet.to), start + 1);
  // Strips take their room from the height of the plot: 10 for one, 18 for two.
  const stripsHeight = flags.length > 0 ? flags.length * STRIP_SPACING + 2 : 0;
  const plot = {
    x0: 38,
    x1: width - 10,
    y0: 20,
    y1: height - 20 - stripsHeight,
  };
  const toX = createScale(start, end, plot.x0, plot.x1);
  const frame = { start, end, plot, toX };

  const { moment, otherMarkerCount } = findFlaggedMoment(snippet, focusAt, frame);
  const lineSeries = series.filter((item) => !isFlag(item));
  const { lines, yTicks, focusY } = buildLines(lineSeries, moment?.time, frame);
  const strips = flags.map((flag, i) => buildStrip(flag, plot.y1 + 6 + i * STRIP_SPACING, frame));
  const span = getFlaggedSpan(snippet, frame);
  // Without a flagged moment, the latest bands are kept.
  const { visibleBands, hiddenBands } = pickSnippetBands(snippet, start, end, moment?.time ?? end);
  // A band gets a width of at least 2, since an hour in a 20-day window would be only 0.65 wide.
  const bands = visibleBands.map(({ from, to, label, kind }) => ({
    x: roundTenth(toX(from)),
    w: roundTenth(Math.max(2, toX(to) - toX(from))),
    label,
    kind,
  }));
  const focus = moment && {
    ...getLabelPosition(toX(moment.time), frame),
    y: focusY,
    at: moment.at,
    label: moment.label,
  };

  // Bands, a span or a focus alone don't prevent `isEmpty`, because they say nothing without a
  // line or strip.
  return {
    width,
    height,
    plot,
    lines,
    strips,
    span,
    bands,
    focus,
    xTicks: buildTimeTicks(frame),
    yTicks,
    legend: buildLegend({ lines, strips, focus, span, bands }),
    hiddenMarkers: sumByLabel([
      ...(snippet.folded ?? []),
      { label: "other marked changes", count: otherMarkerCount },
      ...hiddenBands,
    ]),
    isEmpty: lines.length === 0 && strips.every(({ rects }) => rects.length === 0),
  };
}

/** Marker labels that are redundant next to the flagged moment. */
const REDUNDANT_LABEL = /^([+−-]?\d+|entry|exit|return|)$/;

/**
 * Prefers the marker closest to the event's time, however far away it is, and uses the event's own
 * time only if no marker is inside the period. The result is null if that time is outside too.
 * Markers outside the period aren't counted as hidden.
 */
function findFlaggedMoment({ markers }: IpRiskSnippet, focusAt: string | null, { start, end }: Frame) {
  // A missing label counts as redundant. "+2" and "exit" become "flagged" as well, while a longer
  // text such as "+2 sellers" is kept.
  const toMoment = ({ at, label }: IpRiskSnippet["markers"][number]) => ({
    at,
    time: parseIpRiskTime(at),
    label: REDUNDANT_LABEL.test(label ?? "") ? "flagged" : label,
  });
  const isInside = ({ time }: { time: number }) => time >= start && time <= end;
  const eventMoment = toMoment({ at: focusAt ?? "", label: "" });
  // If the event's time can't be read, all markers count as equally close.
  const getDistance = ({ time }: typeof eventMoment) => Math.abs(time - eventMoment.time) || 0;
  const [nearest, ...others] = markers
    .map(toMoment)
    .filter(isInside)
    .sort((a, b) => getDistance(a) - getDistance(b));
  return { moment: nearest ?? (isInside(eventMoment) ? eventMoment : null), otherMarkerCount: others.length };
}

/**
 * Within 60 of an edge, a centered label could stick out, so it is anchored to that side. With a
 * width of 360, that is below 98 and above 290.
 */
function getLabelPosition(x: number, { plot }: Frame): { x: number; anchor: Anchor } {
  let anchor: Anchor = "middle";
  if (x > plot.x1 - 60) anchor = "end";
  else if (x < plot.x0 + 60) anchor = "start";
  return { x: roundTenth(x), anchor };
}

/**
 * Includes the value that already applied at the start of the period. Nulls are gaps, not zeros,
 * and would distort the range.
 */
const getVisibleValues = ({ points }: SnippetSeries, { start, end }: Frame) =>
  getPointsWithin(points, start, end)
    .map(([, value]) => value)
    .filter((value) => value !== null);

/** Without an `axisRange`, the line has its own scale. */
function createLine(
  series: SnippetSeries,
  style: LineStyle,
  axisRange: ValueRange | undefined,
  frame: Frame,
) {
  const { key, label, unit, role, points } = series;
  const values = getVisibleValues(series, frame);
  const range = axisRange ?? snippetYRange(values, unit);
  // `clipped` is checked for each line, because a spike in one series also limits the range of
  // others on the same axis, which may fit completely.
  return {
    key,
    label,
    unit,
    role,
    style,
    onAxis: axisRange !== undefined,
    clipped: values.some((value) => value < range.lo || value > range.hi),
    d: snippetStepPath(points, frame.start, frame.end, frame.toX, createYScale(range, frame)),
  };
}

/**
 * Series with the same unit as the main one share its axis. The others have their own scale. Context series are drawn
 * underneath.
 */
function buildLines(series: SnippetSeries[], focus: number | undefined, frame: Frame) {
  // Undefined if there are no line series. The fallbacks below then lead to no lines and no ticks.
  const mainSeries = series.find(({ role }) => role === "primary") ?? series[0];
  const axisUnit = mainSeries?.unit ?? "count";
  const axisValues = series
    .filter(({ unit }) => unit === axisUnit)
    .flatMap((item) => getVisibleValues(item, frame));
  const mainPoints = mainSeries?.points ?? [];
  const focusValue = focus === undefined ? undefined : stepValueAt(mainPoints, focus);
  // One millisecond earlier gives the value before the step. If sellers fall from 8 to 2 at the
  // moment, both 8 and 2 are kept inside the axis range, so the flagged change isn't cut off.
  const valueBeforeFocus = focus === undefined ? undefined : stepValueAt(mainPoints, focus - 1);
  const axisRange = snippetYRange(axisValues, axisUnit, [focusValue, valueBeforeFocus]);

  // Just one line gets the strongest style. Other lines that aren't context get "primary2".
  const emphasizedSeries = series.find(({ role }) => role !== "context");
  function getStyle(item: SnippetSeries): LineStyle {
    if (item.role === "context") return "context";
    return item === emphasizedSeries ? "primary" : "primary2";
  }
  // A series without readings in the period has an empty path and is dropped here, so it doesn't
  // appear in the legend either.
  const lines = series
    .map((item) => createLine(item, getStyle(item), item.unit === axisUnit ? axisRange : undefined, frame))
    .filter(({ d }) => d !== "")
    .sort((a, b) => Number(b.role === "context") - Number(a.role === "context"));

  const toY = (value: number) => roundTenth(createYScale(axisRange, frame)(value));
  // Without a line on the shared axis, its numbers would describe nothing. Equal labels are shown
  // once: a range up to 1.08 gives the ticks 0, 1 and 1.
  const ticks = lines.some(({ onAxis }) => onAxis) ? getTickValues(axisRange, axisUnit) : [];
  return {
    lines,
    yTicks: ticks
      .map((value) => ({ y: toY(value), label: snippetAxisValue(value, axisUnit) }))
      .filter(({ label }, i, all) => all.findIndex((tick) => tick.label === label) === i),
    focusY: typeof focusValue === "number" ? toY(focusValue) : null,
  };
}

/**
 * `focus` and `span` are only tested for presence, so their exact shape doesn't matter here.
 */
interface ChartParts {
  lines: ReturnType<typeof createLine>[];
  strips: ReturnType<typeof buildStrip>[];
  focus: object | null;
  span: object | null;
  bands: { kind: "stockout" | "gap"; label: string }[];
}

function buildLegend({ lines, strips, focus, span, bands }: ChartParts): SnippetLegendEntry[] {
  // Lines are sorted with context first for drawing. Reversing them puts the main ones at the top
  // of the legend.
  const legend = lines.toReversed().map(({ key, label, style, onAxis, clipped }): SnippetLegendEntry => {
    // Both notes can apply, as in "own scale, spikes cut off". Without any, the `note` property is
    // left out instead of being empty.
    const note = [!onAxis && "own scale", clipped && "spikes cut off"].filter(Boolean).join(", ");
    return { kind: "line", key, label, style, ...(note && { note }) };
  });
  for (const { key, label } of strips) legend.push({ kind: "strip", key, label });
  if (focus) legend.push({ kind: "focus", key: "focus", label: "Flagged moment" });
  if (span) legend.push({ kind: "span", key: "span", label: "Event span" });
  // The index keeps keys unique when two bands have the same label.
  for (const [i, { kind, label }] of bands.entries())
    legend.push({ kind: "band", key: `band${i}`, label, band: kind });
  return legend;
}

/**
 * The anchors make the outer labels grow inwards from the edges. The length in days is passed
 * along for the label text.
 */
const buildTimeTicks = ({ start, end, toX }: Frame) =>
  (["start", "middle", "end"] as const).map((anchor, i) => {
    const time = start + (i * (end - start)) / 2;
    return { x: roundTenth(toX(time)), label: snippetTimeTick(time, (end - start) / DAY_MS), anchor };
  });

/**
 * Counts get whole numbers: a range up to 5.4 gives 0, 3 and 5. Other units get ticks a little
 * inside the range: 18.84 to 21.16 gives about 19.07, 20 and 20.93.
 */
const getTickValues = ({ lo, hi }: ValueRange, unit: string) =>
  unit === "count"
    ? [0, Math.round(hi / 2), Math.floor(hi)].filter((value) => value >= lo && value <= hi)
    : [0.1, 0.5, 0.9].map((share) => lo + share * (hi - lo));

/**
 * Draws a bar for each stretch in which the flag is 1. A 0 or a null ends it.
 */
function buildStrip({ key, label, role, points }: SnippetSeries, y: number, { start, end, toX }: Frame) {
  const rects: { x: number; w: number }[] = [];
  getPointsWithin(points, start, end).forEach(([at, value], i, all) => {
    if (value !== 1) return;
    // The last reading applies until the end of the period.
    const nextTime = all[i + 1]?.[0] ?? end;
    const x = toX(at);
    // Keeps a very short stretch visible.
    const right = Math.max(x + 1.5, toX(nextTime));
    const lastRect = rects.at(-1);
    // Bars less than 2 apart are joined. This compares unrounded positions; rounding happens once,
    // at the end.
    const touchesLastRect = lastRect && x < lastRect.x + lastRect.w + 2;
    if (touchesLastRect) lastRect.w = Math.max(lastRect.w, right - lastRect.x);
    else rects.push({ x, w: right - x });
  });
  return {
    key,
    label,
    role,
    y,
    h: 5,
    rects: rects.map(({ x, w }) => ({ x: roundTenth(x), w: roundTenth(w) })),
  };
}

/**
 * Returns where to shade the flagged period. Returns null if the shading would be barely visible, or would cover almost
 * the whole chart.
 */
function getFlaggedSpan({ bands }: IpRiskSnippet, { plot, toX }: Frame) {
  // Uses the first flag band. `pickSnippetBands` skips this kind, so it isn't drawn twice.
  const band = bands.find(({ kind }) => kind === "flag");
  if (!band) return null;
  const x = toX(parseIpRiskTime(band.from));
  const w = toX(parseIpRiskTime(band.to)) - x;
  // `toX` clamps both ends, so this measures the part inside the period. In a plot that is 312
  // wide, the width has to be at least 3 and below 265.2.
  return w >= 3 && w < 0.85 * (plot.x1 - plot.x0)
    ? { x: roundTenth(x), w: roundTenth(w), label: band.label }
    : null;
}

/**
 * Folded markers, other markers and hidden bands can share a label, and are then added up. Zero
 * counts are dropped, so callers can pass them without checking. The largest count comes first.
 */
const sumByLabel = (counts: HiddenMarkers[]) =>
  [...Map.groupBy(counts, ({ label }) => label)]
    .map(([label, group]) => ({ label, count: sumBy(group, ({ count }) => count) }))
    .filter(({ count }) => count > 0)
    .sort((a, b) => b.count - a.count);
