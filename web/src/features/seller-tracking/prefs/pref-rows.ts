/**
 * Lists the preference fields that the form shows, grouped by section and in display order. Each
 * row starts with the preference key, followed by its label and, for alerts, a hint. The constant
 * assertions keep the keys as literal types, so the form can use them to index the preferences and
 * can derive its row type from them.
 */
export const PREF_ALERT_ROWS = [
  ["alert_new_listing", "New listings", "Newly observed and Keepa dates the listing as recent."],
  ["alert_new", "Newly observed products", "Entered the storefront list; the listing may be older."],
  ["alert_removed", "Products no longer observed", "Only after repeated checks without the product."],
  [
    "alert_price",
    "Price changes",
    "Buy Box price on watched products (not necessarily this seller's offer).",
  ],
  ["alert_count", "Product count changes", "The storefront grew or shrank beyond your thresholds."],
  ["alert_mix", "Brand or category mix changes", "The seller's main brands or categories shifted."],
  ["alert_resumed", "Activity resuming", "Seen offering again after a period of inactivity."],
] as const;

/**
 * Rendered as number fields, which take a key and a label but no hint.
 */
export const PREF_THRESHOLD_ROWS = [
  ["new_listing_days", "Counts as a new listing within (days)"],
  ["price_change_pct", "Minimum price change (%)"],
  ["price_change_min_usd", "Minimum price change ($)"],
  ["count_change_min", "Minimum product count change"],
  ["count_change_pct", "Minimum product count change (%)"],
  ["mix_shift_points", "Mix shift (percentage points)"],
  ["inactive_days", "Inactive for at least (days)"],
  ["removal_confirmations", "Checks without a product before it's removed"],
] as const;

export const PREF_TOKEN_ROWS = [
  ["enrich_new_limit", "Listing-age lookups per check (1 token each)"],
  ["enrich_backfill_limit", "Product details filled in per check (1 token each)"],
  ["price_watch_limit", "Products price-checked per check (1 token each)"],
] as const;

/**
 * The "desktop" switch depends on "in_app": the form locks it while in-app notifications are off.
 */
export const PREF_CHANNEL_ROWS = [
  ["in_app", "In-app notifications"],
  ["desktop", "Desktop pop-ups"],
  ["email", "Email"],
] as const;
