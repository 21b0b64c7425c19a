/** The brands that a workspace has researched through Keepa or starred, by brand key. */
import { z } from "zod";
import type { BrandSuggestion, KeepaBrandProfile, KeepaBrandSummary } from "#core/api/records/brands.ts";
import { normalizeBrandKey } from "#features/brands/brand-key.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { searchItems, sortBy } from "#service/kernel/lists.ts";
import { createRandom } from "#service/kernel/random.ts";
import type { Context } from "#service/kernel/route.ts";
import { defineCache, defineState } from "#service/kernel/state.ts";
import { countNames } from "#service/kernel/statistics.ts";
import { spendTokens, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { NEW_BRAND } from "#service/world/brands.ts";
import { createKeepaProfile, type KeepaRun, SAMPLE_SIZE } from "./keepa-profile.ts";
import { brandNameSchema, getBrand } from "./names.ts";

/**
 * A run that is exactly this old has already expired. Expired runs stay in the map and are only
 * skipped when they're read.
 */
const STORAGE_PERIOD = 30 * DAY;
const MAX_SUGGESTIONS = 8;
/**
 * Matched to the starred sample brands by position. Brands beyond the end of the list get null.
 */
const SAMPLE_NOTES = [
  "Distributor asks for a $1,500 first order.\nCall back in spring.",
  null,
  "Ask about their MAP policy.",
];

/**
 * Keeps the order of `countNames`, most frequent first. The sample data uses that order to pick
 * its brands.
 */
export const countObservedProductsByBrand = (workspace: Workspace) =>
  new Map(
    countNames(
      getObservations(workspace)
        .getProducts()
        .map(({ brand }) => brand),
    ),
  );

/**
 * Creates the first runs and stars of a workspace. With the observed brands A, B and C, it stars A
 * and C and gives runs to B, C and `NEW_BRAND`. Without sample data both maps start empty, and
 * without Keepa there are no runs.
 */
function createSampleBrands(workspace: Workspace) {
  const { world, sample, hasKeepa, clock } = workspace;
  const rng = createRandom(`brands ${workspace.id}`);
  const observedNames = sample
    ? [...countObservedProductsByBrand(workspace).keys()].slice(0, world.size === "large" ? 18 : 3)
    : [];
  // Sets the age in whole hours, with a shorter range for `NEW_BRAND`. The tokens follow the cost
  // of real research: one product search plus one token per product read, so 12 products add 12
  // and 300 add only 40. Each call draws a random number, so the order of the brands affects their
  // ages.
  const createRun = (brand: string): KeepaRun => ({
    brand,
    at: clock.now() - rng.int(2, brand === NEW_BRAND ? 20 : 600) * HOUR,
    tokens: TOKEN_COSTS.product_finder + Math.min(SAMPLE_SIZE, getBrand(world, brand).products.length),
  });
  // The first brand is starred, but was never researched.
  const researchedNames = sample && hasKeepa ? [...observedNames.slice(1), NEW_BRAND] : [];
  const starredNames = observedNames.filter((_, i) => i % 2 === 0);
  return {
    runs: new Map(researchedNames.map((brand) => [normalizeBrandKey(brand), createRun(brand)])),
    stars: new Map(
      starredNames.map((brand, i) => [normalizeBrandKey(brand), { brand, notes: SAMPLE_NOTES[i] ?? null }]),
    ),
  };
}

/**
 * Holds the maps of runs and stars, which the functions below change in place. Both use the
 * normalized brand key, so different spellings of a brand share one entry.
 */
export const getKnownBrands = defineState("brands.known", createSampleBrands);
/**
 * Uses the run object itself as the key. New research creates a new object and so never gets the
 * profile of an earlier run, and the entry of a replaced run can be garbage collected. A run must
 * therefore be replaced, not changed.
 */
const getProfileCache = defineCache((_: Workspace) => new WeakMap<KeepaRun, KeepaBrandProfile>());

function getProfile(workspace: Workspace, run: KeepaRun): KeepaBrandProfile {
  const profile = getProfileCache(workspace).get(run) ?? createKeepaProfile(workspace, run);
  getProfileCache(workspace).set(run, profile);
  return profile;
}

/** Returns the latest run, if it hasn't expired and the workspace has Keepa. */
export function findCurrentRun({ workspace, now }: Context, name: string): KeepaRun | undefined {
  const run = getKnownBrands(workspace).runs.get(normalizeBrandKey(name));
  // A workspace without Keepa hides its runs but doesn't delete them, so they can show up again if
  // Keepa returns before they expire.
  return run && workspace.hasKeepa && now - run.at < STORAGE_PERIOD ? run : undefined;
}

export function findCurrentProfile(context: Context, name: string): KeepaBrandProfile | undefined {
  const run = findCurrentRun(context, name);
  return run && getProfile(context.workspace, run);
}

/**
 * Spends the tokens before it stores the run. If `spendTokens` throws, the earlier run and its
 * profile stay as they were.
 */
export function researchWithKeepa(context: Context): KeepaBrandProfile {
  const { workspace, now } = context;
  const request = context.parseBody(z.object({ brand: brandNameSchema, confirm: flag }));
  const { key, brand, products } = getBrand(workspace.world, request.brand);
  const readOptions = { purpose: "brand_research", cacheMs: 0 };
  // Pays for one search for the brand and one read for each of the first 40 products. An unknown
  // brand has no products, so its second read has no keys.
  const { tokens_consumed } = spendTokens(context, {
    isConfirmed: request.confirm,
    reads: [
      { ...readOptions, kind: "product_finder", keys: [`brand ${key}`] },
      { ...readOptions, kind: "product", keys: products.slice(0, SAMPLE_SIZE).map(({ asin }) => asin) },
    ],
  });
  const run = { brand, at: now, tokens: tokens_consumed };
  // Replaces the earlier run of the same brand, whatever spelling was typed.
  getKnownBrands(workspace).runs.set(key, run);
  context.addAuditDetails({ target: brand });
  return getProfile(workspace, run);
}

/**
 * Works for starred brands that have no current run: the figures are null then, but the notes
 * still appear, because they're stored with the star.
 */
function getBrandSummary(context: Context, brand: string): KeepaBrandSummary {
  const brand_key = normalizeBrandKey(brand);
  const profile = findCurrentProfile(context, brand);
  return {
    brand_key,
    brand,
    score: profile?.score.score ?? null,
    asin_total: profile?.asin_total ?? null,
    avg_buy_box: profile?.insights.avg_buy_box ?? null,
    avg_rating: profile?.insights.avg_rating ?? null,
    seller_count: profile?.insights.seller_count ?? null,
    sold_by_amazon_pct: profile?.insights.sold_by_amazon_pct ?? null,
    main_category: profile?.main_category ?? null,
    researched_at: profile?.researched_at ?? null,
    notes: getKnownBrands(context.workspace).stars.get(brand_key)?.notes ?? null,
  };
}

/** Returns the runs that haven't expired, latest first. */
function listCurrentRuns(context: Context): KeepaRun[] {
  // The keys are already normalized and get normalized again in `findCurrentRun`. This only works
  // while normalizing a key leaves it unchanged.
  const keys = [...getKnownBrands(context.workspace).runs.keys()];
  const runs = keys.map((key) => findCurrentRun(context, key)).filter((run) => run !== undefined);
  return sortBy(runs, ({ at }) => at, "desc");
}

export const listRecentBrands = (context: Context) =>
  listCurrentRuns(context).map(({ brand }) => getBrandSummary(context, brand));

/**
 * A map keeps the order of insertion, so reversing it puts the latest star first. Starring a brand
 * again updates its entry but doesn't move it.
 */
export const listStarredBrands = (context: Context) =>
  Array.from(getKnownBrands(context.workspace).stars.values(), ({ brand }) =>
    getBrandSummary(context, brand),
  ).reverse();

export function starBrand(context: Context): KeepaBrandSummary {
  const request = context.parseBody(
    z.object({ brand: brandNameSchema, notes: z.string().max(2000).nullish() }),
  );
  const { key, brand } = getBrand(context.world, request.brand);
  const { stars } = getKnownBrands(context.workspace);
  // Missing or null notes keep the earlier ones, so starring a brand again doesn't lose them.
  stars.set(key, { brand, notes: request.notes ?? stars.get(key)?.notes ?? null });
  context.addAuditDetails({ target: brand });
  return getBrandSummary(context, brand);
}

/**
 * Removes the star along with its notes. A run of the brand stays, and an unknown name changes
 * nothing.
 */
export function unstarBrand({ workspace }: Context, name: string): void {
  getKnownBrands(workspace).stars.delete(normalizeBrandKey(name));
}

export function suggestBrands(context: Context): BrandSuggestion[] {
  const { workspace, world } = context;
  // Lists researched brands first, then starred and then observed ones. The order matters, because
  // a brand can appear in several groups and only one entry survives below. Starred brands carry
  // no product count.
  const suggestions: BrandSuggestion[] = [
    ...listCurrentRuns(context).map(({ brand }) => ({
      brand,
      source: "researched" as const,
      products: world.productsByBrand.get(brand)?.length ?? 0,
    })),
    ...Array.from(getKnownBrands(workspace).stars.values(), ({ brand }) => ({
      brand,
      source: "watchlist" as const,
      products: null,
    })),
    ...Array.from(countObservedProductsByBrand(workspace), ([brand, products]) => ({
      brand,
      source: "observed" as const,
      products,
    })),
  ];
  // Keeps the first match for each exact brand name. Duplicates are removed before the list is
  // cut, so they don't take up any of the eight places.
  return searchItems(suggestions, context.searchParams.get("q"), ({ brand }) => [brand])
    .filter(({ brand }, i, matches) => matches.findIndex((it) => it.brand === brand) === i)
    .slice(0, MAX_SUGGESTIONS);
}
