/** Exports the views as CSV files, with all rows and all the amounts that the profit consists of. */
import type { CsvValue } from "#core/api/csv.ts";
import type {
  ProfitBreakdownRow,
  ProfitFigures,
  ProfitOutcome,
  ProfitProduct,
  ProfitTable,
} from "#core/api/records/business-analytics.ts";
import { hasPostedActivity } from "#features/business/posted-activity.ts";
import { csv, sellerInName } from "#service/kernel/files.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { dayText } from "#service/shop/days.ts";
import { bucketed, figuresIn, profitFigures } from "../figures.ts";
import { comparedBuckets, postedDays, spanInName } from "../periods.ts";
import { breakdownOf, comparisonOf } from "./breakdown.ts";
import { dashboardOf } from "./dashboard.ts";
import type { Question } from "./question.ts";
import { salesOf } from "./sales.ts";

type Columns<Row> = Record<string, (row: Row) => CsvValue>;

const tableOf = <Row>(rows: readonly Row[], columns: Columns<Row>) => ({
  header: Object.keys(columns),
  rows: rows.map((row) => Object.values(columns).map((cell) => cell(row))),
});

/** Creates columns that are named after their fields. */
const fields = <const Name extends string>(...names: Name[]): Columns<{ [Field in Name]?: CsvValue }> =>
  Object.fromEntries(names.map((name) => [name, (row) => row[name]]));

const PRODUCT: Columns<Partial<ProfitProduct>> = fields("sku", "asin", "title");

const OUTCOME: Columns<Partial<ProfitOutcome>> = fields(
  "net_profit",
  "net_profit_partial",
  "margin_pct",
  "units",
  "orders",
  "cogs_complete",
);

const LINES: Columns<Partial<ProfitFigures>> = {
  ...fields("revenue", "refunds"),
  fees: ({ fees }) => fees?.total,
  advertising: ({ fees }) => fees?.advertising,
  ...fields("promotions", "reimbursements", "other", "profit_before_cogs"),
  // Don't name this column "cogs", because imports read that as the cost of one unit.
  cost_of_goods: ({ cogs }) => cogs,
  ...OUTCOME,
  ...fields("missing_cost_units", "roi_pct", "profit_per_unit", "refund_rate_pct", "cogs_coverage_pct"),
};

const ROW: Columns<Partial<ProfitBreakdownRow>> = { ...fields("label", "kind"), ...PRODUCT, ...LINES };

function trend({ account, span, compare, granularity = "day" }: Question) {
  const before = compare === "none" ? null : figuresIn(account, comparedBuckets(span, compare, granularity));
  const rows = bucketed(account, span, granularity).map(({ from, to, figures }, i) => ({
    bucket_start: dayText(from),
    bucket_end: dayText(to),
    ...(from <= account.postedThrough && profitFigures(figures)),
    earlier: before?.[i] && { start: dayText(before[i].from), ...profitFigures(before[i].figures) },
  }));
  return tableOf(rows, {
    ...fields("bucket_start", "bucket_end"),
    ...LINES,
    ...(before && {
      comparison_start: ({ earlier }) => earlier?.start,
      comparison_revenue: ({ earlier }) => earlier?.revenue,
      comparison_net_profit: ({ earlier }) => earlier?.net_profit,
    }),
  });
}

const ALL = Number.POSITIVE_INFINITY;

const TABLES = {
  kpis: (question) =>
    tableOf(
      dashboardOf(question).kpis,
      fields("key", "label", "unit", "value", "previous", "delta_abs", "delta_pct", "status", "note"),
    ),
  trend,
  breakdown: (question) => tableOf(breakdownOf(question).rows, ROW),
  compare: (question) =>
    tableOf(
      comparisonOf(question).items.map(({ label, row }) => row ?? { label }),
      ROW,
    ),
  periods: (question) =>
    tableOf(
      salesOf(question).periods.map(({ label, start, end, ...outcome }) => ({
        ...{ label, start, end },
        ...(hasPostedActivity(outcome) && outcome),
      })),
      { ...fields("label", "start", "end", "revenue"), ...OUTCOME },
    ),
  movers(question) {
    const { gainers, decliners, metric } = salesOf(question, ALL);
    return tableOf([...gainers, ...decliners], {
      ...PRODUCT,
      metric: () => metric,
      ...fields("previous", "current", "delta_abs", "delta_pct"),
    });
  },
  losing: (question) =>
    tableOf(
      salesOf(question).losing.map(({ row, certain }) => ({ ...row, loss_before_costs: certain })),
      { ...PRODUCT, ...fields("loss_before_costs"), ...LINES },
    ),
  missing_costs: (question) =>
    tableOf(salesOf(question).missing_costs, {
      ...PRODUCT,
      ...fields("units_missing_cost", "units_sold", "has_any_lot", "revenue"),
    }),
} satisfies Record<ProfitTable, (question: Question) => ReturnType<typeof tableOf>>;

export const isProfitTable = (name: string): name is ProfitTable => Object.hasOwn(TABLES, name);

export function exportOf(workspace: Workspace, table: ProfitTable, question: Question): Response {
  const { account, span, dimension, currency } = question;
  const { header, rows } = TABLES[table](question);
  const days = spanInName(postedDays(span, account.postedThrough));
  const subject = table === "breakdown" ? `by-${dimension}` : table.replace("_", "-");
  return csv(
    `profit-${subject}-${sellerInName(workspace)}-${days}.csv`,
    [...header, "currency"],
    rows.map((row) => [...row, currency]),
  );
}
