/** Posted amounts keep Amazon's sign, but `cogs` is positive. Null means unknown, not zero. */
import type { FigureStatus, Ledger } from "./business.ts";
import type { Decimal } from "./common.ts";

export type BreakdownDimension = "sku" | "asin" | "category" | "brand" | "channel" | "marketplace";
export type MoverMetric = "revenue" | "net_profit" | "units";
export type ProfitTable =
  "kpis" | "trend" | "breakdown" | "compare" | "periods" | "movers" | "losing" | "missing_costs";

export interface LabelledPeriod {
  start: string;
  end: string;
  label: string;
}

export interface ResolvedProfitPeriod extends LabelledPeriod {
  in_progress: boolean;
  /** Whether the posted data ends before the period does. */
  data_incomplete: boolean;
}

export interface ProfitProvenance {
  ledger?: Ledger;
  currency?: string;
  /** If there are several currencies, their amounts were added up without conversion. */
  currencies?: Record<string, unknown>;
  timezone?: string;
  cached?: boolean;
  settlement_through?: string | null;
  transactions_through?: string | null;
  /** Absent if nothing has been posted yet. */
  data_since?: string | null;
}

export interface ProfitResponse {
  period: ResolvedProfitPeriod;
  provenance: ProfitProvenance;
}

export interface ProfitKpi {
  key: string;
  label: string;
  unit: "money" | "pct" | "count";
  value: Decimal | null;
  previous: Decimal | null;
  previous_status: FigureStatus | null;
  delta_abs: Decimal | null;
  delta_pct: Decimal | null;
  higher_is_better?: boolean;
  status: FigureStatus;
  note: string | null;
  source: string;
  spark?: (Decimal | null)[] | null;
}

export interface ProfitFees {
  /** The total doesn't include advertising. */
  total: Decimal | null;
  referral: Decimal | null;
  fba_fulfillment: Decimal | null;
  storage: Decimal | null;
  closing: Decimal | null;
  other: Decimal | null;
  unclassified: Decimal | null;
  advertising: Decimal | null;
  subtypes_complete: boolean;
}

/** The sales figures that every period, bucket and row has. */
export interface ProfitOutcome {
  revenue: Decimal | null;
  units: Decimal | null;
  orders: Decimal | null;
  cogs_complete: boolean;
  /** Null if a sold unit has no buy cost. */
  net_profit: Decimal | null;
  /** The profit after all known costs. Set even if other costs are missing. */
  net_profit_partial: Decimal | null;
  margin_pct: Decimal | null;
}

export interface ProfitFigures extends ProfitOutcome {
  refunds: Decimal | null;
  fees: ProfitFees;
  ad_spend: Decimal | null;
  promotions: Decimal | null;
  reimbursements: Decimal | null;
  other: Decimal | null;
  profit_before_cogs: Decimal | null;
  cogs: Decimal | null;
  missing_cost_units: Decimal | null;
  roi_pct: Decimal | null;
  profit_per_unit: Decimal | null;
  refund_rate_pct: Decimal | null;
  cogs_coverage_pct: Decimal | null;
}

export interface ProfitDashboard extends ProfitResponse {
  comparison: LabelledPeriod | null;
  compare: "previous" | "last_year" | "none";
  has_data: boolean;
  kpis: ProfitKpi[];
  totals: ProfitFigures;
  previous_totals: ProfitFigures | null;
  notes: string[];
}

export interface ProfitTrendPoint extends ProfitOutcome {
  bucket_start: string;
  bucket_end: string;
  label: string;
  /** Whether the bucket covers only part of its week or month. */
  partial: boolean;
  refunds: Decimal | null;
  fees: Decimal | null;
  advertising: Decimal | null;
}

export interface ProfitTrend extends ProfitResponse {
  comparison: Pick<LabelledPeriod, "label"> | null;
  points: ProfitTrendPoint[];
  /** The points of the comparison period. Each one is compared with the entry of `points` at the same index. */
  comparison_points?: ProfitTrendPoint[];
}

export interface ProfitProduct {
  sku: string | null;
  asin: string | null;
  title: string | null;
  image_url: string | null;
}

export interface ProfitBreakdownRow extends ProfitFigures, ProfitProduct {
  /** "unknown" rows have no name in the stored data. "unattributed" rows are charges to the account as a whole. */
  kind: "item" | "unknown" | "unattributed";
  key: string;
  label: string;
  brand: string | null;
  category: string | null;
  sku_count: Decimal | null;
}

export interface ProfitBreakdown extends ProfitResponse {
  rows: ProfitBreakdownRow[];
  totals: ProfitFigures;
  total_rows: number;
}

export type ProfitComparisonPoint = Omit<ProfitOutcome, "orders" | "margin_pct"> & { label: string };

export interface ProfitComparisonItem {
  key: string;
  label: string;
  /** Null if nothing was posted in the period. */
  row: ProfitBreakdownRow | null;
  points: ProfitComparisonPoint[];
}

export interface ProfitComparison extends ProfitResponse {
  items: ProfitComparisonItem[];
  notes: string[];
}

export interface ProfitSalesPeriod extends LabelledPeriod, ProfitOutcome {
  preset: string;
}

export interface ProfitMover extends ProfitProduct {
  key: string;
  label: string;
  previous: Decimal | null;
  current: Decimal | null;
  delta_abs: Decimal | null;
  delta_pct: Decimal | null;
}

export interface ProfitMissingCost extends ProfitProduct {
  sku: string;
  units_missing_cost: Decimal;
  units_sold: Decimal;
  /** Whether the product has any buy costs. If so, earlier sales have used them up. */
  has_any_lot: boolean;
  revenue: Decimal | null;
}

export interface ProfitSales extends ProfitResponse {
  metric: MoverMetric;
  comparison: Pick<LabelledPeriod, "label">;
  periods: ProfitSalesPeriod[];
  gainers: ProfitMover[];
  decliners: ProfitMover[];
  movers_excluded: number;
  /** `certain` means that the product loses money even without the cost of goods. */
  losing: { row: ProfitBreakdownRow; certain: boolean }[];
  missing_costs: ProfitMissingCost[];
}
