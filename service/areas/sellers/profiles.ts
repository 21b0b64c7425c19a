/*
 * Builds Keepa-style seller profiles, as a short row for lists and as a full profile with
 * histories and groups. Both start from a seller snapshot taken at the time the seller was
 * fetched, so the figures stay put until a newer fetch time is recorded. The full profile spreads
 * the short row and adds simulated rating periods, storefront sizes, and the largest brands and
 * categories.
 */
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { findTrackedSeller } from "#service/areas/seller-tracking/tracked.ts";
import { DAY, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { getRoundedAverage } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getBuyBoxPrice, getRankOn } from "#service/world/market.ts";
import { smoothRandom } from "#service/world/noise.ts";
import type { Product, Seller } from "#service/world/world.ts";
import { type FoundSeller, getFoundSellers } from "./found.ts";
import { getSellerSnapshot, type SellerSnapshot } from "./seller-snapshot.ts";

const MAX_TOP_BRANDS = 3;
const MAX_GROUPS = 8;
const MAX_COMPETITORS = 5;

/**
 * Snapshot figures belong to `fetchedAt`, whereas `tracked` and `competitor_id` reflect the
 * workspace's current tracking. `tracked_since` is the seller's own `joinedAt` and doesn't depend
 * on either.
 */
export function getProfileRow(
  workspace: Workspace,
  seller: Seller,
  { fetchedAt }: FoundSeller,
): KeepaSellerProfile {
  const snapshot = getSellerSnapshot(workspace, seller, fetchedAt);
  const trackedSeller = findTrackedSeller(workspace, seller.id);
  return {
    seller_id: seller.id,
    name: seller.name,
    country: snapshot.country,
    rating_pct: snapshot.rating,
    rating_count: snapshot.ratingCount,
    ratings_30d: snapshot.countRecentRatings(30),
    has_fba: snapshot.hasFba,
    storefront_asins: snapshot.storefront.length,
    buybox_new_rate: snapshot.buyBox.rate,
    avg_buybox_competitors: snapshot.buyBox.competitors,
    tracked_since: toIsoString(seller.joinedAt),
    top_brands: snapshot.brands.slice(0, MAX_TOP_BRANDS),
    fetched_at: toIsoString(fetchedAt),
    tracked: trackedSeller !== undefined,
    competitor_id: trackedSeller?.id ?? null,
  };
}

/** Returns the row of a seller that the workspace has already found, or null. */
export function findProfileRow(workspace: Workspace, sellerId: string): KeepaSellerProfile | null {
  // Without Keepa this is false, and for a seller not yet found it is undefined. Both lead to
  // null.
  const foundSeller = workspace.hasKeepa && getFoundSellers(workspace).get(sellerId);
  return foundSeller ? getProfileRow(workspace, workspace.world.findSeller(sellerId)!, foundSeller) : null;
}

/**
 * Two dates are at work: the storefront history ends at `storefrontAt`, while the other figures
 * follow `fetchedAt`.
 */
export function getFullProfile(
  workspace: Workspace,
  seller: Seller,
  foundSeller: FoundSeller,
): KeepaSellerProfile {
  const { fetchedAt, storefrontAt } = foundSeller;
  const snapshot = getSellerSnapshot(workspace, seller, fetchedAt);
  // An incomplete snapshot leaves out both rating keys, because spreading `false` adds nothing.
  // The storefront history is empty until a storefront fetch is recorded; after that it has 27
  // points, 14 days apart, from 364 days before that fetch up to its day.
  return {
    ...getProfileRow(workspace, seller, foundSeller),
    storefront_asins_at: toIsoString(fetchedAt),
    ...(!snapshot.isIncomplete && {
      rating_windows: getRatingWindows(snapshot),
      rating_history: getRatingHistory(snapshot),
    }),
    storefront_history: (storefrontAt === null ? [] : getPastDays(toUtcDay(storefrontAt), 14)).map((day) => [
      toIsoString(day * DAY),
      workspace.world.getStorefront(seller, day * DAY).length,
    ]),
    brands: summarizeGroups(snapshot, ({ brand }) => brand).map(([brand, figures]) => ({
      brand,
      ...figures,
    })),
    categories: summarizeGroups(snapshot, ({ category }) => category.id).map(([category_id, figures]) => ({
      category_id,
      ...figures,
    })),
    competitors: snapshot.competitors.slice(0, MAX_COMPETITORS),
    source_note: "From Keepa's seller database, which counts the listings it has verified.",
  };
}

/** Returns the days of the past year, `step` days apart, oldest first. */
const getPastDays = (today: number, step: number) =>
  Array.from({ length: Math.ceil(365 / step) }, (_, n) => today - n * step).reverse();

/** Simulates a past rating, which stays close to the seller's current one. */
const estimatePastRating = ({ seller, day }: SellerSnapshot, days: number) => {
  // Subtracting today's noise makes the drift zero at `days` 0, so the history ends at the current
  // rating, rounded. With a rating of 97 and a drift of 0.8, the result is 97 + 1.2, rounded to
  // 98. The cap matters for ratings near 100.
  const drift = smoothRandom(seller.seed, 0, day - days, 90) - smoothRandom(seller.seed, 0, day, 90);
  return Math.min(100, Math.round(seller.rating + 1.5 * drift));
};

const getRatingHistory = (snapshot: SellerSnapshot): KeepaSellerProfile["rating_history"] =>
  getPastDays(snapshot.day, 7).map((day) => [
    toIsoString(day * DAY),
    estimatePastRating(snapshot, snapshot.day - day),
    snapshot.seller.ratingCount - (snapshot.countRecentRatings(snapshot.day - day) ?? 0),
  ]);

/** Returns the periods that a seller's ratings are summarized for, with the share of positive ratings in each. */
function getRatingPeriods(snapshot: SellerSnapshot) {
  const { rating, ratingCount, seed } = snapshot.seller;
  // Each share is sampled at the middle of its period, such as 45 days ago for the 90-day one.
  const recentPeriods = [30, 90, 365].map((days) => ({
    count: snapshot.countRecentRatings(days),
    positiveShare: estimatePastRating(snapshot, days / 2),
  }));
  // The order runs from the shortest period to the lifetime totals, so the slice below keeps 30
  // and 90 days. A seed of 26 is such a case, as 26 % 25 is 1.
  const periods = [...recentPeriods, { count: ratingCount, positiveShare: rating }];
  // Like Keepa, return only the two shortest periods for some sellers.
  return seed % 25 === 1 ? periods.slice(0, 2) : periods;
}

/** Like Keepa, returns -1 for a period without ratings. */
function getRatingWindows(snapshot: SellerSnapshot): KeepaSellerProfile["rating_windows"] {
  const periods = getRatingPeriods(snapshot).map(({ count, positiveShare }) => {
    // Catches a null count as well as zero, and passes the count on unchanged.
    if (!count) return { count, positive: -1, neutral: -1, negative: -1 };
    // A positive share of 95 leaves 5, of which 1 is neutral and 4 negative. Taking the negative
    // share as the remainder keeps the sum at 100.
    const neutral = Math.floor((100 - positiveShare) / 3);
    return { count, positive: positiveShare, neutral, negative: 100 - positiveShare - neutral };
  });
  // The four arrays are parallel: the same index means the same period in each.
  return {
    positive: periods.map(({ positive }) => positive),
    neutral: periods.map(({ neutral }) => neutral),
    negative: periods.map(({ negative }) => negative),
    count: periods.map(({ count }) => count),
  };
}

/** Groups the products of a storefront, and returns the largest groups. */
function summarizeGroups<Key>(snapshot: SellerSnapshot, getKey: (product: Product) => Key) {
  // A few days are enough for the average rank of the last 30 days.
  const sampleDays = [0, 10, 20, 29].map((daysAgo) => snapshot.day - daysAgo);
  // Days without a rank are dropped rather than counted as zero, which would pull the average
  // down.
  const getRanks = (product: Product) =>
    sampleDays
      .map((day) => getRankOn(product, day, getBuyBoxPrice(product, day)))
      .filter((rank) => rank !== null);
  // Sorting and cutting come first, so ranks are computed only for the groups that are returned.
  // The average runs over all sampled ranks together: one product with four ranks of 100 and
  // another with a single 600 give 200, not 350.
  return sortBy(
    [...Map.groupBy(snapshot.storefront, getKey)],
    ([, groupProducts]) => groupProducts.length,
    "desc",
  )
    .slice(0, MAX_GROUPS)
    .map(
      ([key, groupProducts]) =>
        [
          key,
          {
            products: groupProducts.length,
            avg30_rank: getRoundedAverage(groupProducts.flatMap(getRanks)),
            with_amazon: snapshot.countWithAmazon(groupProducts),
          },
        ] as const,
    );
}
