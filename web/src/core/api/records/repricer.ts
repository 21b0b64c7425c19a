/*
 * Declares the data of the repricer: its table of listings, the detail of one listing, analytics,
 * and settings with cost imports. The table row and the listing's settings both build on
 * `ListingBasics`, so a field added there is required in both. Bulk edits, CSV uploads and cost
 * imports report failures inside their answers, so an answer that arrives doesn't mean that every
 * row was changed. Amounts that are read are mostly `Money`, while amounts to send are usually
 * strings.
 */
import type { Decimal, ListPage } from "./common.ts";
import type { RepricerChannel, Strategy, StrategyKind } from "./repricer-strategies.ts";

/**
 * Null has to be handled apart from zero. The type holds no currency, so take that from the record
 * around it.
 */
type Money = Decimal | null;

export type BuyBoxStatus = "winning" | "not_winning" | "suppressed" | "unknown";
export type RepricerStockStatus = "in_stock" | "low" | "out_of_stock" | "unknown";

/**
 * The flags are separate: `enabled` can be true while `scheduled` is false, so a switch that is on
 * doesn't prove that prices are being updated.
 */
export interface RepricerAutomation {
  enabled: boolean;
  enabled_at: string | null;
  can_enable: boolean;
  can_enable_reason: string | null;
  note: string | null;
  /** Whether automatic price updates are actually running for the workspace. */
  scheduled: boolean;
}

export interface PlanLimitUsage {
  key: string;
  /** Null means unlimited. */
  limit: number | null;
  /**
   * Check `limit` for null before comparing. In JavaScript `3 >= null` is true, which would make
   * an unlimited plan look used up.
   */
  used: number;
  source: string;
}

// The table

export interface RepricerFilters {
  q: string;
  channel: string | null;
  marketplace_id: string | null;
  fulfillment: string | null;
  buy_box: BuyBoxStatus | null;
  strategy_id: string | null;
  enabled: boolean | null;
  hyperdrive: boolean | null;
  has_cost: boolean | null;
  price_min: string;
  price_max: string;
  stock: string | null;
}

export interface RepricerSort {
  key: string;
  dir: "asc" | "desc";
}

/**
 * Built from the keys of `RepricerFilters`, so a new filter becomes a required part of the query.
 * The sort is flattened: `{ key: "sku", dir: "asc" }` becomes `sort: "sku"` and `dir: "asc"`.
 */
export type RepricerListingQuery = { [Name in keyof RepricerFilters]: RepricerFilters[Name] | null } & {
  sort: string;
  dir: RepricerSort["dir"];
  limit: number;
  offset: number;
};

/**
 * Saved views keep this shape, so a change here doesn't alter those already stored. Code that
 * reads a view has to check each part and fill in what is missing.
 */
export interface RepricerViewConfig {
  filters: RepricerFilters;
  sort: RepricerSort;
  columns: string[];
}

export interface RepricerView {
  id: string;
  name: string;
  is_default: boolean;
  /** A `RepricerViewConfig`, which may come from an older version. */
  config: unknown;
}

interface Stock {
  quantity: number | null;
  inbound: number | null;
  status: RepricerStockStatus;
}

interface ListingBasics {
  channel: RepricerChannel;
  sku: string;
  /** For a Walmart listing, this is the item ID. */
  asin: string | null;
  marketplace_id: string | null;
  fulfillment: "FBA" | "FBM" | null;
  /** The currency of all amounts. If absent, it is US dollars. */
  currency?: string;
  current_price: Money;
  min_price: Money;
  max_price: Money;
  enabled: boolean;
  /** Whether priority repricing is on. */
  hyperdrive: boolean;
  /** "manual" while `manual_price` applies. */
  mode: string;
  manual_price: Money;
  /** "unknown" until it's clear whether Amazon has accepted the last price. */
  price_state: string;
  last_price_change_at: string | null;
  last_competitor_event_at: string | null;
  notes: string | null;
}

export interface RepricerListingRow extends ListingBasics {
  /**
   * Bulk requests identify listings by this ID, not by SKU.
   */
  settings_id: string;
  title: string | null;
  image_url: string | null;
  limits_source: string;
  buy_box_status: BuyBoxStatus;
  buy_box_observed_at: string | null;
  inventory: Stock;
  sales_rank: number | null;
  sales_rank_category: string | null;
  competitor_count: number | null;
  strategy_name: string | null;
  strategy_kind: StrategyKind | null;
  last_decision: { status: string } | null;
  unit_cost: Money;
}

export interface RepricerDashboard extends ListPage<RepricerListingRow> {
  /**
   * The groups overlap, so don't add them up: one enabled Amazon listing that is winning belongs
   * under "all", "winning", "amazon" and "enabled". The keys follow the unions, so a new Buy Box
   * status or channel needs a count too.
   */
  counts: Record<"all" | BuyBoxStatus | RepricerChannel | "enabled" | "hyperdrive", number> & {
    /** The number of enabled listings that aren't repriced because they have no min or max. */
    without_limits?: number;
  };
  marketplaces: string[];
  /** Whether only the first 5,000 listings were checked. */
  truncated: boolean;
  automation: RepricerAutomation;
  last_listings_import_at: string | null;
}

/**
 * One shape serves all actions, so the fields that an action doesn't use must still be given, as
 * null. `action` is a plain string, and the compiler won't catch a wrong one.
 */
export interface RepricerBulkRequest {
  settings_ids: string[];
  action: string;
  strategy_id: string | null;
  /** Limits that are null don't change. */
  min_price: string | null;
  max_price: string | null;
  map_price: string | null;
  note: string | null;
}

/**
 * `ok` is a count on the batch but a boolean on each row. `Row` adds what identifies a row, so
 * that an error can be matched to its listing or line.
 */
interface BulkResult<Row> {
  ok: number;
  failed: number;
  results: (Row & { ok: boolean; error: string | null })[];
}

export type RepricerBulkResult = BulkResult<{ settings_id: string; sku: string | null }>;
/**
 * Rows are identified by their number in the file, where bulk edits use the settings ID.
 */
export type RepricerCsvResult = BulkResult<{ row: number; changed: string[] }>;

export interface RepricerCsv {
  csv: string;
  channel?: RepricerChannel;
}

/**
 * Errors and warnings are separate lists, so a row can have warnings without having any errors.
 */
export interface RepricerCsvPreviewRow {
  row: number;
  sku: string;
  changes: Record<string, unknown>;
  errors: string[];
  warnings: string[];
}

export interface RepricerCsvPreview {
  rows: RepricerCsvPreviewRow[];
  valid: number;
  invalid: number;
  /** For each field, the heading of its column in the file. */
  recognised: Record<string, string>;
}

// One listing

export interface LimitRule {
  min_kind: "roi" | "margin" | "profit";
  min_value: string | null;
  /**
   * Takes in every kind allowed for the min, so a kind added there is also allowed here. The last
   * two exist only for the max.
   */
  max_kind: LimitRule["min_kind"] | "multiple_of_min" | "none";
  max_value: string | null;
  reduced_kind: "breakeven";
}

/**
 * All four keys must be present. An override that isn't set is null, not left out.
 */
export type CostOverrides = Record<
  "referral_pct" | "fba_fee" | "fba_fee_low_price" | "fbm_shipping_cost",
  Money
>;

export interface RepricerListingSettings extends ListingBasics {
  id: string;
  strategy_id: string | null;
  manual_until: string | null;
  updated_at: string | null;
  map_price: Money;
  buy_cost_override: Money;
  additional_costs_override: Money;
  cost_overrides: CostOverrides | null;
  /**
   * Two levels can be null: the whole object, or just the cost inside it.
   */
  effective_costs: { buy_cost: Money; buy_cost_source: string | null } | null;
  limit_rule: LimitRule | null;
  /** The limits that apply: the manual limits, or else the rule's limits. */
  computed_limits: { min_price?: Money; max_price?: Money } | null;
}

/** Null clears a setting. */
export type RepricerListingChanges = Partial<
  Pick<
    RepricerListingSettings,
    | `${"min" | "max" | "map"}_price`
    | `${"buy_cost" | "additional_costs"}_override`
    | "cost_overrides"
    | "limit_rule"
    | "strategy_id"
    | "enabled"
    | "hyperdrive"
    | "notes"
  >
>;

/**
 * The list can include the user's own offer, marked "you". Leave that out before counting rivals
 * or looking for the lowest competing price.
 */
export interface CompetitorOffer {
  seller_id: string | null;
  seller_type: "you" | "amazon" | "fba" | "fbm";
  condition: string;
  sub_condition: string | null;
  price: Money;
  shipping: Money;
  landed: Money;
  feedback_pct: number | null;
  feedback_count: number | null;
  is_prime: boolean;
  is_buy_box_winner: boolean;
}

/**
 * Each price can be null on its own. Draw a gap for it, because a zero would distort the scale of
 * a chart.
 */
export interface PriceHistoryPoint {
  at: string;
  our_price: Money;
  buy_box_price: Money;
  lowest_price: Money;
}

export interface RepricerDecision {
  id: string;
  created_at: string;
  trigger: string;
  old_price: Money;
  /** Null if the price doesn't change. */
  new_price: Money;
  reason_code: string | null;
  explanation: string | null;
  error: string | null;
  status: string;
  latency_ms: number | null;
}

/**
 * Use `blocking` to decide whether something stops repricing, not `severity`, which is a plain
 * string with no fixed set of values.
 */
export interface ListingDiagnostic {
  code: string;
  severity: string;
  message: string;
  blocking: boolean;
  fix_hint: string;
}

interface MarketSnapshot {
  source: string;
  observed_at: string;
}

interface OptimiserDecision {
  at: string;
  new_price: Money;
  explanation: string | null;
}

interface ListingStock extends Stock {
  age_days_min: number | null;
}

/**
 * Gathers what the page of one listing needs. The strategy is in its stored form, so its config
 * may lack settings, and it is null if there is none.
 */
export interface RepricerListingDetail {
  settings: RepricerListingSettings;
  listing: { title: string | null; image_url: string | null; issues: unknown[] };
  strategy: Strategy | null;
  automation: RepricerAutomation | null;
  /**
   * A plain string here, unlike the `BuyBoxStatus` of a table row, so a lookup by status needs a
   * fallback.
   */
  buy_box_status: string;
  diagnostics: ListingDiagnostic[];
  /** Newest first. */
  activity: RepricerDecision[];
  market: MarketSnapshot | null;
  competitors: CompetitorOffer[];
  price_history: PriceHistoryPoint[];
  /**
   * These are the limits of the plan. The price limits of the listing are in `settings`.
   */
  limits: PlanLimitUsage[];
  inventory: ListingStock;
  sales_rank: number | null;
  sales_rank_category: string | null;
  /** The Profit optimiser's last decision. */
  maven: OptimiserDecision | null;
}

/**
 * Test `event` to see whether the read worked. Its type is just `object`, so its fields can't be
 * read without a cast or a check.
 */
export interface MarketReadResult {
  /** Only present if offers were read and stored. */
  event?: object | null;
  reason: string | null;
}

/**
 * The four overrides must be present and may be null, while the two costs are strings that are
 * left out when unknown.
 */
export interface LimitsPreviewRequest {
  rule: LimitRule;
  costs: CostOverrides & { buy_cost?: string; additional_costs?: string };
}

export interface LimitBreakdown {
  price: Decimal;
  lines: { key: string; label: string; amount: Money }[];
  net_profit: Money;
  roi_pct: number | null;
  margin_pct: number | null;
}

/**
 * Either price can be null, and `missing` can then help to explain it. `detail` may be null too,
 * so read its flag as `detail?.min_above_max`.
 */
export interface LimitsPreview {
  min_price: Money;
  max_price: Money;
  /** The break-even price. */
  floor: Money;
  missing: string[];
  detail: { min_above_max?: boolean } | null;
  at_min: LimitBreakdown | null;
  at_max: LimitBreakdown | null;
}

// Analytics

export interface RepricerAnalyticsFilters {
  period: string;
  start: string | null;
  end: string | null;
  channel: RepricerChannel | null;
  marketplace_id: string | null;
}

/**
 * Shared by the totals and each product. Don't average the percentages of products to get a total:
 * a profit of 10 on a cost of 100 and of 30 on 50 are 10% and 60%, but together 40 on 150 is about
 * 27%, not 35%.
 */
interface SalesFigures {
  revenue: Money;
  net_profit: Money;
  fees: Money;
  cogs: Money;
  units: number | null;
  roi_pct: number | null;
  buy_box_pct: number | null;
  price_updates: number;
}

export interface RepricerAnalytics {
  start: string;
  end: string;
  /** The last day for which Amazon has posted sales and fees. */
  posted_through?: string;
  totals: SalesFigures & { skus_missing_cost: number; decisions: number; margin_pct: number | null };
  series: {
    day: string;
    revenue: Money;
    profit: Money;
    price_updates: number;
    decisions: number;
    buy_box_pct: number | null;
    avg_price_change_pct: number | null;
  }[];
  /**
   * `settings_id` may be null, so a product can't always be linked to its listing. Each row can
   * have its own currency, so check that before adding amounts together.
   */
  products: (SalesFigures & {
    settings_id: string | null;
    title: string | null;
    sku: string;
    asin: string | null;
    refunds: Money;
    currency?: string;
  })[];
  /**
   * The types are picked from `RepricerDecision`, so they change with it. The time is `at` here,
   * not `created_at`.
   */
  activity: (Pick<
    RepricerDecision,
    "old_price" | "new_price" | "status" | "trigger" | "reason_code" | "latency_ms"
  > & { at: string; sku: string; currency?: string })[];
  /**
   * The whole record, a single status or its count can be missing, and none of these is the same
   * as a count of 0.
   */
  inventory: Partial<Record<RepricerStockStatus, number | null>> | null;
  notes: string[];
}

// Settings

export interface CostImportSource {
  source: string;
  label: string;
}

export interface RepricerIntegrations {
  automation: RepricerAutomation;
  amazon: {
    status: string;
    reason?: string | null;
    /** The roles that the connection still needs. */
    roles: string[];
    /**
     * Absent and `queue_configured: false` are different cases, so read it with `?.` and don't
     * assume that the object is there.
     */
    notifications?: { queue_configured: boolean };
  };
  walmart: { walmart_marketplace: string };
  imports: CostImportSource[];
  limits: PlanLimitUsage[];
}

/**
 * `JSON.stringify` turns a `File` into `{}`, so this can't be sent as plain JSON. In a `FormData`
 * body, `mapping` must be converted to text first.
 */
export interface CostImportRequest {
  source: string;
  file: File;
  /** The column for each field, if the user has chosen one. */
  mapping: Record<string, string>;
}

/**
 * Every field is optional, so a message needs a fallback for a problem that has neither a line nor
 * a SKU.
 */
export interface CostImportProblem {
  line?: number | null;
  sku?: string | null;
  code?: string;
  error?: string;
}

export type CostImportRow = Record<string, Decimal | null | undefined>;

export interface CostImportPreview {
  rows?: number;
  /**
   * Null or absent means that there is no count to show, so don't display it as 0.
   */
  matched?: number | null;
  unmatched: number;
  /** Rows whose min is above their max. */
  refused: number;
  errors: CostImportProblem[];
  status: string;
  columns: Record<string, string>;
  sample: CostImportRow[];
}

/**
 * The part that a fresh result and a history record share. Only the result has the list of
 * problems, so show them when the import finishes; the record doesn't carry them.
 */
interface CostImportOutcome {
  status: string;
  updated: number;
  created: number;
}

export interface CostImportResult extends CostImportOutcome {
  errors: CostImportProblem[];
}

export interface CostImportRecord extends CostImportOutcome {
  id: string;
  kind: string;
  filename?: string | null;
  rows: number;
  created_at: string;
}

export interface RepricerSyncResult {
  created: number;
}

/**
 * A difference between the counts isn't explained here: 10 rows with 4 created doesn't say what
 * happened to the other 6, so don't report them as failed.
 */
export interface WalmartImportResult {
  rows: number;
  created: number;
}
