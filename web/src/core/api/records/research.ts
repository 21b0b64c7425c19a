/*
 * Describes the data exchanged about one product: looking it up, analysing its price, fees, offers
 * and risks, and keeping its history, notes and assistant answers. `ProductAnalysis` is the
 * central type, and most of the others are parts of it. The user's own figures go in through
 * `AnalyzeInput` or `RepriceQuery`. These are compile-time types, so a response that doesn't match
 * them raises no error here.
 */
import type { Decimal, Provenance } from "./common.ts";
import type { BuyingTargets, Fulfillment, ProfitResult } from "./profit.ts";

export type ProductIdType = "AUTO" | "ASIN" | "UPC" | "EAN" | "ISBN" | "KEYWORD";

export interface CatalogItem {
  asin: string;
  title: string | null;
  brand: string | null;
  category: string | null;
  package_quantity: number | null;
  /**
   * This list and `sales_ranks` can be absent, not just empty, so they need a fallback before a
   * loop. `image_urls` doesn't.
   */
  identifiers?: { id_type: string; value: string }[];
  sales_ranks?: { rank: number; category: string; is_root: boolean }[];
  image_urls: string[];
  provenance: Provenance;
}

export interface ProductSearchResult {
  query: string;
  normalized: string;
  /**
   * The type also admits "AUTO" here, so a switch over the detected type must cover it as well as
   * the concrete types.
   */
  detected_type: ProductIdType;
  source: string;
  items: CatalogItem[];
}

/** The values for recalculating a stored analysis without a request to Amazon. */
export interface RepriceQuery {
  cost?: string | null;
  no_cost?: boolean;
  sale_price?: string | null;
  fulfillment?: Fulfillment | null;
}

/**
 * Has the fields of `RepriceQuery` except `no_cost`. A `RepriceQuery` variable can still be passed
 * as this type, because excess properties are only checked in object literals, and its `no_cost`
 * then goes along unnoticed.
 */
export interface AnalyzeInput {
  cost?: string | null;
  sale_price?: string | null;
  fulfillment?: Fulfillment | null;
}

/**
 * Without `provenance`, this can't be passed where a `CatalogItem` is required.
 */
export interface ProductCatalog extends Omit<CatalogItem, "provenance"> {
  parent_asin: string | null;
  variation_attributes: Record<string, string> | null;
  /**
   * The whole object can be null, and so can each measurement inside it. A size calculation needs
   * both checks.
   */
  dimensions: {
    length_in: number | null;
    width_in: number | null;
    height_in: number | null;
    weight_lb: number | null;
  } | null;
}

/**
 * The list of fees is flat, but `parent` makes it a tree. Adding up each amount counts included
 * fees twice: a fee of 5.00 that includes one of 2.00 would give 7.00. Only rows with a null
 * `parent` belong in a total.
 */
export interface FeeComponent {
  fee_type: string;
  /** The `fee_type` that includes this fee. */
  parent: string | null;
  label: string;
  amount: Decimal;
}

export interface ProductOffer {
  seller_id: string | null;
  /** Whether the offer is the workspace's own. */
  is_own?: boolean;
  fulfillment: string | null;
  is_featured_offer: boolean;
  landed_price: number | null;
  ships_from: string | null;
  ships_from_state: string | null;
}

export interface ProductOffers {
  featured_offer_price: number | null;
  new_offer_count: number | null;
  fba_offer_count: number | null;
  fbm_offer_count: number | null;
  /**
   * Null is a third answer, not a no. A test such as `!amazon_is_seller` would merge the two.
   */
  amazon_is_seller: boolean | null;
  lowest_fba_price: number | null;
  lowest_fbm_price: number | null;
  offers?: ProductOffer[];
  provenance: Provenance;
}

interface EligibilityReason {
  code: string;
  message: string;
  approval_links?: string[];
}

export interface ProductEligibility {
  asin: string;
  status: string;
  /** The offer's condition. If absent, it is New. */
  condition?: string;
  reasons?: EligibilityReason[];
  provenance: Provenance;
}

export type SectionKey = "ip" | "private_label" | "seller_competition" | "featured_offer" | "eligibility";

export interface RiskIndicator {
  code: string;
  label: string;
  /**
   * Any string is possible, unlike the four tones of `RiskAnalysisSection`, so a lookup by tone
   * needs a fallback.
   */
  tone: string;
  explanation: string;
}

export interface RiskAnalysisSection {
  key: SectionKey;
  title: string;
  label: string;
  tone: "bad" | "warn" | "info" | "neutral";
  status: string;
  source?: string;
  source_label?: string;
  explanation: string;
  indicators?: RiskIndicator[];
  /**
   * Values have mixed types, and 0 and false are real values. Compare with null instead of testing
   * for truthiness.
   */
  metrics?: Record<string, number | boolean | string | null>;
  period_days: number | null;
  evidence?: string[];
  limitations?: string[];
  links?: string[];
}

export interface ProductCheck {
  /** The code of the related risk flag. */
  id: string;
  status: string;
  value: string;
  detail?: string;
  /** Where to apply for approval. */
  link: string | null;
}

export interface RiskFlag {
  code: string;
  severity: "critical" | "warning" | "info";
  message: string;
}

interface OpportunityFactor {
  key: string;
  /**
   * Null isn't a score of 0. With scores of 80 and null at equal weights, the weighted mean is 80
   * if the null factor is left out, but 40 if it's counted as 0.
   */
  score: number | null;
  weight: number;
  explanation: string;
}

export interface ProductOpportunity {
  score: number | null;
  confidence: string;
  components: OpportunityFactor[];
  missing: string[];
  disclaimer: string;
  withheld_reason?: string | null;
}

export interface SalesEstimate {
  method: string;
  monthly_units: Decimal | null;
  low: Decimal | null;
  high: Decimal | null;
  provenance: Provenance;
}

export interface ProductAnalysis {
  asin: string;
  retrieved_at: string;
  fulfillment?: Fulfillment;
  /**
   * The object itself is required, but each figure in it can be null on its own, so one missing
   * value says nothing about the others.
   */
  quick_info: {
    sale_price: Decimal | null;
    cost_price: Decimal | null;
    max_cost: Decimal | null;
    profit: Decimal | null;
    roi_pct: Decimal | null;
    margin_pct: Decimal | null;
    eligibility: string | null;
    regular_sale_price: Decimal | null;
    prime_exclusive_price: Decimal | null;
    sale_price_basis: string | null;
    bsr: Decimal | null;
    bsr_pct_top: Decimal | null;
    bsr_category: string | null;
    est_monthly_sales: Decimal | null;
  };
  profit: ProfitResult;
  fees: {
    /** The sale price that the fees are for. */
    price: Decimal | null;
    total_fees: Decimal | null;
    referral_fee: Decimal | null;
    fulfillment_fee?: Decimal | null;
    variable_closing_fee: Decimal | null;
    other_fees: Decimal | null;
    components: FeeComponent[] | null;
    provenance?: Provenance;
  } | null;
  /** False if the fees are for a different price than the other figures. */
  fees_current?: boolean;
  /**
   * The type doesn't tie this to `fees`. Handle null fees without an error text too.
   */
  fees_error: string | null;
  offers: ProductOffers | null;
  offers_error: string | null;
  eligibility: ProductEligibility;
  bsr: { value: number | null; provenance: Provenance };
  checks?: ProductCheck[];
  /** Usually a list of `RiskFlag`. Read it with `readRiskFlags`. */
  risk_flags?: unknown[];
  /**
   * A section can be absent, so check it before use. The compiler doesn't ensure that a section's
   * own `key` equals the key it's stored under.
   */
  risk_analysis: Partial<Record<SectionKey, RiskAnalysisSection>>;
  brand_complaints?: { status: string; tone: string; label: string; note?: string };
  catalog: ProductCatalog;
  sales_estimate: SalesEstimate;
  opportunity: ProductOpportunity;
  /**
   * The fields of `BuyingTargets` keep their types. Any other name also compiles, even a misspelt
   * one, but its value is `unknown` and has to be narrowed before use.
   */
  settings_used: BuyingTargets & Record<string, unknown>;
}

/**
 * Points can hold null. `Number(null)` is 0, so converting without a check would draw a false drop
 * to zero in a chart.
 */
export interface HistoryPoint {
  t: string;
  v: Decimal | null;
}

export interface ProductHistory {
  series: Partial<Record<"buy_box_price" | "new_price" | "bsr" | "offer_count", HistoryPoint[]>>;
  provenance: Provenance;
}

export interface ProductNote {
  id: string;
  body: string;
  tags?: string[];
  mine: boolean;
  /** Null if the author has left the workspace. */
  author: string | null;
  created_at: string;
  /**
   * Separate from `mine`, so whether to offer deletion should be read from here and not worked out
   * from authorship.
   */
  can_delete: boolean;
}

export interface NewProductNote {
  body: string;
  tags: string[];
}

export interface ProductAssistantQuestion {
  question: string;
  cost?: string;
  no_cost: boolean;
  /** This and `fulfillment` are only set if the user has entered them on the page. */
  sale_price?: string;
  fulfillment?: Fulfillment;
}

export interface ProductAssistantAnswer {
  answer: string;
  engine?: string;
  is_demo_data: boolean;
  ungrounded_numbers?: string[];
  policy_note?: string;
  disclaimer: string;
}
