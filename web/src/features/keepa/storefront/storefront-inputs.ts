import type { KeepaStorefrontCriterion, KeepaStorefrontRequest } from "#core/api/records/keepa.ts";
import { parseFilterNumber } from "../filter-number.ts";

export const STOREFRONT_CRITERIA_FIELDS: readonly [KeepaStorefrontCriterion, string][] = [
  ["min_price", "Buy Box, at least ($)"],
  ["max_price", "Buy Box, at most ($)"],
  ["max_bsr", "Sales rank, at most"],
  ["max_offers", "Offers, at most"],
  ["min_monthly_sold", "Bought / month, at least"],
  ["max_volatility_pct", "90-day volatility, at most (%)"],
  ["max_amazon_presence_pct", "Amazon presence, at most (%)"],
];

/** The inputs as typed. */
export interface StorefrontInputs {
  seller: string;
  limit: number;
  filters: Partial<Record<KeepaStorefrontCriterion, string>>;
}

/** Returns only the filters that are filled in, or null if there are none. */
export function parseCriteria(filters: StorefrontInputs["filters"]): KeepaStorefrontRequest["criteria"] {
  const filledKeys = STOREFRONT_CRITERIA_FIELDS.map(([key]) => key).filter((key) => filters[key]?.trim());
  if (filledKeys.length === 0) return null;
  return Object.fromEntries(filledKeys.map((key) => [key, parseFilterNumber(filters[key]!)]));
}

/** Accepts a seller ID, or a URL that contains one. */
export const isStorefrontSellerInput = (text: string) =>
  /^A[A-Z0-9]{12,15}$/.test(text.trim()) || /[?&](seller|me|merchant)=A[A-Z0-9]{12}/i.test(text);
