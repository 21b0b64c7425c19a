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
import { rowsRead } from "#service/areas/keepa/reads.ts";
import { isoOrNull } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { refuseField } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { tally } from "#service/kernel/statistics.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import type { Product } from "#service/world/world.ts";
import { keptRun, knownBrands, observedCounts } from "./known.ts";
import { bestRankedFirst, brandNamed, searchedName } from "./names.ts";

const KEEPA_PAGE = 50;
const CATALOG_PAGE = 20;
const TOP_BRANDS = 5;

const brandsBy = (products: readonly Product[]) =>
  tally(products.map(({ brand }) => brand)).map(([brand]) => brand);

/** Returns the products' brands, most frequent first, followed by any other brands in `also`. */
function hitsOf(
  member: Context,
  products: readonly Product[],
  also: readonly string[] = [],
): BrandSearchHit[] {
  const observed = observedCounts(member.workspace);
  const { stars } = knownBrands(member.workspace);
  return [...new Set([...brandsBy(products), ...also])].map((brand) => {
    const own = products.filter((product) => product.brand === brand);
    const brand_key = normalizeBrandKey(brand);
    const run = keptRun(member, brand);
    return {
      brand_key,
      brand,
      asin_total: null,
      in_results: own.length,
      sample: own.slice(0, 3).map(({ asin, title, image }) => ({ asin, title, image })),
      categories: [...new Set(own.map(({ subcategory }) => subcategory))].slice(0, 3),
      observed_products: observed.get(brand) ?? 0,
      researched_at: isoOrNull(run?.at),
      watched: stars.has(brand_key),
    };
  });
}

const paging = { page: z.number().int().min(0).default(0), confirm: flag };
const keepaSearch = z.discriminatedUnion("mode", [
  z.object({ mode: z.literal("name"), query: searchedName, ...paging }),
  z.object({ mode: z.literal("category"), category_id: z.number().positive(), ...paging }),
]);

export function searchKeepa(member: Context): KeepaBrandSearchResult {
  const { world } = member;
  const asked = member.body(keepaSearch);
  const { mode, page } = asked;
  const subject = asked.mode === "name" ? normalizeBrandKey(asked.query) : asked.category_id;
  const all = bestRankedFirst(
    typeof subject === "string"
      ? world.search(subject)
      : world.productsIn(
          world.category(subject) ?? refuseField("body", "category_id", "Keepa doesn't have this category."),
        ),
  );
  const shown = all.slice(page * KEEPA_PAGE, (page + 1) * KEEPA_PAGE);
  const { tokens_consumed, tokens_left } = spendTokens(
    member,
    asked.confirm,
    { kind: "product_finder", keys: [`brands ${mode} ${subject} ${page}`], purpose: "brand_search" },
    rowsRead(shown, "brand_search"),
  );

  const brands = brandsBy(all);
  const named = brands.filter((brand) => normalizeBrandKey(brand) === subject);
  const hits = hitsOf(member, shown, mode === "category" ? brands.slice(0, TOP_BRANDS) : named);
  const exact = hits.find(({ brand_key }) => brand_key === subject) ?? null;
  if (exact) exact.asin_total = brandNamed(world, exact.brand).products.length;
  return {
    mode,
    page,
    has_more: all.length > (page + 1) * KEEPA_PAGE,
    exact,
    hits,
    brand_count: mode === "category" ? brands.length : null,
    tokens: { consumed: tokens_consumed, estimated: null, tokens_left },
    coverage_note: `Each page shows the brands behind ${KEEPA_PAGE} products that Keepa tracks, best-ranked first. A brand can appear on more than one page.`,
  };
}

const catalogSearch = z.object({
  query: searchedName,
  page_token: z
    .string()
    .regex(/^from-\d+$/)
    .nullish(),
});

export function searchCatalog(member: Context): AmazonBrandSearchResult {
  const { query, page_token } = member.body(catalogSearch);
  const all = bestRankedFirst(member.world.search(query));
  const from = Number(page_token?.slice("from-".length) ?? 0);
  const to = from + CATALOG_PAGE;
  const shown = all.slice(from, to);
  return {
    hits: hitsOf(member, shown).map((hit) => ({ ...hit, researched_at: null })),
    items: shown.length,
    api_calls: { catalog_search: 1 },
    next_page_token: to < all.length ? `from-${to}` : null,
    coverage_note: "The brands of the listings that Amazon's catalog returns for these words.",
  };
}
