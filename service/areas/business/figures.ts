/** Converts the account's totals to the figures that all responses in this area use. */
import type { FigureStatus } from "#core/api/records/business.ts";
import type { ProfitFigures, ProfitOutcome } from "#core/api/records/business-analytics.ts";
import type { Account, Only } from "#service/shop/account.ts";
import { money, percent } from "#service/shop/money.ts";
import { addUp, type Figures, figuresOf } from "#service/shop/sums.ts";
import { countOf } from "#shared/format.ts";
import type { ChartStep } from "#ui/money/profit-period.ts";
import { type Bucket, bucketsOf, type Span } from "./periods.ts";

export const totalOf = (account: Account, { from, to }: Span) => figuresOf(account.total(from, to));

/**
 * The share of days or units that can be missing from one of two compared periods. If more were missing, the comparison
 * would be misleading.
 */
const NEGLIGIBLE = 0.02;

/**
 * Whether there is data for nearly the whole period. A year can be compared even if its first posting is a few days
 * late.
 */
export const isComparable = ({ postedSince }: Account, { from, to }: Span) =>
  (postedSince ?? 0) - from <= NEGLIGIBLE * (to - from + 1);

/** Returns the totals of a comparison period. They are empty if there isn't enough data. */
export const totalBefore = (account: Account, span: Span) =>
  isComparable(account, span) ? totalOf(account, span) : figuresOf(addUp([]));

export const bucketed = (account: Account, span: Span, step: ChartStep, only?: Only) =>
  figuresIn(account, bucketsOf(span, step), only);

export function figuresIn(account: Account, buckets: readonly Bucket[], only?: Only) {
  // There are no buckets if nothing in the period is posted yet.
  if (buckets.length === 0) return [];
  const [start, end] = [buckets[0]!.from, buckets.at(-1)!.to];
  const days = account.daily(start, end, only);
  return buckets.map((bucket) => ({
    ...bucket,
    figures: figuresOf(addUp(days.slice(bucket.from - start, bucket.to - start + 1))),
  }));
}

/** Returns the figures of all SKUs with postings in the period. */
export const bySku = (account: Account, { from, to }: Span) =>
  [...account.grouped(from, to, (sku) => sku)].flatMap(([sku, sums]) =>
    sku ? { sku, figures: figuresOf(sums) } : [],
  );

export const outcomeOf = (figures: Figures): ProfitOutcome => ({
  revenue: money(figures.revenue),
  units: figures.units,
  orders: figures.orders,
  cogs_complete: figures.withoutCost === 0,
  net_profit: money(figures.profit),
  net_profit_partial: money(figures.partialProfit),
  margin_pct: figures.marginPct,
});

export const profitFigures = (figures: Figures): ProfitFigures => ({
  ...outcomeOf(figures),
  refunds: money(figures.refunds),
  fees: {
    total: money(figures.fees),
    referral: money(figures.referral),
    fba_fulfillment: money(figures.fulfilment),
    storage: money(figures.storage),
    closing: money(0),
    other: money(figures.otherFees),
    unclassified: money(0),
    advertising: money(figures.advertising),
    subtypes_complete: true,
  },
  ad_spend: money(figures.advertising || null),
  promotions: money(figures.promotions),
  reimbursements: money(figures.reimbursements),
  other: money(figures.other),
  profit_before_cogs: money(figures.posted),
  cogs: money(figures.cost),
  missing_cost_units: figures.withoutCost,
  roi_pct: figures.roiPct,
  profit_per_unit: money(figures.profitPerUnit),
  refund_rate_pct: figures.refundRatePct,
  // Don't let this round up to 100% while costs are missing.
  cogs_coverage_pct: figures.withoutCost
    ? Math.min(figures.costCoveragePct ?? 0, 99.9)
    : figures.costCoveragePct,
});

export interface Measure {
  label: string;
  unit: "money" | "pct" | "count";
  /** Amounts of money are in cents. */
  of: (figures: Figures) => number | null;
  /** The figure depends on buy costs. It's partial if any are missing. */
  costed?: true;
  lowerIsBetter?: true;
  /** Why the figure can be unknown even though there are postings. */
  unknown?: string;
}

const NO_SALES = "Nothing was sold in this period.";
const amount = (label: string, of: Measure["of"], more?: Partial<Measure>): Measure => ({
  label,
  unit: "money",
  of,
  ...more,
});
const share = (label: string, of: Measure["of"], more?: Partial<Measure>) =>
  amount(label, of, { unit: "pct", unknown: NO_SALES, ...more });

/** The key figures. They only include known costs. Otherwise, a single missing cost would make them all unknown. */
export const MEASURES = {
  revenue: amount("Revenue", (it) => it.revenue),
  net_profit: amount("Net profit", (it) => it.partialProfit, { costed: true }),
  margin_pct: share("Margin", (it) => percent(it.partialProfit, it.revenue), { costed: true }),
  units: { label: "Units sold", unit: "count", of: (it) => it.units },
  orders: { label: "Orders", unit: "count", of: (it) => it.orders },
  aov: amount("Average order", (it) => it.averageOrder, { unknown: NO_SALES }),
  roi_pct: share("ROI", (it) => percent(it.partialProfit, it.cost), {
    costed: true,
    unknown: "No units with a buy cost were sold in this period.",
  }),
  gross_profit: amount("Gross profit", (it) => it.revenue + it.refunds - it.cost, { costed: true }),
  refund_rate_pct: share("Refund rate", (it) => it.refundRatePct, { lowerIsBetter: true }),
  refunds: amount("Refunds", (it) => it.refunds),
  fees_total: amount("Amazon fees", (it) => it.fees),
  fees_referral: amount("Referral fees", (it) => it.referral),
  fees_fba: amount("FBA fulfillment fees", (it) => it.fulfilment),
  fees_storage: amount("Storage fees", (it) => it.storage),
  fees_other: amount("Other Amazon fees", (it) => it.otherFees),
  cogs: amount("Cost of goods", (it) => it.cost, { costed: true, lowerIsBetter: true }),
  ad_spend: amount("Advertising", (it) => it.advertising || null, {
    unknown: "No advertising charges were posted in this period.",
  }),
} satisfies Record<string, Measure>;

export const missingCostsText = ({ withoutCost }: Figures) =>
  `${countOf(withoutCost, "sold unit")} ${withoutCost === 1 ? "has" : "have"} no buy cost, so profit is overstated.`;

export function measured(
  measure: Measure,
  figures: Figures,
): { value: number | null; status: FigureStatus; note: string | null } {
  if (figures.lines === 0)
    return { value: null, status: "unknown", note: "Nothing is posted in this period." };
  const value = measure.of(figures);
  if (value === null) return { value, status: "unknown", note: measure.unknown ?? null };
  return measure.costed && figures.withoutCost > 0
    ? { value, status: "partial", note: missingCostsText(figures) }
    : { value, status: "complete", note: null };
}

const uncostedShare = ({ units, withoutCost }: Figures) => (units > 0 ? withoutCost / units : 0);

/**
 * Returns a figure of the previous period. It's unknown if the share of units without a buy cost differs too much
 * between the two periods, because the figures can't be compared then.
 */
export const measuredBefore = (measure: Measure, before: Figures, now: Figures) =>
  measure.costed && Math.abs(uncostedShare(now) - uncostedShare(before)) > NEGLIGIBLE
    ? { value: null, status: "unknown" as const }
    : measured(measure, before);

export const written = ({ unit }: Pick<Measure, "unit">, value: number | null) =>
  unit === "money" ? money(value) : value && Math.round(value * 100) / 100;

export const changePct = (now: number | null, before: number | null) =>
  now === null || before === null ? null : percent(now - before, Math.abs(before));
