import type { Decimal } from "./common.ts";

/** The cost of units that were bought together. */
export interface CostLot {
  id: string;
  units: number;
  unit_cost: Decimal;
  extra_unit_cost: Decimal;
  landed_unit_cost: Decimal;
  acquired_on: string;
  supplier: string | null;
}

export interface CostLotInput {
  seller_sku: string;
  asin: string | null;
  units: number;
  unit_cost: string;
  acquired_on: string;
  supplier: string | null;
  extra_costs: Record<"prep" | "labeling" | "freight" | "other", string | null>;
}

export type StockStatus = "out_of_stock" | "low" | "healthy" | "overstock" | "no_sales";

/** One SKU. Null means that the service has no value, not zero. */
export interface InventoryRow {
  seller_sku: string;
  asin: string | null;
  fnsku: string | null;
  identifiers: { type: string; value: string }[];
  title: string | null;
  image: string | null;
  /** "UNLISTED" SKUs have buy costs, but no listing. */
  channel: "FBA" | "FBM" | "UNLISTED";
  stock_source: string;
  listing_status: string | null;
  is_bundle: boolean;
  hidden: boolean;
  available: number | null;
  inbound: number | null;
  reserved: number | null;
  unfulfillable: number | null;
  units_3d: number;
  units_7d: number;
  units_30d: number;
  units_90d: number;
  daily_rate: number | null;
  status: StockStatus | "unknown" | "deleted";
  days_left: number | null;
  reorder_now: boolean;
  reorder_qty: number | null;
  lead_days: number;
  target_days: number;
  alert_days: number;
  price: Decimal | null;
  price_source: "listing" | "last_order" | "settled_average" | null;
  fees_per_unit: Decimal | null;
  landed_unit_cost: Decimal | null;
  profit_per_unit: Decimal | null;
  roi_pct: Decimal | null;
  profit_per_day: Decimal | null;
  value_at_cost: Decimal | null;
  /** The number of units without a recorded buy cost. Their value is based on the latest buy cost. */
  value_estimated_units: number;
  expected_sales_value: Decimal | null;
  lots: number;
  source_name: string | null;
  source_url: string | null;
  source_price: Decimal | null;
  coupon_pct: Decimal | null;
  gift_card_pct: Decimal | null;
  cashback_pct: Decimal | null;
  effective_source_cost: Decimal | null;
  roi_target_pct: Decimal | null;
  projected_roi_pct: Decimal | null;
  meets_roi_target: boolean | null;
  prep_cost: Decimal | null;
  labeling_cost: Decimal | null;
  freight_cost: Decimal | null;
  other_cost: Decimal | null;
  notes: string | null;
}

export interface RestockPlanSettings {
  lead_days: number;
  target_days: number;
  alert_days: number;
  low_stock_units: number;
  overstock_days: number;
}

export interface BundleInput {
  bundle_sku: string;
  title: string | null;
  components: { seller_sku: string; quantity: number }[];
}

export interface Bundle {
  id: string;
  bundle_sku: string;
  title: string | null;
  listed: boolean;
  available_at_amazon: number | null;
  unit_cost: Decimal | null;
  buildable_units: number | null;
  components: { seller_sku: string; title: string | null; quantity: number; available: number | null }[];
}

/** Absent counts are 0. */
export interface InventoryTotals {
  skus?: number;
  fba_skus?: number;
  fbm_skus?: number;
  unlisted_skus?: number;
  hidden_skus?: number;
  value_at_cost: { value: Decimal | null; unknown_skus: number };
  expected_sales_value: { value: Decimal | null; unknown_skus: number };
  units_available: { value: number | null };
  units_inbound: { value: number | null };
  units_reserved: { value: number | null };
  reorder_now?: number;
  out_of_stock?: number;
}

export interface InventoryOverview {
  rows?: InventoryRow[];
  kpis?: InventoryTotals;
  currency?: string;
  is_demo: boolean;
  fba_as_of: string | null;
  notes: string[];
  future_lots: number;
  listings_status: string | null;
  preferences?: RestockPlanSettings;
  bundles: Bundle[];
}

/** Absent fields keep their stored value. Null clears them. */
export type SkuSourcing = { seller_sku: string } & Partial<
  Record<
    | "source_name"
    | "source_url"
    | "source_price"
    | "coupon_pct"
    | "cashback_pct"
    | "gift_card_pct"
    | "roi_target_pct"
    | "notes"
    | "prep_cost"
    | "labeling_cost"
    | "freight_cost"
    | "other_cost",
    string | null
  > &
    Record<"lead_days" | "target_days" | "alert_days", number | null>
>;

type PurchaseSummary = Pick<CostLot, "units" | "landed_unit_cost" | "acquired_on">;

/** A row of an import, and the recorded purchase that it corrects or resembles. */
export interface ImportMatch {
  seller_sku: string;
  listed: PurchaseSummary;
  recorded: PurchaseSummary;
}

export interface InventoryImportResult {
  imported: number;
  /** The number of rows that were left out, because their purchases are already recorded or were deleted. */
  known?: number;
  /** The imported rows that corrected a cost. */
  corrected?: ImportMatch[];
  /** The new purchases that may already be recorded. */
  similar?: ImportMatch[];
  /** The number of new purchases without a date. Their costs apply from today. */
  undated?: number;
  /** SKUs whose settings were changed after the file was exported. The newer settings are kept. */
  overtaken?: string[];
  /** SKUs that the account doesn't have yet. Their rows are imported anyway. */
  unknown?: string[];
  /** The columns that weren't read. */
  ignored?: string[];
  /** If there are any errors, nothing was imported. */
  errors: { line: number; error: string }[];
}

export type AgeBucket = "age_0_90" | "age_91_180" | "age_181_270" | "age_271_365" | "age_365_plus";

export interface AgingRow extends Record<AgeBucket, number | null> {
  seller_sku: string;
  asin: string | null;
  product_name: string | null;
  available: number | null;
  value_aged_181_plus: Decimal | null;
  unit_cost: Decimal | null;
  est_storage_cost_next_month: Decimal | null;
}

interface AgingBucketTotal {
  bucket: string;
  units: number | null;
  value: Decimal | null;
  complete: boolean;
}

export interface AgingReport {
  status: string;
  rows: AgingRow[];
  buckets: AgingBucketTotal[];
  as_of: string | null;
  report_id: string | null;
  is_demo: boolean;
  source?: string;
  currency: string | null;
  units_aged_181_plus: number | null;
  units_aged_complete: boolean;
  value_aged_181_plus: Decimal | null;
  notes: string[];
}
