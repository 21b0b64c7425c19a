import type { OfferLimits, OfferPayload } from "#core/api/records/listings.ts";
import { formatCurrency } from "#ui/format.ts";

/** A SKU's limits stand in a new offer too, but for one that its price lies beyond. */
export function limitsInForce(
  offer: Pick<OfferPayload, "price" | keyof OfferLimits>,
  before: OfferLimits | null = null,
): OfferLimits {
  // Nothing lies beyond a price that isn't typed yet.
  const price = Number.parseFloat(offer.price);
  const { min_price = null, max_price = null, map_price = null } = before ?? {};
  return {
    min_price: offer.min_price || (Number(min_price) > price ? null : min_price),
    max_price: offer.max_price || (Number(max_price) < price ? null : max_price),
    map_price: offer.map_price || map_price,
  };
}

const SIDES = [
  ["min_price", "min", "below"],
  ["max_price", "max", "above"],
] as const;

/** Says of a SKU's limits that end with a new offer why they do. */
export const endedLimits = (
  before: OfferLimits | null = null,
  held: OfferLimits,
  currency?: string | null,
): Partial<Record<keyof OfferLimits, string>> =>
  Object.fromEntries(
    SIDES.filter(([name]) => before?.[name] && !held[name]).map(([name, limit, side]) => [
      name,
      `No ${limit} is set: the price is ${side} the old one of ${formatCurrency(before?.[name], currency)}.`,
    ]),
  );
