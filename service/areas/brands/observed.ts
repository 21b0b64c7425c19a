/** Brands that the workspace has seen through its own Amazon connection. */

import { z } from "zod";
import type {
  BrandListPage,
  BrandRow,
  ObservedBrand,
  ObservedBrandSeller,
} from "#core/api/records/brands.ts";
import {
  brandFigures,
  groupFigures,
  type ObservedProduct,
  observedProductRow,
  observedProducts,
  UNAVAILABLE_FIGURES,
  weeklyTrends,
} from "#service/areas/research/observed-groups.ts";
import { DAY } from "#service/kernel/clock.ts";
import {
  isWithin,
  numberedPage,
  numberedQuery,
  searched,
  sorted,
  sortedByKey,
} from "#service/kernel/lists.ts";
import { refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { tally } from "#service/kernel/statistics.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { brandNamed } from "./names.ts";

const COVERAGE_NOTE =
  "Only products that your workspace has observed on Amazon are counted, each as it was last seen. A brand may have many more.";
const SELLERS_NOTE = "Only sellers on the offers that you checked.";

function brandRow(brand: string, group: readonly ObservedProduct[]): BrandRow {
  const products = group.map(({ product }) => product);
  return {
    brand,
    image: sorted(group, ({ rank }) => rank)[0]?.product.image ?? null,
    main_category: tally(products.map(({ category }) => category.name))[0]?.[0] ?? null,
    primary_subcategory: tally(products.map(({ subcategory }) => subcategory))[0]?.[0] ?? null,
    ...brandFigures(group).figures,
  };
}

const limit = z.coerce.number().optional();
const listQuery = numberedQuery.extend({
  q: z.string().optional(),
  category: z.string().optional(),
  min_products: limit,
  max_products: limit,
  min_price: limit,
  max_price: limit,
  max_avg_offers: limit,
  amazon: z.enum(["any", "absent", "present"]).default("any"),
  min_fba_pct: limit,
  max_fba_pct: limit,
  max_bsr: limit,
  max_price_variation_pct: limit,
  min_opportunity: limit,
  sort: z.string().default("opportunity"),
  desc: z.stringbool().default(true),
});

const passes = (row: BrandRow, asked: z.output<typeof listQuery>) =>
  (!asked.category || row.main_category === asked.category) &&
  { any: true, absent: row.amazon_pct === 0, present: Boolean(row.amazon_pct) }[asked.amazon] &&
  isWithin(() => row.products, asked.min_products, asked.max_products) &&
  isWithin(() => toNumberOrNull(row.avg_price), asked.min_price, asked.max_price) &&
  isWithin(() => row.avg_offers, undefined, asked.max_avg_offers) &&
  isWithin(() => row.fba_pct, asked.min_fba_pct, asked.max_fba_pct) &&
  isWithin(() => row.median_bsr, undefined, asked.max_bsr) &&
  isWithin(() => row.price_stability_pct, undefined, asked.max_price_variation_pct) &&
  isWithin(() => row.opportunity, asked.min_opportunity);

const SORTS: Record<string, (row: BrandRow) => string | number | null> = {
  opportunity: (row) => row.opportunity,
  products: (row) => row.products,
  avg_price: (row) => toNumberOrNull(row.avg_price),
  avg_offers: (row) => row.avg_offers,
  bsr: (row) => row.median_bsr,
  name: (row) => row.brand,
  recent: (row) => Date.parse(row.last_observed_at ?? ""),
};

export function listBrands({ workspace, query }: Context): BrandListPage {
  const asked = query(listQuery);
  const groups = Map.groupBy(observedProducts(workspace), ({ product }) => product.brand);
  const all = sorted(
    Array.from(groups, ([brand, group]) => brandRow(brand, group)),
    ({ brand }) => brand,
  );
  const rows = searched(all, asked.q, ({ brand }) => [brand]).filter((row) => passes(row, asked));
  return {
    ...numberedPage(sortedByKey(rows, SORTS, (asked.desc ? "-" : "") + asked.sort), asked),
    observed_products: sumOf(rows, (row) => Number(row.products)),
    coverage_note: COVERAGE_NOTE,
    unavailable: UNAVAILABLE_FIGURES,
    categories: [...new Set(all.flatMap((row) => row.main_category ?? []))].sort(),
  };
}

function sellersOn(group: readonly ObservedProduct[]): ObservedBrandSeller[] {
  const offers = group.flatMap(({ product, offers }) =>
    (offers ?? []).map((offer) => ({ ...offer, product })),
  );
  const sellers = Array.from(Map.groupBy(offers, ({ seller }) => seller.id).values(), (own) => {
    const { seller } = own[0]!;
    const prices = own.map(({ price }) => price);
    const fbm = own.filter(({ fulfillment }) => fulfillment === "FBM").length;
    const isRated = seller.id !== AMAZON.id && seller.ratingCount > 0;
    return {
      seller_id: seller.id,
      is_amazon: seller.id === AMAZON.id,
      products: new Set(own.map(({ product }) => product)).size,
      offers: own.length,
      fba_offers: own.length - fbm,
      fbm_offers: fbm,
      min_price: Math.min(...prices),
      max_price: Math.max(...prices),
      featured_offers: own.filter(({ buyBox }) => buyBox).length,
      feedback_pct: isRated ? seller.rating : null,
      feedback_count: isRated ? seller.ratingCount : null,
    };
  });
  return sellers.sort((a, b) => b.products - a.products || b.featured_offers - a.featured_offers);
}

const subcategoriesOf = (group: readonly ObservedProduct[]) =>
  Array.from(
    Map.groupBy(group, ({ product }) => `${product.category.id} ${product.subcategory}`).values(),
    (own) => {
      const { category, subcategory } = own[0]!.product;
      const { products, avg_price, avg_offers, amazon_pct, median_bsr, opportunity } =
        groupFigures(own).figures;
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

export function observedBrand({ workspace, now }: Context, name: string): ObservedBrand {
  const { brand, products } = brandNamed(workspace.world, name);
  const group = sorted(observedProducts(workspace, products), ({ rank }) => rank);
  if (group.length === 0) refuse(404, "No products of this brand have been observed.");
  return {
    summary: brandRow(brand, group),
    products: group.map(observedProductRow),
    sellers: sellersOn(group.filter(({ at }) => at > now - 30 * DAY)),
    subcategories: subcategoriesOf(group),
    ...weeklyTrends(group),
    score: brandFigures(group).score,
    unavailable: {
      ...UNAVAILABLE_FIGURES,
      distributors: "Amazon doesn't say who supplies a brand's sellers.",
    },
    coverage_note: COVERAGE_NOTE,
    sellers_note: SELLERS_NOTE,
  };
}
