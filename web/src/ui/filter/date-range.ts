import { formatDate, formatDay } from "#shared/format.ts";

/** Days in the user's time zone, as "YYYY-MM-DD". They can be compared as strings. */
export interface DateRange {
  /** Null if the range has no start. */
  from: string | null;
  to: string | null;
}

export const ANY_DATE: DateRange = { from: null, to: null };

export function toCalendarDay(date: Date): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(String);
  return `${year!.padStart(4, "0")}-${month!.padStart(2, "0")}-${day!.padStart(2, "0")}`;
}

/** Returns today, or the day that is this many days from now. */
export function getDayFromNow(days = 0): string {
  const now = new Date();
  return toCalendarDay(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days));
}

/** Returns the start of a day in local time, or null if the day doesn't exist, such as February 30. */
export function parseCalendarDay(text: string): Date | null {
  const trimmed = text.trim();
  if (!/^\d{4}-\d{2}-\d{2}$/.test(trimmed)) return null;
  const [year = 0, month = 0, day = 0] = trimmed.split("-").map(Number);
  const date = new Date(year, month - 1, day);
  return toCalendarDay(date) === trimmed ? date : null;
}

interface Preset {
  label: string;
  /** The arguments are today's year, month (starting at 0) and day. */
  getStart: (year: number, month: number, day: number) => Date;
  /** By default, a range ends today. */
  getEnd?: (year: number) => Date;
}

const PRESETS = {
  today: { label: "Today", getStart: (year, month, day) => new Date(year, month, day) },
  "7d": { label: "Last 7 days", getStart: (year, month, day) => new Date(year, month, day - 6) },
  "30d": { label: "Last 30 days", getStart: (year, month, day) => new Date(year, month, day - 29) },
  "90d": { label: "Last 90 days", getStart: (year, month, day) => new Date(year, month, day - 89) },
  mtd: { label: "Month to date", getStart: (year, month) => new Date(year, month, 1) },
  qtd: { label: "Quarter to date", getStart: (year, month) => new Date(year, month - (month % 3), 1) },
  ytd: { label: "Year to date", getStart: (year) => new Date(year, 0, 1) },
  last_year: {
    label: "Last year",
    getStart: (year) => new Date(year - 1, 0, 1),
    getEnd: (year) => new Date(year - 1, 11, 31),
  },
} satisfies Record<string, Preset>;

export type DateRangePreset = keyof typeof PRESETS;

/** The order in which the presets are shown. If a range matches several of them, it gets the name of the first. */
export const DATE_RANGE_PRESETS = (Object.keys(PRESETS) as DateRangePreset[]).map((value) => ({
  value,
  label: PRESETS[value].label,
}));

export function presetDateRange(preset: DateRangePreset, now = new Date()): DateRange {
  const { getStart, getEnd }: Preset = PRESETS[preset];
  const year = now.getFullYear();
  const start = getStart(year, now.getMonth(), now.getDate());
  const end = getEnd ? getEnd(year) : now;
  return { from: toCalendarDay(start), to: toCalendarDay(end) };
}

export function matchDateRangePreset(range: DateRange, now = new Date()): DateRangePreset | "custom" {
  const match = DATE_RANGE_PRESETS.find(({ value }) => {
    const { from, to } = presetDateRange(value, now);
    return range.from === from && range.to === to;
  });
  return match?.value ?? "custom";
}

export function shortDayLabel(day: string, { withYear = false } = {}): string {
  const date = parseCalendarDay(day);
  if (!date) return day;
  const format = withYear ? formatDate : formatDay;
  return format(date.getTime())!;
}

export function dateRangeLabel(range: DateRange, emptyLabel = "Any date", now = new Date()): string {
  const { from, to } = range;
  if (!from && !to) return emptyLabel;
  const preset = matchDateRangePreset(range, now);
  if (preset !== "custom") return PRESETS[preset].label;

  const withYear = [from, to].some(
    (day) => day && parseCalendarDay(day)?.getFullYear() !== now.getFullYear(),
  );
  const start = from && shortDayLabel(from, { withYear });
  const end = to && shortDayLabel(to, { withYear });
  if (!end) return `From ${start}`;
  if (!start) return `Until ${end}`;
  return from === to ? start : `${start} – ${end}`;
}

/** Returns an error message if two typed days aren't a valid range. Either day can be blank. */
export function validateDateRange(fromText: string, toText: string): string | undefined {
  const from = fromText.trim();
  const to = toText.trim();
  if (from && !parseCalendarDay(from)) return "Enter the start as YYYY-MM-DD.";
  if (to && !parseCalendarDay(to)) return "Enter the end as YYYY-MM-DD.";
  if (from && to && from > to) return "The start is after the end.";
}
