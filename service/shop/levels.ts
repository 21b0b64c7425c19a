/** Converts the world's prices, which are for new units on Amazon.com, to a SKU's marketplace and condition. */
import type { Marketplace } from "#service/kernel/workspace.ts";
import { type Grade, PRICE_SHARE_BY_GRADE } from "#service/world/market.ts";
import type { Sku } from "./sku.ts";

const PRICE_FACTOR_BY_CURRENCY: Partial<Record<string, number>> = { EUR: 0.94, CAD: 1.36 };

const GRADE_BY_CONDITION: Partial<Record<string, Grade>> = {
  used_like_new: "mint",
  used_very_good: "very_good",
  used_good: "good",
  used_acceptable: "acceptable",
};

/** The local price of something that costs 1 dollar on Amazon.com. */
export const getMarketplacePriceFactor = ({ currency }: Marketplace) =>
  PRICE_FACTOR_BY_CURRENCY[currency] ?? 1;

export const getGrade = ({ condition }: Sku) => GRADE_BY_CONDITION[condition];

/**
 * Whether other sellers compete with this SKU. Nobody competes with collectible and refurbished units, because the
 * world has no such offers.
 */
export const hasRivals = (sku: Sku) => sku.condition === "new_new" || getGrade(sku) !== undefined;

export function getPriceFactor(sku: Sku): number {
  const grade = getGrade(sku);
  return getMarketplacePriceFactor(sku.marketplace) * (grade ? PRICE_SHARE_BY_GRADE[grade] : 1);
}
