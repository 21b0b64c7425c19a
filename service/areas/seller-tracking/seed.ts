import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { DAY, dayOf, MINUTE } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { tokenUses } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { listPrice, runCheck, TRACKING_PURPOSE } from "./check.ts";
import { tellChanges } from "./news.ts";
import { newTracked, type Tracked, type Tracking } from "./record.ts";

export const TURN = 5 * MINUTE;

/** How many sellers each workspace tracks, in the small and in the large sample data. */
const FOLLOWED = {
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
const WATCHES_PRICES = { alert_price: true, price_watch_limit: 8, count_change_min: 2, count_change_pct: 3 };
const THRIFTY = { interval_hours: 48, enrich_new_limit: 0, enrich_backfill_limit: 0 };
const HABITS: Partial<StorefrontPrefs>[] = [{}, WATCHES_PRICES, {}, { mix_shift_points: 3 }, THRIFTY, {}, {}];

/** How many tracked sellers send notifications. */
const MOST_TOLD = 5;

/** Creates the tracked sellers, including their checks of the last 30 days. */
export function seedTracking(workspace: Workspace): Tracking {
  const { world, sample, hasKeepa } = workspace;
  const tracking: Tracking = {
    sellers: new Map(),
    detailed: new Set(),
    budget: sample === "live" ? 10_000 : 1000,
  };
  if (!sample) return tracking;
  const dice = random(`${workspace.id} tracked sellers`);
  const now = workspace.clock.now();
  const count = FOLLOWED[sample][world.size];
  const isFree = workspace.mode === "demo";

  const shops = [world.sellers[3]!, ...dice.sample(world.sellers.slice(4, 20 + 2 * count), count)];
  const sellers = shops.slice(0, count).map((shop, place): Tracked => {
    const daysAgo = place < 0.9 * count ? 31 - place / count : (5 * (count - place)) / (0.1 * count + 1);
    const addedAt = Math.floor((now - daysAgo * DAY) / TURN) * TURN;
    return newTracked({
      id: dice.uuid(),
      sellerId: shop.id,
      addedAt,
      nextAt: addedAt + TURN,
      name: place % 9 === 2 ? `${shop.city} warehouse` : null,
      tags: dice.sample(TAGS, dice.int(0, 2)),
      notes: dice.chance(0.2) ? dice.pick(NOTES) : null,
      // Only the first few sellers send notifications. Otherwise, there would be too many every day.
      prefs: {
        ...HABITS[place % HABITS.length],
        ...(place >= MOST_TOLD && { in_app: false, desktop: false }),
      },
      isImported: place % 2 === 1,
      status: place % 23 === 7 ? "paused" : "active",
      isWatched: place % 61 !== 9,
    });
  });

  for (const seller of sellers) {
    tracking.sellers.set(seller.id, seller);
    const until = seller.status === "active" && seller.isWatched ? now : now - dice.int(3, 12) * DAY;
    while (hasKeepa && seller.nextAt <= until) {
      const trigger = seller.isImported && seller.baselineAt === null ? "import" : "schedule";
      const at = seller.nextAt;
      const changes = runCheck({
        world,
        tracking,
        seller,
        at,
        trigger,
        newId: dice.uuid,
        pay: isFree ? () => 0 : listPrice,
      });
      if (at > now - 2 * DAY) tellChanges(workspace, tracking, seller, changes, at);
    }
  }

  const today = sellers.flatMap(({ checks }) => checks.filter(({ at }) => dayOf(at) === dayOf(now)));
  if (today.length > 0) {
    tokenUses(workspace).push({
      day: dayOf(now),
      endpoint: "storefront",
      user: null,
      purpose: TRACKING_PURPOSE,
      outcome: "ok",
      calls: today.length,
      tokens: sumOf(today, ({ tokens }) => tokens),
    });
  }
  return tracking;
}
