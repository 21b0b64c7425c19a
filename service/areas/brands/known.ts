/** The brands that a workspace has researched through Keepa or starred, by brand key. */
import { z } from "zod";
import type { BrandSuggestion, KeepaBrandProfile, KeepaBrandSummary } from "#core/api/records/brands.ts";
import { normalizeBrandKey } from "#features/brands/brand-key.ts";
import { observationsOf } from "#service/areas/research/observations.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { searched, sorted } from "#service/kernel/lists.ts";
import { random } from "#service/kernel/random.ts";
import type { Context } from "#service/kernel/route.ts";
import { derivedOf, stateOf } from "#service/kernel/state.ts";
import { tally } from "#service/kernel/statistics.ts";
import { spendTokens, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { NEWCOMER } from "#service/world/brands.ts";
import { type KeepaRun, keepaProfile, SAMPLE_SIZE } from "./keepa-profile.ts";
import { brandName, brandNamed } from "./names.ts";

/**
 * The age limit is checked on reading, and nothing here deletes old runs. They remain in the map
 * until new research on the same brand replaces them.
 */
const KEPT = 30 * DAY;
const MOST_SUGGESTIONS = 8;
/**
 * The starred sample brands take these in order. Any further ones have no notes.
 */
const NOTES = [
  "Distributor asks for a $1,500 first order.\nCall back in spring.",
  null,
  "Ask about their MAP policy.",
];

/**
 * Maps each observed brand to its number of observed products. `seed` takes its sample brands from
 * the front of this map, so a different order changes the sample data.
 */
export const observedCounts = (workspace: Workspace) =>
  new Map(
    tally(
      observationsOf(workspace)
        .products()
        .map(({ brand }) => brand),
    ),
  );

/**
 * Fills a new workspace. Stars go to every second observed brand, starting with the first, and
 * runs go to all but the first, plus `NEWCOMER`. The sample therefore has brands with only a star,
 * with only a run, and with both.
 */
function seed(workspace: Workspace) {
  const { world, sample, hasKeepa, clock } = workspace;
  const dice = random(`brands ${workspace.id}`);
  const names = sample ? [...observedCounts(workspace).keys()].slice(0, world.size === "large" ? 18 : 3) : [];
  // Places the run 2 to 600 hours back, or at most 20 for `NEWCOMER`. Both limits stay below the
  // 720 hours of `KEPT`, so the sample runs are current at first. The token count grows with the
  // brand's products up to `SAMPLE_SIZE`.
  const runOf = (brand: string): KeepaRun => ({
    brand,
    at: clock.now() - dice.int(2, brand === NEWCOMER ? 20 : 600) * HOUR,
    tokens: TOKEN_COSTS.product_finder + Math.min(SAMPLE_SIZE, brandNamed(world, brand).products.length),
  });
  // The first brand is starred, but was never researched.
  const researched = sample && hasKeepa ? [...names.slice(1), NEWCOMER] : [];
  // The index is counted again after this filter, so the first and third observed brands get the
  // first two notes.
  const starred = names.filter((_, i) => i % 2 === 0);
  return {
    runs: new Map(researched.map((brand) => [normalizeBrandKey(brand), runOf(brand)])),
    stars: new Map(starred.map((brand, i) => [normalizeBrandKey(brand), { brand, notes: NOTES[i] ?? null }])),
  };
}

/**
 * The shared state behind all functions below. Its maps are read and written directly, and their
 * keys must come from `normalizeBrandKey`, or later lookups miss the entry.
 */
export const knownBrands = stateOf("brands.known", seed);
/**
 * Profiles are held weakly by their run object. Once a run has been replaced in the state and
 * nothing else refers to it, its profile can go too.
 */
const profiles = derivedOf((_: Workspace) => new WeakMap<KeepaRun, KeepaBrandProfile>());

/**
 * Calculates a profile on first use and then returns the same object for that run. Callers share
 * it, so they mustn't modify it.
 */
function profileOf(workspace: Workspace, run: KeepaRun): KeepaBrandProfile {
  const profile = profiles(workspace).get(run) ?? keepaProfile(workspace, run);
  profiles(workspace).set(run, profile);
  return profile;
}

/** Returns the latest run, if it hasn't expired and the workspace has Keepa. */
export function keptRun({ workspace, now }: Context, name: string): KeepaRun | undefined {
  const run = knownBrands(workspace).runs.get(normalizeBrandKey(name));
  // Returns undefined for a missing run, for one that is 30 days old or older, and for a workspace
  // without Keepa. Callers can treat all three as a brand that wasn't researched.
  return run && workspace.hasKeepa && now - run.at < KEPT ? run : undefined;
}

export function keptProfile(member: Context, name: string): KeepaBrandProfile | undefined {
  const run = keptRun(member, name);
  return run && profileOf(member.workspace, run);
}

/**
 * Parses the request, finds the brand, pays for the reads and only then records the run. Storing
 * it earlier would leave a run behind if the payment fails with an exception.
 */
export function researchWithKeepa(member: Context): KeepaBrandProfile {
  const { workspace, now } = member;
  const asked = member.body(z.object({ brand: brandName, confirm: flag }));
  const { key, brand, products } = brandNamed(workspace.world, asked.brand);
  // Shared by both reads, so they're booked under the same purpose and with the same cache period.
  const fresh = { purpose: "brand_research", cacheMs: 0 };
  const { tokens_consumed } = spendTokens(
    member,
    asked.confirm,
    { ...fresh, kind: "product_finder", keys: [`brand ${key}`] },
    { ...fresh, kind: "product", keys: products.slice(0, SAMPLE_SIZE).map(({ asin }) => asin) },
  );
  const run = { brand, at: now, tokens: tokens_consumed };
  // Stores a new object under the key instead of updating the old run, because cached profiles
  // belong to the run object.
  knownBrands(workspace).runs.set(key, run);
  member.note({ target: brand });
  return profileOf(workspace, run);
}

/**
 * Combines two independent sources: figures from the current profile and notes from the star.
 * Either can be missing, and its fields are null then.
 */
function summaryOf(member: Context, brand: string): KeepaBrandSummary {
  const brand_key = normalizeBrandKey(brand);
  const profile = keptProfile(member, brand);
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
    notes: knownBrands(member.workspace).stars.get(brand_key)?.notes ?? null,
  };
}

/** Returns the runs that haven't expired, latest first. */
const keptRuns = (member: Context) =>
  sorted(
    [...knownBrands(member.workspace).runs.keys()].flatMap((key) => keptRun(member, key) ?? []),
    ({ at }) => at,
    "desc",
  );

/**
 * `keptRuns` turns each expired run into an empty list that `flatMap` removes, so the brands here
 * have a current run and full summaries.
 */
export const recentBrands = (member: Context) =>
  keptRuns(member).map(({ brand }) => summaryOf(member, brand));

/**
 * Stars don't expire, so this list can include brands whose figures are null. The most recently
 * added star comes first.
 */
export const starredBrands = (member: Context) =>
  Array.from(knownBrands(member.workspace).stars.values(), ({ brand }) => summaryOf(member, brand)).reverse();

export function star(member: Context): KeepaBrandSummary {
  const asked = member.body(z.object({ brand: brandName, notes: z.string().max(2000).nullish() }));
  const { key, brand } = brandNamed(member.world, asked.brand);
  const { stars } = knownBrands(member.workspace);
  // Reads the old notes before the entry is overwritten, and keeps them if the request has none.
  // The brand's name is replaced by the one found now.
  stars.set(key, { brand, notes: asked.notes ?? stars.get(key)?.notes ?? null });
  member.note({ target: brand });
  return summaryOf(member, brand);
}

/**
 * Deletes only the star. The brand can still appear among the recent ones if it has a current run.
 */
export function unstar({ workspace }: Context, name: string): void {
  knownBrands(workspace).stars.delete(normalizeBrandKey(name));
}

/**
 * Merges three sources into one list for the typed text in `q`. A researched brand takes its
 * product count from the world rather than from its run, and gets 0 if the world doesn't know the
 * name.
 */
export function suggestBrands(member: Context): BrandSuggestion[] {
  const { workspace, world } = member;
  const all: BrandSuggestion[] = [
    ...keptRuns(member).map(({ brand }) => ({
      brand,
      source: "researched" as const,
      products: world.brands.get(brand)?.length ?? 0,
    })),
    ...Array.from(knownBrands(workspace).stars.values(), ({ brand }) => ({
      brand,
      source: "watchlist" as const,
      products: null,
    })),
    ...Array.from(observedCounts(workspace), ([brand, products]) => ({
      brand,
      source: "observed" as const,
      products,
    })),
  ];
  // Names are compared exactly here, not by their key. A brand that is both researched and
  // observed takes one place, with the source of its first match. Cutting the list last makes room
  // for up to eight different brands.
  return searched(all, member.search.get("q"), ({ brand }) => [brand])
    .filter(({ brand }, i, found) => found.findIndex((it) => it.brand === brand) === i)
    .slice(0, MOST_SUGGESTIONS);
}
