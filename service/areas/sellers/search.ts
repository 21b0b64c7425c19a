/*
 * Finds sellers in two ways: a paid search through all sellers or the competitors of given ones,
 * and a free directory of sellers that the workspace has already found. Both turn sellers into
 * daily snapshots, filter them with matchesCriteria and sort them by the same figures. The search
 * works out its page first, because the price depends on which profiles are outdated, then pays,
 * and only then records the sellers. Those records are what the directory later lists.
 */
import { z } from "zod";
import type { SellerDirectoryPage, SellerSearchPage } from "#core/api/records/sellers.ts";
import { getTrackedSellers } from "#service/areas/seller-tracking/tracked.ts";
import { toUtcDay } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { getNumberedPage, isWithin, numberedQuery, searchItems, sortByKey } from "#service/kernel/lists.ts";
import { rejectField } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { estimateTokens, type KeepaRead, spendTokens } from "#service/kernel/tokens.ts";
import { getCategoryPath } from "#service/world/categories.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Seller } from "#service/world/world.ts";
import { getFoundSellers, recordFoundSeller } from "./found.ts";
import { getProfileRow } from "./profiles.ts";
import { getSellerSnapshot, type SellerSnapshot } from "./seller-snapshot.ts";

/**
 * Compared with the position of a page's first seller, counting pages from 0. With 50 per page,
 * page 199 starts at 9,950 and is allowed, but page 200 starts at 10,000 and is rejected.
 */
const MAX_REACHABLE_SELLERS = 10_000;
/**
 * Applies to each seller in competitors_of, so a search for several sellers can have more
 * candidates than this.
 */
const MAX_COMPETITORS = 30;

/**
 * Values are stored in lower case, so whatever they're compared with must be converted too.
 */
const textsField = z.array(z.string().trim().toLowerCase()).max(100).default([]);
/**
 * Null and undefined pass through without conversion and mean that there's no limit. Numbers in
 * query strings arrive as text, which is why they're coerced.
 */
const limitField = z.coerce.number().nullish();

const finderQuery = z.object({
  search: z.string().nullish(),
  brands: textsField,
  primary_brand: textsField,
  root_categories: z.array(z.number().int()).default([]),
  countries: textsField,
  has_fba: z.boolean().nullish(),
  active_only: flag,
  min_rating: limitField,
  min_rating_count: limitField,
  min_ratings_30d: limitField,
  min_storefront: limitField,
  max_storefront: limitField,
  min_buybox_rate: limitField,
  max_with_amazon: limitField,
  competitors_of: textsField,
  sort: z.string().default("currentRatingCount"),
  order: z.enum(["asc", "desc"]).default("desc"),
  page: z.number().int().min(0).default(0),
  per_page: z.literal([50, 100]).default(50),
  confirm: flag,
});

/**
 * Everything is optional because the directory supports fewer filters than the search.
 */
type Criteria = Partial<z.output<typeof finderQuery>>;
type FigureGetter = (snapshot: SellerSnapshot) => number | null;

/**
 * The keys are the sort names that a search accepts, so renaming one changes the API. The same
 * getters serve as filters, which keeps filtering and sorting consistent.
 */
const FIGURES = {
  currentRatingCount: (it) => it.ratingCount,
  currentRating: (it) => it.rating,
  ratingCount30: (it) => it.countRecentRatings(30),
  totalStorefrontAsins: (it) => it.storefront.length,
  buyBoxNewOwnershipRate: (it) => it.buyBox.rate,
  trackedSince: (it) => it.seller.joinedAt,
} satisfies Record<string, FigureGetter>;

/**
 * Whether a seller matches the criteria. If a figure is unknown, any limit on it excludes the seller. The fastest
 * checks come first.
 */
function matchesCriteria(snapshot: SellerSnapshot, criteria: Criteria): boolean {
  const { brands = [], primary_brand = [], root_categories = [], countries = [], has_fba = null } = criteria;
  // The figure is passed as a function, so that isWithin decides whether it has to be calculated.
  const isInRange = (getFigure: FigureGetter, min?: number | null, max?: number | null) =>
    isWithin(() => getFigure(snapshot), { min, max });
  // An empty list means that the filter isn't used, so it matches every seller.
  const matchesAny = <T>(allowedValues: T[], matches: (item: T) => boolean) =>
    allowedValues.length === 0 || allowedValues.some(matches);
  // A code with a leading minus excludes a country. For a seller in US, "-us" fails and "us"
  // passes, while "-de" alone also passes because no allowed codes remain. A seller without a
  // known country fails any allowed code but passes exclusions.
  const country = snapshot.country?.toLowerCase();
  // Evaluation stops at the first failed check. Keep the checks that walk through offers at the
  // end, since they'd otherwise run for every candidate.
  return (
    !countries.includes(`-${country}`) &&
    matchesAny(
      countries.filter((code) => !code.startsWith("-")),
      (code) => code === country,
    ) &&
    isInRange(FIGURES.currentRating, criteria.min_rating) &&
    isInRange(FIGURES.currentRatingCount, criteria.min_rating_count) &&
    isInRange(FIGURES.ratingCount30, criteria.min_ratings_30d) &&
    isInRange(FIGURES.totalStorefrontAsins, criteria.min_storefront, criteria.max_storefront) &&
    (!criteria.active_only || snapshot.isActive) &&
    (has_fba === null || snapshot.hasFba === has_fba) &&
    matchesAny(brands, (name) => snapshot.storefront.some(({ brand }) => brand.toLowerCase() === name)) &&
    matchesAny(primary_brand, (name) => snapshot.brands[0]?.toLowerCase() === name) &&
    matchesAny(root_categories, (id) =>
      snapshot.storefront.some(({ leaf }) => getCategoryPath(leaf).some((node) => node.id === id)),
    ) &&
    isInRange(() => snapshot.countWithAmazon(), null, criteria.max_with_amazon) &&
    isInRange(FIGURES.buyBoxNewOwnershipRate, criteria.min_buybox_rate)
  );
}

const filterByName = (sellers: readonly Seller[], text: string | null | undefined) =>
  searchItems(sellers, text, ({ name, id }) => [name, id]);

/**
 * Unknown IDs are skipped. The IDs arrive in lower case from textsField, so they're converted back
 * before the lookup.
 */
function findCompetitors({ workspace, world, now }: Context, ids: string[]): Seller[] {
  const rivals = ids
    .map((id) => world.findSeller(id.toUpperCase()))
    .filter((seller) => seller !== undefined)
    .flatMap((seller) => getSellerSnapshot(workspace, seller, now).competitors.slice(0, MAX_COMPETITORS));
  // Sellers who compete with several of the given ones appear once. This relies on findSeller
  // returning the same object for the same ID.
  return [...new Set(rivals.map(({ seller_id }) => world.findSeller(seller_id)!))];
}

/** Returns one page of the sellers that match a search, and the number of all matches. */
function findMatches(context: Context, query: Omit<z.output<typeof finderQuery>, "confirm">) {
  const { workspace, world, now } = context;
  const { page, per_page, competitors_of, order, sort } = query;
  // Amazon is only removed from the full list, because a snapshot's competitors already leave it
  // out.
  const candidates =
    competitors_of.length > 0
      ? findCompetitors(context, competitors_of)
      : world.sellers.filter((it) => it !== AMAZON);
  // Names are filtered before snapshots are created, so a text search avoids building one for
  // every seller.
  const matches = filterByName(candidates, query.search)
    .map((seller) => getSellerSnapshot(workspace, seller, now))
    .filter((snapshot) => matchesCriteria(snapshot, query));
  const sortedMatches = sortByKey(matches, FIGURES, order === "desc" ? `-${sort}` : sort);
  // Page 2 with 50 per page takes positions 100 to 149. The count covers all pages, and a page
  // past the end is empty.
  return {
    sellers: sortedMatches.slice(page * per_page, (page + 1) * per_page).map(({ seller }) => seller),
    matchCount: matches.length,
  };
}

/** Pays for a search, and for refetching the profiles of some of the sellers that it found. */
function payForSearch(context: Context, query: object, isConfirmed: boolean, outdatedIds: string[]) {
  const purpose = "seller_search";
  // The query comes without the confirm flag, so repeating a search with confirmation gives the
  // same key. The page number is part of it, so each page has its own key.
  const finderRead: KeepaRead = { kind: "seller_finder", keys: [JSON.stringify(query)], purpose };
  // Estimated before the tokens are spent, so that it describes the same state that spendTokens is
  // about to charge for.
  const finderTokens = estimateTokens(context, finderRead);
  const { tokens_consumed, cached, tokens_left } = spendTokens(context, {
    isConfirmed,
    reads: [finderRead, { kind: "seller", keys: outdatedIds, purpose, cacheMs: 0 }],
  });
  // The charge covers both reads, so the profiles' part is what remains after the estimate. If 13
  // tokens are consumed and the estimate was 10, 3 went to profiles.
  return {
    finder_consumed: finderTokens,
    profiles_consumed: tokens_consumed - finderTokens,
    cached,
    tokens_left,
  };
}

export function searchSellers(context: Context): SellerSearchPage {
  const { workspace, now } = context;
  const { confirm, ...query } = context.parseBody(finderQuery);
  const { page, per_page } = query;
  if (page * per_page >= MAX_REACHABLE_SELLERS)
    rejectField("body", "page", "Keepa only lists the first 10,000 sellers of a search.");
  const isCompetitorSearch = query.competitors_of.length > 0;
  const { sellers, matchCount } = findMatches(context, query);

  // A seller without a record counts as fetched at time 0, so it's always outdated and gets
  // fetched.
  const foundById = getFoundSellers(workspace);
  // Refetch profiles from an earlier day, because they might not match the filters.
  const outdatedIds = sellers
    .map(({ id }) => id)
    .filter((id) => toUtcDay(foundById.get(id)?.fetchedAt ?? 0) < toUtcDay(now));
  // Must come before the sellers are recorded below. If it throws, no profile is marked as
  // fetched.
  const tokens = payForSearch(context, query, confirm, outdatedIds);

  return {
    items: sellers.map((seller) =>
      getProfileRow(
        workspace,
        seller,
        recordFoundSeller(workspace, seller, outdatedIds.includes(seller.id) ? { fetchedAt: now } : {}),
      ),
    ),
    // When searching for competitors, Keepa only returns the closest ones, without a total.
    total: isCompetitorSearch && matchCount <= per_page ? null : matchCount,
    page,
    per_page,
    coverage_note: isCompetitorSearch
      ? `Keepa returns the ${MAX_COMPETITORS} closest competitors of a seller.`
      : "Sellers in Keepa's database. It misses some that are new or sell very little.",
    tokens: { ...tokens, profiles_cached: sellers.length - outdatedIds.length },
  };
}

/**
 * Reads words such as "true" and "false" from the query string. Plain coercion would turn the text
 * "false" into true.
 */
const booleanField = z.stringbool().optional();

const directoryQuery = numberedQuery.extend({
  q: z.string().optional(),
  country: z.string().toLowerCase().optional(),
  has_fba: booleanField,
  min_rating: limitField,
  min_ratings: limitField,
  min_storefront: limitField,
  max_storefront: limitField,
  brand: z.string().optional(),
  tracked: booleanField,
  sort: z.enum(["recent", "rating_count", "ratings_30d", "rating", "storefront", "name"]).default("recent"),
});

export function getSellerDirectory({ workspace, world, parseQuery }: Context): SellerDirectoryPage {
  const query = parseQuery(directoryQuery);
  const { q, country, min_ratings, brand, tracked, sort } = query;
  // Translates the directory's names into those that matchesCriteria reads. Filters with the same
  // name in both pass through unchanged.
  const criteria = { ...query, countries: country ? [country] : [], min_rating_count: min_ratings };
  const foundById = getFoundSellers(workspace);
  const trackedIds = new Set(getTrackedSellers(workspace).map(({ sellerId }) => sellerId));
  const matches = filterByName(
    [...foundById.keys()].map((id) => world.findSeller(id)!),
    q,
  )
    .filter(({ id }) => tracked === undefined || trackedIds.has(id) === tracked)
    .map((seller) => getSellerSnapshot(workspace, seller, foundById.get(seller.id)!.fetchedAt))
    .filter(
      (snapshot) =>
        matchesCriteria(snapshot, criteria) &&
        (!brand || searchItems(snapshot.brands, brand, (name) => [name]).length > 0),
    );
  // Needs an entry for each sort option in directoryQuery.
  const sortValues = {
    recent: ({ seller }: SellerSnapshot) => foundById.get(seller.id)!.foundAt,
    rating_count: FIGURES.currentRatingCount,
    ratings_30d: FIGURES.ratingCount30,
    rating: FIGURES.currentRating,
    storefront: FIGURES.totalStorefrontAsins,
    name: ({ seller }: SellerSnapshot) => seller.name,
  };
  // Names are sorted from A to Z, everything else from the highest or latest value down. Profile
  // rows are then only built for the requested page.
  const page = getNumberedPage(sortByKey(matches, sortValues, sort === "name" ? sort : `-${sort}`), query);
  return {
    ...page,
    items: page.items.map(({ seller }) => getProfileRow(workspace, seller, foundById.get(seller.id)!)),
  };
}
