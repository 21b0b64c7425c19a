import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { dayText } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import { type Figures, figuresOf } from "#service/shop/sums.ts";
import { formatCurrency } from "#shared/format.ts";
import { PROFIT_SOURCES } from "#ui/money/money.ts";
import {
  bucketed,
  bySku,
  MEASURES,
  type Measure,
  missingCostsText,
  totalBefore,
  totalOf,
  written,
} from "../figures.ts";
import { likeForLike, postedDays, rangeText, type Span } from "../periods.ts";
import { type Column, metricsSection, notesSection, type ReportBody, tableSection } from "./sections.ts";

const NO_COST = "No buy cost";
const NOTHING_POSTED = "Amazon posted nothing in this period.";

const line = (label: string, of: Measure["of"]): Measure => ({ label, unit: "money", of });

/** These lines add up to the net profit at the end. */
const STATEMENT: Measure[] = [
  MEASURES.revenue,
  MEASURES.refunds,
  MEASURES.fees_total,
  line("Advertising", (it) => it.advertising),
  line("Promotions", (it) => it.promotions),
  line("Reimbursements", (it) => it.reimbursements),
  line("Other posted amounts", (it) => it.other),
  line("Cost of goods", (it) => -it.cost),
  MEASURES.net_profit,
];
const FEES = [
  MEASURES.fees_referral,
  MEASURES.fees_fba,
  MEASURES.fees_storage,
  MEASURES.fees_other,
  MEASURES.fees_total,
];
const RATIOS = [MEASURES.margin_pct, MEASURES.orders, MEASURES.units, MEASURES.aov, MEASURES.refund_rate_pct];

type Posted = { figures: Figures };

const UNITS: Column<Posted> = ["Units", "count", ({ figures }) => figures.units];

const REVENUE_AND_COSTS: Column<Posted>[] = [
  ["Revenue", "usd", ({ figures }) => money(figures.revenue)],
  ["Refunds", "usd", ({ figures }) => money(figures.refunds)],
  ["Amazon fees", "usd", ({ figures }) => money(figures.fees)],
  ["Ads and other", "usd", ({ figures: it }) => money(it.posted - it.revenue - it.refunds - it.fees)],
  ["Cost of goods", "usd", ({ figures }) => money(-figures.cost)],
];

const NET_PROFIT: Column<Posted> = ["Net profit", "usd", ({ figures }) => money(figures.profit), NO_COST];

/**
 * If a buy cost is missing, the net profit is empty, and only this column adds up to the profit of the period. It's the
 * last column, so the others keep their positions for spreadsheets that refer to them.
 */
const KNOWN_COSTS: Column<Posted> = [
  "Profit at known costs",
  "usd",
  ({ figures }) => money(figures.partialProfit),
];

const PRODUCT: Column<{ sku: Sku | null }>[] = [
  ["SKU", "text", ({ sku }) => sku?.sku ?? "Account-level amounts"],
  ["ASIN", "text", ({ sku }) => sku?.asin ?? null, "None"],
  ["Product", "text", ({ sku }) => sku?.title ?? null, "None"],
];

function basisOf(workspace: Workspace, span: Span) {
  const account = accountOf(workspace);
  const total = totalOf(account, span);
  const days = postedDays(span, account.postedThrough);
  const range = rangeText(days) + (days === span ? "" : ", up to the last day Amazon has posted");
  const ledger = account.source(span.from, span.to);
  return {
    account,
    total,
    days,
    knownCosts: total.withoutCost > 0 ? [KNOWN_COSTS] : [],
    subtitle: span.label === rangeText(span) ? range : `${span.label}: ${range}`,
    posted: {
      source: PROFIT_SOURCES[ledger === "none" ? "transactions" : ledger].label,
      currency: workspace.marketplace.currency,
      empty_message: NOTHING_POSTED,
    },
    notes: [
      "Days are in the marketplace's time zone. Amounts count on the day Amazon posts them. Costs are negative.",
      span.to > account.postedThrough && "Amazon hasn't posted the last days of this period yet.",
      total.withoutCost > 0 && missingCostsText(total),
    ] as const,
  };
}

export function sellerPerformance(workspace: Workspace, span: Span): ReportBody {
  const { account, total, days, knownCosts, subtitle, posted, notes } = basisOf(workspace, span);
  const previous = likeForLike(span, "previous", account.postedThrough);
  const before = totalBefore(account, previous);
  const metrics = (title: string, measures: readonly Measure[]) =>
    metricsSection(
      title,
      measures.map((measure) => [
        measure.label,
        measure.unit === "money" ? "usd" : measure.unit,
        ...[total, before].map((figures) => (figures.lines ? written(measure, measure.of(figures)) : null)),
      ]),
      { ...posted, columns: ["This period", "Previous period"] },
    );
  const byDay = bucketed(account, days, "day");
  const sold = bySku(account, span).filter(({ figures }) => figures.units > 0);
  return {
    title: "Seller performance",
    days,
    subtitle,
    sections: [
      {
        ...metrics("Profit and loss", STATEMENT),
        notes: [
          ...(total.withoutCost > 0 ? [missingCostsText(total)] : []),
          ...(before.withoutCost > 0 ? [`Previous period: ${missingCostsText(before)}`] : []),
        ],
      },
      metrics("Amazon fees", FEES),
      metrics("Orders", RATIOS),
      tableSection(
        "Daily trend",
        total.lines ? byDay : [],
        [
          ["Day", "date", ({ from }) => dayText(from)],
          ["Orders", "count", ({ figures }) => figures.orders],
          UNITS,
          ...REVENUE_AND_COSTS,
          NET_PROFIT,
          ...knownCosts,
        ],
        posted,
      ),
      tableSection(
        "Top products",
        sorted(sold, ({ figures }) => figures.revenue, "desc"),
        [...PRODUCT, UNITS, NET_PROFIT, ...REVENUE_AND_COSTS, ...knownCosts],
        { ...posted, most: 25, ordering: "highest revenue first" },
      ),
      notesSection(`The previous period is ${rangeText(previous)}.`, ...notes),
    ],
  };
}

export function productProfitability(workspace: Workspace, span: Span): ReportBody {
  const { account, total, days, knownCosts, subtitle, posted, notes } = basisOf(workspace, span);
  const rows = [...account.grouped(span.from, span.to, (sku) => sku)].map(([sku, sums]) => ({
    sku,
    figures: figuresOf(sums),
  }));
  const inWords = (cents: number) => formatCurrency(money(cents), posted.currency);
  return {
    title: "Product profitability",
    days,
    subtitle,
    sections: [
      tableSection(
        "Profit per SKU",
        sorted(rows, ({ sku, figures }) => sku && figures.partialProfit, "desc"),
        [
          ...PRODUCT,
          NET_PROFIT,
          ["Margin", "pct", ({ figures }) => figures.marginPct],
          ["ROI", "pct", ({ figures }) => figures.roiPct],
          ["Return rate", "pct", ({ figures }) => figures.refundRatePct],
          UNITS,
          ...REVENUE_AND_COSTS,
          ["Units without a buy cost", "count", ({ figures }) => figures.withoutCost],
          ...knownCosts,
        ],
        posted,
      ),
      notesSection(
        total.lines > 0 &&
          `The rows add up to ${inWords(total.revenue)} of revenue and ${inWords(total.partialProfit)} of net profit.`,
        ...notes,
      ),
    ],
  };
}
