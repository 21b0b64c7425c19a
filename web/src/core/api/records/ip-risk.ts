/** The settings of the intellectual property (IP) risk check. */
export interface IpRiskSettings {
  enabled: boolean;
  /** 0 checks the whole history. */
  window_days: 0 | 30 | 60 | 90 | 180 | 365;
  sensitivity: "conservative" | "balanced" | "aggressive";
  lifecycle_enrichment: boolean;
  cache_hours: number;
  brand_level: boolean;
  filter: "off" | "flag" | "hide_high" | "hide_elevated";
}

export type IpRiskSensitivity = IpRiskSettings["sensitivity"];
export type IpRiskFilter = IpRiskSettings["filter"];

/** The options of one assessment. */
export interface IpRiskQuery
  extends Pick<IpRiskSettings, "window_days" | "sensitivity" | "brand_level" | "cache_hours"> {
  enrich: boolean;
}

export interface IpRiskEstimate {
  tokens: number;
  /** The cost if the sellers' names have to be fetched as well. */
  tokens_max?: number;
  note?: string;
}

export type IpRiskCategory = "high" | "elevated" | "moderate" | "low" | "insufficient_data";

/** A product's IP risk, as shown in product lists. */
export interface IpRiskSummary {
  category: IpRiskCategory;
  category_label: string;
}

/** The filter that hides risky products in a list. */
export interface IpRiskFilterParams {
  ip_filter?: string;
  ip_window_days?: number;
  ip_sensitivity?: IpRiskSensitivity;
}

export type IpRiskStrength = "weak" | "moderate" | "strong";

/** Each value applies until the next point, and null is a gap. Times are milliseconds or strings. */
export type StepPoints = [at: number | string, value: number | null][];

export type IpRiskMetrics = Record<string, number | string | boolean | null | undefined>;

export interface IpRiskIndicator {
  key: string;
  group: string;
  title: string;
  detail: string;
  /** False if another indicator in the same group already counts for the same episode. */
  counted: boolean;
  points: number;
  strength?: IpRiskStrength;
  metrics: IpRiskMetrics;
  event_ids: string[];
}

/** Markers of one kind that a chart leaves out. */
export interface HiddenMarkers {
  label: string;
  count: number;
}

/** The part of the history that is shown for an event. */
export interface IpRiskSnippet {
  from: string;
  to: string;
  series: { key: string; label: string; unit: string; role?: "primary" | "context"; points: StepPoints }[];
  markers: { at: string; label: string }[];
  bands: { from: string; to: string; label: string; kind: "flag" | "stockout" | "gap" }[];
  folded?: HiddenMarkers[];
}

export type IpRiskEventType =
  | "seller_drop"
  | "oscillation"
  | "short_lived_entrant"
  | "coordinated_exit"
  | "seller_return"
  | "buy_box_shift"
  | "amazon_entry"
  | "amazon_exit"
  | "stockout"
  | "coverage_gap"
  | "variation_change";

export interface IpRiskEvent {
  id: string;
  type: IpRiskEventType;
  kind?: "crash" | "drop" | "decline" | "gradual" | "uncertain" | "rapid_churn" | "context";
  title: string;
  detail: string;
  explanation?: string;
  at: string;
  start: string;
  end: string;
  strength?: IpRiskStrength;
  /** Whether the event counts as an anomaly. */
  finding: boolean;
  /** The change happened after the last reading at the old level, and before the first one at the new level. */
  timing: { after: string; by: string; max_hours: number } | null;
  why: string[];
  supporting: string[];
  counterevidence: string[];
  values: IpRiskMetrics;
  snippet: IpRiskSnippet;
  /** Keys in the assessment's `alternatives`. */
  alternatives?: string[];
}

export interface IpRiskConfidence {
  level: "low" | "moderate" | "high";
  label: string;
  coverage_pct: number | null;
  offer_coverage: "none" | "partial" | "moderate" | "good";
  reasons: string[];
}

type Affiliation = "possible" | "unverified" | "none";

export interface NamedSeller {
  seller_id: string;
  name: string | null;
  is_amazon: boolean;
}

export interface IpRiskSeller extends NamedSeller {
  fba: boolean | null;
  first_seen: string | null;
  last_seen: string | null;
  /**
   * "left" means that the seller was already there before the window, and "right" that the seller was still there at
   * its end.
   */
  censoring: "left" | "right" | "both" | null;
  observed_days: number | null;
  status: "active" | "not_seen_recently" | "unknown";
  returned: boolean;
  gaps: number;
  entries: number;
  exits: number;
  bb_share_pct: number | null;
  affiliation: Affiliation;
}

export interface IpRiskAlternative {
  key: string;
  title: string;
  detail: string;
  assessment: "likely" | "possible" | "unlikely" | "ruled_out";
}

export type IpRiskFindingKey = "ip_evidence" | "seller_exit" | "rapid_churn" | "regating" | "data_confidence";

export interface IpRiskFinding {
  level: string;
  label: string;
  summary: string;
  details?: string[];
}

type Figures<Name extends string> = Partial<Record<Name, number | null>>;

export interface IpRiskAssessment extends IpRiskSummary {
  asin: string;
  /** From 0 to 100. This isn't a probability. */
  index: number | null;
  index_label?: string;
  headline: string;
  indicators: IpRiskIndicator[];
  events: IpRiskEvent[];
  /** If `days` is null, the window is the whole history. */
  window: { days: number | null; label: string };
  sensitivity: IpRiskSensitivity;
  confidence: IpRiskConfidence;
  /** Absent in older assessments. */
  findings?: Partial<Record<IpRiskFindingKey, IpRiskFinding>> | null;
  seller_count: {
    series: StepPoints;
    /** The value is 1 while Amazon offers the product. */
    amazon_series: StepPoints;
    stats: Figures<
      "current" | "min" | "max" | "median" | "mean" | "stdev" | "time_at_zero_pct" | "time_at_one_pct"
    >;
    trend: "rising" | "falling" | "flat" | "volatile" | "unknown";
  };
  lifecycle: {
    available: boolean;
    reason: string | null;
    enrichment_cost_tokens: number | null;
    metrics: Figures<
      | "distinct_sellers"
      | "short_lived"
      | "returning"
      | "persistent"
      | "median_observed_tenure_days"
      | "censored_share_pct"
    >;
    sellers: IpRiskSeller[];
  };
  buy_box: Figures<"top_share_pct" | "hhi" | "changes" | "amazon_share_pct" | "no_winner_pct"> & {
    available: boolean;
    winners: (NamedSeller & { share_pct: number; affiliation: Affiliation })[];
    coincides_with_drops: boolean | null;
  };
  brand: {
    name: string | null;
    affiliation_label: string;
    matched_seller: (NamedSeller & { basis: string }) | null;
    brand_level: {
      available: boolean;
      asins_analyzed: number;
      categories: Partial<Record<IpRiskCategory, number>>;
      findings: string[];
      reason: string | null;
    };
  };
  /** Complaints that other people have reported. */
  external: { records: { label: string; detail: string; marketplace: string | null }[]; disclaimer: string };
  alternatives: IpRiskAlternative[];
  limitations: string[];
  cost: { tokens_spent: number; cached: boolean; cached_at: string | null };
  computed_at: string;
  data_as_of: string | null;
  engine_version: string;
  disclaimer: string;
}
