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
import { createCsvResponse, getWorkspaceSlug } from "#service/kernel/files.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatDay } from "#service/shop/days.ts";
import { getBucketFigures, getFiguresByStep, toProfitFigures } from "../figures.ts";
import { createComparisonBuckets, formatSpanForFilename, getPostedSpan } from "../periods.ts";
import { getBreakdown, getComparison } from "./breakdown.ts";
import { getDashboard } from "./dashboard.ts";
import type { ProfitQuery } from "./profit-query.ts";
import { getSales } from "./sales.ts";

/**
 * Maps each column header to the function that reads its cell. The order of the keys is the order
 * of the columns in the file.
 */
type Columns<Row> = Record<string, (row: Row) => CsvValue>;

/**
 * The header and the cells come from the same object, so they stay aligned. A field that a row
 * lacks gives an undefined cell.
 */
const createTable = <Row>(rows: readonly Row[], columns: Columns<Row>) => ({
  header: Object.keys(columns),
  rows: rows.map((row) => Object.values(columns).map((getCell) => getCell(row))),
});

/** Creates columns that are named after their fields. */
const createFieldColumns = <const Name extends string>(
  ...names: Name[]
): Columns<{ [Field in Name]?: CsvValue }> =>
  Object.fromEntries(names.map((name) => [name, (row) => row[name]]));

const PRODUCT_COLUMNS: Columns<Partial<ProfitProduct>> = createFieldColumns("sku", "asin", "title");

const OUTCOME_COLUMNS: Columns<Partial<ProfitOutcome>> = createFieldColumns(
  "net_profit",
  "net_profit_partial",
  "margin_pct",
  "units",
  "orders",
  "cogs_complete",
);

const AMOUNT_COLUMNS: Columns<Partial<ProfitFigures>> = {
  ...createFieldColumns("revenue", "refunds"),
  // A row can lack all amounts, for example a bucket that isn't posted yet, so fees may be
  // undefined.
  fees: ({ fees }) => fees?.total,
  advertising: ({ fees }) => fees?.advertising,
  ...createFieldColumns("promotions", "reimbursements", "other", "profit_before_cogs"),
  // Don't name this column "cogs", because imports read that as the cost of one unit.
  cost_of_goods: ({ cogs }) => cogs,
  ...OUTCOME_COLUMNS,
  ...createFieldColumns(
    "missing_cost_units",
    "roi_pct",
    "profit_per_unit",
    "refund_rate_pct",
    "cogs_coverage_pct",
  ),
};

const ROW_COLUMNS: Columns<Partial<ProfitBreakdownRow>> = {
  ...createFieldColumns("label", "kind"),
  ...PRODUCT_COLUMNS,
  ...AMOUNT_COLUMNS,
};

function createTrendTable({ account, span, compare, granularity = "day" }: ProfitQuery) {
  const comparisonBuckets =
    compare === "none"
      ? null
      : getBucketFigures(account, createComparisonBuckets(span, compare, granularity));
  // Buckets that start after the last posted day keep their dates but get no amounts, because
  // zeros would read as a time without sales. Comparison buckets are matched by position, the
  // first with the first, and if there are fewer of them, the later rows have no comparison.
  const rows = getFiguresByStep(account, span, granularity).map(({ from, to, figures }, i) => ({
    bucket_start: formatDay(from),
    bucket_end: formatDay(to),
    ...(from <= account.lastPostedDay && toProfitFigures(figures)),
    comparison: comparisonBuckets?.[i] && {
      start: formatDay(comparisonBuckets[i].from),
      ...toProfitFigures(comparisonBuckets[i].figures),
    },
  }));
  return createTable(rows, {
    ...createFieldColumns("bucket_start", "bucket_end"),
    ...AMOUNT_COLUMNS,
    ...(comparisonBuckets && {
      comparison_start: ({ comparison }) => comparison?.start,
      comparison_revenue: ({ comparison }) => comparison?.revenue,
      comparison_net_profit: ({ comparison }) => comparison?.net_profit,
    }),
  });
}

const NO_LIMIT = Number.POSITIVE_INFINITY;

/**
 * The satisfies clause makes the compiler demand a builder for each ProfitTable, and isProfitTable
 * checks requested names against the same object.
 */
const TABLE_BUILDERS = {
  kpis: (query) =>
    createTable(
      getDashboard(query).kpis,
      createFieldColumns(
        "key",
        "label",
        "unit",
        "value",
        "previous",
        "delta_abs",
        "delta_pct",
        "status",
        "note",
      ),
    ),
  trend: createTrendTable,
  breakdown: (query) => createTable(getBreakdown(query).rows, ROW_COLUMNS),
  // A compared key without a row still gets a line, with only its label filled in.
  compare: (query) =>
    createTable(
      getComparison(query).items.map(({ label, row }) => row ?? { label }),
      ROW_COLUMNS,
    ),
  // A period without posted activity keeps its label and dates, but its figures are left out.
  periods: (query) =>
    createTable(
      getSales(query).periods.map(({ label, start, end, ...outcome }) => ({
        label,
        start,
        end,
        ...(hasPostedActivity(outcome) && outcome),
      })),
      { ...createFieldColumns("label", "start", "end", "revenue"), ...OUTCOME_COLUMNS },
    ),
  // Gainers come first, then decliners, in one table. NO_LIMIT keeps the lists from being cut
  // short, and each line repeats the metric because the previous and current columns don't say
  // what they measure.
  movers(query) {
    const { gainers, decliners, metric } = getSales(query, NO_LIMIT);
    return createTable([...gainers, ...decliners], {
      ...PRODUCT_COLUMNS,
      metric: () => metric,
      ...createFieldColumns("previous", "current", "delta_abs", "delta_pct"),
    });
  },
  losing: (query) =>
    createTable(
      getSales(query).losing.map(({ row, certain }) => ({ ...row, loss_before_costs: certain })),
      { ...PRODUCT_COLUMNS, ...createFieldColumns("loss_before_costs"), ...AMOUNT_COLUMNS },
    ),
  missing_costs: (query) =>
    createTable(getSales(query).missing_costs, {
      ...PRODUCT_COLUMNS,
      ...createFieldColumns("units_missing_cost", "units_sold", "has_any_lot", "revenue"),
    }),
} satisfies Record<ProfitTable, (query: ProfitQuery) => ReturnType<typeof createTable>>;

/**
 * Object.hasOwn ignores inherited names, so "toString" doesn't pass as a table.
 */
export const isProfitTable = (name: string): name is ProfitTable => Object.hasOwn(TABLE_BUILDERS, name);

/**
 * Adds the currency as the last cell of each line, because the amounts don't name one themselves.
 */
export function createExport(workspace: Workspace, table: ProfitTable, query: ProfitQuery): Response {
  const { account, span, dimension, currency } = query;
  const { header, rows } = TABLE_BUILDERS[table](query);
  // The dates in the file name come from the posted span, so that the name doesn't promise days
  // without amounts.
  const dateRange = formatSpanForFilename(getPostedSpan(span, account.lastPostedDay));
  // A breakdown by brand becomes "by-brand", and missing_costs becomes "missing-costs". Only the
  // first underscore is replaced, which is enough as long as no table name has two.
  const subject = table === "breakdown" ? `by-${dimension}` : table.replace("_", "-");
  return createCsvResponse(
    `profit-${subject}-${getWorkspaceSlug(workspace)}-${dateRange}.csv`,
    [...header, "currency"],
    rows.map((row) => [...row, currency]),
  );
}
