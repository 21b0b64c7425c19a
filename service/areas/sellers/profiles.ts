import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { trackedSellerOf } from "#service/areas/seller-tracking/tracked.ts";
import { DAY, dayOf, iso } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import { averageOf } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { buyBoxPrice, rankOn } from "#service/world/market.ts";
import { wave } from "#service/world/noise.ts";
import type { Product, Seller } from "#service/world/world.ts";
import { type Found, foundSellers } from "./found.ts";
import { readingOf, type SellerReading } from "./reading.ts";

const TOP_BRANDS = 3;
const MOST_GROUPS = 8;
const MOST_COMPETITORS = 5;

export function profileRow(workspace: Workspace, seller: Seller, { fetchedAt }: Found): KeepaSellerProfile {
  const reading = readingOf(workspace, seller, fetchedAt);
  const tracked = trackedSellerOf(workspace, seller.id);
  return {
    seller_id: seller.id,
    name: seller.name,
    country: reading.country,
    rating_pct: reading.rating,
    rating_count: reading.ratingCount,
    ratings_30d: reading.ratingsIn(30),
    has_fba: reading.hasFba,
    storefront_asins: reading.storefront.length,
    buybox_new_rate: reading.buyBox.rate,
    avg_buybox_competitors: reading.buyBox.competitors,
    tracked_since: iso(seller.since),
    top_brands: reading.brands.slice(0, TOP_BRANDS),
    fetched_at: iso(fetchedAt),
    tracked: tracked !== undefined,
    competitor_id: tracked?.id ?? null,
  };
}

/** Returns the row of a seller that the workspace has already found, or null. */
export function storedRow(workspace: Workspace, sellerId: string): KeepaSellerProfile | null {
  const found = workspace.hasKeepa && foundSellers(workspace).get(sellerId);
  return found ? profileRow(workspace, workspace.world.seller(sellerId)!, found) : null;
}

export function wholeProfile(workspace: Workspace, seller: Seller, found: Found): KeepaSellerProfile {
  const { fetchedAt, storefrontAt } = found;
  const reading = readingOf(workspace, seller, fetchedAt);
  return {
    ...profileRow(workspace, seller, found),
    storefront_asins_at: iso(fetchedAt),
    ...(!reading.isBare && {
      rating_windows: ratingWindows(reading),
      rating_history: ratingHistory(reading),
    }),
    storefront_history: (storefrontAt === null ? [] : stepsBefore(dayOf(storefrontAt), 14)).map((day) => [
      iso(day * DAY),
      workspace.world.storefront(seller, day * DAY).length,
    ]),
    brands: groupsOf(reading, ({ brand }) => brand).map(([brand, figures]) => ({ brand, ...figures })),
    categories: groupsOf(reading, ({ category }) => category.id).map(([category_id, figures]) => ({
      category_id,
      ...figures,
    })),
    competitors: reading.competitors.slice(0, MOST_COMPETITORS),
    source_note: "From Keepa's seller database, which counts the listings it has verified.",
  };
}

/** Returns the days of the past year, `step` days apart, oldest first. */
const stepsBefore = (today: number, step: number) =>
  Array.from({ length: Math.ceil(365 / step) }, (_, n) => today - n * step).reverse();

/** Simulates a past rating, which stays close to the seller's current one. */
const ratingAgo = ({ seller, day }: SellerReading, days: number) => {
  const drift = wave(seller.chance, 0, day - days, 90) - wave(seller.chance, 0, day, 90);
  return Math.min(100, Math.round(seller.rating + 1.5 * drift));
};

const ratingHistory = (reading: SellerReading): KeepaSellerProfile["rating_history"] =>
  stepsBefore(reading.day, 7).map((day) => [
    iso(day * DAY),
    ratingAgo(reading, reading.day - day),
    reading.seller.ratingCount - (reading.ratingsIn(reading.day - day) ?? 0),
  ]);

/** Like Keepa, returns -1 for a period without ratings, and only the two shortest periods for some sellers. */
function ratingWindows(reading: SellerReading): KeepaSellerProfile["rating_windows"] {
  const { rating, ratingCount, chance } = reading.seller;
  const periods = [
    ...[30, 90, 365].map((days) => ({ count: reading.ratingsIn(days), good: ratingAgo(reading, days / 2) })),
    { count: ratingCount, good: rating },
  ].slice(0, chance % 25 === 1 ? 2 : 4);
  const shares = (shareOf: (good: number) => number) =>
    periods.map(({ count, good }) => (count ? shareOf(good) : -1));
  const neutral = (good: number) => Math.floor((100 - good) / 3);
  return {
    positive: shares((good) => good),
    neutral: shares(neutral),
    negative: shares((good) => 100 - good - neutral(good)),
    count: periods.map(({ count }) => count),
  };
}

/** Groups the products of a storefront, and returns the largest groups. */
function groupsOf<Key>(reading: SellerReading, keyOf: (product: Product) => Key) {
  const days = [0, 10, 20, 29].map((ago) => reading.day - ago);
  const ranksOf = (product: Product) =>
    days.flatMap((day) => rankOn(product, day, buyBoxPrice(product, day)) ?? []);
  return sorted([...Map.groupBy(reading.storefront, keyOf)], ([, own]) => own.length, "desc")
    .slice(0, MOST_GROUPS)
    .map(
      ([key, own]) =>
        [
          key,
          {
            products: own.length,
            avg30_rank: averageOf(own.flatMap(ranksOf)),
            with_amazon: reading.withAmazon(own),
          },
        ] as const,
    );
}
