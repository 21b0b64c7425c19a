/** Lists who sold the product in the checked period, and who held the Buy Box. */

import type { IpRiskAssessment, IpRiskSeller } from "#core/api/records/ip-risk.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { getMedian } from "#service/kernel/statistics.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Offer, Seller } from "#service/world/world.ts";
import { sum } from "#shared/arithmetic.ts";
import { getAdjacentPairs, getPercentage, type History, isGapBetween } from "./history.ts";
import type { Drop } from "./patterns.ts";

/**
 * Compared with the number of readings that show the seller, not with the calendar days between
 * the first and last one.
 */
const SHORT_STAY_DAYS = 14;

export const getSellerName = (seller: Seller) => (seller === AMAZON ? "Amazon" : (seller.name ?? seller.id));

/**
 * Accented letters are dropped rather than converted, so "Café 9" becomes "caf9".
 */
const normalizeName = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, "");

/** Returns the ends of the period at which the seller was present, because the stay may extend past them. */
function getCensoring(isPresentAtStart: boolean, isPresentAtEnd: boolean): IpRiskSeller["censoring"] {
  // "left" means that the stay may have begun before the period, "right" that it may continue
  // after it. Null means that both its start and its end were observed.
  if (isPresentAtStart && isPresentAtEnd) return "both";
  if (isPresentAtStart) return "left";
  return isPresentAtEnd ? "right" : null;
}

/**
 * Looks up the offers at each reading and collects, per seller, the indexes of the readings that
 * show them. Presence, returns and Buy Box shares all derive from these indexes, so
 * `offersByReading` and `winnerIds` must stay aligned with `readings`.
 */
export function getParticipation(
  { world, product, readings }: History,
  drops: readonly Drop[],
  ownId: string,
) {
  const offersByReading = readings.map(({ at }) => world.getOffers(product, at));
  // The first offer of a reading counts as the Buy Box holder. A reading without offers gives
  // undefined, which later counts as having no winner.
  const winnerIds = offersByReading.map(([buyBoxOffer]) => buyBoxOffer?.seller.id);
  const sellersById = new Map<string, { offer: Offer; seenIndexes: Set<number> }>();
  offersByReading.forEach((offers, index) => {
    for (const offer of offers) {
      // The set ignores a second offer by the same seller in one reading. The stored offer is
      // replaced each time, so a row shows the seller's latest fulfillment.
      const seenIndexes = sellersById.get(offer.seller.id)?.seenIndexes ?? new Set<number>();
      sellersById.set(offer.seller.id, { offer, seenIndexes: seenIndexes.add(index) });
    }
  });
  // `indexOf` compares by identity, so the drops must come from this same history. Otherwise the
  // index is -1, which no seller has.
  const strongDropIndexes = drops
    .filter(({ strength }) => strength === "strong")
    .map(({ after }) => readings.indexOf(after));

  function getAffiliation(seller: Seller, seenIndexes: Set<number>): IpRiskSeller["affiliation"] {
    if (seller === AMAZON || seller.id === ownId) return "none";
    // Short first words are ignored because they would match too many brands. "Bexo Store" gives
    // "bexo", which matches the brand "Bexo Home".
    const firstWord = normalizeName(seller.name?.split(" ")[0] ?? "");
    if (firstWord.length > 3 && normalizeName(product.brand).startsWith(firstWord)) return "possible";
    const stayedDuringDrops = strongDropIndexes.every((index) => seenIndexes.has(index));
    // `every` is true for an empty list, so without the length check each remaining seller would
    // be "unverified" when there are no strong drops.
    return strongDropIndexes.length > 0 && stayedDuringDrops ? "unverified" : "none";
  }

  function createRow({ seller, fulfillment }: Offer, seenIndexes: Set<number>): IpRiskSeller {
    // Indexes were added in reading order, so the first and last are the ends of the stay.
    const indexes = [...seenIndexes];
    const first = indexes[0]!;
    const last = indexes.at(-1)!;
    const isPresentAtStart = first === 0;
    const isPresentAtEnd = last === readings.length - 1;
    // A jump in the indexes means that a reading in between didn't show the seller. Days without a
    // reading have no index, so they don't count as a return.
    const returnCount = getAdjacentPairs(indexes).filter(([a, b]) => b > a + 1).length;
    // With 10 readings and the indexes 2, 3 and 6, there is one return, two entries, two exits and
    // no censoring. `gaps` counts the unread stretches within the stay instead.
    return {
      seller_id: seller.id,
      name: seller.name,
      is_amazon: seller === AMAZON,
      fba: fulfillment === "AMZ" ? null : fulfillment === "FBA",
      first_seen: toIsoString(readings[first]!.at),
      last_seen: toIsoString(readings[last]!.at),
      censoring: getCensoring(isPresentAtStart, isPresentAtEnd),
      observed_days: seenIndexes.size,
      status: isPresentAtEnd ? "active" : "not_seen_recently",
      returned: returnCount > 0,
      gaps: getAdjacentPairs(readings.slice(first, last + 1)).filter(([a, b]) => isGapBetween(a, b)).length,
      entries: returnCount + Number(!isPresentAtStart),
      exits: returnCount + Number(!isPresentAtEnd),
      bb_share_pct: getPercentage(winnerIds.filter((id) => id === seller.id).length, readings.length),
      affiliation: getAffiliation(seller, seenIndexes),
    };
  }

  const sellers = [...sellersById.values()]
    .map(({ offer, seenIndexes }) => createRow(offer, seenIndexes))
    .sort((a, b) => (b.observed_days ?? 0) - (a.observed_days ?? 0));
  return { sellers, winnerIds };
}

type Participation = ReturnType<typeof getParticipation>;

export function getLifecycleMetrics(
  sellers: readonly IpRiskSeller[],
): IpRiskAssessment["lifecycle"]["metrics"] {
  // `matches` may return anything truthy, which lets a null `censoring` count as no match.
  const countSellers = (matches: (seller: IpRiskSeller) => unknown) => sellers.filter(matches).length;
  // Stays that touch an end of the period aren't called short, because their real length is
  // unknown.
  return {
    distinct_sellers: sellers.length,
    short_lived: countSellers(
      ({ censoring, observed_days }) => !censoring && (observed_days ?? 0) < SHORT_STAY_DAYS,
    ),
    returning: countSellers(({ returned }) => returned),
    persistent: countSellers(({ censoring, returned }) => censoring === "both" && !returned),
    median_observed_tenure_days: getMedian(sellers.flatMap(({ observed_days }) => observed_days ?? [])),
    censored_share_pct: getPercentage(
      countSellers(({ censoring }) => censoring),
      sellers.length,
    ),
  };
}

export function summarizeBuyBox({
  sellers,
  winnerIds,
}: Participation): Omit<IpRiskAssessment["buy_box"], "coincides_with_drops"> {
  // Sellers with a share of 0 are left out, so `winners` is empty if nobody held the Buy Box.
  const winners = sellers
    .flatMap(({ seller_id, name, is_amazon, affiliation, bb_share_pct }) =>
      bb_share_pct ? { seller_id, name, is_amazon, affiliation, share_pct: bb_share_pct } : [],
    )
    .sort((a, b) => b.share_pct - a.share_pct);
  // Readings without a winner are skipped before changes are counted: A, none, A is no change, and
  // A, none, B is one.
  const knownWinners = winnerIds.filter((id) => id !== undefined);
  // `hhi` adds up the squared percentages, so one permanent holder gives 10000, and shares of 60
  // and 40 give 5200.
  return {
    available: winners.length > 0,
    winners,
    top_share_pct: winners[0]?.share_pct ?? null,
    hhi: Math.round(sum(winners.map(({ share_pct }) => share_pct ** 2))),
    changes: getAdjacentPairs(knownWinners).filter(([a, b]) => a !== b).length,
    amazon_share_pct: winners.find(({ is_amazon }) => is_amazon)?.share_pct ?? 0,
    no_winner_pct: getPercentage(winnerIds.length - knownWinners.length, winnerIds.length),
  };
}
