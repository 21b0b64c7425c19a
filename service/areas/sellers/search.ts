import { z } from "zod";
import type { SellerDirectoryPage, SellerSearchPage } from "#core/api/records/sellers.ts";
import { trackedOf } from "#service/areas/seller-tracking/tracked.ts";
import { dayOf } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { isWithin, numberedPage, numberedQuery, searched, sortedByKey } from "#service/kernel/lists.ts";
import { refuseField } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { estimateTokens, type KeepaRead, spendTokens } from "#service/kernel/tokens.ts";
import { pathOf } from "#service/world/categories.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Seller } from "#service/world/world.ts";
import { foundSellers, noteFound } from "./found.ts";
import { profileRow } from "./profiles.ts";
import { readingOf, type SellerReading } from "./reading.ts";

const MOST_REACHED = 10_000;
const COMPETITORS_KNOWN = 30;

const texts = z.array(z.string().trim().toLowerCase()).max(100).default([]);
const bound = z.coerce.number().nullish();

const finderQuery = z.object({
  search: z.string().nullish(),
  brands: texts,
  primary_brand: texts,
  root_categories: z.array(z.number().int()).default([]),
  countries: texts,
  has_fba: z.boolean().nullish(),
  active_only: flag,
  min_rating: bound,
  min_rating_count: bound,
  min_ratings_30d: bound,
  min_storefront: bound,
  max_storefront: bound,
  min_buybox_rate: bound,
  max_with_amazon: bound,
  competitors_of: texts,
  sort: z.string().default("currentRatingCount"),
  order: z.enum(["asc", "desc"]).default("desc"),
  page: z.number().int().min(0).default(0),
  per_page: z.literal([50, 100]).default(50),
  confirm: flag,
});

type Criteria = Partial<z.output<typeof finderQuery>>;
type Figure = (reading: SellerReading) => number | null;

const FIGURES = {
  currentRatingCount: (it) => it.ratingCount,
  currentRating: (it) => it.rating,
  ratingCount30: (it) => it.ratingsIn(30),
  totalStorefrontAsins: (it) => it.storefront.length,
  buyBoxNewOwnershipRate: (it) => it.buyBox.rate,
  trackedSince: (it) => it.seller.since,
} satisfies Record<string, Figure>;

/**
 * Whether a seller matches the criteria. If a figure is unknown, any limit on it excludes the seller. The fastest
 * checks come first.
 */
function meets(it: SellerReading, criteria: Criteria): boolean {
  const { brands = [], primary_brand = [], root_categories = [], countries = [], has_fba = null } = criteria;
  const within = (figure: Figure, min?: number | null, max?: number | null) =>
    isWithin(() => figure(it), min, max);
  const anyOf = <T>(wanted: T[], has: (one: T) => boolean) => wanted.length === 0 || wanted.some(has);
  const country = it.country?.toLowerCase();
  return (
    !countries.includes(`-${country}`) &&
    anyOf(
      countries.filter((code) => !code.startsWith("-")),
      (code) => code === country,
    ) &&
    within(FIGURES.currentRating, criteria.min_rating) &&
    within(FIGURES.currentRatingCount, criteria.min_rating_count) &&
    within(FIGURES.ratingCount30, criteria.min_ratings_30d) &&
    within(FIGURES.totalStorefrontAsins, criteria.min_storefront, criteria.max_storefront) &&
    (!criteria.active_only || it.isActive) &&
    (has_fba === null || it.hasFba === has_fba) &&
    anyOf(brands, (name) => it.storefront.some(({ brand }) => brand.toLowerCase() === name)) &&
    anyOf(primary_brand, (name) => it.brands[0]?.toLowerCase() === name) &&
    anyOf(root_categories, (id) =>
      it.storefront.some(({ leaf }) => pathOf(leaf).some((node) => node.id === id)),
    ) &&
    within(() => it.withAmazon(), null, criteria.max_with_amazon) &&
    within(FIGURES.buyBoxNewOwnershipRate, criteria.min_buybox_rate)
  );
}

const named = (sellers: readonly Seller[], text: string | null | undefined) =>
  searched(sellers, text, ({ name, id }) => [name, id]);

function competitorsOf({ workspace, world, now }: Context, ids: string[]): Seller[] {
  const rivals = ids
    .flatMap((id) => world.seller(id.toUpperCase()) ?? [])
    .flatMap((seller) => readingOf(workspace, seller, now).competitors.slice(0, COMPETITORS_KNOWN));
  return [...new Set(rivals.map(({ seller_id }) => world.seller(seller_id)!))];
}

export function searchSellers(member: Context): SellerSearchPage {
  const { workspace, world, now } = member;
  const { confirm, ...query } = member.body(finderQuery);
  const { page, per_page, competitors_of } = query;
  if (page * per_page >= MOST_REACHED)
    refuseField("body", "page", "Keepa only lists the first 10,000 sellers of a search.");

  const isOfCompetitors = competitors_of.length > 0;
  const pool = isOfCompetitors
    ? competitorsOf(member, competitors_of)
    : world.sellers.filter((it) => it !== AMAZON);
  const matches = named(pool, query.search)
    .map((seller) => readingOf(workspace, seller, now))
    .filter((reading) => meets(reading, query));
  const sellers = sortedByKey(matches, FIGURES, (query.order === "desc" ? "-" : "") + query.sort)
    .slice(page * per_page, (page + 1) * per_page)
    .map(({ seller }) => seller);

  const found = foundSellers(workspace);
  // Refetch profiles from an earlier day, because they might not match the filters.
  const due = sellers.map(({ id }) => id).filter((id) => dayOf(found.get(id)?.fetchedAt ?? 0) < dayOf(now));
  const purpose = "seller_search";
  const finder: KeepaRead = { kind: "seller_finder", keys: [JSON.stringify(query)], purpose };
  const finderTokens = estimateTokens(member, finder);
  const meta = spendTokens(member, confirm, finder, { kind: "seller", keys: due, purpose, cacheMs: 0 });

  return {
    items: sellers.map((seller) =>
      profileRow(
        workspace,
        seller,
        noteFound(workspace, seller, due.includes(seller.id) ? { fetchedAt: now } : {}),
      ),
    ),
    // When searching for competitors, Keepa only returns the closest ones, without a total.
    total: isOfCompetitors && matches.length <= per_page ? null : matches.length,
    page,
    per_page,
    coverage_note: isOfCompetitors
      ? `Keepa returns the ${COMPETITORS_KNOWN} closest competitors of a seller.`
      : "Sellers in Keepa's database. It misses some that are new or sell very little.",
    tokens: {
      finder_consumed: finderTokens,
      profiles_consumed: meta.tokens_consumed - finderTokens,
      profiles_cached: sellers.length - due.length,
      cached: meta.cached,
      tokens_left: meta.tokens_left,
    },
  };
}

const either = z.stringbool().optional();

const directoryQuery = numberedQuery.extend({
  q: z.string().optional(),
  country: z.string().toLowerCase().optional(),
  has_fba: either,
  min_rating: bound,
  min_ratings: bound,
  min_storefront: bound,
  max_storefront: bound,
  brand: z.string().optional(),
  tracked: either,
  sort: z.enum(["recent", "rating_count", "ratings_30d", "rating", "storefront", "name"]).default("recent"),
});

export function sellerDirectory({ workspace, world, query }: Context): SellerDirectoryPage {
  const { q, country, min_ratings, brand, tracked, sort, ...rest } = query(directoryQuery);
  const criteria = { ...rest, countries: country ? [country] : [], min_rating_count: min_ratings };
  const found = foundSellers(workspace);
  const followed = new Set(trackedOf(workspace).map(({ sellerId }) => sellerId));
  const matches = named(
    [...found.keys()].map((id) => world.seller(id)!),
    q,
  )
    .filter(({ id }) => tracked === undefined || followed.has(id) === tracked)
    .map((seller) => readingOf(workspace, seller, found.get(seller.id)!.fetchedAt))
    .filter(
      (it) => meets(it, criteria) && (!brand || searched(it.brands, brand, (name) => [name]).length > 0),
    );
  const orders = {
    recent: ({ seller }: SellerReading) => found.get(seller.id)!.foundAt,
    rating_count: FIGURES.currentRatingCount,
    ratings_30d: FIGURES.ratingCount30,
    rating: FIGURES.currentRating,
    storefront: FIGURES.totalStorefrontAsins,
    name: ({ seller }: SellerReading) => seller.name,
  };
  const page = numberedPage(sortedByKey(matches, orders, sort === "name" ? sort : `-${sort}`), rest);
  return {
    ...page,
    items: page.items.map(({ seller }) => profileRow(workspace, seller, found.get(seller.id)!)),
  };
}
