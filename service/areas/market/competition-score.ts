/*
 * Turns what is known about a listing's offers into one competition score. Six factors each pair a
 * weight and an explanation with a raw value and a function that turns this value into points and
 * a display text. A null value means that there is no data for the factor, so it must stay
 * distinct from a real zero. The weights add up to 1.
 */
import type { FeaturedShare } from "#core/api/records/market.ts";
import { calculateScore, scoreFactor } from "#service/areas/research/factor-score.ts";
import type { Offer } from "#service/world/world.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCount } from "#shared/format.ts";

/**
 * After a single observation, one seller could hold 100% and get the full 10 points, so the top
 * holder only counts from three observations on.
 */
const MIN_OBSERVATIONS = 3;

interface CompetitionData {
  /** The Featured Offer comes first. Null if Amazon didn't return the offers. */
  offers: readonly Offer[] | null;
  /** Largest first. The one without a seller ID is for the times without a Featured Offer. */
  shares: readonly FeaturedShare[];
  volatility: number | null;
  sellerTrend: number | null;
}

/** Rates how hard it is to win the Featured Offer. 10 is the hardest. */
export function calculateCompetitionScore({ offers, shares, volatility, sellerTrend }: CompetitionData) {
  // Null offers give null, but an empty list gives 0, so the Amazon factor then says “Doesn't sell
  // it” instead of having no data.
  const countOffers = (matches: (offer: Offer) => boolean) => offers?.filter(matches).length ?? null;
  const observations = sumBy(shares, (it) => it.observations);
  // This is the largest share held by a seller only because `shares` is sorted. The entry for
  // times without a Featured Offer is skipped.
  const topHolder = shares.find(({ seller_id }) => seller_id !== null);
  // The 0 is only used when there are no offers to compare with it. At a featured price of 20.00,
  // other prices up to 21.00 count as close.
  const featuredPrice = offers?.[0]?.price ?? 0;
  const createFactor = (key: string, label: string, weight: number, explanation: string) => ({
    key,
    label,
    weight,
    explanation,
  });
  // For example, 6 offers give 4 points, a volatility of 10% gives 6, and a seller trend of +20%
  // gives 7. An unchanged seller count gives the middle value, 5.
  return calculateScore(
    [
      scoreFactor(
        createFactor("offers", "Number of offers", 0.3, "More sellers share the same buyers."),
        offers?.length ?? null,
        (count) => [count / 1.5, formatCount(count, "offer")],
      ),
      scoreFactor(
        createFactor(
          "amazon",
          "Amazon on the listing",
          0.25,
          "Amazon rarely leaves the Featured Offer to others.",
        ),
        countOffers(({ fulfillment }) => fulfillment === "AMZ"),
        (count) => (count > 0 ? [10, "Sells it"] : [0, "Doesn't sell it"]),
      ),
      scoreFactor(
        createFactor(
          "close",
          "Close FBA prices",
          0.2,
          "FBA offers within 5% of the Featured Offer compete for it.",
        ),
        countOffers(({ fulfillment, price }) => fulfillment !== "FBM" && price <= 1.05 * featuredPrice),
        (count) => [2 * count, formatCount(count, "offer")],
      ),
      scoreFactor(
        createFactor(
          "holder",
          "Top holder",
          0.1,
          "A seller who keeps the Featured Offer is hard to displace.",
        ),
        observations >= MIN_OBSERVATIONS ? (topHolder?.share_pct ?? null) : null,
        (share) => [share / 10, `${share}%`],
      ),
      scoreFactor(
        createFactor(
          "volatility",
          "Price volatility",
          0.1,
          "Prices that move a lot point to sellers undercutting each other.",
        ),
        volatility,
        (percent) => [0.6 * percent, `${percent}%`],
      ),
      scoreFactor(
        createFactor("trend", "Seller-count trend", 0.05, "Listings get harder to win as more sellers join."),
        sellerTrend,
        (percent) => [5 + percent / 10, `${percent}%`],
      ),
    ],
    "Factors without data are left out, and the others weigh more.",
  );
}
