/*
 * Turns the raw fields of a competition result into the words, levels and lookups that the panels
 * display. The functions are pure and hold no state. Unknown values stay null or become an
 * explicit phrase, so that they can't be mistaken for zero.
 */
import type { CompetitionResult, FeaturedShare } from "#core/api/records/market.ts";
import { clampPercent } from "#shared/arithmetic.ts";
import { formatCurrency, formatPercent } from "#shared/format.ts";

const LEVELS = {
  light: { level: 1, word: "Light", tone: "pass", verdict: "Light competition on this listing" },
  moderate: { level: 2, word: "Moderate", tone: "warn", verdict: "Moderate competition on this listing" },
  crowded: {
    level: 3,
    word: "Crowded",
    tone: "fail",
    verdict: "Crowded listing: hard to win the Featured Offer",
  },
} as const;

/** Expects the exact score, not the rounded one that is displayed. */
export function competitionLevel(score: number) {
  // Each bound belongs to the higher level. A score of 6.46 is displayed as 6.5 but is still
  // moderate, so a rounded argument would give the wrong level.
  if (score >= 6.5) return LEVELS.crowded;
  return score >= 3.5 ? LEVELS.moderate : LEVELS.light;
}

export const NOT_GIVEN_REASON = "Amazon didn't give this for the offer";

const FULFILLMENT_WORDS = new Map([
  ["FBM", "Merchant"],
  ["AMZ", "Amazon"],
]);

/**
 * A code without an entry, such as FBA, is shown as it is.
 */
export const fulfillmentWord = (code: string) => FULFILLMENT_WORDS.get(code) ?? code;

/**
 * Returns null for an unknown value if `formatPercent` does, which lets callers add their own
 * fallback with `??`. Zero never gets a plus.
 */
export function formatTrendPercent(value: number | null, { showsPlus = false } = {}): string | null {
  const text = formatPercent(value);
  return text && showsPlus && Number(value) > 0 ? `+${text}` : text;
}

/**
 * Zero is a known count: 0 and null give "0 FBA · Unknown merchant".
 */
export const formatOfferChannels = ({
  fba_offers: fba,
  fbm_offers: fbm,
}: Pick<CompetitionResult, "fba_offers" | "fbm_offers">) =>
  fba == null && fbm == null
    ? "FBA / merchant split unknown"
    : `${fba ?? "Unknown"} FBA · ${fbm ?? "Unknown"} merchant`;

/** Returns the total number of offers if Amazon's list is truncated, or else null. */
export const getTruncatedTotal = ({ offers_complete, total_offers }: CompetitionResult) =>
  offers_complete === false ? (total_offers ?? null) : null;

const lowestPricesLine = ({ lowest_fba_price: fba, lowest_fbm_price: fbm }: CompetitionResult) =>
  `Lowest FBA ${formatCurrency(fba) ?? "none"} · lowest merchant ${formatCurrency(fbm) ?? "none"}`;

/**
 * A truncated list without a known total gets only the price line, because `getTruncatedTotal`
 * returns null for it too.
 */
export function describeOffers(result: CompetitionResult): string {
  const total = getTruncatedTotal(result);
  const prices = `${lowestPricesLine(result)}.`;
  return total === null
    ? prices
    : `Amazon returned ${result.offers.length} of ${total} offers (its API lists only the lowest-priced 20). ${prices}`;
}

/** `data_status` is missing if Amazon didn't return the offers. */
export const explainNoOffers = ({ data_status, notes }: CompetitionResult) =>
  data_status
    ? "Amazon lists no new offers for this product right now."
    : (notes[0] ?? "Current offers aren't available right now.");

/**
 * Null is allowed as a key so that offers without a seller ID can be looked up directly;
 * `featuredShareBySeller` never stores one.
 */
export type ShareMap = ReadonlyMap<string | null, { share: number; observations: number }>;

export const featuredShareBySeller = (shares: readonly FeaturedShare[]): ShareMap =>
  new Map(
    shares
      .filter(({ seller_id }) => seller_id)
      .map(({ seller_id, share_pct, observations }) => [
        seller_id,
        { share: clampPercent(share_pct), observations },
      ]),
  );
