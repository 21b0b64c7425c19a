/*
 * Summarizes the products that a workspace has observed, at the level of the catalog that the
 * query selects. The filters pick products from the world, getObservedProducts turns them into
 * observations, and the children, brands, product list, score, distributions and trends are all
 * derived from that one set. This is why a row's counts match the page that opens from it. Nothing
 * is stored here: each request calculates the answer again.
 */
import { z } from "zod";
import type { ObservedGroupRow, SubcategoryQuery, SubcategoryResearch } from "#core/api/records/market.ts";
import {
  calculateGroupFigures,
  countByRange,
  getObservedProducts,
  getPriceBuckets,
  getWeeklyTrends,
  type ObservedProduct,
  toProductRow,
  UNAVAILABLE_FIGURES,
} from "#service/areas/research/observed-groups.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { get } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { formatCount } from "#shared/format.ts";

/**
 * Limits only the listed products. The figures and distributions still cover all the observed
 * ones.
 */
const MAX_PRODUCTS = 50;

/**
 * Each number is the first count above its range: 3 offers belong to "3–5", not to "0–2".
 */
const OFFER_LIMITS: [string, number][] = [
  ["0–2", 3],
  ["3–5", 6],
  ["6–10", 11],
  ["11–20", 21],
  ["21+", Infinity],
];
const RANK_LIMITS: [string, number][] = [
  ["<1K", 1e3],
  ["1–10K", 1e4],
  ["10–50K", 5e4],
  ["50–200K", 2e5],
  ["200K+", Infinity],
];

/** Groups the products by name, largest group first. */
const groupByName = (observedProducts: readonly ObservedProduct[], getName: (product: Product) => string) =>
  [...Map.groupBy(observedProducts, ({ product }) => getName(product))].sort(
    ([a, groupA], [b, groupB]) => groupB.length - groupA.length || a.localeCompare(b),
  );

function toGroupRow([name, group]: [string, ObservedProduct[]]): ObservedGroupRow {
  const { products, avg_price, avg_offers, amazon_pct, median_bsr, opportunity, opportunity_coverage } =
    calculateGroupFigures(group).figures;
  // Counts distinct brands, so a row that itself stands for a brand has 1 here.
  const brands = new Set(group.map(({ product }) => product.brand)).size;
  return {
    name,
    products,
    brands,
    avg_price,
    avg_offers,
    amazon_pct,
    median_bsr,
    opportunity,
    opportunity_coverage,
  };
}

function createCategoryResearch(
  workspace: Workspace,
  { category, subcategory, brand }: SubcategoryQuery,
): SubcategoryResearch {
  // A missing filter lets every name through. Otherwise the name has to match exactly, including
  // upper and lower case.
  const matchesFilter = (filter: string | null | undefined, name: string) => !filter || filter === name;
  const observedProducts = getObservedProducts(
    workspace,
    workspace.world.products.filter(
      (it) =>
        matchesFilter(category, it.category.name) &&
        matchesFilter(subcategory, it.subcategory) &&
        matchesFilter(brand, it.brand),
    ),
  );
  // Subcategories are the lowest level, so choosing one leaves no children. With just a category
  // the children are its subcategories, and with neither they are the categories.
  const children = subcategory
    ? []
    : groupByName(observedProducts, (it) => (category ? it.subcategory : it.category.name));
  const brands = groupByName(observedProducts, (it) => it.brand);
  // Sorted before the list is cut, so that the products with the best scores are the ones kept.
  const products = sortBy(observedProducts.map(toProductRow), ({ opportunity }) => opportunity, "desc");
  const { figures, score } = calculateGroupFigures(observedProducts);
  // Without observed products the score is null. Unknown prices, offers and ranks are left out of
  // the distributions, so their counts can add up to less than the number of products.
  return {
    median_bsr: figures.median_bsr,
    children: children.map(toGroupRow),
    brands: brands.map(toGroupRow),
    products: products.slice(0, MAX_PRODUCTS),
    score: observedProducts.length > 0 ? score : null,
    price_distribution: getPriceBuckets(
      observedProducts.map(({ price }) => price).filter((price) => price !== null),
    ),
    offers_distribution: countByRange(
      observedProducts.map(({ offers }) => offers?.length).filter((count) => count !== undefined),
      OFFER_LIMITS,
    ),
    bsr_distribution: countByRange(
      observedProducts.map(({ rank }) => rank).filter((rank) => rank !== null),
      RANK_LIMITS,
    ),
    ...getWeeklyTrends(observedProducts),
    coverage_note: [
      `The figures cover the ${formatCount(observedProducts.length, "product")} that your workspace has observed here, as of the last time it saw each one. They don't cover the whole category.`,
      products.length > MAX_PRODUCTS &&
        `Only the ${MAX_PRODUCTS} products with the best opportunity score are listed. Choose a category or a brand to see others.`,
    ]
      .filter(Boolean)
      .join(" "),
    unavailable: UNAVAILABLE_FIGURES,
  };
}

const nameField = z.string().optional();

/**
 * The names aren't checked against the catalog: an unknown one matches no product and gives an
 * empty result instead of an error.
 */
export const subcategoryRoutes = [
  get("/subcategories", "member", ({ workspace, parseQuery }) =>
    createCategoryResearch(
      workspace,
      parseQuery(z.object({ category: nameField, subcategory: nameField, brand: nameField })),
    ),
  ),
];
