/** Generates the rows of Amazon's search reports for a week, based on that week's sales. */

import type { SearchQueryPerformanceRow, SearchTermRow } from "#core/api/records/market.ts";
import { random } from "#service/kernel/random.ts";
import type { Product, World } from "#service/world/world.ts";
import { rounded, sumOf } from "#shared/arithmetic.ts";
import { searchTermsOf } from "./listing-text.ts";

const CLICKED_ASINS = 3;
/** The share of a product's sales that comes from each of its search terms. */
const TERM_SHARES = [0.3, 0.12, 0.05, 0.03];

/** Returns the products bought through each search term, most purchases first. */
function purchasesByTerm(world: World, products: readonly Product[], at: number) {
  const purchases = products.flatMap((product) => {
    const weekly = (world.market(product, at).monthlySales * 7) / 30;
    return searchTermsOf(product).map((term, i) => ({
      term,
      product,
      units: Math.ceil(weekly * TERM_SHARES[i]!),
    }));
  });
  return Array.from(
    Map.groupBy(
      purchases.filter(({ units }) => units > 0),
      ({ term }) => term,
    ),
    ([term, bought]) => ({
      term,
      bought: bought.sort((a, b) => b.units - a.units),
      // The sample world only has some of the marketplace's products, so the total is higher.
      total: Math.ceil(sumOf(bought, ({ units }) => units) * random(`${term} ${at}`).between(1.5, 4)),
    }),
  ).sort((a, b) => b.total - a.total);
}

const inCategoriesOf = (world: World, own: readonly Product[]) => {
  const categories = new Set(own.map(({ category }) => category));
  return world.products.filter(({ category }) => categories.has(category));
};

/**
 * Returns the most frequent search terms in the categories of the workspace's own products, each with its most clicked
 * ASINs.
 */
export function searchTermRows(
  world: World,
  own: readonly Product[],
  at: number,
  terms: number,
): SearchTermRow[] {
  const dice = random(`search terms ${at}`);
  let rank = 0;
  return purchasesByTerm(world, inCategoriesOf(world, own), at)
    .slice(0, terms)
    .flatMap(({ term, bought, total }) => {
      rank += dice.int(5, 120);
      const clicksPerSale = dice.between(0.7, 1.2);
      return bought.slice(0, CLICKED_ASINS).map(({ product, units }) => ({
        search_term: term,
        department: product.category.name,
        search_frequency_rank: rank,
        clicked_asin: product.asin,
        click_share: rounded((clicksPerSale * units) / total, 4),
        conversion_share: rounded(units / total, 4),
      }));
    });
}

export function performanceRows(
  world: World,
  own: readonly Product[],
  at: number,
): SearchQueryPerformanceRow[] {
  return purchasesByTerm(world, inCategoriesOf(world, own), at).flatMap(({ term, bought, total }) =>
    bought
      .filter(({ product }) => own.includes(product))
      .map(({ product, units }) => {
        const market = random(`${term} funnel ${at}`);
        const [clicksPerSale, viewsPerClick] = [market.between(6, 12), market.between(25, 60)];
        const dice = random(`${term} ${product.asin} ${at}`);
        const clicks = Math.round(units * clicksPerSale * dice.between(0.8, 1.2));
        const impressions = Math.round(clicks * viewsPerClick * dice.between(0.8, 1.2));
        const allImpressions = Math.round(total * clicksPerSale * viewsPerClick);
        return {
          search_query: term,
          asin: product.asin,
          impressions_asin: impressions,
          impressions_total: allImpressions,
          impression_share: rounded(impressions / allImpressions, 4),
          clicks_asin: clicks,
          clicks_total: Math.round(total * clicksPerSale),
          cart_adds_asin: Math.round(units * dice.between(1.4, 2.6)),
          purchases_asin: units,
          purchases_total: total,
        };
      }),
  );
}
