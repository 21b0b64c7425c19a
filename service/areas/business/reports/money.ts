/*
 * Builds the bodies of two reports, one on a seller's performance and one on profit per SKU, from
 * a workspace and a span of days. Both builders start with getReportBasis, which gathers the
 * account, the totals, the posted part of the span, and the notes and section options they share.
 * They then turn figures into rows through the measure lists and column constants, so an amount is
 * worked out the same way in each table that shows it. Table amounts are kept in cents until a
 * column's getter converts them.
 */
import { sortBy } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatDay } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import { calculateFigures, type Figures } from "#service/shop/sums.ts";
import { formatCurrency } from "#shared/format.ts";
import { PROFIT_SOURCES } from "#ui/money/money.ts";
import {
  describeMissingCosts,
  getComparisonFigures,
  getFiguresBySku,
  getFiguresByStep,
  getTotalFigures,
  MEASURES,
  type Measure,
  serializeValue,
} from "../figures.ts";
import { formatSpan, getPostedComparisonSpan, getPostedSpan, type Span } from "../periods.ts";
import {
  type Column,
  createMetricsSection,
  createNotesSection,
  createTableSection,
  type ReportBody,
} from "./sections.ts";

const NO_COST = "No buy cost";
const NOTHING_POSTED = "Amazon posted nothing in this period.";

/**
 * The unit "money" matters later: createSellerPerformanceReport turns it into the cell type "usd".
 */
const createMoneyMeasure = (label: string, getValue: Measure["getValue"]): Measure => ({
  label,
  unit: "money",
  getValue,
});

/** These lines add up to the net profit at the end. */
const STATEMENT_MEASURES: Measure[] = [
  MEASURES.revenue,
  MEASURES.refunds,
  MEASURES.fees_total,
  createMoneyMeasure("Advertising", (it) => it.advertising),
  createMoneyMeasure("Promotions", (it) => it.promotions),
  createMoneyMeasure("Reimbursements", (it) => it.reimbursements),
  createMoneyMeasure("Other posted amounts", (it) => it.other),
  createMoneyMeasure("Cost of goods", (it) => -it.cost),
  MEASURES.net_profit,
];
/**
 * The total comes last and is the same measure as the fee line in STATEMENT_MEASURES, so the two
 * sections show the same number.
 */
const FEE_MEASURES = [
  MEASURES.fees_referral,
  MEASURES.fees_fba,
  MEASURES.fees_storage,
  MEASURES.fees_other,
  MEASURES.fees_total,
];
const ORDER_MEASURES = [
  MEASURES.margin_pct,
  MEASURES.orders,
  MEASURES.units,
  MEASURES.aov,
  MEASURES.refund_rate_pct,
];

/**
 * The least a row needs for the shared columns. Rows with more fields, such as a day or a SKU, fit
 * too, which lets the daily and product tables use the same columns.
 */
type FiguresRow = { figures: Figures };

const UNITS_COLUMN: Column<FiguresRow> = ["Units", "count", ({ figures }) => figures.units];

/**
 * "Ads and other" is what remains of the posted amount, so the first four columns add up to
 * `posted`. With posted 8200, revenue 15000, refunds -1000 and fees -5000, it is 8200 - 15000 +
 * 1000 + 5000 = -800 cents. A new column for part of that remainder must also be subtracted there,
 * or it counts twice. Cost isn't part of `posted`, and its sign is flipped to show it as a
 * deduction.
 */
const REVENUE_AND_COST_COLUMNS: Column<FiguresRow>[] = [
  ["Revenue", "usd", ({ figures }) => centsToAmount(figures.revenue)],
  ["Refunds", "usd", ({ figures }) => centsToAmount(figures.refunds)],
  ["Amazon fees", "usd", ({ figures }) => centsToAmount(figures.fees)],
  ["Ads and other", "usd", ({ figures: it }) => centsToAmount(it.posted - it.revenue - it.refunds - it.fees)],
  ["Cost of goods", "usd", ({ figures }) => centsToAmount(-figures.cost)],
];

/**
 * The fourth item replaces the default "Unknown" for empty cells, so a reader sees why there is no
 * profit.
 */
const NET_PROFIT_COLUMN: Column<FiguresRow> = [
  "Net profit",
  "usd",
  ({ figures }) => centsToAmount(figures.profit),
  NO_COST,
];

/**
 * If a buy cost is missing, the net profit is empty, and only this column adds up to the profit of the period. It's the
 * last column, so the others keep their positions for spreadsheets that refer to them.
 */
const KNOWN_COSTS_COLUMN: Column<FiguresRow> = [
  "Profit at known costs",
  "usd",
  ({ figures }) => centsToAmount(figures.partialProfit),
];

/**
 * A null SKU stands for amounts that belong to the account as a whole. Its first cell names them,
 * and the other two are null and show "None", as they do for a SKU that lacks an ASIN or title.
 */
const PRODUCT_COLUMNS: Column<{ sku: Sku | null }>[] = [
  ["SKU", "text", ({ sku }) => sku?.name ?? "Account-level amounts"],
  ["ASIN", "text", ({ sku }) => sku?.asin ?? null, "None"],
  ["Product", "text", ({ sku }) => sku?.title ?? null, "None"],
];

/**
 * Collects what both reports need, so that their totals, dates and notes agree. The subtitle
 * appears when the posted span ends before the requested one. `knownCostsColumns` is an empty list
 * unless units lack a cost, so spreading it adds either one column or none. Notes whose condition
 * fails are `false`, and createNotesSection drops them. A ledger of "none" has no label of its own
 * here and takes the one for transactions.
 */
function getReportBasis(workspace: Workspace, span: Span) {
  const account = getAccount(workspace);
  const total = getTotalFigures(account, span);
  const postedSpan = getPostedSpan(span, account.lastPostedDay);
  const ledger = account.getSource(span.from, span.to);
  return {
    account,
    total,
    postedSpan,
    knownCostsColumns: total.unitsWithoutCost > 0 ? [KNOWN_COSTS_COLUMN] : [],
    // The title needs the dates, because "Last 30 days" would be the same in the next report.
    periodText: formatSpan(postedSpan),
    subtitle: postedSpan.to < span.to ? "Up to the last day Amazon has posted" : undefined,
    sectionOptions: {
      source: PROFIT_SOURCES[ledger === "none" ? "transactions" : ledger].label,
      currency: workspace.marketplace.currency,
      empty_message: NOTHING_POSTED,
    },
    notes: [
      "Days are in the marketplace's time zone. Amounts count on the day Amazon posts them. Costs are negative.",
      span.to > account.lastPostedDay && "Amazon hasn't posted the last days of this period yet.",
      total.unitsWithoutCost > 0 && describeMissingCosts(total),
    ] as const,
  };
}

export function createSellerPerformanceReport(workspace: Workspace, span: Span): ReportBody {
  const { account, total, postedSpan, periodText, knownCostsColumns, subtitle, sectionOptions, notes } =
    getReportBasis(workspace, span);
  // This span gives both the "Previous period" values and the dates in the last section's note, so
  // the note matches the numbers.
  const previousSpan = getPostedComparisonSpan(span, "previous", account.lastPostedDay);
  const previousFigures = getComparisonFigures(account, previousSpan);
  // Makes one row per measure, with a value for this period and one for the previous period, in
  // the order of the column headings. A period without lines gives null instead of zeros, so
  // "nothing posted" can't be mistaken for a real 0. If just the previous period is empty, a row
  // looks like ["Orders", "count", 12, null].
  const createMeasureSection = (title: string, measures: readonly Measure[]) =>
    createMetricsSection(
      title,
      measures.map((measure) => [
        measure.label,
        measure.unit === "money" ? "usd" : measure.unit,
        ...[total, previousFigures].map((figures) =>
          figures.lines ? serializeValue(measure, measure.getValue(figures)) : null,
        ),
      ]),
      { ...sectionOptions, columns: ["This period", "Previous period"] },
    );
  // Steps through the posted span, not the requested one, so days that aren't posted yet don't
  // show up as days without sales.
  const dailyFigures = getFiguresByStep(account, postedSpan, "day");
  // SKUs with fees or refunds but no units sold are left out, so this table needn't add up to the
  // totals. createProductReport keeps them.
  const soldProducts = getFiguresBySku(account, span).filter(({ figures }) => figures.units > 0);
  // Each period can lack costs on its own, so each gets its own sentence. The list stays empty if
  // both are complete.
  const missingCostNotes: string[] = [];
  if (total.unitsWithoutCost > 0) missingCostNotes.push(describeMissingCosts(total));
  if (previousFigures.unitsWithoutCost > 0)
    missingCostNotes.push(`Previous period: ${describeMissingCosts(previousFigures)}`);
  // The daily rows are dropped when the period has no lines, which leaves an empty table with its
  // message instead of a run of zero days. Top products is cut after sorting: with 40 sold
  // products it returns the 25 with the highest revenue, a total of 40, and `truncated` set.
  return {
    title: `Seller performance: ${periodText}`,
    postedSpan,
    subtitle,
    sections: [
      {
        ...createMeasureSection("Profit and loss", STATEMENT_MEASURES),
        notes: missingCostNotes,
      },
      createMeasureSection("Amazon fees", FEE_MEASURES),
      createMeasureSection("Orders", ORDER_MEASURES),
      createTableSection(
        "Daily trend",
        total.lines ? dailyFigures : [],
        [
          ["Day", "date", ({ from }) => formatDay(from)],
          ["Orders", "count", ({ figures }) => figures.orders],
          UNITS_COLUMN,
          ...REVENUE_AND_COST_COLUMNS,
          NET_PROFIT_COLUMN,
          ...knownCostsColumns,
        ],
        sectionOptions,
      ),
      createTableSection(
        "Top products",
        sortBy(soldProducts, ({ figures }) => figures.revenue, "desc"),
        [
          ...PRODUCT_COLUMNS,
          UNITS_COLUMN,
          NET_PROFIT_COLUMN,
          ...REVENUE_AND_COST_COLUMNS,
          ...knownCostsColumns,
        ],
        { ...sectionOptions, maxRows: 25, ordering: "highest revenue first" },
      ),
      createNotesSection(`The previous period is ${formatSpan(previousSpan)}.`, ...notes),
    ],
  };
}

export function createProductReport(workspace: Workspace, span: Span): ReportBody {
  const { account, total, postedSpan, periodText, knownCostsColumns, subtitle, sectionOptions, notes } =
    getReportBasis(workspace, span);
  // Grouping by the SKU itself puts amounts without one under null. No group is filtered out,
  // because the closing note says that the rows add up to the totals.
  const rows = [...account.groupSums(span.from, span.to, (sku) => sku)].map(([sku, sums]) => ({
    sku,
    figures: calculateFigures(sums),
  }));
  const formatCents = (cents: number) => formatCurrency(centsToAmount(cents), sectionOptions.currency);
  // Sorting uses the profit at known costs, since the net profit is empty for a SKU with a missing
  // cost and couldn't rank it. The sums in the note come from the period's totals, not from adding
  // the rows.
  return {
    title: `Product profitability: ${periodText}`,
    postedSpan,
    subtitle,
    sections: [
      createTableSection(
        "Profit per SKU",
        // The account-level amounts, which have no SKU, come last.
        sortBy(rows, ({ sku, figures }) => (sku ? figures.partialProfit : null), "desc"),
        [
          ...PRODUCT_COLUMNS,
          NET_PROFIT_COLUMN,
          ["Margin", "pct", ({ figures }) => figures.marginPct],
          ["ROI", "pct", ({ figures }) => figures.roiPct],
          ["Return rate", "pct", ({ figures }) => figures.refundRatePct],
          UNITS_COLUMN,
          ...REVENUE_AND_COST_COLUMNS,
          ["Units without a buy cost", "count", ({ figures }) => figures.unitsWithoutCost],
          ...knownCostsColumns,
        ],
        sectionOptions,
      ),
      createNotesSection(
        total.lines > 0 &&
          `The rows add up to ${formatCents(total.revenue)} of revenue and ${formatCents(total.partialProfit)} of net profit.`,
        ...notes,
      ),
    ],
  };
}
