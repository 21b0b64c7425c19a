import type { KeepaStorefrontCriterion, KeepaStorefrontRequest } from "#core/api/records/keepa.ts";
import { type FilterKind, parseFilterNumber } from "../filter-number.ts";

export const STOREFRONT_CRITERIA_FIELDS: readonly [
  KeepaStorefrontCriterion,
  label: string,
  kind?: FilterKind,
][] = [
  ["min_price", "Buy Box, at least ($)", "price"],
  ["max_price", "Buy Box, at most ($)", "price"],
  ["max_bsr", "Sales rank, at most", "count"],
  ["max_offers", "Offers, at most", "count"],
  ["min_monthly_sold", "Bought / month, at least", "count"],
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
  const filledFields = STOREFRONT_CRITERIA_FIELDS.filter(([key]) => filters[key]?.trim());
  if (filledFields.length === 0) return null;
  return Object.fromEntries(
    filledFields.map(([key, , kind]) => [key, parseFilterNumber(filters[key]!, kind)]),
  );
}

/** Accepts a seller ID, or a URL that contains one. */
export const isStorefrontSellerInput = (text: string) =>
  /^A[A-Z0-9]{12,15}$/.test(text.trim()) || /[?&](seller|me|merchant)=A[A-Z0-9]{12}/i.test(text);
