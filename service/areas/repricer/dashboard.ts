/*
 * Serves the repricer's listing table and summary counts, runs the listing sync and keeps a
 * member's saved views. A dashboard request parses the query, pairs listings with their
 * competition once, and uses those pairs for filtering, searching, sorting, paging and counting.
 * The sync creates settings for Amazon and Walmart SKUs that have none yet and hands the new
 * listings to the workflows. Saved views live in an array that the view routes change in place, so
 * they must work on the array from getViews and not on a copy.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { RepricerDashboard, RepricerView } from "#core/api/records/repricer.ts";
import { getImportTime, getListings as getStoredListings } from "#service/areas/listings/listings.ts";
import { toIsoStringOrNull } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { getOffsetPage, offsetQuery, searchItems, sortByKey } from "#service/kernel/lists.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, post, put, respondCreated } from "#service/kernel/route.ts";
import { defineMemberState } from "#service/kernel/state.ts";
import { isListed } from "#service/shop/sku.ts";
import { getAutomation } from "./automation.ts";
import {
  buildListing,
  getAssignedStrategy,
  getRepricedListings,
  getStockStatus,
  type Listing,
} from "./listings.ts";
import { getCosts, getLimits } from "./pricing/limits.ts";
import { getLastPricedTime } from "./pricing/log.ts";
import { type Competition, getCompetition, getLastEventTime } from "./pricing/market.ts";
import { getSalesRank, toListingRow } from "./records.ts";
import { createSettings, getAllSettings } from "./settings.ts";
import { getWalmartItems } from "./walmart.ts";
import { runNewListingWorkflows } from "./workflows/workflows.ts";

/**
 * Caps the work of one dashboard request. With 5,200 listings, the last 200 are left out of the
 * rows, counts and marketplaces, and `truncated` is true.
 */
const MAX_LISTINGS = 5000;
/**
 * The order matters: sorting by `buy_box` uses the position in this list, so "winning" ranks 0 and
 * "unknown" ranks 3.
 */
const BUY_BOX_STATUSES = ["winning", "not_winning", "suppressed", "unknown"] as const;

/**
 * The filters are optional because of `partial()`, which doesn't touch `sort` and `dir`, so those
 * two keep their defaults. The flags use `stringbool` because a plain boolean coercion would turn
 * the text "false" into true.
 */
const listQuery = offsetQuery.extend({
  ...z
    .object({
      q: z.string(),
      channel: z.enum(["amazon", "walmart"]),
      marketplace_id: z.string(),
      fulfillment: z.enum(["FBA", "FBM"]),
      buy_box: z.enum(BUY_BOX_STATUSES),
      strategy_id: z.string(),
      enabled: z.stringbool(),
      hyperdrive: z.stringbool(),
      has_cost: z.stringbool(),
      price_min: z.coerce.number(),
      price_max: z.coerce.number(),
      stock: z.enum(["in_stock", "low", "out_of_stock", "unknown"]),
    })
    .partial().shape,
  sort: z.string().default("sku"),
  dir: z.enum(["asc", "desc"]).default("asc"),
});

type ListingWithCompetition = Listing & { competition: Competition | null };

const getBuyBoxStatus = ({ competition }: ListingWithCompetition) => competition?.status ?? "unknown";

/**
 * The keys are the values a client can send as `sort`. The query schema accepts any string there,
 * so dealing with an unknown name is left to sortByKey.
 */
const getSortKeys = (
  now: number,
): Record<string, (it: ListingWithCompetition) => string | number | boolean | null | undefined> => ({
  title: (it) => it.title,
  sku: (it) => it.settings.sku,
  price: (it) => it.prices.price,
  min: (it) => getLimits(it).min,
  buy_box: (it) => BUY_BOX_STATUSES.indexOf(getBuyBoxStatus(it)),
  quantity: (it) => it.quantity,
  rank: getSalesRank,
  // Without competition this is undefined rather than 0, which keeps "no market data" apart from
  // "no rivals".
  competitors: (it) => it.competition?.rivals.length,
  strategy: (it) => getAssignedStrategy(it)?.name,
  enabled: (it) => it.settings.enabled,
  last_change: getLastPricedTime,
  last_event: (it) => getLastEventTime(it, now),
});

/**
 * A listing must pass every filter that was sent. The search text `q` isn't checked here, because
 * getDashboard applies it afterwards.
 */
function matchesFilters(listing: ListingWithCompetition, filters: z.output<typeof listQuery>): boolean {
  const { settings, prices } = listing;
  // Only undefined means "no filter". A filter of false is a real condition, so `enabled=false`
  // keeps just the listings that are switched off.
  const matches = <Value>(expected: Value | undefined, value: Value) =>
    expected === undefined || expected === value;
  // Stored prices are in cents and the price filters in whole currency units, hence the division.
  // A price of 1999 becomes 19.99, which passes `price_max=19.99` because the bounds are
  // inclusive, but fails `price_min=20`.
  return (
    matches(filters.channel, settings.channel) &&
    matches(filters.marketplace_id, listing.marketplaceId) &&
    matches(filters.fulfillment, listing.fulfillment) &&
    matches(filters.buy_box, getBuyBoxStatus(listing)) &&
    matches(filters.strategy_id, settings.strategyId) &&
    matches(filters.enabled, settings.enabled) &&
    matches(filters.hyperdrive, settings.priority) &&
    matches(filters.has_cost, getCosts(listing).unitCost !== null) &&
    matches(filters.stock, getStockStatus(listing)) &&
    prices.price / 100 >= (filters.price_min ?? 0) &&
    prices.price / 100 <= (filters.price_max ?? Infinity)
  );
}

/**
 * One missing limit is enough, so a listing with a minimum but no maximum counts as well.
 */
function isMissingLimit(listing: Listing): boolean {
  const { min, max } = getLimits(listing);
  return min === null || max === null;
}

/** The counts cover all listings in the workspace, regardless of the filters. */
function getDashboard({ workspace, parseQuery, now }: Context): RepricerDashboard {
  const filters = parseQuery(listQuery);
  const listings = getRepricedListings(workspace);
  // The cut comes before the map, so that competition is worked out for at most MAX_LISTINGS
  // listings.
  const allListings = listings
    .slice(0, MAX_LISTINGS)
    .map((it): ListingWithCompetition => ({ ...it, competition: getCompetition(it) }));
  const countListings = (predicate: (it: ListingWithCompetition) => boolean) =>
    allListings.filter(predicate).length;
  const countByBuyBox = (status: string) => countListings((it) => getBuyBoxStatus(it) === status);
  const matchingListings = searchItems(
    allListings.filter((it) => matchesFilters(it, filters)),
    filters.q,
    ({ settings, itemId, title }) => [settings.sku, itemId, title, settings.notes],
  );
  // Sorting has to come before paging, or each page would be ordered only within itself. A leading
  // "-" asks for descending order, so `sort=price` with `dir=desc` becomes "-price". `total`
  // counts the matches on all pages.
  const { items, total } = getOffsetPage(
    sortByKey(matchingListings, getSortKeys(now), (filters.dir === "desc" ? "-" : "") + filters.sort),
    filters,
  );
  const importTime = getImportTime(workspace);
  // A listing has either an Amazon SKU or null, so the `amazon` and `walmart` counts add up to
  // `all`. `without_limits` skips listings with a fixed price, because a fixed price is applied
  // without looking at the minimum and maximum.
  return {
    items: items.map((it) => toListingRow(it, it.competition, now)),
    total,
    counts: {
      all: allListings.length,
      winning: countByBuyBox("winning"),
      not_winning: countByBuyBox("not_winning"),
      suppressed: countByBuyBox("suppressed"),
      unknown: countByBuyBox("unknown"),
      amazon: countListings(({ amazonSku }) => amazonSku !== null),
      walmart: countListings(({ amazonSku }) => amazonSku === null),
      enabled: countListings(({ settings }) => settings.enabled),
      hyperdrive: countListings(({ settings }) => settings.priority),
      without_limits: countListings((it) => it.settings.enabled && !it.settings.fixed && isMissingLimit(it)),
    },
    marketplaces: [...new Set(allListings.map(({ marketplaceId }) => marketplaceId))],
    truncated: listings.length > MAX_LISTINGS,
    automation: getAutomation(workspace),
    last_listings_import_at: toIsoStringOrNull(importTime),
  };
}

/**
 * Adds settings for new SKUs and leaves existing settings untouched. Settings are created for
 * every candidate and then dropped if their id is already known, which relies on createSettings
 * giving the same id for the same channel and SKU.
 */
const syncListingsJob = defineJob("repricer.sync", 2000, ({ workspace, now }) => {
  const settingsById = getAllSettings(workspace);
  const addedSettings = [
    ...getStoredListings(workspace)
      .map(({ listedSku }) => listedSku)
      .filter(isListed)
      .map(({ name }) => createSettings(workspace, "amazon", name, now)),
    ...[...getWalmartItems(workspace).keys()].map((sku) => createSettings(workspace, "walmart", sku, now)),
  ].filter(({ id }) => !settingsById.has(id));
  // From here on, findListing can look up the new listings by id.
  for (const settings of addedSettings) settingsById.set(settings.id, settings);
  const addedListings = addedSettings
    .map((settings) => buildListing(workspace, settings))
    .filter((listing) => listing !== undefined);
  runNewListingWorkflows(workspace, addedListings, now);
  return { created: addedSettings.length };
});

/**
 * The returned array is the stored state itself: saveView pushes to it and the delete route
 * splices it.
 */
const getViews = defineMemberState("repricer.views", (): RepricerView[] => []);
const requireView = (context: Context, id: string) =>
  requireFound(
    getViews(context).find((it) => it.id === id),
    "That view doesn't exist.",
  );
/**
 * The name is trimmed before its length is checked, so a name of only spaces is refused.
 * `looseObject` keeps whatever keys the client puts in `config`.
 */
const viewFields = z.object({
  name: z.string().trim().min(1).max(80),
  is_default: z.boolean(),
  config: z.looseObject({}),
});

/**
 * Creates or replaces a view, depending on whether the id exists. Both refusals, for an invalid
 * body and for a duplicate name, come before the first change, so a refused request leaves the
 * views as they were.
 */
function saveView(context: Context, id: string): RepricerView {
  const view = { id, ...context.parseBody(viewFields) };
  const all = getViews(context);
  // Names are compared without regard to case. The view's own id is excluded, so that it can be
  // saved again under the same name.
  if (all.some((it) => it.id !== id && it.name.toLowerCase() === view.name.toLowerCase()))
    rejectRequest(409, `You already have a view named “${view.name}”.`);
  // Only one view can be the default.
  if (view.is_default) for (const other of all) other.is_default = false;
  const existing = all.find((it) => it.id === id);
  // Updating the stored object keeps the view's place in the list.
  if (existing) Object.assign(existing, view);
  else all.push(view);
  return view;
}

const VIEW_OPTIONS = { permission: "repricer.views", audit: false } as const;

export const dashboardRoutes = [
  get("/repricer/dashboard", "repricer.see", getDashboard),
  get("/repricer/overview", "repricer.see", (context) => {
    // Builds the whole dashboard, so these counts follow the same rules as those of the full
    // response.
    const { counts, automation } = getDashboard(context);
    return { counts, automation };
  }),
  post("/repricer/listings/sync", { permission: "repricer.configure", audit: "repricer.sync" }, (context) =>
    syncListingsJob.runImmediately(context),
  ),

  get("/repricer/views", "repricer.views", getViews),
  post("/repricer/views", VIEW_OPTIONS, (context) => respondCreated(saveView(context, randomUUID()))),
  put("/repricer/views/:id", VIEW_OPTIONS, (context) =>
    saveView(context, requireView(context, context.params.id).id),
  ),
  del("/repricer/views/:id", VIEW_OPTIONS, (context) => {
    const all = getViews(context);
    // requireView must refuse an unknown id before the splice. Otherwise indexOf would return -1,
    // and `splice(-1, 1)` would delete the last view.
    all.splice(all.indexOf(requireView(context, context.params.id)), 1);
  }),
];
