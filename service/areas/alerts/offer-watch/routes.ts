/** The routes for the seller activity alert's settings, sellers and products. */

import { randomUUID } from "node:crypto";
import { z } from "zod";
import type {
  MonitoredAsinsResult,
  OfferWatchBulkResult,
  OfferWatchSeller,
  OfferWatchSettings,
} from "#core/api/records/alerts.ts";
import { ALERT_CHANNELS } from "#features/alerts/alert-conditions.ts";
import { DAY, HOUR, isoOrNull } from "#service/kernel/clock.ts";
import { amount, asin } from "#service/kernel/fields.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, put } from "#service/kernel/route.ts";
import { US } from "#service/kernel/samples.ts";
import { MOST_PRODUCTS, monitoredProducts } from "./monitored.ts";
import { type Followed, type SeenOffer, watchedOf } from "./records.ts";
import { offerWatchOf } from "./state.ts";

const MOST_SELLERS = 25;
const MOST_DAILY_CHECKS = 2000;

const whole = (min: number, max: number) => z.number().int().min(min).max(max);
const upTo = (max: number) => amount.refine((text) => !(Number(text) > max), `Enter a number up to ${max}`);
const settingsBody = z.object({
  enabled: z.boolean(),
  channels: z.array(z.enum(ALERT_CHANNELS)).min(1),
  alert_new: z.boolean(),
  alert_removed: z.boolean(),
  alert_price: z.boolean(),
  alert_fulfillment: z.boolean(),
  alert_offer_count: z.boolean(),
  alert_first_observed: z.boolean(),
  alert_buy_box: z.boolean(),
  include_watchlists: z.boolean(),
  include_leads: z.boolean(),
  include_inventory: z.boolean(),
  include_sightings: z.boolean(),
  price_change_pct: upTo(100),
  price_change_min_usd: upTo(1000),
  offer_count_min_delta: whole(1, 100),
  offer_count_pct: whole(0, 500),
  removal_confirmations: whole(1, 6),
  removal_min_hours: whole(0, 168),
  max_notifications_per_day: whole(0, 24),
  interval_hours: z.literal([6, 12, 24, 48]),
  daily_asin_budget: whole(0, MOST_DAILY_CHECKS),
});
const name = z.string().trim().max(120);
const bulkBody = z.object({
  seller_ids: z.array(z.string().trim().toUpperCase()),
  enabled: z.boolean(),
  names: z.record(z.string(), name).default({}),
});
const sellerChanges = z
  .object({ status: z.enum(["active", "paused"]), display_name: name.nullable() })
  .partial();

const settingsOf = ({ workspace }: Context): OfferWatchSettings => ({
  ...offerWatchOf(workspace).settings,
  max_daily_asin_budget: MOST_DAILY_CHECKS,
});

function sellerAnswer(
  { workspace, world, now }: Context,
  { checkedAt, ...followed }: Followed,
): OfferWatchSeller {
  const watch = offerWatchOf(workspace);
  const offers = [...watch.offers.values()].filter(({ followedId }) => followedId === followed.id);
  const count = (holds: (offer: SeenOffer) => boolean) => offers.filter(holds).length;
  const isRecent = (at: number | null) => at !== null && at > now - 7 * DAY;
  // Leave out the seller's rating until one of their offers has been seen.
  const seller = offers.length > 0 ? world.seller(followed.seller_id) : undefined;
  const isFresh = checkedAt !== null && now - checkedAt <= 2 * watch.settings.interval_hours * HOUR;
  const latest = watch.runs[0];
  return {
    ...followed,
    marketplace: US.name,
    marketplace_id: US.id,
    observed: count(({ state }) => state === "observed"),
    confirming: count(({ state }) => state === "missing"),
    new_7d: count(({ inBaseline, firstAt }) => !inBaseline && isRecent(firstAt)),
    removed_7d: count(({ removedAt }) => isRecent(removedAt)),
    validation: seller ? "observed" : "format",
    feedback_pct: seller?.rating ?? null,
    feedback_count: seller?.ratingCount ?? null,
    last_success_at: isoOrNull(checkedAt),
    last_error: latest?.status === "failed" ? (latest.notes.at(-1) ?? null) : null,
    freshness: checkedAt === null ? "never" : isFresh ? "fresh" : "stale",
  };
}

function sellerOf({ workspace, params, note }: Context & { params: { id: string } }): Followed {
  const seller = found(
    offerWatchOf(workspace).sellers.find(({ id }) => id === params.id),
    "This seller is no longer tracked.",
  );
  note({ target: seller.display_name ?? seller.seller_id });
  return seller;
}

function setInAlert({ workspace, body, note }: Context): OfferWatchBulkResult {
  const { seller_ids, enabled, names } = body(bulkBody);
  const { sellers } = offerWatchOf(workspace);
  note({ details: { enabled, sellers: seller_ids } });
  const skipped: OfferWatchBulkResult["skipped"] = [];
  for (const seller_id of new Set(seller_ids)) {
    const known = sellers.find((it) => it.seller_id === seller_id);
    if (enabled === (known?.known_asin_enabled ?? false)) continue;
    if (enabled && sellers.filter((it) => it.known_asin_enabled).length >= MOST_SELLERS)
      skipped.push({ seller_id, reason: `the alert can have at most ${MOST_SELLERS} sellers` });
    else if (known) known.known_asin_enabled = enabled;
    else if (!/^A[A-Z0-9]{9,20}$/.test(seller_id)) skipped.push({ seller_id, reason: "not a seller ID" });
    else {
      const named = { id: randomUUID(), seller_id, display_name: names[seller_id] || null };
      sellers.push({ ...named, status: "active", known_asin_enabled: true, checkedAt: null });
    }
  }
  return { skipped };
}

function addProducts({ workspace, body }: Context): MonitoredAsinsResult {
  const watch = offerWatchOf(workspace);
  const result: MonitoredAsinsResult = { added: [], skipped_over_limit: [], invalid: [] };
  const manual = new Set([...watch.products].flatMap(([one, { isManual }]) => (isManual ? one : [])));
  for (const text of new Set(body(z.object({ asins: z.array(z.string()).min(1) })).asins)) {
    const one = asin.safeParse(text).data;
    if (!one) result.invalid.push(text);
    else if (!manual.has(one) && manual.size >= MOST_PRODUCTS) result.skipped_over_limit.push(one);
    else {
      Object.assign(watchedOf(watch, one), { isManual: true, isConfirmed: true });
      manual.add(one);
      result.added.push(one);
    }
  }
  return result;
}

export const offerWatchRoutes = [
  get("/competitors/settings", "member", settingsOf),
  put("/competitors/settings", { right: "manage", audit: "seller_alert.update" }, (member) => {
    Object.assign(offerWatchOf(member.workspace).settings, member.body(settingsBody));
    return settingsOf(member);
  }),

  get("/competitors", "member", (member) =>
    offerWatchOf(member.workspace).sellers.map((seller) => sellerAnswer(member, seller)),
  ),
  post("/competitors/offer-watch", { right: "work", audit: "seller_alert.set_sellers" }, setInAlert),
  patch("/competitors/:id", { right: "work", audit: "seller_alert.update_seller" }, (member) =>
    sellerAnswer(member, Object.assign(sellerOf(member), member.body(sellerChanges))),
  ),
  del("/competitors/:id", { right: "work", audit: "seller_alert.remove_seller" }, (member) => {
    const { id } = sellerOf(member);
    const watch = offerWatchOf(member.workspace);
    watch.sellers = watch.sellers.filter((seller) => seller.id !== id);
    watch.changes = watch.changes.filter(({ followedId }) => followedId !== id);
    watch.offers = new Map([...watch.offers].filter(([, { followedId }]) => followedId !== id));
  }),

  get("/competitors/asins", "member", ({ workspace }) => monitoredProducts(workspace)),
  post("/competitors/asins", { right: "work", audit: "seller_alert.add_products" }, addProducts),
  del(
    "/competitors/asins/:asin",
    { right: "work", audit: "seller_alert.remove_product" },
    ({ workspace, params }) => {
      found(offerWatchOf(workspace).products.get(params.asin)).isManual = false;
    },
  ),
];
