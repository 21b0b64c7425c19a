/** The text on and below a small chart. Times are in the user's time zone. */
import type { FoldedMarks, IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { formatDate, formatInteger } from "#shared/format.ts";
import { parseIpRiskTime } from "../wording/times.ts";
import { isFlag, pickSnippetSeries } from "./series.ts";
import { stepValueAt } from "./step-points.ts";

const FOLDED_SINGULARS: Partial<Record<string, string>> = {
  stockouts: "stockout",
  "data gaps": "data gap",
  "other flagged moments": "other flagged moment",
  "Amazon entries and exits": "Amazon entry or exit",
  "variation changes": "variation change",
  "other marked changes": "other marked change",
};

const localTime = (time: number, parts: Intl.DateTimeFormatOptions) =>
  new Date(time).toLocaleString("en-US", { month: "short", ...parts });

export function snippetTimeTick(time: number, spanDays: number): string {
  if (spanDays > 400) return localTime(time, { year: "numeric" });
  return localTime(time, { day: "numeric", hour: spanDays < 3 ? "numeric" : undefined });
}

const snippetMoment = (time: string) =>
  localTime(parseIpRiskTime(time), { day: "numeric", hour: "numeric", minute: "2-digit" });

function snippetValueText(value: number | null | undefined, unit: string): string {
  if (value === null || value === undefined) return unit === "price" ? "none" : "no data";
  if (unit === "price") return `$${value.toFixed(2)}`;
  return unit === "rank" ? `#${formatInteger(value)}` : `${Math.round(value)}`;
}

export function snippetAxisValue(value: number, unit: string): string {
  if (unit === "price" && value >= 1000) return `$${(value / 1000).toFixed(1)}k`;
  if (unit === "price" && value >= 10) return `$${value.toFixed(0)}`;
  if (unit === "rank" && value >= 100_000) return `#${Math.round(value / 1000)}k`;
  return snippetValueText(value, unit);
}

const foldedCountText = ({ label, count }: FoldedMarks) =>
  `${count} ${(count === 1 && FOLDED_SINGULARS[label]) || label}`;

type Told = Pick<IpRiskEvent, "title" | "start" | "snippet">;

/** Describes what changed at the marked moment, and what the chart leaves out. */
export function snippetCaption(
  event: Told,
  { focus, folded }: { focus: { at: string } | null; folded: FoldedMarks[] },
): string {
  const beganEarlier = parseIpRiskTime(event.start) < parseIpRiskTime(event.snippet.from);
  return [
    focus && changeSentence(event, focus.at),
    beganEarlier && `The pattern began ${snippetMoment(event.start)}; the chart shows its latest part.`,
    folded.length > 0 && `Also in this window, not drawn: ${folded.map(foldedCountText).join(", ")}.`,
  ]
    .filter(Boolean)
    .join(" ");
}

function changeSentence({ snippet, start }: Told, at: string): string | null {
  const main = pickSnippetSeries(snippet).find((series) => series.role === "primary" && !isFlag(series));
  if (!main) return null;
  const [began, moment] = [parseIpRiskTime(start), parseIpRiskTime(at)];
  const isStretch = began >= parseIpRiskTime(snippet.from) && began < moment;
  const [before, after] = [(isStretch ? began : moment) - 1, moment].map((time) =>
    snippetValueText(stepValueAt(main.points, time), main.unit),
  );
  const marked = `the marked moment, ${snippetMoment(at)}.`;
  if (before === after) return `${main.label} ${after} at ${marked}`;
  return `${main.label} ${before} → ${after} ${isStretch ? `from ${snippetMoment(start)} to` : "at"} ${marked}`;
}

/** Describes the chart for screen readers. */
export function snippetDescription({ title, snippet }: Told, flagged: string): string {
  const labels = pickSnippetSeries(snippet).map(({ label }) => label);
  const [from, to] = [snippet.from, snippet.to].map((time) => formatDate(parseIpRiskTime(time)) ?? time);
  return `${title}, flagged ${flagged}. Chart of ${labels.join(", ") || "no series"} from ${from} to ${to}.`;
}
