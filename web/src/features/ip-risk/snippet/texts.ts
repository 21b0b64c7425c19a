/** The text on and below a small chart. Times are in the user's time zone. */
import type { HiddenMarkers, IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { formatDate, formatInteger } from "#shared/format.ts";
import { parseIpRiskTime } from "../wording/times.ts";
import { isFlag, pickSnippetSeries } from "./series.ts";
import { stepValueAt } from "./step-points.ts";

/**
 * Keys must match the incoming plural labels exactly. A label that isn't listed is used unchanged,
 * even for a count of 1.
 */
const FOLDED_SINGULARS: Partial<Record<string, string>> = {
  stockouts: "stockout",
  "data gaps": "data gap",
  "other flagged moments": "other flagged moment",
  "Amazon entries and exits": "Amazon entry or exit",
  "variation changes": "variation change",
  "other marked changes": "other marked change",
};

const formatLocalTime = (time: number, options: Intl.DateTimeFormatOptions) =>
  new Date(time).toLocaleString("en-US", { month: "short", ...options });

/**
 * Long spans show month and year, such as "Mar 2024". Shorter ones show month and day, and the
 * hour is added only below 3 days; passing undefined leaves it out.
 */
export function snippetTimeTick(time: number, spanDays: number): string {
  if (spanDays > 400) return formatLocalTime(time, { year: "numeric" });
  return formatLocalTime(time, { day: "numeric", hour: spanDays < 3 ? "numeric" : undefined });
}

const snippetMoment = (time: string) =>
  formatLocalTime(parseIpRiskTime(time), { day: "numeric", hour: "numeric", minute: "2-digit" });

/**
 * A missing price reads "none", while other units read "no data". Units other than price and rank
 * are rounded to a whole number.
 */
function snippetValueText(value: number | null | undefined, unit: string): string {
  if (value === null || value === undefined) return unit === "price" ? "none" : "no data";
  if (unit === "price") return `$${value.toFixed(2)}`;
  return unit === "rank" ? `#${formatInteger(value)}` : `${Math.round(value)}`;
}

/**
 * Shortens large values to fit beside the axis: a price of 1500 becomes "$1.5k", 42.4 becomes
 * "$42" and a rank of 250000 becomes "#250k". Smaller values, such as a price of 7.5, fall through
 * to the full text, "$7.50".
 */
export function snippetAxisValue(value: number, unit: string): string {
  if (unit === "price" && value >= 1000) return `$${(value / 1000).toFixed(1)}k`;
  if (unit === "price" && value >= 10) return `$${value.toFixed(0)}`;
  if (unit === "rank" && value >= 100_000) return `#${Math.round(value / 1000)}k`;
  return snippetValueText(value, unit);
}

const foldedCountText = ({ label, count }: HiddenMarkers) =>
  `${count} ${(count === 1 && FOLDED_SINGULARS[label]) || label}`;

type DescribedEvent = Pick<IpRiskEvent, "title" | "start" | "snippet">;

/** Describes what changed at the marked moment, and what the chart leaves out. */
export function snippetCaption(
  event: DescribedEvent,
  { focus, hiddenMarkers }: { focus: { at: string } | null; hiddenMarkers: HiddenMarkers[] },
): string {
  const startsBeforeChart = parseIpRiskTime(event.start) < parseIpRiskTime(event.snippet.from);
  // Parts that don't apply are null or false and are filtered out, so the caption is an empty
  // string if none applies.
  return [
    focus && describeChange(event, focus.at),
    startsBeforeChart && `The pattern began ${snippetMoment(event.start)}; the chart shows its latest part.`,
    hiddenMarkers.length > 0 &&
      `Also in this window, not drawn: ${hiddenMarkers.map(foldedCountText).join(", ")}.`,
  ]
    .filter(Boolean)
    .join(" ");
}

/**
 * Returns null if the chart has no primary series with values, since a flag series alone has no
 * amount to compare.
 */
function describeChange({ snippet, start }: DescribedEvent, at: string): string | null {
  const mainSeries = pickSnippetSeries(snippet).find(
    (series) => series.role === "primary" && !isFlag(series),
  );
  if (!mainSeries) return null;
  const [startTime, markedTime] = [parseIpRiskTime(start), parseIpRiskTime(at)];
  // The change is described as a period only if it starts inside the chart and before the marked
  // moment. Otherwise, the text compares the values just before and at that moment.
  const isPeriod = startTime >= parseIpRiskTime(snippet.from) && startTime < markedTime;
  const formatValueAt = (time: number) =>
    snippetValueText(stepValueAt(mainSeries.points, time), mainSeries.unit);
  // A point already applies at its own time, so this steps back 1 ms to get the earlier value. If
  // a count goes from 5 to 2 exactly at the marked moment, this reads 5 and `after` reads 2.
  const before = formatValueAt((isPeriod ? startTime : markedTime) - 1);
  const after = formatValueAt(markedTime);
  const markedText = `the marked moment, ${snippetMoment(at)}.`;
  // This compares the formatted texts, so counts of 4.2 and 4.4 both read "4" and are reported as
  // one value, without an arrow.
  if (before === after) return `${mainSeries.label} ${after} at ${markedText}`;
  const changeText = `${mainSeries.label} ${before} → ${after}`;
  return isPeriod
    ? `${changeText} from ${snippetMoment(start)} to ${markedText}`
    : `${changeText} at ${markedText}`;
}

/** Describes the chart for screen readers. */
export function snippetDescription({ title, snippet }: DescribedEvent, flaggedTime: string): string {
  const labels = pickSnippetSeries(snippet).map(({ label }) => label);
  const [from, to] = [snippet.from, snippet.to].map((time) => formatDate(parseIpRiskTime(time)) ?? time);
  return `${title}, flagged ${flaggedTime}. Chart of ${labels.join(", ") || "no series"} from ${from} to ${to}.`;
}
