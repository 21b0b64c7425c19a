/*
 * Turns brand figures into display text, with a fallback for missing values in nearly all of the
 * formatters.
 */
import type { BrandRow } from "#core/api/records/brands.ts";
import type { Decimal } from "#core/api/records/common.ts";
import { formatDollarsOr, formatMoneyOrUnknown, UNKNOWN_TEXT } from "#features/sellers/entity-format.ts";
import { formatRelativeTime, joinWithDots } from "#shared/format.ts";

type Amount = Decimal | null | undefined;

export const formatNumberOrUnknown = (value: number | null | undefined) => String(value ?? UNKNOWN_TEXT);

/**
 * The suffix is added only to a known number: 4.25 with "%" ends in "%", but null gives the bare
 * unknown text.
 */
export const formatDecimalOrUnknown = (value: number | null | undefined, suffix = "") =>
  typeof value === "number" ? value.toFixed(1) + suffix : UNKNOWN_TEXT;

export const formatDollarsOrUnknown = (value: Amount) => formatDollarsOr(value, UNKNOWN_TEXT);

/** A price of 0 means that the price is unknown. */
export const priceOrUnknown = (value: Amount) => formatMoneyOrUnknown(value || null);

/**
 * Returns null without a minimum price, so that the caller chooses the fallback text.
 */
export const formatPriceRange = ({ min_price, max_price }: { min_price: Amount; max_price: Amount }) =>
  min_price ? `${formatMoneyOrUnknown(min_price)}–${formatMoneyOrUnknown(max_price)}` : null;

/**
 * Takes a fraction: 0.256 becomes "26%". Null counts as 0.
 */
export const formatCoverage = (coverage: number | null) => `${Math.round(100 * (coverage ?? 0))}%`;

/** Describes a price change in words. Keepa reports a falling price as a positive number. */
export function describePriceChange(percent: number | null | undefined): string {
  if (typeof percent !== "number") return UNKNOWN_TEXT;
  // Without this case, 0 would read as "0.00% pricier".
  if (percent === 0) return "No change";
  // The sign becomes the word: 12.5 gives "12.50% cheaper" and -3 gives "3.00% pricier".
  return `${Math.abs(percent).toFixed(2)}% ${percent > 0 ? "cheaper" : "pricier"}`;
}

export const formatCategories = ({ main_category, primary_subcategory }: BrandRow) =>
  joinWithDots(main_category ?? "Category unknown", primary_subcategory);

export const formatTimeAgo = (time: string | null) => formatRelativeTime(time) ?? "at an unknown time";
