import { z } from "zod";
import type {
  StorefrontFeedIds,
  StorefrontFeedItem,
  StorefrontFeedPage,
} from "#core/api/records/seller-tracking.ts";
import { Day, lastDays } from "#service/areas/keepa/days.ts";
import { boughtBracket } from "#service/areas/keepa/rows.ts";
import { SERIES, seriesStatistics } from "#service/areas/keepa/series.ts";
import { demand } from "#service/kernel/access.ts";
import { iso } from "#service/kernel/clock.ts";
import { asin, flag, listOf } from "#service/kernel/fields.ts";
import { numberedPage, numberedQuery, pageSize, searched, sorted } from "#service/kernel/lists.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { spendTokens, uncachedKeys } from "#service/kernel/tokens.ts";
import { detailsRead } from "./check.ts";
import { keyOf } from "./fields.ts";
import { followedProducts } from "./followed.ts";
import { nameOf, type Sighting, stateOfSighting, type Tracked } from "./record.ts";
import { detailsOf } from "./storefront.ts";
import { trackedOf, trackingOf } from "./tracked.ts";

const MOST_IDS = 2000;

interface Row {
  seller: Tracked;
  asin: string;
  sighting: Sighting;
  /** The product today, or undefined if its details haven't been fetched. */
  day: Day | undefined;
}

const SORTS = {
  first_observed: [({ sighting }) => sighting.firstAt, "desc"],
  rank: [({ day }) => day?.market.rank, "asc"],
  monthly_sold: [({ day }) => day?.market.monthlySales, "desc"],
  offers: [({ day }) => day?.market.offerCount, "asc"],
  price: [({ day }) => day?.market.price, "desc"],
  rating: [({ day }) => day?.market.rating, "desc"],
  listed_since: [({ day }) => day?.product.listedAt, "desc"],
  title: [({ day }) => day?.product.title, "asc"],
} satisfies Record<string, [(row: Row) => string | number | null | undefined, "asc" | "desc"]>;

const filterQuery = z.object({
  competitor_id: z.string().optional(),
  state: z.enum(["observed", "new", "missing", "removed"]).default("observed"),
  q: z.string().optional(),
  sort: keyOf(SORTS).default("first_observed"),
  amazon: z.enum(["on", "off"]).optional(),
  asins: listOf(asin),
});

/** Returns a row for each product of each seller. */
function rowsOf(member: Context): Row[] {
  const { workspace } = member;
  const { competitor_id, state, q, sort, amazon, asins } = member.query(filterQuery);
  const named = new Set(asins);
  const details = detailsOf(workspace);
  const days = new Map<string, Day>();
  const hasState = (sighting: Sighting) =>
    state === "new" ? sighting.missed === 0 && !sighting.inBaseline : stateOfSighting(sighting) === state;

  const rows: Row[] = [];
  for (const seller of trackedOf(workspace)) {
    if (competitor_id ? seller.id !== competitor_id : !seller.isWatched) continue;
    for (const [asin, sighting] of seller.products) {
      if (!hasState(sighting) || (named.size > 0 && !named.has(asin))) continue;
      const product = details(asin);
      if (product && !days.has(asin)) days.set(asin, new Day(member, product));
      const day = days.get(asin);
      if (!amazon || day?.hasAmazon === (amazon === "on")) rows.push({ seller, asin, sighting, day });
    }
  }
  const [by, order] = SORTS[sort];
  return sorted(
    searched(rows, q, ({ asin, day }) => [asin, day?.product.title, day?.product.brand]),
    by,
    order,
  );
}

function itemOf(
  member: Context,
  { seller, asin, sighting, day }: Row,
): Omit<StorefrontFeedItem, "in_leads" | "in_watchlist"> {
  const [product, market] = [day?.product, day?.market];
  const prices = product && seriesStatistics(SERIES.BUY_BOX_SHIPPING, lastDays(member, product, 30));
  const state = stateOfSighting(sighting);
  return {
    asin,
    competitor_id: seller.id,
    seller_name: nameOf(member.workspace, seller),
    seller_id: seller.sellerId,
    title: product?.title ?? null,
    image: product?.image ?? null,
    brand: product?.brand ?? null,
    category: product?.category.name ?? null,
    rating: market?.rating ?? null,
    review_count: market?.reviewCount ?? null,
    state: state === "observed" && !sighting.inBaseline ? "new" : state,
    in_baseline: sighting.inBaseline,
    price: market?.price ?? null,
    avg_price_30d: prices?.average ?? null,
    offer_count: market?.offerCount ?? null,
    offer_count_fba: market?.fbaCount ?? null,
    offer_count_fbm: market ? market.offerCount - market.fbaCount : null,
    amazon_on_listing: day?.hasAmazon ?? null,
    amazon_price: market?.amazonPrice ?? null,
    sales_rank: market?.rank ?? null,
    rank_pct: product && market?.rank ? (100 * market.rank) / product.category.size : null,
    monthly_sold: market ? boughtBracket(market.monthlySales) : null,
    keepa_last_seen_at: iso(sighting.lastAt),
    last_observed_at: iso(sighting.lastAt),
    first_observed_at: iso(sighting.firstAt),
    details_stale: !day,
  };
}

/**
 * Adds missing product details. Without confirmation, adds only those that Keepa returned recently, because they're
 * free.
 */
function fillDetails(member: Context) {
  const { workspace } = member;
  const { asins, confirm } = member.body(z.object({ asins: z.array(asin).max(200), confirm: flag }));
  const { detailed } = trackingOf(workspace);
  const lacking = [...new Set(asins)].filter((it) => !detailed.has(it) && workspace.world.product(it));
  const dear = new Set(
    confirm || workspace.mode === "demo" ? [] : uncachedKeys(member, detailsRead(lacking)),
  );
  const filled = lacking.filter((it) => !dear.has(it));
  if (confirm) demand(member, "work");
  if (filled.length > 0) spendTokens(member, true, detailsRead(filled));
  for (const it of filled) detailed.add(it);
  return { updated: filled.length };
}

export const feedRoutes = [
  get("/keepa/competitors/storefront/feed", "member", (member): StorefrontFeedPage => {
    const page = numberedPage(
      rowsOf(member),
      member.query(numberedQuery.extend({ page_size: pageSize(100, 30) })),
    );
    const followed = followedProducts(member.workspace);
    return { ...page, items: page.items.map((row) => ({ ...itemOf(member, row), ...followed(row.asin) })) };
  }),
  get("/keepa/competitors/storefront/feed/ids", "member", (member): StorefrontFeedIds => {
    const rows = rowsOf(member);
    return {
      asins: rows.slice(0, MOST_IDS).map((row) => row.asin),
      truncated: rows.length > MOST_IDS,
      total: rows.length,
    };
  }),
  post(
    "/keepa/competitors/storefront/details",
    { right: "member", needs: ["keepa"], audit: false },
    fillDetails,
  ),
];
