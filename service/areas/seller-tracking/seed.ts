import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { DAY, MINUTE, toUtcDay } from "#service/kernel/clock.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import { getTokenUses } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Seller } from "#service/world/world.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { getFullCost, runCheck, TRACKING_PURPOSE } from "./check.ts";
import { notifyAboutChanges } from "./notifications.ts";
import { createSellerRecord, isScheduled, type SellerRecord, type TrackingState } from "./record.ts";

export const RUN_INTERVAL = 5 * MINUTE;

/** How many sellers each workspace tracks, in the small and in the large sample data. */
const SELLER_COUNTS = {
  live: { small: 12, large: 200 },
  quiet: { small: 3, large: 6 },
  europe: { small: 3, large: 14 },
  setup: { small: 4, large: 9 },
  bare: { small: 0, large: 0 },
  demo: { small: 4, large: 12 },
};

const TAGS = ["wholesale", "arbitrage", "Q4", "toys", "grocery", "close rival"];
const NOTES = [
  "Restocks before every sale; worth a look on Mondays.",
  "Shares several listings with us and undercuts by a few cents.",
  "Probably buys from the same distributor.",
];
const PRICE_WATCH_PREFS = {
  alert_price: true,
  price_watch_limit: 8,
  count_change_min: 2,
  count_change_pct: 3,
};
const LOW_COST_PREFS = { interval_hours: 48, enrich_new_limit: 0, enrich_backfill_limit: 0 };
const SAMPLE_PREFS: Partial<StorefrontPrefs>[] = [
  {},
  PRICE_WATCH_PREFS,
  {},
  { mix_shift_points: 3 },
  LOW_COST_PREFS,
  {},
  {},
];

/** How many tracked sellers send notifications. */
const MAX_NOTIFYING_SELLERS = 5;

/** The newest tenth of the sellers were added in the last few days, and the others a month ago. */
function getAddedTime(index: number, sellerCount: number, now: number): number {
  const isRecent = index >= 0.9 * sellerCount;
  const daysAgo = isRecent ? (5 * (sellerCount - index)) / (0.1 * sellerCount + 1) : 31 - index / sellerCount;
  return Math.floor((now - daysAgo * DAY) / RUN_INTERVAL) * RUN_INTERVAL;
}

function createSampleSeller(rng: Random, worldSeller: Seller, index: number, addedAt: number): SellerRecord {
  // The remainders of `index` spread the rare cases over the list.
  return createSellerRecord({
    id: rng.uuid(),
    sellerId: worldSeller.id,
    addedAt,
    nextAt: addedAt + RUN_INTERVAL,
    name: index % 9 === 2 ? `${worldSeller.city} warehouse` : null,
    tags: rng.sample(TAGS, rng.int(0, 2)),
    notes: rng.chance(0.2) ? rng.pick(NOTES) : null,
    // Only the first few sellers send notifications. Otherwise, there would be too many every day.
    prefs: {
      ...SAMPLE_PREFS[index % SAMPLE_PREFS.length],
      ...(index >= MAX_NOTIFYING_SELLERS && { in_app: false, desktop: false }),
    },
    isImported: index % 2 === 1,
    status: index % 23 === 7 ? "paused" : "active",
    isWatched: index % 61 !== 9,
  });
}

/** Runs the checks that a seller has had since it was added. */
function runPastChecks(
  workspace: Workspace,
  tracking: TrackingState,
  seller: SellerRecord,
  rng: Random,
  now: number,
): void {
  const endTime = isScheduled(seller) ? now : now - rng.int(3, 12) * DAY;
  while (seller.nextAt <= endTime) {
    const at = seller.nextAt;
    const changes = runCheck({
      world: workspace.world,
      tracking,
      seller,
      at,
      trigger: seller.isImported && seller.baselineAt === null ? "import" : "schedule",
      createId: rng.uuid,
      pay: workspace.mode === "demo" ? () => 0 : getFullCost,
    });
    if (at > now - 2 * DAY) notifyAboutChanges(workspace, tracking, seller, changes, at);
  }
}

/** Creates the tracked sellers, including their checks of the last 30 days. */
export function createSampleTracking(workspace: Workspace): TrackingState {
  const { world, sample, hasKeepa } = workspace;
  const tracking: TrackingState = {
    sellers: new Map(),
    asinsWithDetails: new Set(),
    budget: sample === "live" ? 10_000 : 1000,
  };
  if (!sample) return tracking;
  const rng = createRandom(`${workspace.id} tracked sellers`);
  const now = workspace.clock.now();
  const count = SELLER_COUNTS[sample][world.size];
  // Skip the three largest storefronts, which are exceptional. Always track the next one, and choose others at random.
  const [largeSeller, ...smallerSellers] = world.sellers.slice(3, 20 + 2 * count);
  const worldSellers = [largeSeller!, ...rng.sample(smallerSellers, count)].slice(0, count);
  const sellers = worldSellers.map((worldSeller, index) =>
    createSampleSeller(rng, worldSeller, index, getAddedTime(index, count, now)),
  );
  for (const seller of sellers) {
    tracking.sellers.set(seller.id, seller);
    if (hasKeepa) runPastChecks(workspace, tracking, seller, rng, now);
  }

  const todaysChecks = sellers.flatMap(({ checks }) =>
    checks.filter(({ at }) => toUtcDay(at) === toUtcDay(now)),
  );
  if (todaysChecks.length > 0) {
    getTokenUses(workspace).push({
      day: toUtcDay(now),
      endpoint: "storefront",
      user: null,
      purpose: TRACKING_PURPOSE,
      outcome: "ok",
      calls: todaysChecks.length,
      tokens: sumBy(todaysChecks, ({ tokens }) => tokens),
    });
  }
  return tracking;
}
