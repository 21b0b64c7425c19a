import { z } from "zod";
import type { ObservedGroupRow, SubcategoryQuery, SubcategoryResearch } from "#core/api/records/market.ts";
import {
  bucketsOf,
  groupFigures,
  type ObservedProduct,
  observedProductRow,
  observedProducts,
  priceBuckets,
  UNAVAILABLE_FIGURES,
  weeklyTrends,
} from "#service/areas/research/observed-groups.ts";
import { sorted } from "#service/kernel/lists.ts";
import { get } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { countOf } from "#shared/format.ts";

const MOST_PRODUCTS = 50;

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
const groupsOf = (observed: readonly ObservedProduct[], nameOf: (product: Product) => string) =>
  [...Map.groupBy(observed, ({ product }) => nameOf(product))].sort(
    ([a, ofA], [b, ofB]) => ofB.length - ofA.length || a.localeCompare(b),
  );

function groupRow([name, group]: [string, ObservedProduct[]]): ObservedGroupRow {
  const { products, avg_price, avg_offers, amazon_pct, median_bsr, opportunity, opportunity_coverage } =
    groupFigures(group).figures;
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

function researchOf(
  workspace: Workspace,
  { category, subcategory, brand }: SubcategoryQuery,
): SubcategoryResearch {
  const fits = (wanted: string | null | undefined, name: string) => !wanted || wanted === name;
  const observed = observedProducts(
    workspace,
    workspace.world.products.filter(
      (it) => fits(category, it.category.name) && fits(subcategory, it.subcategory) && fits(brand, it.brand),
    ),
  );
  const children = subcategory
    ? []
    : groupsOf(observed, (it) => (category ? it.subcategory : it.category.name));
  const brands = groupsOf(observed, (it) => it.brand);
  const products = sorted(observed.map(observedProductRow), ({ opportunity }) => opportunity, "desc");
  const { figures, score } = groupFigures(observed);
  return {
    median_bsr: figures.median_bsr,
    children: children.map(groupRow),
    brands: brands.map(groupRow),
    products: products.slice(0, MOST_PRODUCTS),
    score: observed.length > 0 ? score : null,
    price_distribution: priceBuckets(observed.flatMap(({ price }) => price ?? [])),
    offers_distribution: bucketsOf(
      observed.flatMap(({ offers }) => offers?.length ?? []),
      OFFER_LIMITS,
    ),
    bsr_distribution: bucketsOf(
      observed.flatMap(({ rank }) => rank ?? []),
      RANK_LIMITS,
    ),
    ...weeklyTrends(observed),
    coverage_note: [
      `The figures cover the ${countOf(observed.length, "product")} that your workspace has observed here, as of the last time it saw each one. They don't cover the whole category.`,
      products.length > MOST_PRODUCTS &&
        `Only the ${MOST_PRODUCTS} products with the best opportunity score are listed. Choose a category or a brand to see others.`,
    ]
      .filter(Boolean)
      .join(" "),
    unavailable: UNAVAILABLE_FIGURES,
  };
}

const name = z.string().optional();

export const subcategoryRoutes = [
  get("/subcategories", "member", ({ workspace, query }) =>
    researchOf(workspace, query(z.object({ category: name, subcategory: name, brand: name }))),
  ),
];
