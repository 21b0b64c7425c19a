import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { RepricerDashboard, RepricerView } from "#core/api/records/repricer.ts";
import { importedAt, listingsOf as storedListingsOf } from "#service/areas/listings/listings.ts";
import { isoOrNull } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { offsetPage, offsetQuery, searched, sortedByKey } from "#service/kernel/lists.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post, put } from "#service/kernel/route.ts";
import { memberStateOf } from "#service/kernel/state.ts";
import { isListed } from "#service/shop/sku.ts";
import { automationOf } from "./automation.ts";
import { type Listing, listingOf, listingsOf, stockStatusOf, strategyOf } from "./listings.ts";
import { costsOf, limitsOf } from "./pricing/limits.ts";
import { lastPricedAt } from "./pricing/log.ts";
import { type Competition, competitionOf, lastEventAt } from "./pricing/market.ts";
import { rowOf, salesRankOf } from "./records.ts";
import { allSettings, newSettings } from "./settings.ts";
import { walmartItems } from "./walmart.ts";
import { welcome } from "./workflows/workflows.ts";

const MOST_LISTINGS = 5000;
const BUY_BOX = ["winning", "not_winning", "suppressed", "unknown"] as const;

const listQuery = offsetQuery.extend({
  ...z
    .object({
      q: z.string(),
      channel: z.enum(["amazon", "walmart"]),
      marketplace_id: z.string(),
      fulfillment: z.enum(["FBA", "FBM"]),
      buy_box: z.enum(BUY_BOX),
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

type Seen = Listing & { competition: Competition | null };

const buyBoxOf = ({ competition }: Seen) => competition?.status ?? "unknown";

const sortKeys = (
  now: number,
): Record<string, (it: Seen) => string | number | boolean | null | undefined> => ({
  title: (it) => it.title,
  sku: (it) => it.settings.sku,
  price: (it) => it.prices.price,
  min: (it) => limitsOf(it).min,
  buy_box: (it) => BUY_BOX.indexOf(buyBoxOf(it)),
  quantity: (it) => it.quantity,
  rank: salesRankOf,
  competitors: (it) => it.competition?.rivals.length,
  strategy: (it) => strategyOf(it)?.name,
  enabled: (it) => it.settings.enabled,
  last_change: lastPricedAt,
  last_event: (it) => lastEventAt(it, now),
});

function passes(it: Seen, asked: z.output<typeof listQuery>): boolean {
  const { settings, prices } = it;
  const is = <Value>(wanted: Value | undefined, value: Value) => wanted === undefined || wanted === value;
  return (
    is(asked.channel, settings.channel) &&
    is(asked.marketplace_id, it.marketplaceId) &&
    is(asked.fulfillment, it.fulfillment) &&
    is(asked.buy_box, buyBoxOf(it)) &&
    is(asked.strategy_id, settings.strategyId) &&
    is(asked.enabled, settings.enabled) &&
    is(asked.hyperdrive, settings.priority) &&
    is(asked.has_cost, costsOf(it).unit !== null) &&
    is(asked.stock, stockStatusOf(it)) &&
    prices.price / 100 >= (asked.price_min ?? 0) &&
    prices.price / 100 <= (asked.price_max ?? Infinity)
  );
}

function lacksLimit(it: Listing): boolean {
  const { min, max } = limitsOf(it);
  return min === null || max === null;
}

/** The counts cover all listings in the workspace, regardless of the filters. */
function dashboard({ workspace, query, now }: Context): RepricerDashboard {
  const asked = query(listQuery);
  const listings = listingsOf(workspace);
  const all = listings.slice(0, MOST_LISTINGS).map((it): Seen => ({ ...it, competition: competitionOf(it) }));
  const count = (counts: (it: Seen) => boolean) => all.filter(counts).length;
  const withBuyBox = (status: string) => count((it) => buyBoxOf(it) === status);
  const matching = searched(
    all.filter((it) => passes(it, asked)),
    asked.q,
    ({ settings, itemId, title }) => [settings.sku, itemId, title, settings.notes],
  );
  const { items, total } = offsetPage(
    sortedByKey(matching, sortKeys(now), (asked.dir === "desc" ? "-" : "") + asked.sort),
    asked,
  );
  const imported = importedAt(workspace);
  return {
    items: items.map((it) => rowOf(it, it.competition, now)),
    total,
    counts: {
      all: all.length,
      winning: withBuyBox("winning"),
      not_winning: withBuyBox("not_winning"),
      suppressed: withBuyBox("suppressed"),
      unknown: withBuyBox("unknown"),
      amazon: count(({ own }) => own !== null),
      walmart: count(({ own }) => own === null),
      enabled: count(({ settings }) => settings.enabled),
      hyperdrive: count(({ settings }) => settings.priority),
      without_limits: count((it) => it.settings.enabled && !it.settings.fixed && lacksLimit(it)),
    },
    marketplaces: [...new Set(all.map(({ marketplaceId }) => marketplaceId))],
    truncated: listings.length > MOST_LISTINGS,
    automation: automationOf(workspace),
    last_listings_import_at: isoOrNull(imported),
  };
}

const sync = job("repricer.sync", 2000, ({ workspace, now }) => {
  const known = allSettings(workspace);
  const fresh = [
    ...storedListingsOf(workspace)
      .map(({ sku }) => sku)
      .filter(isListed)
      .map(({ sku }) => newSettings(workspace, "amazon", sku, now)),
    ...[...walmartItems(workspace).keys()].map((sku) => newSettings(workspace, "walmart", sku, now)),
  ].filter(({ id }) => !known.has(id));
  for (const settings of fresh) known.set(settings.id, settings);
  welcome(
    workspace,
    fresh.flatMap((settings) => listingOf(workspace, settings) ?? []),
    now,
  );
  return { created: fresh.length };
});

const views = memberStateOf("repricer.views", (): RepricerView[] => []);
const viewAt = (context: Context, id: string) =>
  found(
    views(context).find((it) => it.id === id),
    "That view doesn't exist.",
  );
const viewFields = z.object({
  name: z.string().trim().min(1).max(80),
  is_default: z.boolean(),
  config: z.looseObject({}),
});

function saveView(context: Context, id: string): RepricerView {
  const view = { id, ...context.body(viewFields) };
  const all = views(context);
  if (all.some((it) => it.id !== id && it.name.toLowerCase() === view.name.toLowerCase()))
    refuse(409, `You already have a view named “${view.name}”.`);
  for (const other of all) other.is_default &&= !view.is_default;
  const stored = all.find((it) => it.id === id);
  if (stored) Object.assign(stored, view);
  else all.push(view);
  return view;
}

const OWN_VIEW = { right: "repricer.views", audit: false } as const;

export const dashboardRoutes = [
  get("/repricer/dashboard", "repricer.see", dashboard),
  get("/repricer/overview", "repricer.see", (context) => {
    const { counts, automation } = dashboard(context);
    return { counts, automation };
  }),
  post("/repricer/listings/sync", { right: "repricer.configure", audit: "repricer.sync" }, (context) =>
    sync.orAtOnce(context),
  ),

  get("/repricer/views", "repricer.views", views),
  post("/repricer/views", OWN_VIEW, (context) => created(saveView(context, randomUUID()))),
  put("/repricer/views/:id", OWN_VIEW, (context) => saveView(context, viewAt(context, context.params.id).id)),
  del("/repricer/views/:id", OWN_VIEW, (context) => {
    const all = views(context);
    all.splice(all.indexOf(viewAt(context, context.params.id)), 1);
  }),
];
