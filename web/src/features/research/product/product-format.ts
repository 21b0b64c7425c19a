/*
 * Turns raw analysis fields into short texts for the product page, and typed text into a list of
 * tags. Where there is nothing to say, the functions return null, so that the caller can leave the
 * text out.
 */
import type { ProductOffers } from "#core/api/records/research.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";
import { splitAndTrim } from "#ui/controls/typed-text.ts";

const AMAZON_SELLER_IDS: readonly unknown[] = ["ATVPDKIKX0DER", "A3P5ROKL5A1OLE"];

/** Returns who holds the Buy Box, such as "you", "Amazon" or "FBA seller". */
export function featuredOfferHolder({ offers }: Pick<ProductOffers, "offers">): string | null {
  const offer = offers?.find(({ is_featured_offer }) => is_featured_offer);
  if (!offer) return null;
  // This comes before the fulfillment check, so the user's own FBA offer gives "you" and not "FBA
  // seller".
  if (offer.is_own) return "you";
  const isAmazon = offer.fulfillment === "AMZ" || AMAZON_SELLER_IDS.includes(offer.seller_id);
  return isAmazon ? "Amazon" : `${offer.fulfillment || "Another"} seller`;
}

export function formatOfferChannels(
  offers: Pick<ProductOffers, "fba_offer_count" | "fbm_offer_count">,
): string | null {
  const [fba, fbm] = [offers.fba_offer_count, offers.fbm_offer_count].map(formatInteger);
  return fba || fbm ? `${fba ?? "?"} FBA · ${fbm ?? "?"} FBM` : null;
}

export function topPercentText(percentile: unknown): string | null {
  const percent = toNumberOrNull(percentile);
  if (percent === null) return null;
  // The minimum of 0.1 prevents "Top 0%": 0.05 becomes 0.1. `Number` drops a trailing zero, so
  // 0.99 goes through "1.0" to 1.
  const roundedPercent = percent < 1 ? Number(Math.max(0.1, percent).toFixed(1)) : Math.round(percent);
  return `Top ${roundedPercent}%`;
}

export const formatFactorWeight = (weight: number) => `weight ${Math.round(weight * 100)}%`;

const MAX_TAGS = 20;

/**
 * Duplicates go before the limit applies, so they don't use up places. The comparison is
 * case-sensitive.
 */
export const parseNoteTags = (text: string): string[] =>
  [...new Set(splitAndTrim(text, ","))].slice(0, MAX_TAGS);
