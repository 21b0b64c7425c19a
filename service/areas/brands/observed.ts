/** Brands that the workspace has seen through its own Amazon connection. */

import { z } from "zod";
import type {
  BrandListPage,
  BrandRow,
  ObservedBrand,
  ObservedBrandSeller,
} from "#core/api/records/brands.ts";
import {
  calculateBrandFigures,
  calculateGroupFigures,
  getObservedProducts,
  getWeeklyTrends,
  type ObservedProduct,
  toProductRow,
  UNAVAILABLE_FIGURES,
} from "#service/areas/research/observed-groups.ts";
import { DAY } from "#service/kernel/clock.ts";
import {
  getNumberedPage,
  isWithin,
  numberedQuery,
  searchItems,
  sortBy,
  sortByKey,
} from "#service/kernel/lists.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Offer, Product } from "#service/world/world.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { getBrand, getMostFrequentName } from "./names.ts";

const COVERAGE_NOTE =
  "Only products that your workspace has observed on Amazon are counted, each as it was last seen. A brand may have many more.";
const SELLERS_NOTE = "Only sellers on the offers that you checked.";

/**
 * Used for the list and for the summary of a single brand, so both show the same figures. The
 * image comes from the product that ranks first, and is null if there is none.
 */
function createBrandRow(brand: string, observedProducts: readonly ObservedProduct[]): BrandRow {
  const products = observedProducts.map(({ product }) => product);
  return {
    brand,
    image: sortBy(observedProducts, ({ rank }) => rank)[0]?.product.image ?? null,
    main_category: getMostFrequentName(products.map(({ category }) => category.name)),
    primary_subcategory: getMostFrequentName(products.map(({ subcategory }) => subcategory)),
    ...calculateBrandFigures(observedProducts).figures,
  };
}

/**
 * Query parameters arrive as text, so they're converted to numbers. A missing one stays undefined
 * and sets no limit.
 */
const limitSchema = z.coerce.number().optional();
/**
 * Without parameters, the list shows all brands with the highest opportunity first. `desc` uses
 * `stringbool` because plain coercion would turn the text "false" into true.
 */
const listQuerySchema = numberedQuery.extend({
  q: z.string().optional(),
  category: z.string().optional(),
  min_products: limitSchema,
  max_products: limitSchema,
  min_price: limitSchema,
  max_price: limitSchema,
  max_avg_offers: limitSchema,
  amazon: z.enum(["any", "absent", "present"]).default("any"),
  min_fba_pct: limitSchema,
  max_fba_pct: limitSchema,
  max_bsr: limitSchema,
  max_price_variation_pct: limitSchema,
  min_opportunity: limitSchema,
  sort: z.string().default("opportunity"),
  desc: z.stringbool().default(true),
});

/**
 * A row has to pass every filter. In the Amazon table, a null percentage is neither absent nor
 * present, so such a brand only appears under "any". A percentage of 0 counts as absent, and a
 * higher one as present.
 */
const matchesFilters = (row: BrandRow, filters: z.output<typeof listQuerySchema>) =>
  (!filters.category || row.main_category === filters.category) &&
  { any: true, absent: row.amazon_pct === 0, present: Boolean(row.amazon_pct) }[filters.amazon] &&
  isWithin(() => row.products, { min: filters.min_products, max: filters.max_products }) &&
  isWithin(() => toNumberOrNull(row.avg_price), { min: filters.min_price, max: filters.max_price }) &&
  isWithin(() => row.avg_offers, { max: filters.max_avg_offers }) &&
  isWithin(() => row.fba_pct, { min: filters.min_fba_pct, max: filters.max_fba_pct }) &&
  isWithin(() => row.median_bsr, { max: filters.max_bsr }) &&
  isWithin(() => row.price_stability_pct, { max: filters.max_price_variation_pct }) &&
  isWithin(() => row.opportunity, { min: filters.min_opportunity });

/**
 * The keys are the sort names that a request can use. Each function returns the value to compare,
 * so a new sort option needs only an entry here.
 */
const SORT_VALUES: Record<string, (row: BrandRow) => string | number | null> = {
  opportunity: (row) => row.opportunity,
  products: (row) => row.products,
  // Converted to a number so that prices are ordered by amount.
  avg_price: (row) => toNumberOrNull(row.avg_price),
  avg_offers: (row) => row.avg_offers,
  bsr: (row) => row.median_bsr,
  name: (row) => row.brand,
  recent: (row) => Date.parse(row.last_observed_at ?? ""),
};

/**
 * Groups the observed products by brand, turns each group into a row, and then searches, filters,
 * sorts and pages the rows. The figures are calculated for all brands before filtering, because
 * the filters work on them.
 */
export function listBrands({ workspace, parseQuery }: Context): BrandListPage {
  const filters = parseQuery(listQuerySchema);
  const productsByBrand = Map.groupBy(getObservedProducts(workspace), ({ product }) => product.brand);
  const allRows = sortBy(
    Array.from(productsByBrand, ([brand, observedProducts]) => createBrandRow(brand, observedProducts)),
    ({ brand }) => brand,
  );
  // `allRows` stays untouched, because the category choices are taken from it. Taken from the
  // filtered rows, they would shrink to the chosen category. The total of observed products,
  // however, adds up the matching rows across all pages.
  const rows = searchItems(allRows, filters.q, ({ brand }) => [brand]).filter((row) =>
    matchesFilters(row, filters),
  );
  const categories = allRows.map((row) => row.main_category).filter((category) => category !== null);
  return {
    ...getNumberedPage(sortByKey(rows, SORT_VALUES, (filters.desc ? "-" : "") + filters.sort), filters),
    observed_products: sumBy(rows, (row) => Number(row.products)),
    coverage_note: COVERAGE_NOTE,
    unavailable: UNAVAILABLE_FIGURES,
    categories: [...new Set(categories)].sort(),
  };
}

/**
 * Keeps the product with each offer, because offers are regrouped by seller and would otherwise
 * lose track of it.
 */
type SellerOffer = Offer & { product: Product };

/**
 * Needs at least one offer, all from the same seller. With an empty list there would be no seller
 * to read, and the lowest price would be Infinity.
 */
function createSellerRow(offers: readonly SellerOffer[]) {
  const { seller } = offers[0]!;
  const prices = offers.map(({ price }) => price);
  // Everything that isn't FBM counts as FBA, so 5 offers with 2 FBM give 3 FBA and the two counts
  // always add up to the total.
  const fbmCount = offers.filter(({ fulfillment }) => fulfillment === "FBM").length;
  // Amazon itself and sellers without ratings get null instead of a percentage, so a missing
  // rating isn't mistaken for a bad one.
  const isRated = seller.id !== AMAZON.id && seller.ratingCount > 0;
  return {
    seller_id: seller.id,
    is_amazon: seller.id === AMAZON.id,
    products: new Set(offers.map(({ product }) => product)).size,
    offers: offers.length,
    fba_offers: offers.length - fbmCount,
    fbm_offers: fbmCount,
    min_price: Math.min(...prices),
    max_price: Math.max(...prices),
    featured_offers: offers.filter(({ buyBox }) => buyBox).length,
    feedback_pct: isRated ? seller.rating : null,
    feedback_count: isRated ? seller.ratingCount : null,
  };
}

/** The sellers with the most products come first. */
function getSellers(observedProducts: readonly ObservedProduct[]): ObservedBrandSeller[] {
  // A product can have no offers recorded, and adds nothing then. One product can also add several
  // offers of the same seller, which is why a seller's products and offers are counted separately.
  const offers = observedProducts.flatMap(({ product, offers }) =>
    (offers ?? []).map((offer) => ({ ...offer, product })),
  );
  const offersBySeller = Map.groupBy(offers, ({ seller }) => seller.id);
  // Groups are never empty, as `createSellerRow` requires. Sellers with the same number of
  // products are ordered by how many of their offers are featured.
  return [...offersBySeller.values()]
    .map(createSellerRow)
    .sort((a, b) => b.products - a.products || b.featured_offers - a.featured_offers);
}

/**
 * Groups by category and subcategory together, so subcategories with the same name in different
 * categories stay apart. The largest groups come first.
 */
const getSubcategories = (observedProducts: readonly ObservedProduct[]) =>
  Array.from(
    Map.groupBy(observedProducts, ({ product }) => `${product.category.id} ${product.subcategory}`).values(),
    (subcategoryProducts) => {
      // The first product can stand for the group, because all its products share the category and
      // the subcategory.
      const { category, subcategory } = subcategoryProducts[0]!.product;
      const { products, avg_price, avg_offers, amazon_pct, median_bsr, opportunity } =
        calculateGroupFigures(subcategoryProducts).figures;
      return {
        category: category.name,
        subcategory,
        products,
        avg_price,
        avg_offers,
        amazon_pct,
        median_bsr,
        opportunity,
      };
    },
  ).sort((a, b) => b.products - a.products);

export function getObservedBrand({ workspace, now }: Context, name: string): ObservedBrand {
  const { brand, products } = getBrand(workspace.world, name);
  // Limits the observations to this brand's products and puts them in rank order, which the
  // product rows keep.
  const observedProducts = sortBy(getObservedProducts(workspace, products), ({ rank }) => rank);
  // A brand without observations is answered with a 404, since averages and trends would have
  // nothing to build on.
  if (observedProducts.length === 0) rejectRequest(404, "No products of this brand have been observed.");
  // Sellers come only from products whose `at` lies within the last 30 days, because offers go out
  // of date quickly. The summary, products, subcategories, trends and score use all observations,
  // so the seller list can be empty while the rest is filled.
  return {
    summary: createBrandRow(brand, observedProducts),
    products: observedProducts.map(toProductRow),
    sellers: getSellers(observedProducts.filter(({ at }) => at > now - 30 * DAY)),
    subcategories: getSubcategories(observedProducts),
    ...getWeeklyTrends(observedProducts),
    score: calculateBrandFigures(observedProducts).score,
    unavailable: {
      ...UNAVAILABLE_FIGURES,
      distributors: "Amazon doesn't say who supplies a brand's sellers.",
    },
    coverage_note: COVERAGE_NOTE,
    sellers_note: SELLERS_NOTE,
  };
}
