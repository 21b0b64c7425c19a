/*
 * Turns offer records, percentiles, weights and typed tags into short display text or lists. The
 * helpers share no state, and a null result means there is nothing to show.
 */
import type { ProductOffers } from "#core/api/records/research.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";
import { piecesOf } from "#ui/controls/typed-text.ts";

const AMAZON_SELLER_IDS: readonly unknown[] = ["ATVPDKIKX0DER", "A3P5ROKL5A1OLE"];

/** Returns who holds the Buy Box, such as "you", "Amazon" or "FBA seller". */
export function featuredOfferHolder({ offers }: Pick<ProductOffers, "offers">): string | null {
  const offer = offers?.find(({ is_featured_offer }) => is_featured_offer);
  if (!offer) return null;
  // An own offer wins over the Amazon and channel checks below.
  if (offer.is_own) return "you";
  const isAmazon = offer.fulfillment === "AMZ" || AMAZON_SELLER_IDS.includes(offer.seller_id);
  return isAmazon ? "Amazon" : `${offer.fulfillment || "Another"} seller`;
}

export function channelSplit(
  offers: Pick<ProductOffers, "fba_offer_count" | "fbm_offer_count">,
): string | null {
  const [fba, fbm] = [offers.fba_offer_count, offers.fbm_offer_count].map(formatInteger);
  return fba || fbm ? `${fba ?? "?"} FBA · ${fbm ?? "?"} FBM` : null;
}

export function topPercentText(percentile: unknown): string | null {
  const top = toNumberOrNull(percentile);
  if (top === null) return null;
  // Below 1, one decimal is kept with a floor of 0.1: 0.04 gives "Top 0.1%", 0.97 gives "Top 1%"
  // and 3.6 gives "Top 4%".
  return `Top ${top < 1 ? Number(Math.max(0.1, top).toFixed(1)) : Math.round(top)}%`;
}

/**
 * The weight is a fraction, so 0.25 gives "weight 25%".
 */
export const weightText = (weight: number) => `weight ${Math.round(weight * 100)}%`;

const MOST_TAGS = 20;

/**
 * Repeats are removed before the cut, so they don't use up places.
 */
export const parseNoteTags = (text: string): string[] =>
  [...new Set(piecesOf(text, ","))].slice(0, MOST_TAGS);
