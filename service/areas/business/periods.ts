import { z } from "zod";
import type { LabelledPeriod } from "#core/api/records/business-analytics.ts";
import { DAY, MONTH_FORMAT } from "#service/kernel/clock.ts";
import { rejectField, rejectRequest } from "#service/kernel/refusal.ts";
import { type Day, formatDay, parseDay } from "#service/shop/days.ts";
import { shortDayLabel } from "#ui/filter/date-range.ts";
import { formatDayRange } from "#ui/money/money.ts";
import { type ChartStep, PROFIT_PERIOD_PRESETS } from "#ui/money/profit-period.ts";

/** A range of days in the marketplace's time zone, including the first and the last. */
export interface Span {
  from: Day;
  to: Day;
  label: string;
}

export const presetSchema = z.enum(["yesterday", ...PROFIT_PERIOD_PRESETS.map(({ value }) => value)]);
export type Preset = z.output<typeof presetSchema>;

const dateField = z.iso.date("Enter a date as YYYY-MM-DD.").transform(parseDay).nullish();
export const dayFields = { start: dateField, end: dateField };

/** The period options of the overview, the product list and the reports. */
export const periodSchema = z.object({ period: presetSchema.default("30d"), ...dayFields });

/** The longest custom period. Without a limit, a half-typed year would request centuries of data. */
const MAX_PERIOD = { days: 7305, label: "twenty years" };

const toDate = (day: Day) => new Date(day * DAY);

/** Returns the first day of the month, or of the month that is `months` later. */
function getMonthStart(day: Day, months = 0): Day {
  const date = toDate(day);
  return date.setUTCMonth(date.getUTCMonth() + months, 1) / DAY;
}

function getPresetDays(name: Exclude<Preset, "custom">, today: Day): [from: Day, to: Day] {
  const month = toDate(today).getUTCMonth();
  const yearStart = getMonthStart(today, -month);
  switch (name) {
    case "today":
      return [today, today];
    case "yesterday":
      return [today - 1, today - 1];
    case "mtd":
      return [getMonthStart(today), today];
    case "qtd":
      return [getMonthStart(today, -(month % 3)), today];
    case "ytd":
      return [yearStart, today];
    case "last_year":
      return [getMonthStart(yearStart, -12), yearStart - 1];
    default: {
      // The other presets start with their number of days, such as "30d".
      const dayCount = Number.parseInt(name, 10);
      return [today - dayCount + 1, today];
    }
  }
}

export const formatSpan = ({ from, to }: Omit<Span, "label">) =>
  formatDayRange(formatDay(from), formatDay(to))!;

export function resolveSpan(
  { period, start, end }: z.output<typeof periodSchema>,
  today: Day,
  {
    source = "query",
    maxPeriod = MAX_PERIOD,
  }: { source?: "query" | "body"; maxPeriod?: typeof MAX_PERIOD } = {},
): Span {
  if (period !== "custom") {
    const [from, to] = getPresetDays(period, today);
    const label = PROFIT_PERIOD_PRESETS.find(({ value }) => value === period)?.label ?? "Yesterday";
    return { from, to, label };
  }
  // Refuses with an error at the field, but only for forms. Other pages would show "query.end: " before the message.
  const rejectAt = (field: string, message: string): never =>
    source === "body" ? rejectField(source, field, message) : rejectRequest(422, message);
  const from = start ?? rejectAt("start", "Choose a start date.");
  const to = end ?? rejectAt("end", "Choose an end date.");
  if (to < from) rejectAt("end", "The end date is before the start date.");
  if (to - from > maxPeriod.days) rejectAt("end", `A custom period can be at most ${maxPeriod.label}.`);
  return { from, to, label: formatSpan({ from, to }) };
}

/** Returns the same date a year earlier. February 29 becomes February 28. */
function getDayLastYear(day: Day): Day {
  const daysSinceMonthStart = day - getMonthStart(day);
  const lastDayOfMonth = getMonthStart(day, -11) - 1;
  return Math.min(getMonthStart(day, -12) + daysSinceMonthStart, lastDayOfMonth);
}

type ComparisonKind = "previous" | "last_year";

/** Returns the matching day in the comparison period. */
const getComparisonDay = (day: Day, { from, to }: Span, compare: ComparisonKind) =>
  compare === "previous" ? day - (to - from + 1) : getDayLastYear(day);

export const getComparisonSpan = (span: Span, compare: ComparisonKind): Span => ({
  from: getComparisonDay(span.from, span, compare),
  to: getComparisonDay(span.to, span, compare),
  label: compare === "previous" ? "Previous period" : "Same period last year",
});

/** Returns the posted part of a period, or the whole period if nothing is posted yet. */
export const getPostedSpan = (span: Span, lastPostedDay: Day): Span =>
  span.from <= lastPostedDay && lastPostedDay < span.to ? { ...span, to: lastPostedDay } : span;

/**
 * Returns the comparison period for totals. It's only as long as the posted part of the current period. Otherwise,
 * every current period would seem to have declined.
 */
export function getPostedComparisonSpan(span: Span, compare: ComparisonKind, lastPostedDay: Day): Span {
  const fullSpan = getComparisonSpan(span, compare);
  const postedSpan = getPostedSpan(span, lastPostedDay);
  if (postedSpan.to === span.to) return fullSpan;
  const daysAfterStart = postedSpan.to - span.from;
  return { ...fullSpan, to: Math.min(fullSpan.to, fullSpan.from + daysAfterStart) };
}

/** Formats a period for file names. */
export const formatSpanForFilename = ({ from, to }: Span) => `${formatDay(from)}-to-${formatDay(to)}`;

export const toLabelledPeriod = ({ from, to, label }: Span): LabelledPeriod => ({
  start: formatDay(from),
  end: formatDay(to),
  label,
});

/** If the data starts during the comparison period, the label names the first day with data. */
export function toLabelledComparison(span: Span, firstPostedDay: Day | null): LabelledPeriod {
  const startsDuringSpan = firstPostedDay !== null && span.from < firstPostedDay && firstPostedDay <= span.to;
  if (!startsDuringSpan) return toLabelledPeriod(span);
  const label = `${span.label}, from ${shortDayLabel(formatDay(firstPostedDay))}`;
  return toLabelledPeriod({ ...span, label });
}

export interface Bucket extends Span {
  /** Whether the bucket only covers part of its week or month. */
  partial: boolean;
}

const BUCKET_BOUNDS_GETTERS: Record<ChartStep, (day: Day) => [first: Day, last: Day]> = {
  day: (day) => [day, day],
  week(day) {
    const monday = day - ((toDate(day).getUTCDay() + 6) % 7);
    return [monday, monday + 6];
  },
  month: (day) => [getMonthStart(day), getMonthStart(day, 1) - 1],
};

/** Labels must be unique within a period, because charts use them as positions. */
const formatBucketLabel = (day: Day, step: ChartStep, { from, to }: Omit<Span, "label">) =>
  step === "month"
    ? MONTH_FORMAT.format(day * DAY)
    : shortDayLabel(formatDay(day), { withYear: to - from >= 365 });

export function createBuckets(span: Omit<Span, "label">, step: ChartStep): Bucket[] {
  const buckets: Bucket[] = [];
  for (let from = span.from; from <= span.to; ) {
    const [first, last] = BUCKET_BOUNDS_GETTERS[step](from);
    const to = Math.min(last, span.to);
    buckets.push({
      from,
      to,
      label: formatBucketLabel(from, step, span),
      partial: from > first || to < last,
    });
    from = to + 1;
  }
  return buckets;
}

/**
 * Returns the buckets of the comparison period. Each one matches the bucket at the same position in the period itself,
 * and together they cover every day once.
 */
export function createComparisonBuckets(span: Span, compare: ComparisonKind, step: ChartStep): Bucket[] {
  const startDays = createBuckets(span, step).map(({ from }) => getComparisonDay(from, span, compare));
  const { to: end } = getComparisonSpan(span, compare);
  return startDays.map((from, i) => {
    const nextFrom = startDays[i + 1];
    const to = nextFrom === undefined ? end : nextFrom - 1;
    const [first, last] = BUCKET_BOUNDS_GETTERS[step](from);
    const partial = from !== first || to !== last;
    const days = { from, to };
    return {
      ...days,
      partial,
      label: step === "month" && partial ? formatSpan(days) : formatBucketLabel(from, step, span),
    };
  });
}
