/*
 * Serves the products seen in tracked storefronts, as numbered pages or as a plain list of ASINs,
 * and fills in missing product details on request. Both reading routes use `getRows`, which joins
 * each seller's sightings with today's product data and then filters, searches and sorts them.
 * Only the rows on the requested page become feed items, because each item needs its own price
 * statistics. Filling in details adds to the same `asinsWithDetails` set that storefront checks
 * use to decide what to look up.
 */
import { z } from "zod";
import type {
  StorefrontFeedIds,
  StorefrontFeedItem,
  StorefrontFeedPage,
} from "#core/api/records/seller-tracking.ts";
import { Day, getLastDays } from "#service/areas/keepa/days.ts";
import { roundBoughtCount } from "#service/areas/keepa/rows.ts";
import { getSeriesStatistics, SERIES } from "#service/areas/keepa/series.ts";
import { requirePermission } from "#service/kernel/access.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { asin, flag, repeatable } from "#service/kernel/fields.ts";
import {
  createPageSizeSchema,
  getNumberedPage,
  numberedQuery,
  searchItems,
  sortBy,
} from "#service/kernel/lists.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { findUncachedKeys, spendTokens } from "#service/kernel/tokens.ts";
import { createDetailsRead } from "./check.ts";
import { createKeySchema } from "./fields.ts";
import { createFollowStatusGetter } from "./follow-status.ts";
import { getSellerName, getSightingState, type SellerRecord, type Sighting } from "./record.ts";
import { createDetailsFinder } from "./storefront.ts";
import { getTrackedSellers, getTracking } from "./tracked.ts";

const MAX_IDS = 2000;

interface FeedRow {
  seller: SellerRecord;
  asin: string;
  sighting: Sighting;
  /** The product today, or undefined if its details haven't been fetched. */
  day: Day | undefined;
}

/**
 * The keys are also the accepted values of the `sort` parameter, so adding an entry extends the
 * API. Except for `first_observed`, the getters return undefined for rows without details.
 */
const SORTS = {
  first_observed: [({ sighting }) => sighting.firstAt, "desc"],
  rank: [({ day }) => day?.market.rank, "asc"],
  monthly_sold: [({ day }) => day?.market.monthlySales, "desc"],
  offers: [({ day }) => day?.market.offerCount, "asc"],
  price: [({ day }) => day?.market.price, "desc"],
  rating: [({ day }) => day?.market.rating, "desc"],
  listed_since: [({ day }) => day?.product.listedAt, "desc"],
  title: [({ day }) => day?.product.title, "asc"],
} satisfies Record<string, [(row: FeedRow) => string | number | null | undefined, "asc" | "desc"]>;

/**
 * Both reading routes share these filters. The page route parses its paging parameters separately.
 */
const filterSchema = z.object({
  competitor_id: z.string().optional(),
  state: z.enum(["observed", "new", "missing", "removed"]).default("observed"),
  q: z.string().optional(),
  sort: createKeySchema(SORTS).default("first_observed"),
  amazon: z.enum(["on", "off"]).optional(),
  asins: repeatable(asin),
});

/** Returns a row for each product of each seller. */
function getRows(context: Context): FeedRow[] {
  const { workspace } = context;
  const { competitor_id, state, q, sort, amazon, asins } = context.parseQuery(filterSchema);
  const requestedAsins = new Set(asins);
  const findDetails = createDetailsFinder(workspace);
  // Several sellers can list the same product, so their rows share one `Day` instead of building
  // it again.
  const dayByAsin = new Map<string, Day>();
  // "new" is narrower than "observed": it leaves out the baseline. The "observed" filter therefore
  // also returns products that `toFeedItem` labels as new.
  const hasState = (sighting: Sighting) =>
    state === "new"
      ? sighting.missedChecks === 0 && !sighting.inBaseline
      : getSightingState(sighting) === state;

  // Without details, `hasAmazon` is undefined and equals neither true nor false, so such a row
  // matches neither "on" nor "off".
  const matchesAmazonFilter = (day: Day | undefined) => !amazon || day?.hasAmazon === (amazon === "on");

  const rows: FeedRow[] = [];
  for (const seller of getTrackedSellers(workspace)) {
    // Asking for one seller by ID works even if it isn't watched. Without an ID, only watched
    // sellers contribute rows.
    if (competitor_id ? seller.id !== competitor_id : !seller.isWatched) continue;
    for (const [asin, sighting] of seller.products) {
      // An empty set of requested ASINs means no restriction.
      if (!hasState(sighting) || (requestedAsins.size > 0 && !requestedAsins.has(asin))) continue;
      const product = findDetails(asin);
      if (product && !dayByAsin.has(asin)) dayByAsin.set(asin, new Day(context, product));
      const day = dayByAsin.get(asin);
      if (matchesAmazonFilter(day)) rows.push({ seller, asin, sighting, day });
    }
  }
  const [getValue, order] = SORTS[sort];
  // A row without details can be found only by its ASIN, since its title and brand are undefined.
  return sortBy(
    searchItems(rows, q, ({ asin, day }) => [asin, day?.product.title, day?.product.brand]),
    getValue,
    order,
  );
}

/**
 * Without a `day`, the product and market fields are null and `details_stale` is true, while the
 * fields from the sighting are still filled in. `rank_pct` relates the rank to the category's
 * size: rank 500 among 20,000 products gives 2.5.
 */
function toFeedItem(
  context: Context,
  { seller, asin, sighting, day }: FeedRow,
): Omit<StorefrontFeedItem, "in_leads" | "in_watchlist"> {
  const product = day?.product;
  const market = day?.market;
  const priceStatistics =
    product && getSeriesStatistics(SERIES.BUY_BOX_SHIPPING, getLastDays(context, product, 30));
  // An observed product from outside the baseline is shown as "new" below; other states pass
  // through unchanged.
  const state = getSightingState(sighting);
  return {
    asin,
    competitor_id: seller.id,
    seller_name: getSellerName(context.workspace, seller),
    seller_id: seller.sellerId,
    title: product?.title ?? null,
    image: product?.image ?? null,
    brand: product?.brand ?? null,
    category: product?.category.name ?? null,
    rating: market?.rating ?? null,
    review_count: market?.reviewCount ?? null,
    state: state === "observed" && !sighting.inBaseline ? "new" : state,
    in_baseline: sighting.inBaseline,
    price: market?.price ?? null,
    avg_price_30d: priceStatistics?.average ?? null,
    offer_count: market?.offerCount ?? null,
    offer_count_fba: market?.fbaCount ?? null,
    offer_count_fbm: market ? market.offerCount - market.fbaCount : null,
    amazon_on_listing: day?.hasAmazon ?? null,
    amazon_price: market?.amazonPrice ?? null,
    sales_rank: market?.rank ?? null,
    rank_pct: product && market?.rank ? (100 * market.rank) / product.category.size : null,
    monthly_sold: market ? roundBoughtCount(market.monthlySales) : null,
    keepa_last_seen_at: toIsoString(sighting.lastAt),
    last_observed_at: toIsoString(sighting.lastAt),
    first_observed_at: toIsoString(sighting.firstAt),
    details_stale: !day,
  };
}

/** Returns the products whose details Keepa returned recently, which makes them free. */
function filterFreeAsins(context: Context, asins: readonly string[]): string[] {
  // In demo mode every product counts as free.
  if (context.workspace.mode === "demo") return [...asins];
  // Uses the same read as the purchase in `fillDetails`, so the cache is asked about exactly what
  // would be bought.
  const costlyAsins = new Set(findUncachedKeys(context, createDetailsRead(asins)));
  return asins.filter((it) => !costlyAsins.has(it));
}

/** Adds missing product details. Without confirmation, adds only those that are free. */
function fillDetails(context: Context) {
  const { workspace } = context;
  const { asins, confirm } = context.parseBody(z.object({ asins: z.array(asin).max(200), confirm: flag }));
  const { asinsWithDetails } = getTracking(workspace);
  // Drops duplicates, products that already have details and ASINs that the world doesn't know, so
  // `updated` can be lower than the number sent.
  const missingAsins = [...new Set(asins)].filter(
    (it) => !asinsWithDetails.has(it) && workspace.world.findProduct(it),
  );
  const asinsToFill = confirm ? missingAsins : filterFreeAsins(context, missingAsins);
  // Only a confirmed request needs the "work" permission, and this is checked before any tokens
  // are spent.
  if (confirm) requirePermission(context, "work");
  // Passing `isConfirmed: true` is right even without the user's confirmation, because the list
  // then holds only free products.
  if (asinsToFill.length > 0)
    spendTokens(context, { isConfirmed: true, reads: [createDetailsRead(asinsToFill)] });
  // Runs after the spending, so if that throws, no product is marked as having details.
  for (const it of asinsToFill) asinsWithDetails.add(it);
  return { updated: asinsToFill.length };
}

export const feedRoutes = [
  get("/keepa/competitors/storefront/feed", "member", (context): StorefrontFeedPage => {
    const page = getNumberedPage(
      getRows(context),
      context.parseQuery(numberedQuery.extend({ page_size: createPageSizeSchema(100, 30) })),
    );
    // Created once per request, so the sets of leads and watched products aren't rebuilt for each
    // item.
    const getFollowStatus = createFollowStatusGetter(context.workspace);
    return {
      ...page,
      items: page.items.map((row) => ({ ...toFeedItem(context, row), ...getFollowStatus(row.asin) })),
    };
  }),
  get("/keepa/competitors/storefront/feed/ids", "member", (context): StorefrontFeedIds => {
    // Entries are rows, not distinct products, so an ASIN listed by two sellers appears twice.
    // With 2,500 rows, the response has the first 2,000 in the feed's order, `truncated` is true
    // and `total` is 2,500.
    const rows = getRows(context);
    return {
      asins: rows.slice(0, MAX_IDS).map((row) => row.asin),
      truncated: rows.length > MAX_IDS,
      total: rows.length,
    };
  }),
  post(
    "/keepa/competitors/storefront/details",
    { permission: "member", requirements: ["keepa"], audit: false },
    fillDetails,
  ),
];
