/*
 * Holds the default storefront preferences, the choices for the check interval and the numeric
 * limits, and works out what one check can cost in Keepa tokens.
 */
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";

export const STOREFRONT_PREF_DEFAULTS: StorefrontPrefs = {
  interval_hours: 24,
  alert_new_listing: true,
  alert_new: true,
  alert_removed: true,
  alert_price: false,
  alert_count: true,
  alert_mix: true,
  alert_resumed: true,
  new_listing_days: 30,
  price_change_pct: "5",
  price_change_min_usd: "1",
  count_change_min: 10,
  count_change_pct: 10,
  mix_shift_points: 15,
  inactive_days: 30,
  removal_confirmations: 2,
  enrich_new_limit: 10,
  enrich_backfill_limit: 20,
  price_watch_limit: 0,
  in_app: true,
  desktop: true,
  email: false,
  max_notifications_per_day: 3,
};

/**
 * Keys are hours, the unit of `interval_hours`. The default of 24 must stay among them to have a
 * label.
 */
export const CHECK_INTERVALS = new Map([
  [24, "Day"],
  [48, "2 days"],
  [72, "3 days"],
  [168, "Week"],
]);

/**
 * Pairs of minimum and maximum. `NumberPref` is derived from these keys, so adding an entry also
 * widens that type; `satisfies` rejects names that aren't preferences.
 */
export const PREF_BOUNDS = {
  new_listing_days: [1, 365],
  price_change_pct: [0, 100],
  price_change_min_usd: [0, 10_000],
  count_change_min: [1, 100_000],
  count_change_pct: [0, 1000],
  mix_shift_points: [1, 100],
  inactive_days: [7, 365],
  removal_confirmations: [1, 6],
  enrich_new_limit: [0, 50],
  enrich_backfill_limit: [0, 100],
  price_watch_limit: [0, 50],
  max_notifications_per_day: [0, 24],
} as const satisfies Partial<Record<keyof StorefrontPrefs, readonly [number, number]>>;

export type NumberPref = keyof typeof PREF_BOUNDS;

const STOREFRONT_LIST_TOKENS = 10;

/** Returns the maximum number of Keepa tokens that a check costs. */
export function storefrontTokensPerCheck(prefs: StorefrontPrefs): number {
  const backfillLimit = prefs.enrich_backfill_limit || 0;
  const lookupTokens = prefs.enrich_new_limit + backfillLimit + prefs.price_watch_limit;
  // The defaults give 10 + (10 + 20 + 0) + 1 = 41. With a backfill limit of 0, the extra token
  // goes too, which leaves 20.
  return STOREFRONT_LIST_TOKENS + lookupTokens + (backfillLimit === 0 ? 0 : 1);
}
