/*
 * Covers asking Amazon customers for reviews: the orders, the requests made for them, the
 * campaigns that schedule requests, and the blocks on single orders. `ReviewRequestState` links
 * these parts, since orders, requests, blocks and counts all refer to it. Orders and requests are
 * queried by page with `limit` and `offset`, while a campaign is saved from `ReviewCampaignInput`
 * and read back as `ReviewCampaign`.
 */
import type { ListPage } from "./common.ts";

export type ReviewRequestState =
  "scheduled" | "sending" | "sent" | "ineligible" | "failed" | "unknown" | "skipped" | "blocked";

export type ReviewWindowState = "too_early" | "likely_open" | "maybe_open" | "closed";

export interface ReviewOption {
  key: string;
  label: string;
  available: boolean;
  /** Shown if a review request is available. */
  note: string | null;
  /** Shown if a review request isn't available. */
  reason: string | null;
}

export interface ReviewOverview {
  can_manage: boolean;
  connected: boolean;
  connection_detail: string | null;
  /**
   * Null means that there's no check result, which differs from `ok: false`. `detail` is `unknown`
   * and must be narrowed before it's shown.
   */
  role_check: { ok: boolean; detail: unknown } | null;
  orders_synced_at: string | null;
  campaigns_active: number;
  /**
   * States can be missing. Read them with a fallback such as `counts.failed ?? 0`, because adding
   * `undefined` gives NaN.
   */
  counts: Partial<Record<ReviewRequestState, number>>;
  bases: ReviewOption[];
  exclusions: ReviewOption[];
  targeting: ReviewOption[];
}

export interface ReviewRequest {
  id: string;
  amazon_order_id: string;
  purchase_date: string | null;
  skus: string[];
  asins: string[];
  campaign_name: string | null;
  origin: string;
  state: ReviewRequestState;
  reason: string | null;
  due_at: string | null;
  sent_at: string | null;
  last_checked_at: string | null;
  amazon_error_code: string | null;
  retry_allowed: boolean;
  can_recheck: boolean;
}

export interface ReviewOrderQuery {
  q?: string;
  eligible_only?: boolean;
  date_from?: string;
  date_to?: string;
  limit?: number;
  offset?: number;
}

export interface ReviewRequestQuery extends Omit<ReviewOrderQuery, "eligible_only"> {
  state?: ReviewRequestState;
  campaign_id?: string;
}

export interface ReviewRequestList extends ListPage<ReviewRequest> {
  counts: Partial<Record<ReviewRequestState, number>>;
}

export interface ReviewOrder {
  amazon_order_id: string;
  purchase_date: string;
  skus: string[];
  asins: string[];
  units: number;
  status: string | null;
  fulfillment_channel: string | null;
  refunded: boolean;
  promoted: boolean;
  window: { status: ReviewWindowState; age_days: number };
  /**
   * Null isn't one of the states, so check for it before a lookup by state.
   */
  request_state: ReviewRequestState | null;
  can_request: boolean;
  cannot_request_reason: string | null;
}

export interface ReviewOrderList extends ListPage<ReviewOrder> {
  as_of: string | null;
}

export interface ReviewCampaignSettings {
  name: string;
  /**
   * The type keeps the include lists in both scopes, so a filled list doesn't prove that the scope
   * is "selected".
   */
  scope: "all" | "selected";
  include_skus: string[];
  include_asins: string[];
  exclude_skus: string[];
  exclude_asins: string[];
  timing_basis: string;
  delay_days: number;
  send_now_if_in_window: boolean;
  exclude_refunded: boolean;
  exclude_promotions: boolean;
  exclude_fbm: boolean;
  exclude_cancelled: boolean;
}

export interface ReviewCampaignInput extends ReviewCampaignSettings {
  active: boolean;
}

/**
 * Has each field of `ReviewCampaignInput`, so passing a loaded campaign as input compiles, but
 * would also send `id`, `counts` and the run details. Pick the settings out first.
 */
export interface ReviewCampaign extends ReviewCampaignSettings {
  id: string;
  active: boolean;
  authorized: boolean;
  paused_at: string | null;
  last_run_at: string | null;
  last_run_note: string | null;
  /**
   * These five keys are required, unlike the partial counts in `ReviewOverview`. "sending",
   * "skipped" and "blocked" are left out, so the sum needn't equal the number of requests.
   */
  counts: Record<"sent" | "scheduled" | "ineligible" | "failed" | "unknown", number>;
}

export interface ReviewCampaignPreview {
  as_of: string | null;
  considered: number;
  in_scope: number;
  would_schedule: number;
  send_now: number;
  already_requested: number;
  /**
   * The keys are open strings, so a display needs a fallback for a reason that it doesn't know.
   */
  skipped: Record<string, number>;
  blocked: number;
}

export interface ReviewActionResult {
  request: ReviewRequest;
  message?: string;
}

export interface ReviewBlock {
  id: string;
  amazon_order_id: string;
  note: string | null;
  created_at: string;
  request_state: ReviewRequestState | null;
}

export interface ReviewBlockResult {
  added: number;
  already: number;
  /** Orders whose request had already been sent. */
  too_late?: string[] | null;
}
