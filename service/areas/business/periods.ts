import { z } from "zod";
import type { LabelledDays } from "#core/api/records/business-analytics.ts";
import { DAY, MONTH_NAME } from "#service/kernel/clock.ts";
import { refuse, refuseField } from "#service/kernel/refusal.ts";
import { type Day, dayText, parseDay } from "#service/shop/days.ts";
import { shortDayLabel } from "#ui/filter/date-range.ts";
import { formatDayRange } from "#ui/money/money.ts";
import { type ChartStep, PROFIT_PERIOD_PRESETS } from "#ui/money/profit-period.ts";

/** A range of days in the marketplace's time zone, including the first and the last. */
export interface Span {
  from: Day;
  to: Day;
  label: string;
}

export const preset = z.enum(["yesterday", ...PROFIT_PERIOD_PRESETS.map(({ value }) => value)]);
export type Preset = z.output<typeof preset>;

const day = z.iso.date("Enter a date as YYYY-MM-DD.").transform(parseDay).nullish();
export const dayFields = { start: day, end: day };

/** The period options of the overview, the product list and the reports. */
export const periodFields = z.object({ period: preset.default("30d"), ...dayFields });

/** The longest custom period. Without a limit, a half-typed year would request centuries of data. */
const LONGEST = { days: 7305, words: "twenty years" };

const dateOf = (day: Day) => new Date(day * DAY);

/** Returns the first day of the month, or of the month that is `months` later. */
function monthStart(day: Day, months = 0): Day {
  const date = dateOf(day);
  return date.setUTCMonth(date.getUTCMonth() + months, 1) / DAY;
}

function presetDays(name: Exclude<Preset, "custom">, today: Day): [from: Day, to: Day] {
  const month = dateOf(today).getUTCMonth();
  const newYear = monthStart(today, -month);
  switch (name) {
    case "today":
      return [today, today];
    case "yesterday":
      return [today - 1, today - 1];
    case "mtd":
      return [monthStart(today), today];
    case "qtd":
      return [monthStart(today, -(month % 3)), today];
    case "ytd":
      return [newYear, today];
    case "last_year":
      return [monthStart(newYear, -12), newYear - 1];
    default:
      return [today - Number.parseInt(name, 10) + 1, today];
  }
}

export const rangeText = ({ from, to }: Omit<Span, "label">) => formatDayRange(dayText(from), dayText(to))!;

export function spanOf(
  { period, start, end }: z.output<typeof periodFields>,
  today: Day,
  place: "query" | "body" = "query",
  longest = LONGEST,
): Span {
  if (period !== "custom") {
    const [from, to] = presetDays(period, today);
    const label = PROFIT_PERIOD_PRESETS.find(({ value }) => value === period)?.label ?? "Yesterday";
    return { from, to, label };
  }
  // Refuses with an error at the field, but only for forms. Other pages would show "query.end: " before the message.
  const refuseAt = (field: string, words: string): never =>
    place === "body" ? refuseField(place, field, words) : refuse(422, words);
  const from = start ?? refuseAt("start", "Choose a start date.");
  const to = end ?? refuseAt("end", "Choose an end date.");
  if (to < from) refuseAt("end", "The end date is before the start date.");
  if (to - from > longest.days) refuseAt("end", `A custom period can be at most ${longest.words}.`);
  return { from, to, label: rangeText({ from, to }) };
}

/** Returns the same date a year earlier. February 29 becomes February 28. */
const yearBefore = (day: Day) =>
  Math.min(monthStart(day, -12) + day - monthStart(day), monthStart(day, -11) - 1);

type Compared = "previous" | "last_year";

/** Returns the matching day in the comparison period. */
const comparedDay = (day: Day, { from, to }: Span, compare: Compared) =>
  compare === "previous" ? day - (to - from + 1) : yearBefore(day);

export const comparedSpan = (span: Span, compare: Compared): Span => ({
  from: comparedDay(span.from, span, compare),
  to: comparedDay(span.to, span, compare),
  label: compare === "previous" ? "Previous period" : "Same period last year",
});

/** Returns the posted part of a period, or the whole period if nothing is posted yet. */
export const postedDays = (span: Span, postedThrough: Day): Span =>
  span.from <= postedThrough && postedThrough < span.to ? { ...span, to: postedThrough } : span;

/**
 * Returns the comparison period for totals. It's only as long as the posted part of the current period. Otherwise,
 * every current period would seem to have declined.
 */
export function likeForLike(span: Span, compare: Compared, postedThrough: Day): Span {
  const whole = comparedSpan(span, compare);
  const posted = postedDays(span, postedThrough);
  return posted === span ? whole : { ...whole, to: Math.min(whole.to, whole.from + posted.to - span.from) };
}

/** Formats a period for file names. */
export const spanInName = ({ from, to }: Span) => `${dayText(from)}-to-${dayText(to)}`;

export const labelledDays = ({ from, to, label }: Span): LabelledDays => ({
  start: dayText(from),
  end: dayText(to),
  label,
});

/** If the data starts during the comparison period, the label names the first day with data. */
export const labelledComparison = (span: Span, postedSince: Day | null) =>
  labelledDays(
    postedSince !== null && span.from < postedSince && postedSince <= span.to
      ? { ...span, label: `${span.label}, from ${shortDayLabel(dayText(postedSince))}` }
      : span,
  );

export interface Bucket extends Span {
  /** Whether the bucket only covers part of its week or month. */
  partial: boolean;
}

const WHOLE: Record<ChartStep, (day: Day) => [first: Day, last: Day]> = {
  day: (day) => [day, day],
  week(day) {
    const monday = day - ((dateOf(day).getUTCDay() + 6) % 7);
    return [monday, monday + 6];
  },
  month: (day) => [monthStart(day), monthStart(day, 1) - 1],
};

/** Labels must be unique within a period, because charts use them as positions. */
const labelOf = (day: Day, step: ChartStep, { from, to }: Omit<Span, "label">) =>
  step === "month" ? MONTH_NAME.format(day * DAY) : shortDayLabel(dayText(day), to - from >= 365);

export function bucketsOf(span: Omit<Span, "label">, step: ChartStep): Bucket[] {
  const buckets: Bucket[] = [];
  for (let from = span.from; from <= span.to; ) {
    const [first, last] = WHOLE[step](from);
    const to = Math.min(last, span.to);
    buckets.push({ from, to, label: labelOf(from, step, span), partial: from > first || to < last });
    from = to + 1;
  }
  return buckets;
}

/**
 * Returns the buckets of the comparison period. Each one matches the bucket at the same position in the period itself,
 * and together they cover every day once.
 */
export function comparedBuckets(span: Span, compare: Compared, step: ChartStep): Bucket[] {
  const firsts = bucketsOf(span, step).map(({ from }) => comparedDay(from, span, compare));
  const { to: end } = comparedSpan(span, compare);
  return firsts.map((from, i) => {
    const to = i + 1 < firsts.length ? firsts[i + 1]! - 1 : end;
    const [first, last] = WHOLE[step](from);
    const partial = from !== first || to !== last;
    const days = { from, to };
    return {
      ...days,
      partial,
      label: step === "month" && partial ? rangeText(days) : labelOf(from, step, span),
    };
  });
}
