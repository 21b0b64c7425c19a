/*
 * Covers finding and researching sellers, with data from Keepa, from current offers and from
 * offers observed earlier. `KeepaSellerProfile` is shared by search, lookup, directory, comparison
 * and refresh, which is why most of its fields are optional. Observed sellers have separate row
 * and detail types instead. Several results also carry a coverage note or a reason why Keepa isn't
 * available, to be read together with the data.
 */
import type { Decimal, ListPage } from "./common.ts";

interface Availability {
  available: boolean;
  /**
   * Can be null even when `available` is false, so a message needs a default text.
   */
  reason: string | null;
}

export interface DiscoveryStatus {
  keepa: Availability;
  amazon: Availability;
  capabilities: { key: string; label: string; note: string; supported: boolean }[];
  /** The usual number of Keepa tokens for one request. */
  costs: { brand_search_name?: number; brand_search_category?: number; brand_research?: number };
}

/** A seller's data from Keepa. Absent fields aren't part of this response, and null means that Keepa has no value. */
export interface KeepaSellerProfile {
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
  /** Each list contains the values for the last 30, 90 and 365 days, and for all time. */
  rating_windows?: Partial<Record<"positive" | "neutral" | "negative" | "count", (number | null)[]>>;
  /**
   * The position gives each value its meaning, since the labels don't exist at run time. Percent
   * and count have the same type, so swapping them compiles without an error.
   */
  rating_history?: [at: string, percent: number | null, count: number | null][];
  storefront_history?: [at: string, listings: number | null][];
  brands?: {
    brand: string;
    products: number | null;
    avg30_rank: number | null;
    with_amazon: number | null;
  }[];
  categories?: {
    /**
     * There's no category name in the row, so a display has to get one from elsewhere.
     */
    category_id: number;
    products: number | null;
    avg30_rank: number | null;
    with_amazon: number | null;
  }[];
  competitors?: { seller_id: string; percent: number | null }[];
  source_note?: string;
  fetched_at?: string;
  tracked?: boolean;
  competitor_id?: string | null;
}

export interface RootCategoryMatch {
  id: number;
  name: string | null;
  products: number | null;
}

/**
 * Finder and directory filters look alike but use different names, such as `min_rating_count` and
 * `countries` here against `min_ratings` and `country` in `SellerDirectoryQuery`. Passing a
 * variable of one type as the other can compile, and the filters with other names then don't match
 * any field.
 */
export interface SellerFinderQuery {
  search?: string | null;
  brands?: string[];
  primary_brand?: string[];
  root_categories?: number[];
  countries?: string[];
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
  /**
   * Only these two literals are accepted, so a value typed as plain `number`, such as one parsed
   * from a URL, must be narrowed first.
   */
  per_page?: 50 | 100;
}

export interface SellerSearchRequest extends SellerFinderQuery {
  /** Starts at 0. */
  page: number;
  /**
   * Required, unlike the finder filters, so the caller has to decide on true or false for each
   * search.
   */
  confirm: boolean;
}

export interface SellerSearchTokens {
  /**
   * Absent or null means that no figure is given, which isn't the same as 0 tokens used.
   */
  finder_consumed?: number | null;
  profiles_consumed?: number | null;
  profiles_cached?: number | null;
  cached: boolean;
  tokens_left: number | null;
}

export interface SellerSearchPage {
  items: KeepaSellerProfile[];
  total: number | null;
  page: number;
  /**
   * Use this with `total` to find the last page. 230 sellers at 50 per page make 5 pages, and as
   * requests count from 0, the last one is page 4. With a null `total`, the number of pages can't
   * be worked out.
   */
  per_page: number;
  coverage_note: string;
  tokens: SellerSearchTokens;
}

export type LookupStatus = "not_in_keepa" | "invalid" | "amazon" | "blocked" | "found";

interface SellerLookupRow {
  input: string;
  seller_id: string | null;
  status: LookupStatus;
  reason: string | null;
  /**
   * Not tied to `status` by the type, so a "found" row still needs a null check.
   */
  profile: KeepaSellerProfile | null;
}

export interface SellerLookupResult {
  rows: SellerLookupRow[];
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
    min_price: Decimal | null;
    feedback_pct: number | null;
    feedback_count: number | null;
  }[];
  coverage_note: string;
  asins_checked: number;
  /**
   * Read the sellers together with this list: if it isn't empty, they may not cover each product
   * that was asked for.
   */
  asins_failed: string[];
}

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
    /**
     * Held outside the Keepa profile, so it can be present while `keepa` is null.
     */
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
  /**
   * There are three cases: absent, null and a profile. A test with `== null` covers the first two.
   */
  keepa?: KeepaSellerProfile | null;
  competitor_id: string | null;
  tracked: boolean;
  storefront_monitored: boolean;
}

export interface SellerRefreshResult {
  profile: KeepaSellerProfile;
  /**
   * A list of ASINs, although `storefront_asins` in the profile is a number. Spreading both
   * objects into one would replace one with the other.
   */
  storefront_asins?: string[];
  storefront_total?: number;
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

/**
 * Figures missing here are absent, while in the summary of `ObservedSeller` they're null. Code
 * that serves both should test with `== null`.
 */
export interface ObservedSellerRow {
  seller_id: string;
  display_name?: string;
  is_amazon: boolean;
  tracked: boolean;
  products?: number;
  brands?: number;
  offers?: number;
  fba_pct?: number;
  avg_price?: Decimal;
  featured_offers?: number;
  feedback_pct?: number;
  /**
   * Required although `feedback_pct` is optional, so a row can have a count without a percentage.
   */
  feedback_count: number;
  shared_with_you?: number;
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
    offers: number | null;
    brands: number;
    fba_pct: number | null;
    feedback_pct: number | null;
    last_observed_at: string | null;
  };
  /**
   * This list and the others below can be null, so they need a fallback such as `?? []` before
   * `map`.
   */
  brands: { brand: string; products: number }[] | null;
  categories: { category: string; products: number }[] | null;
  history: { date: string; offers: number }[] | null;
  products:
    | {
        asin: string;
        title: string | null;
        brand: string | null;
        category: string | null;
        subcategory: string | null;
        fulfillment: string | null;
        price: Decimal | null;
        is_featured_offer: boolean;
        in_your_inventory: boolean;
        first_observed_at: string;
        last_observed_at: string;
        observations: number;
      }[]
    | null;
  price_changes:
    | {
        asin: string;
        title: string | null;
        old: Decimal | null;
        /**
         * A difference can only be calculated if both prices are present. `new` is a reserved
         * word, so destructuring has to rename it, as in `{ new: next }`.
         */
        new: Decimal | null;
        at: string;
      }[]
    | null;
}
