/** Generates the rows of Amazon's search reports for a week, based on that week's sales. */

import type { SearchQueryPerformanceRow, SearchTermRow } from "#core/api/records/market.ts";
import { createRandom } from "#service/kernel/random.ts";
import type { Product, World } from "#service/world/world.ts";
import { roundTo, sumBy } from "#shared/arithmetic.ts";
import { getSearchTerms } from "./listing-text.ts";

const CLICKED_ASINS = 3;
/** The share of a product's sales that comes from each of its search terms. */
const TERM_SHARES = [0.3, 0.12, 0.05, 0.03];

/** Returns the products bought through each search term, most purchases first. */
function getPurchasesByTerm(world: World, products: readonly Product[], at: number) {
  const purchases = products.flatMap((product) => {
    const weeklySales = (world.getMarket(product, at).monthlySales * 7) / 30;
    return getSearchTerms(product).map((term, i) => ({
      term,
      product,
      units: Math.ceil(weeklySales * TERM_SHARES[i]!),
    }));
  });
  return Array.from(
    Map.groupBy(
      purchases.filter(({ units }) => units > 0),
      ({ term }) => term,
    ),
    ([term, termPurchases]) => ({
      term,
      termPurchases: termPurchases.sort((a, b) => b.units - a.units),
      // The sample world only has some of the marketplace's products, so the total is higher.
      total: Math.ceil(
        sumBy(termPurchases, ({ units }) => units) * createRandom(`${term} ${at}`).between(1.5, 4),
      ),
    }),
  ).sort((a, b) => b.total - a.total);
}

const getSameCategoryProducts = (world: World, ownProducts: readonly Product[]) => {
  const categories = new Set(ownProducts.map(({ category }) => category));
  return world.products.filter(({ category }) => categories.has(category));
};

/**
 * Returns the most frequent search terms in the categories of the workspace's own products, each with its most clicked
 * ASINs.
 */
export function createSearchTermRows(
  world: World,
  ownProducts: readonly Product[],
  at: number,
  termCount: number,
): SearchTermRow[] {
  const rng = createRandom(`search terms ${at}`);
  let rank = 0;
  return getPurchasesByTerm(world, getSameCategoryProducts(world, ownProducts), at)
    .slice(0, termCount)
    .flatMap(({ term, termPurchases, total }) => {
      rank += rng.int(5, 120);
      const clicksPerSale = rng.between(0.7, 1.2);
      return termPurchases.slice(0, CLICKED_ASINS).map(({ product, units }) => ({
        search_term: term,
        department: product.category.name,
        search_frequency_rank: rank,
        clicked_asin: product.asin,
        click_share: roundTo((clicksPerSale * units) / total, 4),
        conversion_share: roundTo(units / total, 4),
      }));
    });
}

/** Estimates how often shoppers saw, clicked and bought a product after searching for a term. */
function createPerformanceRow(
  { term, total }: { term: string; total: number },
  { product, units }: { product: Product; units: number },
  at: number,
): SearchQueryPerformanceRow {
  const termRng = createRandom(`${term} funnel ${at}`);
  const clicksPerSale = termRng.between(6, 12);
  const viewsPerClick = termRng.between(25, 60);
  const productRng = createRandom(`${term} ${product.asin} ${at}`);
  const clicks = Math.round(units * clicksPerSale * productRng.between(0.8, 1.2));
  const impressions = Math.round(clicks * viewsPerClick * productRng.between(0.8, 1.2));
  const totalImpressions = Math.round(total * clicksPerSale * viewsPerClick);
  return {
    search_query: term,
    asin: product.asin,
    impressions_asin: impressions,
    impressions_total: totalImpressions,
    impression_share: roundTo(impressions / totalImpressions, 4),
    clicks_asin: clicks,
    clicks_total: Math.round(total * clicksPerSale),
    cart_adds_asin: Math.round(units * productRng.between(1.4, 2.6)),
    purchases_asin: units,
    purchases_total: total,
  };
}

export function createPerformanceRows(
  world: World,
  ownProducts: readonly Product[],
  at: number,
): SearchQueryPerformanceRow[] {
  const purchasesByTerm = getPurchasesByTerm(world, getSameCategoryProducts(world, ownProducts), at);
  return purchasesByTerm.flatMap((searchTerm) =>
    searchTerm.termPurchases
      .filter(({ product }) => ownProducts.includes(product))
      .map((purchase) => createPerformanceRow(searchTerm, purchase, at)),
  );
}
