/**
 * Neither Amazon nor Keepa can search for brands. Instead, these searches find products, and return the brands on one
 * page of results.
 */
import { z } from "zod";
import type {
  AmazonBrandSearchResult,
  BrandSearchHit,
  KeepaBrandSearchResult,
} from "#core/api/records/brands.ts";
import { normalizeBrandKey } from "#features/brands/brand-key.ts";
import { createRowsRead } from "#service/areas/keepa/reads.ts";
import { toIsoStringOrNull } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { rejectField } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { countNames } from "#service/kernel/statistics.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import type { Product, World } from "#service/world/world.ts";
import { countObservedProductsByBrand, findCurrentRun, getKnownBrands } from "./known-brands.ts";
import { getBrand, searchNameSchema, sortByRank } from "./names.ts";

const KEEPA_PAGE_SIZE = 50;
const CATALOG_PAGE_SIZE = 20;
const MAX_TOP_BRANDS = 5;

const getBrandsByFrequency = (products: readonly Product[]) =>
  countNames(products.map(({ brand }) => brand)).map(([brand]) => brand);

/** Returns the products' brands, most frequent first, followed by any other brands in `extraBrands`. */
function createHits(
  context: Context,
  products: readonly Product[],
  extraBrands: readonly string[] = [],
): BrandSearchHit[] {
  const countByBrand = countObservedProductsByBrand(context.workspace);
  const { stars } = getKnownBrands(context.workspace);
  // The Set keeps the first position of a repeated brand, so A and B followed by the extras B and
  // C give A, B, C. An extra brand without products on this page gets in_results 0 and an empty
  // sample.
  return [...new Set([...getBrandsByFrequency(products), ...extraBrands])].map((brand) => {
    const brandProducts = products.filter((product) => product.brand === brand);
    const brand_key = normalizeBrandKey(brand);
    const run = findCurrentRun(context, brand);
    return {
      brand_key,
      brand,
      asin_total: null,
      in_results: brandProducts.length,
      sample: brandProducts.slice(0, 3).map(({ asin, title, image }) => ({ asin, title, image })),
      categories: [...new Set(brandProducts.map(({ subcategory }) => subcategory))].slice(0, 3),
      observed_products: countByBrand.get(brand) ?? 0,
      researched_at: toIsoStringOrNull(run?.at),
      watched: stars.has(brand_key),
    };
  });
}

const pagingFields = { page: z.number().int().min(0).default(0), confirm: flag };
/**
 * The mode decides which field is required: query for "name", category_id for "category".
 */
const keepaSearchSchema = z.discriminatedUnion("mode", [
  z.object({ mode: z.literal("name"), query: searchNameSchema, ...pagingFields }),
  z.object({ mode: z.literal("category"), category_id: z.number().positive(), ...pagingFields }),
]);

/**
 * A name search uses the normalized brand key, the same form that searchKeepa compares to find the
 * exact match. An unknown category is refused as an error in category_id.
 */
function findKeepaProducts(world: World, request: z.output<typeof keepaSearchSchema>): readonly Product[] {
  if (request.mode === "name") return world.searchProducts(normalizeBrandKey(request.query));
  const category =
    world.findCategory(request.category_id) ??
    rejectField("body", "category_id", "Keepa doesn't have this category.");
  return world.getCategoryProducts(category);
}

export function searchKeepa(context: Context): KeepaBrandSearchResult {
  const { world } = context;
  const request = context.parseBody(keepaSearchSchema);
  const { mode, page } = request;
  const matches = sortByRank(findKeepaProducts(world, request));
  // In category mode this is a number, so it equals no brand_key and exact stays null.
  const searchTerm = request.mode === "name" ? normalizeBrandKey(request.query) : request.category_id;
  // Page 1 takes the products at indexes 50 to 99. A page past the end is empty rather than
  // refused.
  const pageProducts = matches.slice(page * KEEPA_PAGE_SIZE, (page + 1) * KEEPA_PAGE_SIZE);
  // The key contains the mode, the term and the page, for example "brands name acme 0", so another
  // page is a different read. The rows of the page's products are a second read.
  const { tokens_consumed, tokens_left } = spendTokens(context, {
    isConfirmed: request.confirm,
    reads: [
      {
        kind: "product_finder",
        keys: [`brands ${mode} ${searchTerm} ${page}`],
        purpose: "brand_search",
      },
      createRowsRead(pageProducts, "brand_search"),
    ],
  });

  const brands = getBrandsByFrequency(matches);
  // In name mode, the brand that was searched for joins the hits even if its products rank on
  // another page, so exact doesn't depend on the page. In category mode, the five most frequent
  // brands among all matches are added to each page.
  const extraBrands =
    mode === "category"
      ? brands.slice(0, MAX_TOP_BRANDS)
      : brands.filter((brand) => normalizeBrandKey(brand) === searchTerm);
  const hits = createHits(context, pageProducts, extraBrands);
  const exact = hits.find(({ brand_key }) => brand_key === searchTerm) ?? null;
  // exact is the same object as the one in hits, so the total shows up in both places. The other
  // hits keep null.
  if (exact) exact.asin_total = getBrand(world, exact.brand).products.length;
  return {
    mode,
    page,
    has_more: matches.length > (page + 1) * KEEPA_PAGE_SIZE,
    exact,
    hits,
    brand_count: mode === "category" ? brands.length : null,
    tokens: { consumed: tokens_consumed, estimated: null, tokens_left },
    coverage_note: `Each page shows the brands behind ${KEEPA_PAGE_SIZE} products that Keepa tracks, best-ranked first. A brand can appear on more than one page.`,
  };
}

const catalogSearchSchema = z.object({
  query: searchNameSchema,
  page_token: z
    .string()
    .regex(/^from-\d+$/)
    .nullish(),
});

export function searchCatalog(context: Context): AmazonBrandSearchResult {
  const { query, page_token } = context.parseBody(catalogSearchSchema);
  const matches = sortByRank(context.world.searchProducts(query));
  // "from-20" becomes 20, so the page covers indexes 20 to 39, and the next token is "from-40" if
  // there are more than 40 matches. Without a token, the page starts at 0.
  const from = Number(page_token?.slice("from-".length) ?? 0);
  const to = from + CATALOG_PAGE_SIZE;
  const pageProducts = matches.slice(from, to);
  // Clears the research time that createHits took from the current run. The other fields of the
  // hits stay as they are.
  return {
    hits: createHits(context, pageProducts).map((hit) => ({ ...hit, researched_at: null })),
    items: pageProducts.length,
    api_calls: { catalog_search: 1 },
    next_page_token: to < matches.length ? `from-${to}` : null,
    coverage_note: "The brands of the listings that Amazon's catalog returns for these words.",
  };
}
