import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { parseServerTime } from "#shared/format.ts";
import { readNumber } from "#ui/controls/typed-number.ts";

/** Keepa counts time in minutes from here. */
export const KEEPA_EPOCH = Date.UTC(2011, 0, 1);

export const KEEPA_UNIT_SUFFIXES: Partial<Record<string, string>> = {
  minutes: "date",
  cents: "$",
  rating: "★",
  percent: "%",
  grams: "g",
  mm: "mm",
  rank: "rank",
  count: "#",
};

/** The decimals of a typed value that its stored whole number holds. */
const DECIMALS: Partial<Record<string, number>> = { cents: 2, rating: 1 };

const utcDay = (time: number): string | undefined => new Date(time).toJSON()?.slice(0, 10);

function parseMinutes(text: string): number | null {
  const day = text.slice(0, 10);
  const time = parseServerTime(text);
  // `Date.parse` makes a date of nearly anything, February 30 too.
  if (Number.isNaN(time) || utcDay(Date.parse(day)) !== day) return null;
  return Math.floor((time - KEEPA_EPOCH) / MINUTE_MS);
}

/** Typed text as the value that Keepa stores, or null when it can't be read. */
export function parseKeepaValue(unit: string, text: string): number | null {
  if (unit === "minutes") return parseMinutes(text.trim());
  const number = readNumber(text, "$", ",");
  if (number === null || unit === "float") return number;
  // In binary 1.005 × 100 lies just below the half.
  return Math.round(Number((number * 10 ** (DECIMALS[unit] ?? 0)).toPrecision(15)));
}

export function formatKeepaValue(unit: string, value: number): string {
  if (unit === "minutes") return utcDay(KEEPA_EPOCH + value * MINUTE_MS) ?? String(value);
  const decimals = DECIMALS[unit];
  return decimals ? (value / 10 ** decimals).toFixed(decimals) : String(value);
}

export const referralFeeLabel = ({
  referral_fee_pct: rate,
}: Pick<KeepaProductAnalysis, "referral_fee_pct">) =>
  typeof rate === "number" && rate > 0 ? `${rate}% (product's rate)` : "Product's rate";

export const percentInputValue = (text: string): string | null =>
  text.trim().replace(/%$/, "").trim() || null;
