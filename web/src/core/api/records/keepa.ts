// Prices are in dollars, unless a field says otherwise.
import type { Decimal } from "./common.ts";
import type { IpRiskFilterParams, IpRiskSummary } from "./ip-risk.ts";
import type { RiskAnalysisSection, SectionKey } from "./research.ts";

/** The `detail` of a 409 that asks for confirmation before tokens are spent. */
export interface KeepaTokenConfirmation {
  code: "confirm_tokens";
  estimate: number;
}

export type KeepaBudgetScope = "user" | "organization" | "global" | "scheduled";

export interface KeepaTokenStatus {
  available: boolean;
  reason: string | null;
  /** Whether this is sample data, which costs no tokens. */
  sample: boolean;
  confirm_above_tokens: number;
  max_per_page: number;
  max_bulk_asins: number;
  /** The tokens used today. The day starts at midnight UTC. */
  usage_today: Partial<Record<KeepaBudgetScope, number | null>>;
  limits: Partial<Record<KeepaBudgetScope, number | null>>;
  scheduled?: { paused: boolean; workspace_used_today: number; note: string };
  /** Only present if `live` was requested. */
  tokens?: { tokens_left?: number | null; refill_rate_per_minute?: number | null; error?: string | null };
  /** The cost of each kind of request. */
  token_costs: Record<string, number>;
}

export interface KeepaUsageEntry {
  key: string;
  tokens: number;
  calls: number;
}

export interface KeepaUsage {
  total_tokens: number;
  by_endpoint: KeepaUsageEntry[];
  /** The key is the user's ID, or "None" for scheduled jobs. */
  by_user: KeepaUsageEntry[];
  by_purpose: KeepaUsageEntry[];
  by_outcome: KeepaUsageEntry[];
}

/** The cost of a response. */
export interface KeepaAnalysisMeta {
  cached: boolean;
  cached_at?: string | null;
  tokens_consumed?: number | null;
  /** The estimated cost. Only set if Keepa hasn't reported the actual cost. */
  tokens_estimated?: number | null;
  tokens_left?: number | null;
}

/** A product in a list. */
export interface KeepaRow {
  asin: string;
  title: string | null;
  brand: string | null;
  category: string | null;
  image: string | null;
  /** Includes shipping. */
  buy_box: number | null;
  buy_box_avg_90d: number | null;
  volatility_90d_pct: number | null;
  bsr: number | null;
  /** Amazon's "bought in past month" number, which is a minimum. */
  monthly_sold: number | null;
  rank_drops_30d?: number | null;
  rank_drops_90d?: number | null;
  offers: number | null;
  amazon_presence_90d_pct: number | null;
  /** From 0 to 100. A higher score means less competition. */
  competition_score: number | null;
  in_leads: boolean;
  in_watchlist: boolean;
  ip_risk_summary?: IpRiskSummary | null;
}

export interface KeepaRowList {
  rows: KeepaRow[];
  meta?: KeepaAnalysisMeta;
}

export type SeriesUnit = "dollars" | "rank" | "count" | "percent" | "rating" | "number";

export interface KeepaSeries {
  label: string;
  unit: SeriesUnit;
  /** Oldest first. Each value applies until the next point, and null is a gap. */
  points: [at: string, value: number | null][];
}

/** Series by their Keepa name, such as `BUY_BOX_SHIPPING` or `SALES`. */
export type KeepaSeriesMap = Record<string, KeepaSeries>;

export type KeepaHistoryRange = "30d" | "90d" | "180d" | "1y" | "all";

export interface KeepaPriceWindow {
  /** Weighted by time. Null if there is no data. */
  average: number | null;
  min: number | null;
  max: number | null;
  volatility_pct: number | null;
  trend_pct: number | null;
}

export interface KeepaPriceStatistics {
  label: string;
  flags: string[];
  current: { value: number | null; observed_at: string } | null;
  history: Partial<Record<KeepaHistoryRange, KeepaPriceWindow>>;
}

/**
 * One part of a score. Parts of a competition score have `score`, and parts of a risk score have `risk`. Both range
 * from 0 to 100.
 */
export interface KeepaScorePart {
  key: string;
  label: string;
  score?: number | null;
  risk?: number | null;
  /** From 0 to 1. */
  weight: number;
  explanation: string;
}

export interface KeepaDemand {
  current_rank: { value?: number | null } | null;
  monthly_sold: number | null;
  monthly_sold_note: string;
  bsr_note: string;
  rank_drops: Partial<Record<"30d" | "90d", number | null>>;
  /** From 0 to 100. */
  consistency: number | null;
  rank_history: { "90d"?: { trend_pct: number | null; average: number | null } };
  /** `best_month` is 1 for January. */
  seasonality: { strength_pct: number; seasonal: boolean; best_month: number } | null;
  /** The ranks by category name. */
  category_ranks: Record<string, { rank: number }>;
  warnings: string[];
}

export interface KeepaCompetition {
  offers_now: number | null;
  fba_offers: number | null;
  fbm_offers: number | null;
  amazon_sells_now: boolean;
  amazon_presence_90d_pct: number | null;
  score: number | null;
  score_note?: string | null;
  score_parts: KeepaScorePart[];
  offer_price_distribution: { offers: number; min: number; max: number; median: number } | null;
  buy_box_shares: { seller_id: string; share_pct: number; fba: boolean }[];
  price_war_signals: string[];
}

export interface KeepaProductAnalysis {
  asin: string;
  title: string | null;
  image: string | null;
  brand: string | null;
  category_path?: string[];
  /** In cents. */
  fba_fee: number | null;
  referral_fee_pct: number | null;
  summary: Partial<Pick<KeepaRow, "buy_box" | "buy_box_avg_90d" | "bsr">>;
  prices_now?: { buy_box: number | null; prime_exclusive: number | null; prime_exclusive_active: boolean };
  demand: KeepaDemand;
  competition: KeepaCompetition;
  risk: {
    score: number;
    level: "low" | "medium" | "high";
    parts: KeepaScorePart[];
    note?: string | null;
  };
  risk_analysis: Partial<Record<SectionKey, RiskAnalysisSection>>;
  /** Usually an `IpRiskAssessment`. If it's invalid, the analysis is shown without it. */
  ip_risk?: unknown;
  series: KeepaSeriesMap;
  /** The statistics of each series. */
  price: Record<string, KeepaPriceStatistics>;
  meta?: KeepaAnalysisMeta;
}

/** Amounts and rates are sent as typed. If a value is null, the service uses the product's own. */
export interface KeepaSimulationRequest {
  cost: string;
  referral_pct: string | null;
  fba_fee: string | null;
  other_costs: string;
  /** Null for the whole history. */
  days: number | null;
}

/** All values are null if there are no prices in the window. */
export interface KeepaScenario {
  price: number | null;
  fees: number | null;
  profit: Decimal | null;
  roi_pct: number | null;
  margin_pct: number | null;
}

export interface KeepaSimulation {
  /** Based on the 20th, 50th and 80th percentiles of past prices. */
  scenarios: Partial<Record<"conservative" | "expected" | "optimistic", KeepaScenario>>;
  breakeven_price: number | null;
  /** In percent. */
  volatility_risk: number | null;
  /** The profit for each fee level. */
  fee_sensitivity_at_expected_price: Record<string, { profit: Decimal | null }>;
  note: string;
}

export interface KeepaComparison {
  items: { summary: KeepaRow; series: KeepaSeriesMap }[];
}

export interface KeepaCategoryMatch {
  id: number;
  name: string;
  products?: number | null;
}

export interface KeepaCategory {
  id: number;
  name: string;
  is_leaf: boolean;
  child_count: number;
  product_count: number | null;
}

/** One page of a category's subcategories. */
export interface KeepaCategoryLevel {
  /** Null at the top of the tree. */
  node: KeepaCategory | null;
  /** From the top of the tree down to `node`. */
  path?: Pick<KeepaCategory, "id" | "name">[];
  children: KeepaCategory[];
  total_children: number;
  offset: number;
  has_more: boolean;
}

export interface KeepaPriceDropRequest extends IpRiskFilterParams {
  /** 0 is Amazon's price, 1 is the price of new offers from other sellers, and 18 is the Buy Box. */
  price_type: 0 | 1 | 18;
  min_drop_pct: number;
  max_rank: number | null;
  min_price: string | null;
  max_price: string | null;
  near_low: boolean;
  confirm: boolean;
}

export interface KeepaPriceDrop extends Pick<KeepaRow, "asin" | "title" | "image" | "ip_risk_summary"> {
  current_price?: number | null;
  drop_pct: number | null;
  last_update: string | null;
}

export interface KeepaPriceDropScan {
  rows: KeepaPriceDrop[];
  ip_filter?: { hidden: number };
  note?: string | null;
  meta?: KeepaAnalysisMeta;
}

export type KeepaStorefrontCriterion =
  | "min_price"
  | "max_price"
  | "max_bsr"
  | "max_offers"
  | "min_monthly_sold"
  | "max_volatility_pct"
  | "max_amazon_presence_pct";

export interface KeepaStorefrontRequest {
  /** An ID or a link, as typed. */
  seller: string;
  limit: number;
  criteria: Partial<Record<KeepaStorefrontCriterion, number | null>> | null;
  confirm: boolean;
}

export interface KeepaStorefrontReport extends KeepaRowList {
  seller_id: string;
  name?: string | null;
  total_listed: number | null;
  analyzed: number | null;
  /** In percent. */
  rating?: number | null;
  rating_count?: number | null;
  /** How many of the seller's products are already in the workspace's lists. */
  overlap: { leads?: number; watchlists?: number };
  /** The number of listings for each brand. */
  brands: Record<string, number>;
  categories: Record<string, number>;
  /** The ASINs that were added or removed since the previous check. */
  changes?: { since: string; new: string[]; removed: string[] } | null;
  /** The rows that meet the criteria, if there were any criteria. */
  candidates?: KeepaRow[] | null;
  note: string;
}

export interface KeepaLeadsSaved {
  added: number;
  /** The number of products that were already leads. */
  skipped: number;
  rejected: { asin?: string; reason?: string }[];
}

export interface KeepaOffersEstimate {
  tokens: number;
  cached: boolean;
  sample: boolean;
}

export interface KeepaOffer {
  seller_id: string | null;
  seller_name: string | null;
  seller_country: string | null;
  condition: string | null;
  is_live: boolean | null;
  is_fba: boolean | null;
  is_amazon: boolean | null;
  is_prime: boolean | null;
  total_price: Decimal | null;
  stock: number | null;
  rating_pct: number | null;
  rating_count: number | null;
}

export interface KeepaOffersAnswer {
  offers: KeepaOffer[] | undefined;
  offers_note?: string | null;
}

/** How a finder field stores its numbers. `minutes` are counted from 2011, and a `rating` is in tenths of a star. */
export type KeepaUnit =
  "minutes" | "cents" | "rating" | "float" | "percent" | "grams" | "mm" | "rank" | "count";

export interface KeepaFinderField {
  name: string;
  label: string;
  unit: KeepaUnit | "flag" | (string & {});
  /** Fields whose kind ends in "list" contain whole numbers, except for "text_list". */
  kind: "range" | "flag" | "text" | "text_list" | `${string}list`;
  note?: string | null;
}

export interface KeepaFinderFields {
  groups: { group: string; fields: KeepaFinderField[] }[];
  field_count: number;
}

export type KeepaFinderValue = number | boolean | string | string[] | number[];

/** Filters by field name, in stored units. A range consists of `<name>_gte` and `<name>_lte`. */
export type KeepaFinderSelection = Record<string, KeepaFinderValue>;

export type KeepaFinderSort = [[field: string, direction: "asc" | "desc"]];

/** A selection as it is sent or saved, with its sorting and paging. */
export interface KeepaFinderQuery {
  [field: string]: KeepaFinderValue | KeepaFinderSort | undefined;
  sort?: KeepaFinderSort;
  perPage?: number;
  /** Starts at 0. */
  page?: number;
}

export interface KeepaFinderValidation {
  valid: boolean;
  errors?: string[];
  token_estimate: number | null;
  /** The number of tokens that it takes to load the details for one page of results. */
  details_token_estimate?: number | null;
}

export interface KeepaFinderResult {
  asins: string[];
  /** On large pages, only the first ASINs have a row. */
  rows: KeepaRow[];
  total?: number | null;
  /** Starts at 0. */
  page: number;
  per_page: number;
  meta?: { finder?: KeepaAnalysisMeta };
  ip_filter?: { hidden: number };
}

export interface KeepaParsedFilters {
  recognized: boolean;
  token_estimate: number | null;
  /** How the service interpreted the pasted lines. */
  interpretation: { label: string; value: string }[];
  approximations: string[];
  errors: string[];
  selection: KeepaFinderQuery | null;
}
