import type { Decimal } from "./common.ts";

/** The source of the posted amounts. */
export type Ledger = "settlement" | "transactions" | "mixed" | "none";

/** "partial" means that some sold units have no buy cost. */
export type FigureStatus = "complete" | "partial" | "unknown";

export interface PeriodQuery {
  period?: string;
  start?: string | null;
  end?: string | null;
}

export interface BusinessAnalyticsQuery extends PeriodQuery {
  group: string;
}

export interface DateRange {
  start?: string;
  end?: string;
}

export interface BusinessMetric {
  key: string;
  value: Decimal | null;
  previous: Decimal | null;
  change_pct: Decimal | null;
  status?: FigureStatus;
  note?: string | null;
  available?: boolean;
  currency?: string;
}

export interface RankedProduct {
  seller_sku: string;
  asin: string | null;
  title: string | null;
  image: string | null;
  net_profit: Decimal | null;
  units: Decimal | null;
  margin_pct: Decimal | null;
}

export interface BusinessOverview {
  has_data: boolean;
  ledger?: Ledger;
  start?: string;
  previous_start?: string;
  end?: string;
  /** The last posted day, even if it had no sales. */
  posted_through?: string;
  /** The marketplace's time zone, which decides when a day starts. */
  timezone?: string;
  currency?: string;
  metrics: BusinessMetric[];
  top_products: RankedProduct[];
  worst_products: RankedProduct[];
  low_stock: {
    title?: string | null;
    seller_sku: string | null;
    asin: string | null;
    available: Decimal | null;
    inbound: Decimal | null;
    days_of_supply: Decimal | null;
  }[];
  fee_breakdown?: Record<string, Decimal>;
}

export interface BusinessSeriesPoint {
  bucket: string;
  revenue: Decimal | null;
  refunds: Decimal | null;
  fees: Decimal | null;
  advertising: Decimal | null;
  cogs: Decimal | null;
  profit: Decimal | null;
  /** The profit after all known costs. Set even if other costs are missing. */
  profit_partial: Decimal | null;
  units: Decimal | null;
}

export interface BusinessAnalytics {
  series: BusinessSeriesPoint[];
}

export interface ProductProfitRow {
  seller_sku: string;
  asin: string | null;
  title: string | null;
  brand: string | null;
  image: string | null;
  units: Decimal | null;
  revenue: Decimal | null;
  net_profit: Decimal | null;
  margin_pct: Decimal | null;
  roi_pct: Decimal | null;
  return_rate_pct: Decimal | null;
  price: Decimal | null;
  available: Decimal | null;
  currency?: string;
}

export type ReportCell = number | string | boolean | null;

export interface ReportSection {
  title: string;
  source?: string;
  kind: "notes" | "metrics" | "table";
  columns?: string[] | null;
  rows?: ReportCell[][] | null;
  notes?: string[] | null;
  truncated?: boolean;
  total?: number;
  returned?: number;
  ordering?: string;
  empty_message?: string;
  column_types?: string[];
  /** The type of each row, for columns of the type "value". */
  row_types?: (string | null)[];
  blank?: string;
  blanks?: (string | null)[];
  currency?: string;
}

export interface Report {
  title: string;
  subtitle?: string;
  generated_at: string;
  /** The marketplace's time zone, which decides when a day starts. */
  timezone?: string;
  data_sources: string[];
  is_sample: boolean;
  sections: ReportSection[];
  disclaimer: string;
}

export interface AmazonOrder {
  amazon_order_id: string;
  purchase_date: string | null;
  status: string;
  fulfillment_channel: string | null;
  items: { order_item_id: string; quantity: number; asin: string | null; seller_sku: string | null }[];
  order_total: number | null;
  currency: string | null;
}

export interface SyncResult {
  /** The missing role, if Amazon denies access to the payouts. */
  missing_role?: string | null;
}

export interface SettlementImportResult {
  lines_read: number;
  inserted: number;
  duplicates_skipped: number;
  settlement_ids: string[];
  /** One error for each refused row. */
  errors: string[];
}

export interface ProfitAndLoss {
  has_data: boolean;
  period_start: string;
  period_end: string;
  currency?: string;
  ledger?: Ledger;
  timezone?: string;
  units_sold: number;
  units_refunded: number;
  cogs_missing_units: number;
  revenue: Decimal | null;
  refunds: Decimal | null;
  amazon_fees: Decimal | null;
  advertising: Decimal | null;
  promotions: Decimal | null;
  reimbursements: Decimal | null;
  other: Decimal | null;
  cogs: Decimal | null;
  accrual_profit: Decimal | null;
  margin_pct: Decimal | null;
  posted_net_movement?: Decimal | null;
  net_settlement_cash: Decimal | null;
  payouts?: Decimal | null;
  inventory_purchases: Decimal | null;
  cash_flow: Decimal | null;
  tax_collected_excluded: Decimal | null;
  notes: string[];
}
