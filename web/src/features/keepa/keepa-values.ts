import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { parseServerTime } from "#shared/format.ts";
import { parseNumber } from "#ui/controls/typed-number.ts";

/** Keepa stores times as minutes since this date. */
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

/** Keepa stores these values as integers, with this many decimals. */
const DECIMALS: Partial<Record<string, number>> = { cents: 2, rating: 1 };

const toUtcDate = (time: number): string | undefined => new Date(time).toJSON()?.slice(0, 10);

function parseKeepaTime(text: string): number | null {
  const day = text.slice(0, 10);
  const time = parseServerTime(text);
  // Compare the parsed date with the text, because `Date.parse` accepts almost anything, even February 30.
  if (Number.isNaN(time) || toUtcDate(Date.parse(day)) !== day) return null;
  return Math.floor((time - KEEPA_EPOCH) / MINUTE_MS);
}

/** Whether people only type whole numbers in this unit. "1.250" then means 1250. */
export const isWholeUnit = (unit: string) => ["rank", "count", "grams", "mm"].includes(unit);

/** Converts typed text to the value that Keepa stores, or returns null if it's invalid. */
export function parseKeepaValue(unit: string, text: string): number | null {
  if (unit === "minutes") return parseKeepaTime(text.trim());
  const number = isWholeUnit(unit) ? parseNumber(text, "$", ",", ".") : parseNumber(text, "$", ",");
  if (number === null || unit === "float") return number;
  // Remove the floating-point error before rounding: 1.005 × 100 is slightly less than 100.5.
  return Math.round(Number((number * 10 ** (DECIMALS[unit] ?? 0)).toPrecision(15)));
}

export function formatKeepaValue(unit: string, value: number): string {
  if (unit === "minutes") return toUtcDate(KEEPA_EPOCH + value * MINUTE_MS) ?? String(value);
  const decimals = DECIMALS[unit];
  return decimals ? (value / 10 ** decimals).toFixed(decimals) : String(value);
}

export const referralFeeLabel = ({
  referral_fee_pct: rate,
}: Pick<KeepaProductAnalysis, "referral_fee_pct">) =>
  typeof rate === "number" && rate > 0 ? `${rate}% (product's rate)` : "Product's rate";

export const percentInputValue = (text: string): string | null =>
  text.trim().replace(/%$/, "").trim() || null;
