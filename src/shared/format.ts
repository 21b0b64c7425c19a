type Time = string | number | null | undefined;

const LOCALE = "en-US";

/** Caches formatters, because creating one is slow. */
function memoize<K extends string | number, Formatter>(
  createFormatter: (key: K) => Formatter,
): (key: K) => Formatter {
  const formatters = new Map<K, Formatter>();
  return (key) => {
    let formatter = formatters.get(key);
    if (!formatter) {
      formatter = createFormatter(key);
      formatters.set(key, formatter);
    }
    return formatter;
  };
}

const getCurrencyFormatter = memoize(
  (currency: string) =>
    new Intl.NumberFormat(LOCALE, { style: "currency", currency, signDisplay: "negative" }),
);
const getDecimalFormatter = memoize(
  (digits: number) =>
    new Intl.NumberFormat(LOCALE, { maximumFractionDigits: digits, signDisplay: "negative" }),
);
const getCompactFormatter = memoize(
  (locale: string) => new Intl.NumberFormat(locale, { notation: "compact", maximumFractionDigits: 1 }),
);
const getRelativeFormatter = memoize(
  (locale: string) => new Intl.RelativeTimeFormat(locale, { numeric: "auto" }),
);
const TIME_STYLES = {
  day: { month: "short", day: "numeric" },
  date: { dateStyle: "medium" },
  time: { dateStyle: "medium", timeStyle: "short" },
  long: { dateStyle: "long", timeStyle: "short" },
} as const;
const getTimeFormatter = memoize(
  (style: keyof typeof TIME_STYLES) =>
    new Intl.DateTimeFormat(LOCALE, { ...TIME_STYLES[style], timeZone: "UTC" }),
);

export function toNumberOrNull(value: unknown): number | null {
  if (value === null || value === undefined || (typeof value === "string" && !value.trim())) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** Returns "XXX" for an invalid code, because `Intl` would throw. `Intl` shows "XXX" as "¤". */
export function toCurrencyCode(currency?: string | null): string {
  const code = currency || "USD";
  return /^[a-z]{3}$/i.test(code) ? code : "XXX";
}

/** For example, "$", "€" or "CA$". */
export const getCurrencySymbol = (currency?: string | null): string =>
  getCurrencyFormatter(toCurrencyCode(currency))
    .format(0)
    .replace(/[\d.\s]/g, "");

const getUnitFormatter = memoize(
  (currency: string) =>
    new Intl.NumberFormat(LOCALE, {
      style: "currency",
      currency,
      currencyDisplay: "name",
      maximumFractionDigits: 0,
    }),
);

/** For example, "dollar" or "euro". Canadian dollars are "dollar" too. */
export const getCurrencyUnit = (currency?: string | null): string =>
  getUnitFormatter(toCurrencyCode(currency)).format(1).replace(/.*\s/, "");

export function formatCurrency(value: unknown, currency?: string | null): string | null {
  const amount = toNumberOrNull(value);
  return amount === null ? null : getCurrencyFormatter(toCurrencyCode(currency)).format(amount);
}

/** Expects a percentage, not a fraction: 12.3 becomes "12.3%". */
export function formatPercent(value: unknown, decimals = 1): string | null {
  const percent = toNumberOrNull(value);
  if (percent === null) return null;
  const text = percent.toFixed(decimals);
  return `${Number(text) === 0 ? text.replace("-", "") : text}%`;
}

export function formatInteger(value: unknown): string | null {
  const number = toNumberOrNull(value);
  return number === null ? null : getDecimalFormatter(0).format(Math.round(number));
}

export function formatDecimal(value: unknown, decimals = 1): string | null {
  const number = toNumberOrNull(value);
  return number === null ? null : getDecimalFormatter(decimals).format(number);
}

/** For example, "1.5K" or "3M". */
export const formatCompact = (value: number): string => getCompactFormatter(LOCALE).format(value);

const ZONELESS_TIME = /^\d{4}-\d{2}-\d{2}T\d(?!.*(?:z|[+-]\d{2}:?\d{2})$)/i;

/** Treats times without a time zone as UTC, because the service uses UTC. */
export function parseServerTime(time: string): number {
  const trimmed = time.trim();
  return Date.parse(ZONELESS_TIME.test(trimmed) ? `${trimmed}Z` : time);
}

const AGE_UNITS = [
  { below: 3600, seconds: 60, unit: "minute" },
  { below: 86_400, seconds: 3600, unit: "hour" },
  { below: 2_592_000, seconds: 86_400, unit: "day" },
  { below: 31_536_000, seconds: 2_592_000, unit: "month" },
  { below: Number.POSITIVE_INFINITY, seconds: 31_536_000, unit: "year" },
] as const;

export function formatRelativeTime(time: string | null | undefined, now = Date.now()): string | null {
  const seconds = time ? Math.round((parseServerTime(time) - now) / 1000) : Number.NaN;
  if (Number.isNaN(seconds)) return null;
  const age = Math.abs(seconds);
  if (age < 45) return "just now";
  const ageUnit = AGE_UNITS.find(({ below }) => age < below)!;
  return getRelativeFormatter(LOCALE).format(Math.round(seconds / ageUnit.seconds), ageUnit.unit);
}

/**
 * Returns the local date and time as if they were in UTC, for formatters that use UTC. NaN if there is no
 * time.
 */
export function toLocalTimeAsUtc(time: Time): number {
  const date = new Date(time ?? Number.NaN);
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), date.getHours(), date.getMinutes());
}

function formatTime(style: keyof typeof TIME_STYLES, time: Time): string | null {
  if (time === null || time === undefined || time === "") return null;
  // Convert the time first, because a formatter keeps the time zone in which it was created, even if the
  // computer's changes.
  const localTime = toLocalTimeAsUtc(time);
  return Number.isNaN(localTime) ? null : getTimeFormatter(style).format(localTime);
}

/**
 * Adds midnight to a date without a time, such as "2026-03-09". Otherwise, `Date` would use midnight in UTC,
 * which can be a different day in the local time zone.
 */
export const toLocalMidnight = (time: Time) =>
  typeof time === "string" && time.length === 10 ? `${time}T00:00` : time;

/** For example, "Mar 9". Use it where the year is obvious. */
export const formatDay = (time: Time) => formatTime("day", toLocalMidnight(time));

export const formatDate = (time: Time) => formatTime("date", toLocalMidnight(time));

export const formatDateTime = (time: Time) => formatTime("time", time);

export const formatDateTimeLong = (time: Time) => formatTime("long", time);

/** Turns a key from the service into a label: "margin_pct" becomes "Margin %". */
export function humanizeLabel(key: string): string {
  const label = key.replaceAll("_", " ").replace(/\bpct\b/g, "%");
  return capitalize(label.trim());
}

export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

export const pluralize = (count: number, noun: string): string => (count === 1 ? noun : `${noun}s`);

/** For example, "1 product" or "2 products". */
export const formatCount = (count: number, noun: string): string =>
  `${formatInteger(count)} ${pluralize(count, noun)}`;

/** For example, "A, B, C, D, E and 3 more". */
export const formatNames = (names: readonly string[]) =>
  names.slice(0, 5).join(", ") + (names.length > 5 ? ` and ${formatInteger(names.length - 5)} more` : "");

export const describeUnreadColumns = (headings: readonly string[]) =>
  `Some columns weren't read: ${formatNames(headings)}. If you need them, name them as in the template.`;

export function formatBytes(count: number): string {
  if (count < 1024) return `${count} B`;
  if (count < 1024 ** 2) return `${(count / 1024).toFixed(1)} KB`;
  return `${(count / 1024 ** 2).toFixed(1)} MB`;
}

export const isAsin = (text: string): boolean => /^B0[A-Z0-9]{8}$/i.test(text.trim());

/** Joins the parts that aren't empty with a middle dot. */
export const joinWithDots = (...parts: (string | false | null | undefined)[]) =>
  parts.filter(Boolean).join(" · ");

export function yesNo(value: boolean | null | undefined) {
  if (value == null) return null;
  return value ? "Yes" : "No";
}

export const MONTH_NAMES = "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split(" ");

export function ensureFullStop(text?: string | null): string {
  const trimmed = text?.trim() ?? "";
  const needsFullStop = trimmed !== "" && !/[.!?]$/.test(trimmed);
  return needsFullStop ? `${trimmed}.` : trimmed;
}
