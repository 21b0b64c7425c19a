import type { Bucket, Decimal, FactorScoreRecord, ListPage, WeeklyValue } from "./common.ts";

/** A brand as the workspace saw it through its own marketplace connection. */
export interface BrandRow {
  brand: string;
  image: string | null;
  main_category: string | null;
  primary_subcategory: string | null;
  products: number | null;
  priced_products: number | null;
  avg_price: Decimal | null;
  min_price: Decimal | null;
  max_price: Decimal | null;
  avg_offers: number | null;
  fba_pct: number | null;
  amazon_pct: number | null;
  median_bsr: number | null;
  price_stability_pct: number | null;
  eligible_pct: number | null;
  opportunity: number | null;
  opportunity_coverage: number | null;
  last_observed_at: string | null;
}

export interface BrandListQuery {
  q?: string;
  category?: string;
  min_products?: number;
  max_products?: number;
  min_price?: number;
  max_price?: number;
  max_avg_offers?: number;
  amazon?: "any" | "absent" | "present";
  min_fba_pct?: number;
  max_fba_pct?: number;
  max_bsr?: number;
  max_price_variation_pct?: number;
  min_opportunity?: number;
  sort?: string;
  desc?: boolean;
  page?: number;
  page_size?: number;
}

export interface BrandListPage extends ListPage<BrandRow> {
  observed_products: number;
  coverage_note: string;
  /** Figures that no source provides, with a sentence each. */
  unavailable: Record<string, string>;
  categories?: string[];
}

export interface ObservedBrand {
  summary: BrandRow;
  products: {
    asin: string;
    title: string | null;
    image: string | null;
    subcategory: string | null;
    price: Decimal | null;
    offers: number | null;
    fba_offers: number | null;
    fbm_offers: number | null;
    amazon_present: boolean | null;
    bsr: number | null;
    price_variation_pct: number | null;
    eligibility: string | null;
    opportunity: number | null;
  }[];
  sellers: {
    seller_id: string;
    is_amazon: boolean;
    products: number;
    offers: number;
    fba_offers: number;
    fbm_offers: number;
    min_price: Decimal | null;
    max_price: Decimal | null;
    featured_offers: number | null;
    feedback_pct: number | null;
    feedback_count: number | null;
  }[];
  subcategories: {
    category: string | null;
    subcategory: string | null;
    products: number;
    avg_price: Decimal | null;
    avg_offers: number | null;
    amazon_pct: number | null;
    median_bsr: number | null;
    opportunity: number | null;
  }[];
  price_trend: WeeklyValue[];
  offers_trend: WeeklyValue[];
  score: FactorScoreRecord;
  unavailable: Record<string, string>;
  coverage_note: string;
  sellers_note: string;
}

export interface BrandResearchResult {
  brand: string;
  brand_matches: number;
  catalog_items: number;
  offers_checked: number;
  notes: string[];
}

export interface ObservedSellersQuery {
  q?: string;
  brand?: string;
  asin?: string;
  min_products?: number;
  fulfillment?: "any" | "fba" | "fbm";
  tracked_only?: boolean;
  include_amazon?: boolean;
  days?: number;
  sort?: string;
  page?: number;
  page_size?: number;
}

export interface ObservedSellerRow {
  seller_id: string;
  display_name?: string;
  is_amazon: boolean;
  tracked: boolean;
  products: number;
  brands: number;
  offers: number;
  fba_pct?: number;
  avg_price?: Decimal;
  featured_offers: number;
  feedback_pct?: number;
  feedback_count: number;
  shared_with_you: number;
  first_observed_at: string;
  last_observed_at: string;
}

export interface ObservedSellerListPage extends ListPage<ObservedSellerRow> {
  coverage_note?: string;
}

export interface ObservedSeller {
  summary: {
    display_name: string | null;
    products: number;
    offers: number;
    brands: number;
    fba_pct: number | null;
    feedback_pct: number | null;
    last_observed_at: string | null;
  };
  brands: { brand: string; products: number }[];
  categories: { category: string; products: number }[];
  history: { date: string; offers: number }[];
  products: {
    asin: string;
    title: string | null;
    brand: string | null;
    category: string | null;
    subcategory: string | null;
    fulfillment: string;
    price: Decimal | null;
    is_featured_offer: boolean;
    in_your_inventory: boolean;
    first_observed_at: string;
    last_observed_at: string;
    observations: number;
  }[];
  price_changes: {
    asin: string;
    title: string | null;
    old: Decimal | null;
    new: Decimal | null;
    at: string;
  }[];
}

/** A category, subcategory or brand of the products observed. */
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

export interface SubcategoryQuery {
  category?: string | null;
  subcategory?: string | null;
  brand?: string | null;
}

export interface SubcategoryResearch {
  children: ObservedGroupRow[];
  brands: ObservedGroupRow[];
  products: {
    asin: string;
    title: string | null;
    image: string | null;
    price: Decimal | null;
    offers: number | null;
    amazon_present: boolean | null;
    bsr: number | null;
    price_variation_pct: number | null;
    eligibility: string | null;
    opportunity: number | null;
  }[];
  score: FactorScoreRecord | null;
  price_distribution: Bucket[];
  offers_distribution: Bucket[];
  bsr_distribution: Bucket[];
  price_trend: WeeklyValue[];
  offers_trend: WeeklyValue[];
  coverage_note: string;
  unavailable?: Record<string, string>;
}

export interface CompetitionResult {
  asin: string;
  title: string | null;
  data_status: string | null;
  observations: number;
  score: FactorScoreRecord;
  total_offers: number | null;
  /** False when Amazon's list is cut. */
  offers_complete: boolean | null;
  offers: {
    seller_id: string | null;
    is_featured_offer: boolean;
    is_amazon: boolean;
    fulfillment: string;
    landed_price: Decimal | null;
    listing_price: Decimal | null;
    shipping: Decimal | null;
    is_prime: boolean | null;
    feedback_pct: number | null;
    feedback_count: number | null;
    ships_from: string | null;
    ships_from_state: string | null;
  }[];
  featured_offer_price: Decimal | null;
  featured_seller_id: string | null;
  fba_offers: number | null;
  fbm_offers: number | null;
  amazon_present: boolean | null;
  lowest_fba_price: Decimal | null;
  lowest_fbm_price: Decimal | null;
  /** A null seller stands for the times when nobody held the Featured Offer. */
  featured_share: { seller_id: string | null; share_pct: number; observations: number }[];
  featured_history: {
    observed_at: string;
    seller_id: string | null;
    price: Decimal | null;
    fulfillment: string | null;
  }[];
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
  keywords?: string[];
  asins?: string[];
}

export type KeywordListInput = Required<Omit<KeywordList, "id">>;

export interface ListingKeywordAnalysis {
  asin: string;
  title: string;
  title_length: number;
  brand: string | null;
  bullets: string[];
  keywords_analyzed: number;
  keywords_dropped: number;
  coverage_pct: number | null;
  coverage: { keyword: string; in_title: boolean; in_bullets: boolean; in_description: boolean }[];
  findings: { level: string; message: string }[];
  source: string;
  note: string;
}

export type SearchTermReportKind = "search_terms" | "search_query_performance";

export interface SearchTermRow {
  search_term?: string | null;
  department?: string | null;
  search_frequency_rank?: number | null;
  clicked_asin?: string | null;
  click_share?: number | null;
  conversion_share?: number | null;
}

/** Figures ending in `_asin` are the seller's own, those in `_total` all shoppers'. */
export interface SearchQueryPerformanceRow {
  search_query?: string | null;
  asin?: string | null;
  impressions_asin?: number | null;
  impressions_total?: number | null;
  impression_share?: number | null;
  clicks_asin?: number | null;
  clicks_total?: number | null;
  cart_adds_asin?: number | null;
  purchases_asin?: number | null;
  purchases_total?: number | null;
}

export interface SearchTermReport {
  id: string;
  report_type: string;
  status: string;
  asins: string[];
  data_start: string;
  data_end: string;
  requested_at: string;
  error: string | null;
  /** On finished reports. */
  rows?: (SearchTermRow & SearchQueryPerformanceRow)[];
  truncated: boolean;
  total_rows: number | null;
  max_rows: number;
}
