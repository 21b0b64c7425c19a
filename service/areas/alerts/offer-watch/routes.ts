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
import { DAY, HOUR, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { amount, asin } from "#service/kernel/fields.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, put } from "#service/kernel/route.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import { getMonitoredProducts, MAX_PRODUCTS } from "./monitored.ts";
import { type FollowedSeller, getWatchedProduct, type SeenOffer } from "./records.ts";
import { getOfferWatch } from "./state.ts";

/**
 * Limits only the sellers whose `known_asin_enabled` is true, so the stored list itself can be
 * longer.
 */
const MAX_SELLERS = 25;
/**
 * Both the upper bound for `daily_asin_budget` and the limit that the settings response reports.
 */
const MAX_DAILY_CHECKS = 2000;

const createIntegerSchema = (min: number, max: number) => z.number().int().min(min).max(max);
/**
 * The refinement converts the text only to compare it. Because the test is negated, a text that
 * `Number` turns into NaN passes here, so only `amount` can object to it.
 */
const createAmountSchema = (max: number) =>
  amount.refine((text) => !(Number(text) > max), `Enter a number up to ${max}`);
/**
 * No field is optional, so an update must send the complete settings. Zod drops unknown keys, so a
 * client can send back `max_daily_asin_budget` from the response without it ending up in the
 * stored settings.
 */
const settingsSchema = z.object({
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
  price_change_pct: createAmountSchema(100),
  price_change_min_usd: createAmountSchema(1000),
  offer_count_min_delta: createIntegerSchema(1, 100),
  offer_count_pct: createIntegerSchema(0, 500),
  removal_confirmations: createIntegerSchema(1, 6),
  removal_min_hours: createIntegerSchema(0, 168),
  max_notifications_per_day: createIntegerSchema(0, 24),
  interval_hours: z.literal([6, 12, 24, 48]),
  daily_asin_budget: createIntegerSchema(0, MAX_DAILY_CHECKS),
});
const nameSchema = z.string().trim().max(120);
/**
 * The IDs are trimmed and put in uppercase before they are compared, but the keys of `names`
 * aren't. A name is therefore found only under the uppercase ID.
 */
const bulkSchema = z.object({
  seller_ids: z.array(z.string().trim().toUpperCase()),
  enabled: z.boolean(),
  names: z.record(z.string(), nameSchema).default({}),
});
/**
 * A field that is left out keeps its stored value, while a `display_name` of null clears the name.
 */
const sellerChangesSchema = z
  .object({ status: z.enum(["active", "paused"]), display_name: nameSchema.nullable() })
  .partial();

/**
 * The spread makes a new object, so the added limit never gets into the stored settings.
 */
const getSettings = ({ workspace }: Context): OfferWatchSettings => ({
  ...getOfferWatch(workspace).settings,
  max_daily_asin_budget: MAX_DAILY_CHECKS,
});

/**
 * Allows for one missed check: with an interval of 24 hours, a check counts as fresh for up to 48
 * hours, inclusive.
 */
function getFreshness(checkedAt: number | null, intervalHours: number, now: number) {
  if (checkedAt === null) return "never";
  return now - checkedAt <= 2 * intervalHours * HOUR ? "fresh" : "stale";
}

/**
 * Takes `checkedAt` out of the spread, because the response gives that time as text in
 * `last_success_at`. The counts are worked out from the stored offers on each call.
 */
function toSellerResponse(
  { workspace, world, now }: Context,
  { checkedAt, ...followed }: FollowedSeller,
): OfferWatchSeller {
  const watch = getOfferWatch(workspace);
  const offers = [...watch.offers.values()].filter(({ followedId }) => followedId === followed.id);
  const countOffers = (isMatch: (offer: SeenOffer) => boolean) => offers.filter(isMatch).length;
  // For `removedAt`, null means that no removal is recorded, so it never counts as recent.
  const isRecent = (at: number | null) => at !== null && at > now - 7 * DAY;
  // Leave out the seller's rating until one of their offers has been seen.
  const seller = offers.length > 0 ? world.findSeller(followed.seller_id) : undefined;

  // Runs are sorted newest first. A run covers the whole watch, so a failed latest run gives each
  // seller the same error, and the next run that doesn't fail clears it.
  const latestRun = watch.runs[0];
  return {
    ...followed,
    marketplace: US_MARKETPLACE.name,
    marketplace_id: US_MARKETPLACE.id,
    observed: countOffers(({ state }) => state === "observed"),
    confirming: countOffers(({ state }) => state === "missing"),
    new_7d: countOffers(({ inBaseline, firstAt }) => !inBaseline && isRecent(firstAt)),
    removed_7d: countOffers(({ removedAt }) => isRecent(removedAt)),
    validation: seller ? "observed" : "format",
    feedback_pct: seller?.rating ?? null,
    feedback_count: seller?.ratingCount ?? null,
    last_success_at: toIsoStringOrNull(checkedAt),
    last_error: latestRun?.status === "failed" ? (latestRun.notes.at(-1) ?? null) : null,
    freshness: getFreshness(checkedAt, watch.settings.interval_hours, now),
  };
}

/**
 * Looks the seller up by the record's own `id`, not by `seller_id`, and names them in the audit
 * details. The delete route has to call this before it filters the list, while the name can still
 * be read.
 */
function requireSeller({
  workspace,
  params,
  addAuditDetails,
}: Context & { params: { id: string } }): FollowedSeller {
  const seller = requireFound(
    getOfferWatch(workspace).sellers.find(({ id }) => id === params.id),
    "This seller is no longer tracked.",
  );
  addAuditDetails({ target: seller.display_name ?? seller.seller_id });
  return seller;
}

/**
 * Turns the alert on or off for several sellers. They are handled one after another, so those
 * enabled early in the request count toward the limit for the later ones. A skipped seller doesn't
 * undo the others.
 */
function setAlertSellers({ workspace, parseBody, addAuditDetails }: Context): OfferWatchBulkResult {
  const { seller_ids, enabled, names } = parseBody(bulkSchema);
  const { sellers } = getOfferWatch(workspace);
  addAuditDetails({ details: { enabled, sellers: seller_ids } });
  const skipped: OfferWatchBulkResult["skipped"] = [];
  for (const seller_id of new Set(seller_ids)) {
    const existingSeller = sellers.find((it) => it.seller_id === seller_id);
    // An unknown seller counts as disabled, so disabling one does nothing and isn't reported as
    // skipped. After this line, a seller without a record can only be one to enable, which is why
    // the last branch sets `known_asin_enabled` to true.
    if (enabled === (existingSeller?.known_asin_enabled ?? false)) continue;
    // Counted again for each seller. With 24 enabled and three valid new IDs, the first makes 25
    // and the other two are skipped.
    if (enabled && sellers.filter((it) => it.known_asin_enabled).length >= MAX_SELLERS)
      skipped.push({ seller_id, reason: `the alert can have at most ${MAX_SELLERS} sellers` });
    else if (existingSeller) existingSeller.known_asin_enabled = enabled;
    else if (!/^A[A-Z0-9]{9,20}$/.test(seller_id)) skipped.push({ seller_id, reason: "not a seller ID" });
    else {
      // An empty name becomes null, because other code falls back to `seller_id` with `??`, which
      // would keep an empty string.
      const newSeller = { id: randomUUID(), seller_id, display_name: names[seller_id] || null };
      sellers.push({ ...newSeller, status: "active", known_asin_enabled: true, checkedAt: null });
    }
  }
  return { skipped };
}

function addProducts({ workspace, parseBody }: Context): MonitoredAsinsResult {
  const watch = getOfferWatch(workspace);
  const result: MonitoredAsinsResult = { added: [], skipped_over_limit: [], invalid: [] };
  // Only products added by hand count toward the limit, not others that merely have a stored
  // record.
  const manualAsins = new Set([...watch.products].filter(([, { isManual }]) => isManual).map(([id]) => id));
  const { asins: texts } = parseBody(z.object({ asins: z.array(z.string()).min(1) }));
  for (const text of new Set(texts)) {
    const validAsin = asin.safeParse(text).data;
    // Reports the text as it was entered, so that the user can recognize it.
    if (!validAsin) result.invalid.push(text);
    else if (!manualAsins.has(validAsin) && manualAsins.size >= MAX_PRODUCTS)
      result.skipped_over_limit.push(validAsin);
    else {
      // Reuses an existing record, so a product that is added again keeps its earlier checks. One
      // that is already manual gets here even when the limit is reached, and is reported as added.
      Object.assign(getWatchedProduct(watch, validAsin), { isManual: true, isConfirmed: true });
      manualAsins.add(validAsin);
      result.added.push(validAsin);
    }
  }
  return result;
}

export const offerWatchRoutes = [
  get("/competitors/settings", "member", getSettings),
  put("/competitors/settings", { permission: "manage", audit: "seller_alert.update" }, (member) => {
    Object.assign(getOfferWatch(member.workspace).settings, member.parseBody(settingsSchema));
    return getSettings(member);
  }),

  get("/competitors", "member", (member) =>
    getOfferWatch(member.workspace).sellers.map((seller) => toSellerResponse(member, seller)),
  ),
  post(
    "/competitors/offer-watch",
    { permission: "work", audit: "seller_alert.set_sellers" },
    setAlertSellers,
  ),
  patch("/competitors/:id", { permission: "work", audit: "seller_alert.update_seller" }, (member) =>
    toSellerResponse(member, Object.assign(requireSeller(member), member.parseBody(sellerChangesSchema))),
  ),
  del("/competitors/:id", { permission: "work", audit: "seller_alert.remove_seller" }, (member) => {
    // Changes and offers refer to the seller by `followedId`, so they are removed too. Changes to
    // a whole listing have a null `followedId` and stay, as do the product records.
    const { id } = requireSeller(member);
    const watch = getOfferWatch(member.workspace);
    watch.sellers = watch.sellers.filter((seller) => seller.id !== id);
    watch.changes = watch.changes.filter(({ followedId }) => followedId !== id);
    watch.offers = new Map([...watch.offers].filter(([, { followedId }]) => followedId !== id));
  }),

  get("/competitors/asins", "member", ({ workspace }) => getMonitoredProducts(workspace)),
  post("/competitors/asins", { permission: "work", audit: "seller_alert.add_products" }, addProducts),
  del(
    "/competitors/asins/:asin",
    { permission: "work", audit: "seller_alert.remove_product" },
    ({ workspace, params }) => {
      // Clears only the mark. The record stays in the map with its past observations and offer
      // count.
      requireFound(getOfferWatch(workspace).products.get(params.asin)).isManual = false;
    },
  ),
];
