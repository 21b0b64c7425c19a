import { quirkOf } from "#service/areas/research/quirks.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type OfferWatch, watchedOf } from "./records.ts";
import { finishRun, startRun } from "./run.ts";

const SEEDS = { small: { sellers: 3, each: 2, days: 10 }, large: { sellers: 6, each: 5, days: 35 } };

export const offerWatchOf = stateOf("alerts.offer-watch", (workspace: Workspace): OfferWatch => {
  const watch: OfferWatch = {
    settings: {
      enabled: true,
      channels: ["in_app", "email"],
      alert_new: true,
      alert_removed: true,
      alert_price: true,
      alert_fulfillment: true,
      alert_offer_count: true,
      alert_first_observed: false,
      alert_buy_box: false,
      include_watchlists: true,
      include_leads: false,
      include_inventory: false,
      include_sightings: false,
      price_change_pct: "2",
      price_change_min_usd: "0.25",
      offer_count_min_delta: 3,
      offer_count_pct: 30,
      removal_confirmations: 2,
      removal_min_hours: 12,
      max_notifications_per_day: 4,
      interval_hours: 24,
      daily_asin_budget: 400,
    },
    sellers: [],
    products: new Map(),
    offers: new Map(),
    changes: [],
    runs: [],
    alertTimes: [],
  };
  if (hasAmazon(workspace) && (workspace.sample === "live" || workspace.sample === "demo"))
    seed(workspace, watch);
  return watch;
});

/**
 * Adds some large sellers, with products that they kept, added or dropped. Then runs a check for each past day, which
 * finds these changes.
 */
function seed(workspace: Workspace, watch: OfferWatch): void {
  const { world } = workspace;
  const { sellers, each, days } = SEEDS[world.size];
  const dice = random(`${workspace.id} offer watch`);
  const last = workspace.clock.now() - 3 * HOUR;
  for (const seller of world.sellers.slice(1, 1 + sellers)) {
    const named = { id: dice.uuid(), seller_id: seller.id, display_name: seller.name };
    watch.sellers.push({ ...named, status: "active", known_asin_enabled: true, checkedAt: null });
    const before = new Set(world.storefront(seller, last - 9 * DAY));
    const now = new Set(world.storefront(seller, last - DAY));
    const groups = Map.groupBy(new Set([...before, ...now]), (it) => `${before.has(it)} ${now.has(it)}`);
    for (const group of groups.values())
      for (const { asin } of dice.sample(
        group.filter((it) => quirkOf(it) !== "fails"),
        each,
      ))
        Object.assign(watchedOf(watch, asin), { isManual: true, isConfirmed: true });
  }
  for (let at = last - days * DAY; at <= last; at += DAY)
    finishRun(workspace, watch, startRun(watch, "schedule", at), [...watch.products.keys()], at);
}

export const isInSellerAlert = (workspace: Workspace, sellerId: string) =>
  offerWatchOf(workspace).sellers.some((it) => it.seller_id === sellerId && it.known_asin_enabled);
