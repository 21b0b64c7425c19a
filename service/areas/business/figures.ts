/** Converts the account's totals to the figures that all responses in this area use. */
import type { FigureStatus } from "#core/api/records/business.ts";
import type { ProfitFigures, ProfitOutcome } from "#core/api/records/business-analytics.ts";
import type { Account, SkuFilter } from "#service/shop/account.ts";
import { centsToAmount, getPercent } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import { addSums, calculateFigures, type Figures } from "#service/shop/sums.ts";
import { formatCount } from "#shared/format.ts";
import type { ChartStep } from "#ui/money/profit-period.ts";
import { type Bucket, createBuckets, type Span } from "./periods.ts";

export const getTotalFigures = (account: Account, { from, to }: Span) =>
  calculateFigures(account.getTotal(from, to));

/**
 * The share of days or units that can be missing from one of two compared periods. If more were missing, the comparison
 * would be misleading.
 */
const MAX_MISSING_SHARE = 0.02;

/**
 * Whether there is data for nearly the whole period. A year can be compared even if its first posting is a few days
 * late.
 */
export function isComparable({ firstPostedDay }: Account, { from, to }: Span): boolean {
  const missingDays = firstPostedDay === null ? 0 : firstPostedDay - from;
  return missingDays <= MAX_MISSING_SHARE * (to - from + 1);
}

/** Returns the totals of a comparison period. They are empty if there isn't enough data. */
export const getComparisonFigures = (account: Account, span: Span) =>
  isComparable(account, span) ? getTotalFigures(account, span) : calculateFigures(addSums([]));

export const getFiguresByStep = (account: Account, span: Span, step: ChartStep, skuFilter?: SkuFilter) =>
  getBucketFigures(account, createBuckets(span, step), skuFilter);

export function getBucketFigures(account: Account, buckets: readonly Bucket[], skuFilter?: SkuFilter) {
  // There are no buckets if nothing in the period is posted yet.
  if (buckets.length === 0) return [];
  const start = buckets[0]!.from;
  const end = buckets.at(-1)!.to;
  const dailySums = account.getDailySums(start, end, skuFilter);
  return buckets.map((bucket) => ({
    ...bucket,
    figures: calculateFigures(addSums(dailySums.slice(bucket.from - start, bucket.to - start + 1))),
  }));
}

/** Returns the figures of all SKUs with postings in the period. */
export function getFiguresBySku(account: Account, { from, to }: Span) {
  const rows: { sku: Sku; figures: Figures }[] = [];
  for (const [sku, sums] of account.groupSums(from, to, (it) => it)) {
    // Account-level amounts have no SKU.
    if (sku) rows.push({ sku, figures: calculateFigures(sums) });
  }
  return rows;
}

export const toProfitOutcome = (figures: Figures): ProfitOutcome => ({
  revenue: centsToAmount(figures.revenue),
  units: figures.units,
  orders: figures.orders,
  cogs_complete: figures.unitsWithoutCost === 0,
  net_profit: centsToAmount(figures.profit),
  net_profit_partial: centsToAmount(figures.partialProfit),
  margin_pct: figures.marginPct,
});

export const toProfitFigures = (figures: Figures): ProfitFigures => ({
  ...toProfitOutcome(figures),
  refunds: centsToAmount(figures.refunds),
  fees: {
    total: centsToAmount(figures.fees),
    referral: centsToAmount(figures.referral),
    fba_fulfillment: centsToAmount(figures.fulfilment),
    storage: centsToAmount(figures.storage),
    closing: centsToAmount(0),
    other: centsToAmount(figures.otherFees),
    unclassified: centsToAmount(0),
    advertising: centsToAmount(figures.advertising),
    subtypes_complete: true,
  },
  ad_spend: centsToAmount(figures.advertising || null),
  promotions: centsToAmount(figures.promotions),
  reimbursements: centsToAmount(figures.reimbursements),
  other: centsToAmount(figures.other),
  profit_before_cogs: centsToAmount(figures.posted),
  cogs: centsToAmount(figures.cost),
  missing_cost_units: figures.unitsWithoutCost,
  roi_pct: figures.roiPct,
  profit_per_unit: centsToAmount(figures.profitPerUnit),
  refund_rate_pct: figures.refundRatePct,
  // Don't let this round up to 100% while costs are missing.
  cogs_coverage_pct: figures.unitsWithoutCost
    ? Math.min(figures.costCoveragePct ?? 0, 99.9)
    : figures.costCoveragePct,
});

export interface Measure {
  label: string;
  unit: "money" | "pct" | "count";
  /** Amounts of money are in cents. */
  getValue: (figures: Figures) => number | null;
  /** The figure depends on buy costs. It's partial if any are missing. */
  dependsOnCosts?: true;
  lowerIsBetter?: true;
  /** Why the figure can be unknown even though there are postings. */
  unknownReason?: string;
}

const NO_SALES = "Nothing was sold in this period.";
const createMoneyMeasure = (
  label: string,
  getValue: Measure["getValue"],
  options?: Partial<Measure>,
): Measure => ({
  label,
  unit: "money",
  getValue,
  ...options,
});
const createShareMeasure = (label: string, getValue: Measure["getValue"], options?: Partial<Measure>) =>
  createMoneyMeasure(label, getValue, { unit: "pct", unknownReason: NO_SALES, ...options });

/** The key figures. They only include known costs. Otherwise, a single missing cost would make them all unknown. */
export const MEASURES = {
  revenue: createMoneyMeasure("Revenue", (it) => it.revenue),
  net_profit: createMoneyMeasure("Net profit", (it) => it.partialProfit, { dependsOnCosts: true }),
  margin_pct: createShareMeasure("Margin", (it) => getPercent(it.partialProfit, it.revenue), {
    dependsOnCosts: true,
  }),
  units: { label: "Units sold", unit: "count", getValue: (it) => it.units },
  orders: { label: "Orders", unit: "count", getValue: (it) => it.orders },
  aov: createMoneyMeasure("Average order", (it) => it.averageOrder, { unknownReason: NO_SALES }),
  roi_pct: createShareMeasure("ROI", (it) => getPercent(it.partialProfit, it.cost), {
    dependsOnCosts: true,
    unknownReason: "No units with a buy cost were sold in this period.",
  }),
  gross_profit: createMoneyMeasure("Gross profit", (it) => it.revenue + it.refunds - it.cost, {
    dependsOnCosts: true,
  }),
  refund_rate_pct: createShareMeasure("Refund rate", (it) => it.refundRatePct, { lowerIsBetter: true }),
  refunds: createMoneyMeasure("Refunds", (it) => it.refunds),
  fees_total: createMoneyMeasure("Amazon fees", (it) => it.fees),
  fees_referral: createMoneyMeasure("Referral fees", (it) => it.referral),
  fees_fba: createMoneyMeasure("FBA fulfillment fees", (it) => it.fulfilment),
  fees_storage: createMoneyMeasure("Storage fees", (it) => it.storage),
  fees_other: createMoneyMeasure("Other Amazon fees", (it) => it.otherFees),
  cogs: createMoneyMeasure("Cost of goods", (it) => it.cost, { dependsOnCosts: true, lowerIsBetter: true }),
  ad_spend: createMoneyMeasure("Advertising", (it) => it.advertising || null, {
    unknownReason: "No advertising charges were posted in this period.",
  }),
} satisfies Record<string, Measure>;

export const describeMissingCosts = ({ unitsWithoutCost }: Figures) =>
  `${formatCount(unitsWithoutCost, "sold unit")} ${unitsWithoutCost === 1 ? "has" : "have"} no buy cost, so profit is overstated.`;

export function evaluateMeasure(
  measure: Measure,
  figures: Figures,
): { value: number | null; status: FigureStatus; note: string | null } {
  if (figures.lines === 0)
    return { value: null, status: "unknown", note: "Nothing is posted in this period." };
  const value = measure.getValue(figures);
  if (value === null) return { value, status: "unknown", note: measure.unknownReason ?? null };
  return measure.dependsOnCosts && figures.unitsWithoutCost > 0
    ? { value, status: "partial", note: describeMissingCosts(figures) }
    : { value, status: "complete", note: null };
}

const getUncostedShare = ({ units, unitsWithoutCost }: Figures) => (units > 0 ? unitsWithoutCost / units : 0);

/**
 * Returns a figure of the previous period. It's unknown if the share of units without a buy cost differs too much
 * between the two periods, because the figures can't be compared then.
 */
export const evaluatePreviousMeasure = (measure: Measure, previous: Figures, current: Figures) =>
  measure.dependsOnCosts &&
  Math.abs(getUncostedShare(current) - getUncostedShare(previous)) > MAX_MISSING_SHARE
    ? { value: null, status: "unknown" as const }
    : evaluateMeasure(measure, previous);

export const serializeValue = ({ unit }: Pick<Measure, "unit">, value: number | null) =>
  unit === "money" ? centsToAmount(value) : value && Math.round(value * 100) / 100;

export const getChangePct = (current: number | null, previous: number | null) =>
  current === null || previous === null ? null : getPercent(current - previous, Math.abs(previous));
