/*
 * Describes the requests and responses for finding and studying brands, which come from either
 * Keepa or the workspace's own Amazon connection. Both searches return `BrandSearchHit`, and both
 * full profiles carry a `FactorScoreRecord`, but the other figures differ in name and type. Prices
 * from the Amazon side are `Decimal`, while those from Keepa are plain numbers, so code can't pass
 * one for the other. Many figures can be null, which means no value and must not be read as 0.
 */
import type { Decimal, FactorScoreRecord, ListPage, WeeklyValue } from "./common.ts";

export interface BrandSuggestion {
  brand: string;
  source: "researched" | "watchlist" | "observed";
  products: number | null;
}

/**
 * Shared by the Keepa and Amazon searches, so a list of hits can be shown in the same way for
 * both.
 */
export interface BrandSearchHit {
  brand_key: string;
  brand: string;
  asin_total: number | null;
  in_results: number | null;
  /**
   * Even the ASIN can be absent here, so it can't serve as a list key without a fallback.
   */
  sample: { asin?: string; title?: string | null; image?: string | null }[];
  categories: string[];
  observed_products: number | null;
  researched_at: string | null;
  watched: boolean | null;
}

export interface KeepaBrandSearchRequest {
  mode: "name" | "category";
  query: string;
  /**
   * Always sent, with null when there is no category id, unlike the optional filters of
   * `BrandListQuery`.
   */
  category_id: number | null;
  page: number;
  confirm: boolean;
}

export interface KeepaBrandSearchResult {
  mode: "name" | "category";
  page: number;
  has_more: boolean;
  /**
   * Kept apart from `hits`, so code that looks only at `hits` can miss it, and null here doesn't
   * mean that nothing was found.
   */
  exact: BrandSearchHit | null;
  hits: BrandSearchHit[];
  brand_count: number | null;
  tokens: { consumed: number | null; estimated: number | null; tokens_left: number | null };
  coverage_note: string;
}

export interface AmazonBrandSearchRequest {
  query: string;
  /**
   * Takes `next_page_token` from the previous result. This search pages by token, while the Keepa
   * search counts pages and reports `has_more`.
   */
  page_token: string | null;
}

export interface AmazonBrandSearchResult {
  hits: BrandSearchHit[];
  items: number;
  api_calls: Record<string, number>;
  next_page_token: string | null;
  coverage_note: string;
}

export interface KeepaBrandSummary {
  brand_key: string;
  brand: string;
  score: number | null;
  asin_total: number | null;
  avg_buy_box: number | null;
  avg_rating: number | null;
  seller_count: number | null;
  sold_by_amazon_pct: number | null;
  main_category: string | null;
  researched_at: string | null;
  notes: string | null;
}

export interface KeepaBrandProduct {
  asin: string;
  title: string | null;
  category: string | null;
  image: string | null;
  buy_box: number | null;
  bsr: number | null;
  offers: number | null;
  rating: number | null;
  reviews: number | null;
  monthly_sold: number | null;
  amazon_presence_90d_pct: number | null;
  listed_since: string | null;
  buy_box_seller: string | null;
}

export interface KeepaBrandProfile {
  brand: string;
  brand_key: string;
  main_category: string | null;
  researched_at: string | null;
  tokens: number;
  asin_total: number | null;
  coverage_note: string;
  sample_note: string;
  score: FactorScoreRecord;
  /**
   * The `Record` requires every named figure to be present, though it may be null.
   * `related_categories` is added separately because it is a list and can be absent.
   */
  insights: Record<
    | "avg_buy_box"
    | "avg_buy_box_90d"
    | "avg_buy_box_365d"
    | "avg_buy_box_deviation"
    | "avg_rating"
    | "avg_review_count"
    | "seller_count"
    | "fba_pct"
    | "sold_by_amazon_pct"
    | "price_change_30d_pct"
    | "price_change_90d_pct"
    | "avg_offers_new"
    | "avg_offers_fba"
    | "avg_offers_fbm"
    | "best_rank"
    | "worst_rank",
    number | null
  > & { related_categories?: number[] };
  products: KeepaBrandProduct[];
  /**
   * The figures are stored as columns: entry 2 of a list belongs to `months[2]`. A null keeps the
   * place of a month without a figure, so filter the lists together or not at all. Each list can
   * also be absent.
   */
  trends: {
    months?: string[];
    buy_box_median?: (number | null)[];
    sales_rank_median?: (number | null)[];
    offers_median?: (number | null)[];
    bought_past_month_sum?: (number | null)[];
    note: string | null;
  };
  price_range: {
    min: number | null;
    median: number | null;
    max: number | null;
    avg_all_products: number | null;
    buckets?: { label: string; count: number }[];
  };
  /**
   * One count is for the whole brand and the other for the sampled products, so the two shouldn't
   * be added or compared directly.
   */
  sellers: {
    seller_id: string;
    buy_box_products_brand: number | null;
    buy_box_products_sample: number | null;
  }[];
  /**
   * Root and leaf categories share this list. Choose one level before adding up `products`, or a
   * product can be counted at both.
   */
  categories: { level: "root" | "leaf"; category: string; products: number }[];
}

/** A brand's figures from the workspace's own Amazon connection. */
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
  /**
   * Filter names don't all match the fields of `BrandRow`, which has no price variation but a
   * `price_stability_pct`.
   */
  max_price_variation_pct?: number;
  min_opportunity?: number;
  sort?: string;
  desc?: boolean;
  page?: number;
  page_size?: number;
}

/**
 * Adds to the page of rows what is needed to explain gaps in them.
 */
export interface BrandListPage extends ListPage<BrandRow> {
  observed_products: number;
  coverage_note: string;
  /** The reasons why some figures aren't available, by figure. */
  unavailable: Record<string, string>;
  categories?: string[];
}

export interface ObservedBrandProduct {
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
}

export interface ObservedBrandSeller {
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
}

export interface ObservedBrandSubcategory {
  category: string | null;
  subcategory: string | null;
  products: number;
  avg_price: Decimal | null;
  avg_offers: number | null;
  amazon_pct: number | null;
  median_bsr: number | null;
  opportunity: number | null;
}

/**
 * The summary has the same type as a row of the brand list, so both can share their formatting.
 * The lists below it break the brand down by product, seller and subcategory.
 */
export interface ObservedBrand {
  summary: BrandRow;
  products: ObservedBrandProduct[];
  sellers: ObservedBrandSeller[];
  subcategories: ObservedBrandSubcategory[];
  price_trend: WeeklyValue[];
  offers_trend: WeeklyValue[];
  score: FactorScoreRecord;
  unavailable: Record<string, string>;
  coverage_note: string;
  sellers_note: string;
}

/**
 * Reports what a research run did, not what it found. The brand's figures are in `ObservedBrand`,
 * which has to be read separately.
 */
export interface BrandResearchResult {
  brand: string;
  brand_matches: number;
  catalog_items: number;
  offers_checked: number;
  notes: string[];
}
