/*
 * Builds the seller list and the seller detail page from the offer sightings that the workspace
 * has collected. Both load recent sightings for a number of days, and both use the same
 * summarizer, which reduces one seller's sightings to a row of figures. The list groups by seller,
 * filters, summarizes, filters again on the figures, then searches, sorts and pages. The detail
 * page regroups one seller's sightings by product and by day, and its product steps rely on
 * sightings being in time order, oldest first.
 */
import { z } from "zod";
import type { ObservedSeller, ObservedSellerListPage, ObservedSellerRow } from "#core/api/records/sellers.ts";
import { getKeepaName } from "#service/areas/seller-tracking/record.ts";
import { getTrackedSellers } from "#service/areas/seller-tracking/tracked.ts";
import { DAY, toIsoDate, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { getNumberedPage, numberedQuery, searchItems, sortBy, sortByKey } from "#service/kernel/lists.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { countNames, getPercentage, getRoundedAverage } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Product } from "#service/world/world.ts";
import { getFeedback, getRecentSightings, isFba, type Sighting } from "./sightings.ts";

/**
 * Applies to brands and categories separately, so a page can show ten of each.
 */
const MAX_NAMES = 10;
const MAX_PRICE_CHANGES = 20;

/**
 * Query values arrive as text, so they are coerced first. "30" becomes 30, while "0" and "366" are
 * rejected.
 */
const createDaysField = (defaultDays: number) => z.coerce.number().int().min(1).max(365).default(defaultDays);

/**
 * Looks up the account once and returns a predicate, so that checking many products doesn't repeat
 * the lookup.
 */
function createOwnProductFilter(workspace: Workspace) {
  const account = getAccount(workspace);
  return ({ asin }: Product) => account.getSkusByAsin(asin).length > 0;
}

/**
 * Returns a function that summarizes a seller's sightings. Amazon doesn't return seller names, so they come from Seller
 * Tracking.
 */
function createSellerSummarizer(workspace: Workspace) {
  // The map also answers whether a seller is tracked, so a tracked seller needs an entry even when
  // no name is known. `||` makes an empty name fall back to the Keepa name too.
  const nameById = new Map(
    getTrackedSellers(workspace).map((it) => [it.sellerId, it.name || getKeepaName(workspace, it)]),
  );
  const isOwnProduct = createOwnProductFilter(workspace);
  return (sightings: Sighting[]) => {
    // Expects a non-empty list in which all sightings belong to one seller, since identity and
    // feedback come from the first.
    const { seller } = sightings[0]!;
    // Six sightings of two products give `products: 2` but `offers: 6`. The `Set` compares product
    // objects by identity.
    const products = [...new Set(sightings.map(({ product }) => product))];
    const times = sightings.map(({ at }) => at);
    // Absent figures are undefined rather than null, because the list's `fba_pct = 0` default
    // applies only to undefined.
    return {
      seller_id: seller.id,
      display_name: nameById.get(seller.id) ?? undefined,
      is_amazon: seller === AMAZON,
      tracked: nameById.has(seller.id),
      products: products.length,
      brands: new Set(products.map(({ brand }) => brand)).size,
      offers: sightings.length,
      fba_pct: getPercentage(sightings, isFba) ?? undefined,
      avg_price:
        getRoundedAverage(
          sightings.map(({ price }) => price),
          2,
        ) ?? undefined,
      featured_offers: sightings.filter(({ buyBox }) => buyBox).length,
      ...(getFeedback(sightings[0]!) ?? { feedback_pct: undefined, feedback_count: 0 }),
      shared_with_you: products.filter(isOwnProduct).length,
      first_observed_at: toIsoString(Math.min(...times)),
      last_observed_at: toIsoString(Math.max(...times)),
    } satisfies ObservedSellerRow;
  };
}

const listQuery = numberedQuery.extend({
  q: z.string().optional(),
  brand: z.string().optional(),
  asin: asin.optional(),
  min_products: z.coerce.number().int().min(0).default(0),
  fulfillment: z.enum(["any", "fba", "fbm"]).default("any"),
  tracked_only: flag,
  include_amazon: z.stringbool().default(true),
  days: createDaysField(90),
  sort: z.string().default("products"),
});

/**
 * Each key yields a number. `recent` parses the ISO text back into milliseconds so that it can be
 * compared like the others.
 */
const SORT_VALUES: Record<string, (row: ReturnType<ReturnType<typeof createSellerSummarizer>>) => number> = {
  products: (row) => row.products,
  offers: (row) => row.offers,
  featured: (row) => row.featured_offers,
  shared: (row) => row.shared_with_you,
  feedback: (row) => row.feedback_count,
  recent: (row) => Date.parse(row.last_observed_at),
};

export function getObservedSellers({ workspace, parseQuery }: Context): ObservedSellerListPage {
  const filters = parseQuery(listQuery);
  const sightings = getRecentSightings(workspace, filters.days);
  // The split is at 50: a seller with 50% FBA offers counts as "fba", and one with 49% as "fbm".
  const matchesFulfillment = (fbaPercent: number) =>
    filters.fulfillment === "any" || filters.fulfillment === (fbaPercent >= 50 ? "fba" : "fbm");
  // The brand and ASIN filters only select sellers. The sellers' figures still include all of their products.
  const products = [...new Set(sightings.map(({ product }) => product))];
  // One product has to satisfy both filters. A seller with the brand on one product and the ASIN
  // on another doesn't qualify.
  const matchingProducts = new Set(
    searchItems(products, filters.brand, ({ brand }) => [brand]).filter(
      ({ asin }) => !filters.asin || asin === filters.asin,
    ),
  );
  // Product matching runs on the raw groups, before the work of summarizing. The second filter has
  // to come after it, since it tests the computed figures.
  const rows = [...Map.groupBy(sightings, ({ seller }) => seller).values()]
    .filter((sellerSightings) => sellerSightings.some(({ product }) => matchingProducts.has(product)))
    .map(createSellerSummarizer(workspace))
    .filter(
      ({ products, fba_pct = 0, tracked, is_amazon }) =>
        products >= filters.min_products &&
        matchesFulfillment(fba_pct) &&
        (tracked || !filters.tracked_only) &&
        (filters.include_amazon || !is_amazon),
    );
  // The text search needs `display_name`, which exists only once the rows are summarized.
  const matchingRows = searchItems(rows, filters.q, (row) => [row.seller_id, row.display_name]);
  return {
    ...getNumberedPage(sortByKey(matchingRows, SORT_VALUES, `-${filters.sort}`), filters),
    coverage_note: `Counted from the offer lists this workspace fetched in the last ${filters.days} days; Amazon returns at most 20 offers per product.`,
  };
}

export function getObservedSeller({ workspace, world, parseQuery }: Context, id: string): ObservedSeller {
  const { days } = parseQuery(z.object({ days: createDaysField(180) }));
  const seller = world.findSeller(id);
  // The seller's products narrow the search, but other sellers offer them too, hence the filter.
  // An unknown ID gives an empty product list and leads to the 404 below.
  const sightings = getRecentSightings(workspace, days, seller ? world.getSellerProducts(seller) : []).filter(
    (it) => it.seller === seller,
  );
  // Comes before the summary and the product steps, which read a first or last sighting.
  if (sightings.length === 0) rejectRequest(404, "This workspace hasn't observed that seller.");

  const summary = createSellerSummarizer(workspace)(sightings);
  const isOwnProduct = createOwnProductFilter(workspace);
  // The last sighting in each group is taken as its latest, so the most recently seen product
  // leads the page. `productSightings` must stay oldest first for this.
  const sightingsByProduct = sortBy(
    [...Map.groupBy(sightings, ({ product }) => product)],
    ([, productSightings]) => productSightings.at(-1)!.at,
    "desc",
  );
  // Counts each product once, so a brand seen nine times on one product has a count of 1.
  const getLargestGroups = (getName: (product: Product) => string) =>
    countNames(sightingsByProduct.map(([product]) => getName(product))).slice(0, MAX_NAMES);
  // Changes are found per product, so that prices of different products are never compared.
  const priceChanges = sightingsByProduct.flatMap(([, productSightings]) =>
    findPriceChanges(productSightings),
  );
  // The summary's undefined figures become null here. Price changes are sorted before the cut, so
  // the newest 20 remain.
  return {
    summary: {
      display_name: summary.display_name ?? null,
      products: summary.products,
      offers: summary.offers,
      brands: summary.brands,
      fba_pct: summary.fba_pct ?? null,
      feedback_pct: summary.feedback_pct ?? null,
      last_observed_at: summary.last_observed_at,
    },
    brands: getLargestGroups(({ brand }) => brand).map(([brand, products]) => ({ brand, products })),
    categories: getLargestGroups(({ category }) => category.name).map(([category, products]) => ({
      category,
      products,
    })),
    history: countOffersByDay(sightings),
    products: sightingsByProduct.map(([product, productSightings]) => ({
      ...summarizeProduct(product, productSightings),
      in_your_inventory: isOwnProduct(product),
    })),
    price_changes: sortBy(priceChanges, ({ at }) => at, "desc").slice(0, MAX_PRICE_CHANGES),
  };
}

type PriceChange = NonNullable<ObservedSeller["price_changes"]>[number];

/** Compares each sighting of a product with the one before it. */
function findPriceChanges(productSightings: readonly Sighting[]): PriceChange[] {
  // Prices of 10, 12, 12 and 9 give two changes, 10 to 12 and 12 to 9. The first sighting is
  // compared with itself and adds nothing, and an empty list returns no changes.
  const changes: PriceChange[] = [];
  let previousPrice = productSightings[0]?.price;
  for (const { product, price, at } of productSightings) {
    if (previousPrice !== undefined && price !== previousPrice)
      changes.push({
        asin: product.asin,
        title: product.title,
        old: previousPrice,
        new: price,
        at: toIsoString(at),
      });
    previousPrice = price;
  }
  return changes;
}

/**
 * Price, fulfillment and featured status describe the latest sighting, not an average. A price of
 * 12.5 is returned as the text "12.50".
 */
function summarizeProduct(product: Product, productSightings: readonly Sighting[]) {
  const latest = productSightings.at(-1)!;
  return {
    asin: product.asin,
    title: product.title,
    brand: product.brand,
    category: product.category.name,
    subcategory: product.subcategory,
    fulfillment: latest.fulfillment,
    price: latest.price.toFixed(2),
    is_featured_offer: latest.buyBox,
    first_observed_at: toIsoString(productSightings[0]!.at),
    last_observed_at: toIsoString(latest.at),
    observations: productSightings.length,
  };
}

/** Returns every day from the first to the last, including those without a sighting. */
function countOffersByDay(sightings: Sighting[]): ObservedSeller["history"] {
  // Two sightings on day 100 and one on day 103 give four entries: 2, 0, 0 and 1. The `+ 1` keeps
  // the last day in the range.
  const sightingsByDay = Map.groupBy(sightings, ({ at }) => toUtcDay(at));
  const firstDay = Math.min(...sightingsByDay.keys());
  return Array.from({ length: Math.max(...sightingsByDay.keys()) - firstDay + 1 }, (_, offset) => ({
    date: toIsoDate((firstDay + offset) * DAY),
    offers: sightingsByDay.get(firstDay + offset)?.length ?? 0,
  }));
}
