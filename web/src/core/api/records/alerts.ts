import type { DataPlane, Decimal } from "./common.ts";

export type AlertMetric =
  | "buy_box_price"
  | "bsr"
  | "offer_count"
  | "roi_pct"
  | "profit"
  | "eligibility"
  | "keepa_amazon_price"
  | "keepa_buy_box_price"
  | "keepa_historical_low"
  | "keepa_bsr"
  | "keepa_seller_count"
  | "keepa_amazon_returns"
  | "keepa_competition_score"
  | "keepa_volatility";

export type AlertOperator = "lt" | "gt" | "change_pct" | "changed";

export type AlertChannel = "in_app" | "email" | "discord";

export interface AlertRule {
  id: string;
  name: string;
  asin: string | null;
  product_title: string | null;
  /** Older rules can have metrics that are no longer offered. */
  metric: AlertMetric | (string & {});
  operator: AlertOperator;
  threshold: Decimal | null;
  channels: AlertChannel[];
  cooldown_minutes?: number;
  enabled?: boolean;
  last_triggered_at: string | null;
  last_value: Decimal | null;
  last_checked_at: string | null;
  last_check_status: string | null;
  last_check_detail: string | null;
  last_delivery_error: string | null;
  /** False until someone has agreed to send requests about the product to Amazon. */
  amazon_authorized?: boolean;
  /** Set by the page: the data plane that the rule was read from. */
  plane?: DataPlane;
}

export interface AlertRuleInput {
  name: string;
  asin: string;
  metric: string;
  operator: AlertOperator;
  threshold: string | null;
  channels: AlertChannel[];
  cooldown_minutes: number;
  /** Only used when the rule is created. */
  enabled?: boolean;
}

export interface AlertRuleBatch {
  rule: Omit<AlertRuleInput, "asin">;
  asins: string[];
}

export interface AlertEvaluationResult {
  evaluated: number;
  fired: number;
  errors: { name: string }[];
  unauthorized: number;
  no_value: number;
  needs_product: number;
  delivery_errors: number;
}

/**
 * The response as received, with unchecked values. The page treats invalid numbers as 0, and invalid lists as empty.
 */
export type AlertEvaluationResponse = Partial<Record<keyof AlertEvaluationResult, unknown>>;

/** One check of the offers for the watched products. */
export interface OfferWatchRun {
  id: string;
  started_at: string;
  trigger: string;
  status: "succeeded" | "partial" | "failed" | "skipped" | "running";
  notes: string[];
  asins_checked: number;
  complete: number;
  partial: number;
  errors: number;
  api_calls: Record<string, number>;
  events: Partial<Record<OfferChangeKind, number>>;
}

export interface OfferWatchStatus {
  amazon_connected: boolean;
  /** Why checks can't run right now. */
  reason: string | null;
  last_check: Pick<OfferWatchRun, "started_at"> | null;
  interval_hours: number;
  monitored_asins: number;
  max_asins?: number;
  daily_budget: number;
  checks_last_24h: number;
  data_source: string;
  missing_capability: string | null;
}

/** A seller who is tracked through the workspace's own Amazon account. */
export interface OfferWatchSeller {
  id: string;
  seller_id: string;
  display_name: string | null;
  keepa_name?: string | null;
  marketplace: string | null;
  marketplace_id: string | null;
  status: "active" | "paused";
  /** Whether the seller is in the seller activity alert. */
  known_asin_enabled: boolean;
  observed: number;
  confirming: number;
  new_7d: number;
  removed_7d: number;
  validation: string | null;
  feedback_pct: number | null;
  feedback_count: number | null;
  last_success_at: string | null;
  last_error: string | null;
  freshness: string | null;
}

export interface ParsedSellerInput {
  input_kind: string;
  seller_id: string;
  marketplace?: string;
  marketplace_id: string;
}

export interface TrackSellerRequest {
  input: string;
  display_name: string | null;
}

export interface OfferWatchProduct {
  competitor_id: string;
  competitor_name: string;
  asin: string;
  title: string | null;
  brand: string | null;
  category: string | null;
  state: "observed" | "missing" | "not_observed";
  in_baseline: boolean;
  source?: string;
  price: Decimal | null;
  listing_price: Decimal | null;
  shipping: Decimal | null;
  fulfillment: string | null;
  is_prime: boolean | null;
  is_buy_box: boolean | null;
  buy_box_price: Decimal | null;
  total_offers: number | null;
  fba_offers: number | null;
  fbm_offers: number | null;
  amazon_on_listing: boolean | null;
  first_observed_at: string;
  last_observed_at: string;
  removed_at: string | null;
  last_checked_at: string | null;
  last_check_status: string | null;
  /** Facts about the product from the workspace's own research. */
  research: {
    lead_status: string | null;
    in_watchlist: boolean | null;
    eligibility: string | null;
    eligibility_checked_at: string | null;
  };
}

export interface OfferWatchProductQuery {
  competitor_id?: string | null;
  state?: string | null;
  newly_observed_days?: number | null;
  q?: string | null;
  sort?: string;
  limit?: number;
}

export type OfferChangeKind =
  "new" | "returned" | "first_observed" | "removed" | "price" | "fulfillment" | "offer_count" | "buy_box";

export interface OfferWatchChange {
  id: string;
  kind: OfferChangeKind;
  /** The contents depend on the kind of change. */
  details?: {
    price?: Decimal | null;
    last_price?: Decimal | null;
    buy_box_price?: Decimal | null;
    fulfillment?: string;
    confirmations?: number;
    old?: Decimal | null;
    new?: Decimal | null;
    won?: boolean;
  };
  asin: string;
  title: string | null;
  /** Null if the change isn't about a single seller's offer. */
  competitor_name: string | null;
  notified?: boolean;
  occurred_at: string;
}

export interface OfferWatchChangeQuery {
  kind?: OfferChangeKind[];
  competitor_id?: string | null;
  days?: number;
}

export interface OfferWatchObservation {
  observed_at: string;
  price: Decimal | null;
  fulfillment: string | null;
  is_buy_box: boolean | null;
  total_offers: number | null;
}

export interface OfferWatchCheckResult {
  status?: string;
  notes?: string[];
  asins_checked?: number;
}

export interface MonitoredProduct {
  asin: string;
  title: string | null;
  origins: ("manual" | "watchlist" | "lead" | "inventory" | "sighting" | "notification")[];
  /** False until someone has agreed to send requests about the product to Amazon. */
  amazon_authorized: boolean;
  last_checked_at: string | null;
  last_status: string | null;
}

export interface MonitoredAsinsResult {
  added: string[];
  skipped_over_limit: string[];
  invalid: string[];
}

export interface OfferWatchSettings {
  enabled?: boolean;
  channels?: AlertChannel[];
  alert_new?: boolean;
  alert_removed?: boolean;
  alert_price?: boolean;
  alert_fulfillment?: boolean;
  alert_offer_count?: boolean;
  alert_first_observed?: boolean;
  alert_buy_box?: boolean;
  include_watchlists?: boolean;
  include_leads?: boolean;
  include_inventory?: boolean;
  include_sightings?: boolean;
  price_change_pct?: Decimal;
  price_change_min_usd?: Decimal;
  offer_count_min_delta?: number;
  offer_count_pct?: number;
  removal_confirmations?: number;
  removal_min_hours?: number;
  max_notifications_per_day?: number;
  interval_hours?: number;
  daily_asin_budget?: number;
  /** Only set by the service, and never sent. */
  max_daily_asin_budget: number;
}

export type OfferWatchSettingsInput = Omit<OfferWatchSettings, "max_daily_asin_budget">;

export interface OfferWatchBulkRequest {
  seller_ids: string[];
  enabled: boolean;
  names: Record<string, string>;
}

export interface OfferWatchBulkResult {
  skipped: { seller_id: string; reason: string }[];
}
