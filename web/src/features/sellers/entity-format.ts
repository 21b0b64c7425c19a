import { API_CONFIG } from "#core/api/config.ts";
import type { Decimal } from "#core/api/records/common.ts";
import { formatCurrency, formatInteger, formatPercent, toNumberOrNull, yesNo } from "#shared/format.ts";

export const UNKNOWN_TEXT = "Unknown";

type Figure = Decimal | null | undefined;

/** Formats an amount for a table row, without thousands separators, as in "$1234.50". */
export function formatDollarsOr(value: Figure, fallback = "—"): string {
  const amount = toNumberOrNull(value);
  return amount === null ? fallback : `$${amount.toFixed(2)}`;
}

export const formatPercentOr = (value: Figure, digits = 0, fallback = "—") =>
  formatPercent(value, digits) ?? fallback;

/** Formats an amount with thousands separators, as in "$1,234.50". */
export const formatMoneyOrUnknown = (value: Figure) => formatCurrency(value) ?? UNKNOWN_TEXT;

export const formatPercentOrUnknown = (value: Figure, digits = 0) =>
  formatPercentOr(value, digits, UNKNOWN_TEXT);

export function countOrUnknown(value: Figure, suffix = ""): string {
  const count = formatInteger(value);
  return count === null ? UNKNOWN_TEXT : count + suffix;
}

export const formatCountOrUnknown = (value: Figure) => countOrUnknown(value);

export const fbaText = (hasFba: boolean | null | undefined) => yesNo(hasFba) ?? UNKNOWN_TEXT;

export function formatRankOrUnknown(value: Figure): string {
  const rank = formatInteger(value);
  return rank === null ? UNKNOWN_TEXT : `#${rank}`;
}

const FULFILLMENT_LABELS = new Map<unknown, string>([
  ["FBA", "FBA"],
  ["FBM", "Merchant"],
  ["AMZ", "Amazon"],
  ["BOTH", "FBA and merchant"],
]);

export const fulfillmentLabel = (code: string | null | undefined) =>
  FULFILLMENT_LABELS.get(code) ?? UNKNOWN_TEXT;

/** Returns the URL of a product image. Keepa only provides an image ID, while other sources provide the URL. */
export function productImageUrl(image: unknown): string | undefined {
  if (typeof image !== "string" || !image) return undefined;
  return /^(http|data:)/.test(image) ? image : `https://${API_CONFIG.productImageHost}/images/I/${image}`;
}

/** Keeps the decimals that the service sent. Returns null for a missing value. */
export const formatExactPercent = (value: Figure) => (toNumberOrNull(value) === null ? null : `${value}%`);
