/*
 * Describes the tracking of other sellers: importing and editing them, checking their storefronts,
 * and reading the products and changes that the checks found. `TrackedSeller` is the main record,
 * and its ID appears as `competitor_id` in events and feed items. A `StorefrontCheck` records one
 * run, while `StorefrontPrefs` sets its timing and alerts. Product lists are read page by page,
 * with filters kept apart from paging in the feed.
 */
import type { Decimal, ListPage } from "./common.ts";

/** When a tracked seller's storefront is checked, and which changes trigger an alert. */
export interface StorefrontPrefs {
  interval_hours: number;
  alert_new_listing: boolean;
  alert_new: boolean;
  alert_removed: boolean;
  alert_price: boolean;
  alert_count: boolean;
  alert_mix: boolean;
  alert_resumed: boolean;
  new_listing_days: number;
  /**
   * The two price thresholds are `Decimal`, while the count thresholds after them are plain
   * numbers, so a form can't treat them all alike.
   */
  price_change_pct: Decimal;
  price_change_min_usd: Decimal;
  count_change_min: number;
  count_change_pct: number;
  mix_shift_points: number;
  inactive_days: number;
  removal_confirmations: number;
  enrich_new_limit: number;
  enrich_backfill_limit: number;
  price_watch_limit: number;
  in_app: boolean;
  desktop: boolean;
  email: boolean;
  max_notifications_per_day: number;
}

export interface TrackedSeller {
  id: string;
  seller_id: string;
  marketplace_id?: string;
  marketplace?: string;
  display_name: string | null;
  keepa_name: string | null;
  tags: string[] | null;
  notes: string | null;
  status: "active" | "paused";
  storefront_enabled: boolean;
  /** Whether the seller is in the seller activity alert. */
  known_asin_enabled: boolean;
  sf_status: string;
  sf_last_error: string | null;
  sf_next_check_at: string | null;
  sf_last_check_at: string | null;
  sf_last_success_at: string | null;
  /** Null until a check has succeeded. */
  sf_baseline_at: string | null;
  sf_asin_count: number | null;
  sf_reported_total: number | null;
  sf_new_7d: number | null;
  sf_removed_7d: number | null;
  tokens_per_day: number | null;
  rating_pct: number | null;
  rating_count: number | null;
  /**
   * Can be null or hold just some of the settings. A missing `alert_new` means that no value is
   * given here, not that the alert is off.
   */
  prefs: Partial<StorefrontPrefs> | null;
}

export interface TrackedSellerListParams {
  q?: string | null;
  tag?: string | null;
  status?: string | null;
  mode?: string | null;
  sort?: string;
}

/**
 * Leaving a field out differs from setting it to null: `JSON.stringify` drops an undefined
 * property but keeps a null one. `known_asin_enabled` isn't among the fields that can be changed
 * this way.
 */
export type TrackedSellerChanges = Partial<
  Pick<TrackedSeller, "display_name" | "tags" | "notes" | "status" | "storefront_enabled" | "prefs">
>;

export interface TrackedSellerDetail {
  seller: TrackedSeller;
  keepa_available: boolean;
  keepa_reason: string | null;
  last_snapshot: StorefrontCheck | null;
}

export interface StorefrontSettings {
  /** The Keepa tokens that scheduled checks can spend per day. */
  storefront_daily_tokens: number;
  /**
   * With a maximum of 500, for example, a request for 800 is reduced to 500 and `clamped` is true.
   * A form should then show the returned value instead of the one that was typed.
   */
  max_storefront_daily_tokens: number;
  /** Whether the requested value was reduced to the maximum. */
  clamped?: boolean;
}

export interface TrackingOverview {
  keepa_available: boolean;
  keepa_reason: string | null;
  storefront_blocked_reason: string | null;
  amazon_connected: boolean;
  tracked: number;
  active: number;
  paused: number;
  limit: number;
  storefront: number;
  storefront_on_schedule: number;
  budget_short: boolean;
  new_products_7d: number;
  new_listings_7d: number;
  removed_7d: number;
  monitor_budget: number;
  monitor_budget_cap: number;
  monitor_spent_today: number;
  tokens_per_day_estimate: number;
}

export interface TrackingTagCount {
  tag: string;
  sellers: number;
}

export interface SellerImportRow {
  line: number;
  input: string;
  status: "ready" | "invalid" | "duplicate" | "already_tracked" | "amazon";
  /**
   * The type doesn't tie this to `status`, so even a "ready" row needs a null check before its ID
   * is used.
   */
  seller_id: string | null;
  marketplace_id: string | null;
  competitor_id: string | null;
  reason: string | null;
  name: string | null;
  notes: string | null;
  tags?: string[];
}

export interface SellerImportPreview {
  rows: SellerImportRow[];
  /** How many more sellers the workspace can track. */
  room: number | null;
  truncated: boolean;
}

export interface SellerImportRequest {
  /**
   * A `SellerImportRow` fits this shape, so passing preview rows on unmapped compiles, but sends
   * their `line`, `status` and IDs as well. These `tags` are separate from the request's own
   * `tags`.
   */
  rows: { input: string; name?: string | null; tags?: string[]; notes?: string | null }[];
  known_asin: boolean;
  storefront: boolean;
  tags: string[];
  prefs?: Partial<StorefrontPrefs> | null;
  update_existing: boolean;
}

export interface SellerImportResult {
  created: number;
  updated: number;
  /**
   * Only `line`, `input` and `status` are certain. The rest can be absent as well as null, so
   * `reason` needs a check for both.
   */
  skipped: (Pick<SellerImportRow, "line" | "input" | "status"> & Partial<SellerImportRow>)[];
  competitor_ids?: string[];
}

export type BulkSellerAction =
  | "pause"
  | "resume"
  | "add_tags"
  | "remove_tags"
  | "storefront_on"
  | "storefront_off"
  | "remove"
  | "set_prefs";

export interface BulkSellersResult {
  updated: number;
  removed: number;
}

/**
 * One shape serves all the actions, so the compiler accepts "add_tags" without `tags` and
 * "set_prefs" without `prefs`. The caller has to supply the field that belongs to the action.
 */
export interface SellerBulkRequest {
  ids: string[];
  action: BulkSellerAction;
  tags?: string[];
  prefs?: Partial<StorefrontPrefs>;
}

export interface StorefrontEvent {
  id: string;
  kind: string;
  occurred_at: string | null;
  /** Null if the event is about the whole storefront. */
  asin: string | null;
  title: string | null;
  image: string | null;
  competitor_id: string | null;
  competitor_name: string | null;
  line: string;
  /**
   * Null for some events, and each field inside is optional. An absent `catch_up` reads as
   * `undefined`, so only an explicit true marks a change from before tracking.
   */
  details: {
    /** Whether the first check found the change, so it happened before tracking started. */
    catch_up?: boolean;
    tracking_started?: string;
    likely?: boolean;
    last_seen?: string;
    confirmed_at?: string | null;
    listed_since?: string;
    listing_age?: string;
    count?: number;
    checks_missing?: number;
  } | null;
}

export interface StorefrontEventsQuery {
  kind?: string[];
  competitor_id?: string | null;
  days?: number;
}

export interface StorefrontAsin {
  asin: string;
  state: string;
  title: string | null;
  brand: string | null;
  category: string | null;
  first_observed_at: string;
  last_observed_at: string;
  removed_at: string | null;
  listed_since: string | null;
  in_leads: boolean;
  in_watchlist: boolean;
}

export interface StorefrontAsinQuery {
  page?: number;
  page_size?: number;
  sort?: string;
  /** The version of the list that the earlier pages came from. */
  as_of?: string;
}

export interface StorefrontAsinPage extends ListPage<StorefrontAsin> {
  /**
   * To page through one version of the list, leave `as_of` out of the first query and send this
   * value back with the later ones. Mixing versions could repeat or skip products where pages
   * meet.
   */
  as_of?: string;
  source?: string;
}

export interface StorefrontFeedItem {
  asin: string;
  competitor_id: string;
  seller_name: string | null;
  seller_id: string | null;
  title: string | null;
  image: string | null;
  brand: string | null;
  category: string | null;
  rating: number | null;
  review_count: number | null;
  state: string;
  in_baseline?: boolean;
  in_leads: boolean;
  in_watchlist: boolean;
  price: number | null;
  avg_price_30d: number | null;
  offer_count: number | null;
  offer_count_fba: number | null;
  offer_count_fbm: number | null;
  /**
   * Null is separate from false, so unknown shouldn't be displayed as Amazon being absent.
   */
  amazon_on_listing: boolean | null;
  amazon_price: number | null;
  sales_rank: number | null;
  rank_pct: number | null;
  monthly_sold: number | null;
  keepa_last_seen_at: string | null;
  last_observed_at: string | null;
  first_observed_at: string | null;
  /** Whether the product's Keepa details are still missing. */
  details_stale: boolean;
}

export interface StorefrontFeedFilter {
  competitor_id?: string | null;
  state?: string;
  q?: string | null;
  sort?: string;
  amazon?: "on" | "off" | null;
}

/**
 * Adds paging to the filter, so the same filter object can also serve where no page is involved.
 */
export interface StorefrontFeedQuery extends StorefrontFeedFilter {
  page?: number;
  page_size?: number;
  asins?: string[];
}

export interface StorefrontFeedPage extends ListPage<StorefrontFeedItem> {
  page_size: number;
}

/**
 * If `truncated` is true, the list is shorter than the full match. With 1,000 ASINs and a `total`
 * of 1,400, an action on this list reaches 1,000 products, so a selection count should come from
 * the list's length.
 */
export interface StorefrontFeedIds {
  asins: string[];
  truncated?: boolean;
  total?: number;
}

/** One check of a seller's storefront. */
export interface StorefrontCheck {
  id: string;
  observed_at: string;
  status: string;
  trigger: string;
  asin_count: number | null;
  reported_total: number | null;
  new_count: number | null;
  removed_count: number | null;
  tokens: number | null;
  notes: string[] | null;
}

export interface StorefrontCheckResult {
  /**
   * Read this to learn whether a check ran. The type also allows a snapshot when it's false, so a
   * snapshot alone proves nothing.
   */
  ran: boolean;
  snapshot: StorefrontCheck | null;
  seller: TrackedSeller;
}

export interface StorefrontCompare {
  seller_id: string;
  source: string;
  observed_at: string | null;
  /**
   * Can be null, so text that dates the comparison needs a form without an earlier time.
   */
  previous_observed_at: string | null;
  total_asins: number;
  new_asins: string[];
  removed_asins: string[];
  overlap_leads: string[];
  overlap_watchlists: string[];
  opportunities: string[];
  /**
   * The values are `unknown` and must be narrowed before they're counted or displayed.
   */
  categories: Record<string, unknown>;
  categories_enriched: number;
  notes: string[];
}

export interface GraphSize {
  days?: number;
  width?: number;
  height?: number;
}
