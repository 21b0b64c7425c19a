import type { DataPlane } from "./common.ts";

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
  /** Older rules may carry metrics that can no longer be chosen. */
  metric: AlertMetric | (string & {});
  operator: AlertOperator;
  threshold: number | null;
  channels: AlertChannel[];
  cooldown_minutes: number;
  enabled: boolean;
  last_triggered_at: string | null;
  last_value: number | null;
  last_checked_at: string | null;
  last_check_status: string | null;
  last_check_detail: string | null;
  last_delivery_error: string | null;
  /** False until somebody confirmed that Amazon may be asked for it. */
  amazon_authorized: boolean;
  /** Set by the page: the plane whose list held the rule. */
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
  /** Only when the rule is created. */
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

export interface Notification {
  id: string;
  title: string;
  body: string | null;
  category: string;
  created_at: string;
  read_at: string | null;
  link: string | null;
  payload?: {
    source?: string;
    competitor_id?: string;
    seller_id?: string;
    seller_name?: string;
    [fact: string]: unknown;
  };
  /** Worth a pop-up on the desktop. */
  desktop: boolean;
  /** Set by the page: the plane whose list held the notification. */
  plane?: DataPlane;
}

export interface NotificationQuery {
  unread_only?: boolean;
  group?: string;
  cursor?: string | null;
}

export interface NotificationPage {
  items: Notification[];
  next_cursor?: string | null;
  unread: number;
}

export interface NotificationCount {
  total: number;
  unread: number;
}

export interface NotificationSummary {
  all?: NotificationCount;
  groups: Partial<Record<"deals" | "tracking" | "alerts" | "account" | "updates", NotificationCount>>;
}

export type EmailFrequency = "instant" | "daily" | "weekly" | "off";

export interface NotificationPreferences {
  categories?: Record<string, { email: EmailFrequency; in_app: boolean; desktop: boolean }>;
  desktop_enabled: boolean;
  desktop_show_details: boolean;
  low_stock_units: number;
  /** Further choices go back as they came. */
  [field: string]: unknown;
}

export interface NotificationCategoryInfo {
  key: string;
  label: string;
  description: string;
  /** Can't be turned down. */
  essential: boolean;
  marketing: boolean;
  email_options: EmailFrequency[];
  in_app: boolean;
}

export interface NotificationSettings {
  preferences: NotificationPreferences;
  categories: NotificationCategoryInfo[];
  email: { address: string; verified: boolean; suppressed?: string | null };
}

export interface TestEmailResult {
  queued: boolean;
  detail: string;
}
