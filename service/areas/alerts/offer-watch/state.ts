/*
 * Creates each workspace's offer watch with default settings and empty lists, and offers a quick
 * test for whether a seller is in the alert. Live and demo workspaces with Amazon also get sample
 * data. Its history comes from real runs: `addSampleData` picks sellers and products, then repeats
 * past days through `startRun` and `runChecks`.
 */
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getWatchedProduct, type OfferWatch } from "./records.ts";
import { runChecks, startRun } from "./run.ts";

/**
 * At most three groups per seller give up to 3 × 3 × 2 = 18 products, or 6 × 3 × 5 = 90. Both fit
 * the default daily budget of 400, so each sample run can check them all.
 */
const SAMPLE_SIZES = {
  small: { sellerCount: 3, productsPerGroup: 2, days: 10 },
  large: { sellerCount: 6, productsPerGroup: 5, days: 35 },
};

export const getOfferWatch = defineState("alerts.offer-watch", (workspace: Workspace): OfferWatch => {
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
  // Passes the watch along, because `getOfferWatch` is still creating it.
  if (hasAmazon(workspace) && (workspace.sample === "live" || workspace.sample === "demo"))
    addSampleData(workspace, watch);
  return watch;
});

/**
 * Adds some large sellers, with products that they kept, added or dropped. Then runs a check for each past day, which
 * finds these changes.
 */
function addSampleData(workspace: Workspace, watch: OfferWatch): void {
  const { world } = workspace;
  const { sellerCount, productsPerGroup, days } = SAMPLE_SIZES[world.size];
  const rng = createRandom(`${workspace.id} offer watch`);
  const lastCheckTime = workspace.clock.now() - 3 * HOUR;
  // Skips the first seller in the world.
  const [_amazon, ...thirdPartySellers] = world.sellers;
  for (const seller of thirdPartySellers.slice(0, sellerCount)) {
    const newSeller = { id: rng.uuid(), seller_id: seller.id, display_name: seller.name };
    watch.sellers.push({ ...newSeller, status: "active", known_asin_enabled: true, checkedAt: null });
    // Both times lie within the repeated days, so the runs see the storefront before and after. A
    // dropped product is already gone at the second-to-last check, which leaves two checks without
    // it, as many as the default `removal_confirmations`.
    const previousProducts = new Set(world.getStorefront(seller, lastCheckTime - 9 * DAY));
    const currentProducts = new Set(world.getStorefront(seller, lastCheckTime - DAY));
    const groups = Map.groupBy(new Set([...previousProducts, ...currentProducts]), (product) => {
      if (!previousProducts.has(product)) return "added";
      return currentProducts.has(product) ? "kept" : "dropped";
    });
    for (const group of groups.values()) {
      // Products whose check fails would add only errors to the history.
      const checkableProducts = group.filter((product) => getSimulatedFault(product) !== "fails");
      for (const { asin } of rng.sample(checkableProducts, productsPerGroup))
        Object.assign(getWatchedProduct(watch, asin), { isManual: true, isConfirmed: true });
    }
  }
  // Goes from oldest to newest, because each check compares with what the previous one stored, and
  // new runs and changes go to the front of their lists. Both ends are included, so 10 days make
  // 11 runs.
  for (let checkTime = lastCheckTime - days * DAY; checkTime <= lastCheckTime; checkTime += DAY)
    runChecks(
      workspace,
      watch,
      startRun(watch, "schedule", checkTime),
      [...watch.products.keys()],
      checkTime,
    );
}

/**
 * A paused seller still counts, because `status` isn't tested here.
 */
export const isInSellerAlert = (workspace: Workspace, sellerId: string) =>
  getOfferWatch(workspace).sellers.some((it) => it.seller_id === sellerId && it.known_asin_enabled);
