/*
 * Describes the requests and answers for finding and comparing sellers and brands through Keepa
 * and Amazon. Finder, lookup, directory, comparison and research answers share one seller profile
 * shape, so code that shows a seller can serve them all. Both brand searches likewise return the
 * same kind of hit, though one is paged by number and the other by token. These are types only:
 * nothing here checks an answer at run time.
 */
import type { Decimal, FactorScoreRecord, ListPage } from "./common.ts";

interface Availability {
  available: boolean;
  reason: string | null;
}

export interface DiscoveryStatus {
  keepa: Availability;
  amazon: Availability;
  capabilities: { key: string; label: string; note: string; supported: boolean }[];
  /** Usual Keepa tokens of one request. */
  costs: { brand_search_name?: number; brand_search_category?: number; brand_research?: number };
}

/** A seller as Keepa knows it. Answers leave out what they don't carry; null is what Keepa didn't report. */
export interface KeepaSellerProfile {
  /**
   * Only this and `name` are required, and `name` can be null, so this is the one field that can
   * identify or label a seller in every case.
   */
  seller_id: string;
  name: string | null;
  country?: string | null;
  rating_pct?: number | null;
  rating_count?: number | null;
  ratings_30d?: number | null;
  has_fba?: boolean | null;
  storefront_asins?: number | null;
  storefront_asins_at?: string | null;
  buybox_new_rate?: number | null;
  avg_buybox_competitors?: number | null;
  tracked_since?: string | null;
  top_brands?: string[];
  /** Over 30, 90 and 365 days and the seller's lifetime. */
  rating_windows?: Partial<Record<"positive" | "neutral" | "negative" | "count", (number | null)[]>>;
  /**
   * The labels in the tuple are only documentation. `percent` and `count` are both numbers, so the
   * compiler doesn't notice if they are swapped.
   */
  rating_history?: [at: string, percent: number, count: number][];
  storefront_history?: [at: string, listings: number][];
  brands?: { brand: string; products: number; avg30_rank: number | null; with_amazon: number | null }[];
  categories?: {
    category_id: number;
    products: number;
    avg30_rank: number | null;
    with_amazon: number | null;
  }[];
  competitors?: { seller_id: string; percent: number | null }[];
  source_note?: string;
  fetched_at?: string;
  tracked?: boolean;
  competitor_id?: string | null;
}

export interface SellerFinderQuery {
  search?: string | null;
  brands?: string[];
  primary_brand?: string[];
  root_categories?: number[];
  countries?: string[];
  /**
   * False is a value of its own, so test for null or undefined rather than for a falsy value.
   */
  has_fba?: boolean | null;
  active_only?: boolean;
  min_rating?: number | null;
  min_rating_count?: number | null;
  min_ratings_30d?: number | null;
  min_storefront?: number | null;
  max_storefront?: number | null;
  min_buybox_rate?: number | null;
  max_with_amazon?: number | null;
  competitors_of?: string[];
  sort?: string;
  order?: "asc" | "desc";
  per_page?: 50 | 100;
}

/**
 * With 50 sellers per page, page 2 starts after the first 100.
 */
export interface SellerSearchRequest extends SellerFinderQuery {
  /** From 0. */
  page: number;
  confirm: boolean;
}

export interface SellerSearchPage {
  items: KeepaSellerProfile[];
  /**
   * Null leaves the number of pages unknown. A total of 120 at 50 per page makes three pages, the
   * last with 20 sellers.
   */
  total: number | null;
  page: number;
  per_page: number;
  coverage_note: string;
  tokens: {
    finder_consumed?: number | null;
    profiles_consumed?: number | null;
    profiles_cached?: number | null;
    cached: boolean;
    tokens_left: number | null;
  };
}

/**
 * `status` doesn't narrow `profile` for the compiler, so check `profile` for null even if the
 * status is "found". When `seller_id` is null, `input` is what still identifies the row.
 */
export interface SellerLookupResult {
  rows: {
    input: string;
    seller_id: string | null;
    status: "not_in_keepa" | "invalid" | "amazon" | "blocked" | "found";
    reason: string | null;
    profile: KeepaSellerProfile | null;
  }[];
}

export interface BuyBoxHolderSellers {
  sellers: {
    seller_id: string;
    profile: KeepaSellerProfile | null;
    max_share_pct: number;
    asins: string[];
  }[];
  coverage_note: string;
}

export interface CurrentOfferSellers {
  sellers: {
    seller_id: string;
    tracked: boolean;
    asins: string[];
    offers: number;
    fba_offers: number;
    featured_offers: number;
    /**
     * Convert to a number before comparing. As strings, "10.00" sorts before "9.50".
     */
    min_price: Decimal | null;
    feedback_pct: number | null;
    feedback_count: number | null;
  }[];
  coverage_note: string;
  asins_checked: number;
  asins_failed: string[];
}

/**
 * The compiler accepts a SellerFinderQuery variable here, since the fields they share have
 * matching types. Its `countries` and `brands` lists have no counterpart, only the single
 * `country` and `brand`, so translate them first.
 */
export interface SellerDirectoryQuery {
  q?: string | null;
  country?: string | null;
  has_fba?: boolean | null;
  min_rating?: number | null;
  min_ratings?: number | null;
  min_storefront?: number | null;
  max_storefront?: number | null;
  brand?: string | null;
  tracked?: boolean | null;
  sort?: string;
  page?: number;
  page_size?: number;
}

export type SellerDirectoryPage = ListPage<KeepaSellerProfile>;

export interface SellerComparison {
  sellers: {
    seller_id: string;
    keepa: KeepaSellerProfile | null;
    tracked_storefront_asins: number | null;
  }[];
  overlap: { a: string; b: string; shared: number; basis: string }[];
  notes: string[];
  keepa_available: boolean;
  keepa_reason: string | null;
}

export interface SellerResearch {
  display_name: string | null;
  keepa_available: boolean;
  keepa_reason: string | null;
  keepa?: KeepaSellerProfile | null;
  competitor_id: string | null;
  tracked: boolean;
  storefront_monitored: boolean;
}

export interface SellerRefreshResult {
  profile: KeepaSellerProfile;
  storefront_asins: string[];
  storefront_total: number;
}

export interface KeepaCategoryMatch {
  id: number;
  name: string | null;
  products: number | null;
}

export interface BrandSuggestion {
  brand: string;
  source: "researched" | "watchlist" | "observed";
  products: number | null;
}

export interface BrandSearchHit {
  brand_key: string;
  brand: string;
  asin_total: number | null;
  in_results: number | null;
  /**
   * Even `asin` can be absent, so it can't serve as a list key without a fallback.
   */
  sample: { asin?: string; title?: string | null; image?: string | null }[];
  categories: string[];
  observed_products: number | null;
  researched_at: string | null;
  watched: boolean;
}

export interface KeepaBrandSearchRequest {
  mode: "name" | "category";
  query: string;
  /**
   * Must be present in both modes. The type doesn't tie it to `mode`, so the caller has to keep
   * the two in step.
   */
  category_id: number | null;
  page: number;
  confirm: boolean;
}

export interface KeepaBrandSearchResult {
  mode: "name" | "category";
  page: number;
  has_more: boolean;
  exact: BrandSearchHit | null;
  hits: BrandSearchHit[];
  brand_count: number | null;
  tokens: { consumed: number | null; estimated: number | null; tokens_left: number | null };
  coverage_note: string;
}

export interface AmazonBrandSearchRequest {
  query: string;
  page_token: string | null;
}

export interface AmazonBrandSearchResult {
  hits: BrandSearchHit[];
  items: number;
  api_calls: Record<string, number>;
  /**
   * Goes into `page_token` of the next request, so pages are fetched one after another.
   */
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
  researched_at: string;
  tokens: number;
  asin_total: number | null;
  coverage_note: string;
  sample_note: string;
  /**
   * The score with its factors, not just a number as in KeepaBrandSummary. The number itself is
   * `score.score`, which can be null.
   */
  score: FactorScoreRecord;
  /**
   * The named figures are all required but can be null. `related_categories` is an array among
   * them, so skip it when looping over the figures.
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
  > & { related_categories: number[] };
  products: KeepaBrandProduct[];
  /**
   * A value can be matched to its month only by its index. `months` can be absent, and the type
   * doesn't hold the arrays to one length, so check before reading a label.
   */
  trends: {
    months?: string[];
    buy_box_median: (number | null)[];
    sales_rank_median: (number | null)[];
    offers_median: (number | null)[];
    bought_past_month_sum: (number | null)[];
    note: string | null;
  };
  price_range: {
    min: number | null;
    median: number | null;
    max: number | null;
    avg_all_products: number | null;
    buckets?: { label: string; count: number }[];
  };
  sellers: {
    seller_id: string;
    buy_box_products_brand: number | null;
    buy_box_products_sample: number;
  }[];
  /**
   * Both levels are in one list, so pick one `level` before adding up `products`.
   */
  categories: { level: "root" | "leaf"; category: string; products: number }[];
}
