/*
 * Declares the answers of market research: a subcategory's groups and products, the offers on one
 * ASIN, a listing's keyword coverage and search term reports. These are types only, so nothing
 * here checks an answer at run time. Prices are `Decimal`, while counts and percentages are plain
 * numbers. The subcategory and competition answers share the score, bucket and weekly value types
 * of `common.ts`, so a change to one of those reaches both.
 */
import type { Bucket, Decimal, FactorScoreRecord, WeeklyValue } from "./common.ts";

/** A category, subcategory or brand of the observed products. */
export interface ObservedGroupRow {
  name: string;
  products: number;
  brands: number;
  avg_price: Decimal | null;
  avg_offers: number | null;
  amazon_pct: number | null;
  median_bsr: number | null;
  opportunity: number | null;
  opportunity_coverage: number | null;
}

export interface ObservedProductRow {
  asin: string;
  title: string | null;
  image: string | null;
  price: Decimal | null;
  offers: number | null;
  /**
   * Has three states. A plain truthiness test would show null, where the answer isn't known, as
   * "Amazon is absent".
   */
  amazon_present: boolean | null;
  bsr: number | null;
  price_variation_pct: number | null;
  eligibility: string | null;
  opportunity: number | null;
}

/**
 * Each field may be left out or null, so `{}` also compiles as a query.
 */
export interface SubcategoryQuery {
  category?: string | null;
  subcategory?: string | null;
  brand?: string | null;
}

export interface SubcategoryResearch {
  /** The median of all products. Absent if only the products in the table are known. */
  median_bsr?: number | null;
  /**
   * Child groups and brands share one row type, so a row's fields don't show which of the two it
   * is. Keep the lists apart.
   */
  children: ObservedGroupRow[];
  brands: ObservedGroupRow[];
  products: ObservedProductRow[];
  score: FactorScoreRecord | null;
  price_distribution: Bucket[];
  offers_distribution: Bucket[];
  bsr_distribution: Bucket[];
  price_trend: WeeklyValue[];
  offers_trend: WeeklyValue[];
  coverage_note: string;
  /**
   * The keys are plain strings, so the compiler won't catch a misspelled one; the lookup just
   * gives undefined.
   */
  unavailable?: Record<string, string>;
}

export interface CompetitionOffer {
  seller_id: string | null;
  is_featured_offer: boolean;
  is_amazon: boolean;
  fulfillment: string;
  /**
   * The three amounts are nullable independently, so one can be known while another isn't.
   */
  landed_price: Decimal | null;
  listing_price: Decimal | null;
  shipping: Decimal | null;
  is_prime: boolean | null;
  feedback_pct: number | null;
  feedback_count: number | null;
  ships_from: string | null;
  ships_from_state: string | null;
}

export interface FeaturedObservation {
  observed_at: string;
  seller_id: string | null;
  price: Decimal | null;
  fulfillment: string | null;
}

export interface FeaturedShare {
  /** Null for the times when no one had the Featured Offer. */
  seller_id: string | null;
  share_pct: number;
  observations: number;
}

export interface CompetitionResult {
  asin: string;
  title: string | null;
  data_status: string | null;
  observations: number;
  score: FactorScoreRecord;
  /**
   * Kept apart from `offers`, whose length can't stand in for the total when the list was cut
   * short.
   */
  total_offers: number | null;
  /** False if Amazon truncated its list of offers. */
  offers_complete: boolean | null;
  offers: CompetitionOffer[];
  featured_offer_price: Decimal | null;
  featured_seller_id: string | null;
  fba_offers: number | null;
  fbm_offers: number | null;
  amazon_present: boolean | null;
  lowest_fba_price: Decimal | null;
  lowest_fbm_price: Decimal | null;
  featured_share: FeaturedShare[];
  /** Oldest first. */
  featured_history: FeaturedObservation[];
  price_distribution: Bucket[];
  price_trend: WeeklyValue[];
  offers_trend: WeeklyValue[];
  volatility_pct: number | null;
  seller_trend_pct: number | null;
  notes: string[];
}

export interface KeywordList {
  id: string;
  name: string;
  keywords?: string[] | null;
  asins?: string[] | null;
}

/**
 * Both arrays are required here, but may be absent or null in a `KeywordList`. Give them a
 * fallback of `[]` before a list that was read is sent back.
 */
export interface KeywordListInput {
  name: string;
  keywords: string[];
  asins: string[];
}

export interface KeywordCoverage {
  keyword: string;
  in_title: boolean;
  in_bullets: boolean;
  in_description: boolean;
}

export interface ListingFinding {
  /** "good", "warn" or "issue". */
  level: string;
  message: string;
}

export interface ListingKeywordAnalysis {
  asin: string;
  title: string;
  title_length: number;
  brand: string | null;
  bullets: string[];
  keywords_analyzed: number;
  keywords_dropped: number;
  coverage_pct: number | null;
  coverage: KeywordCoverage[];
  findings: ListingFinding[];
  source: string;
  note: string;
}

export type SearchTermReportKind = "search_terms" | "search_query_performance";

export interface SearchTermRow {
  /**
   * May be a number, so convert it before using string methods: `(501).toLowerCase()` throws.
   */
  search_term?: string | number | null;
  department?: string | null;
  search_frequency_rank?: number | null;
  clicked_asin?: string | number | null;
  click_share?: number | null;
  conversion_share?: number | null;
}

/** Figures ending in `_asin` are for the seller's own product. Figures ending in `_total` are for all products. */
export interface SearchQueryPerformanceRow {
  search_query?: string | number | null;
  asin?: string | number | null;
  impressions_asin?: number | null;
  impressions_total?: number | null;
  impression_share?: number | null;
  clicks_asin?: number | null;
  clicks_total?: number | null;
  cart_adds_asin?: number | null;
  purchases_asin?: number | null;
  purchases_total?: number | null;
}

/**
 * Every field of both halves is optional, so rows of either kind fit and the type can't tell them
 * apart. Go by the report's `report_type`.
 */
export type SearchReportRow = SearchTermRow & SearchQueryPerformanceRow;

export interface SearchTermReport {
  id: string;
  report_type: string;
  status: string;
  asins: string[];
  data_start: string | null;
  data_end: string | null;
  requested_at: string;
  error: string | null;
  /** Only present in finished reports. */
  rows?: SearchReportRow[];
  /**
   * Test this flag rather than comparing the two counts: `total_rows` may be null, and in
   * JavaScript `null > 1000` is false.
   */
  truncated: boolean;
  total_rows: number | null;
  max_rows: number;
}
