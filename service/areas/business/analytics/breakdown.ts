import type {
  BreakdownDimension,
  ProfitBreakdown,
  ProfitBreakdownRow,
  ProfitComparison,
  ProfitProduct,
} from "#core/api/records/business-analytics.ts";
import { searched, sortedByKey } from "#service/kernel/lists.ts";
import { refuseField } from "#service/kernel/refusal.ts";
import { dayText } from "#service/shop/days.ts";
import type { Sku } from "#service/shop/sku.ts";
import { type Figures, figuresOf } from "#service/shop/sums.ts";
import { defaultChartStep } from "#ui/money/profit-period.ts";
import { bucketed, profitFigures, totalOf } from "../figures.ts";
import { pointOf } from "./dashboard.ts";
import { frameOf, type Question } from "./question.ts";

const UNKNOWN = "(unknown)";
const UNATTRIBUTED = "(unattributed)";

type NameOf = (sku: Sku) => string | null | undefined;

const NAMES: Record<BreakdownDimension, NameOf> = {
  sku: ({ sku }) => sku,
  asin: ({ asin }) => asin,
  category: ({ product }) => product?.category.name,
  brand: ({ product }) => product?.brand,
  channel: ({ channel }) => channel,
  marketplace: ({ marketplace }) => marketplace.name,
};

const keyIn = (dimension: BreakdownDimension) => (sku: Sku) => NAMES[dimension](sku) ?? UNKNOWN;

export const productOf = (sku?: Sku): ProfitProduct => ({
  sku: sku?.sku ?? null,
  asin: sku?.asin ?? null,
  title: sku?.title ?? null,
  image_url: sku?.product?.image ?? null,
});

export function rowOf(
  dimension: BreakdownDimension,
  key: string | null,
  skus: readonly Sku[],
  figures: Figures,
): ProfitBreakdownRow {
  const kind = key === null ? "unattributed" : key === UNKNOWN ? "unknown" : "item";
  const shown = kind === "item" && (dimension === "sku" || dimension === "asin") ? skus[0] : undefined;
  return {
    kind,
    key: key ?? UNATTRIBUTED,
    label: key === null ? "Unattributed" : key === UNKNOWN ? "Unknown" : key,
    ...productOf(shown),
    ...(skus.length > 1 && { sku: null }),
    brand: shown?.product?.brand ?? null,
    category: shown?.product?.category.name ?? null,
    sku_count: skus.length,
    ...profitFigures(figures),
  };
}

function rowsOf({ account, span, dimension }: Question): ProfitBreakdownRow[] {
  const keyOf = keyIn(dimension);
  const posted = account.grouped(span.from, span.to, (sku) => ({ sku, key: keyOf(sku) }));
  const members = Map.groupBy(posted.keys(), (it) => it?.key);
  return [...account.grouped(span.from, span.to, keyOf)].map(([key, sums]) => {
    const skus = new Set(members.get(key ?? undefined)?.flatMap((it) => it?.sku ?? []));
    return rowOf(dimension, key, [...skus], figuresOf(sums));
  });
}

const FIGURES = [
  "revenue",
  "units",
  "orders",
  "net_profit",
  "margin_pct",
  "roi_pct",
  "profit_per_unit",
  "refund_rate_pct",
  "cogs_coverage_pct",
] as const;

const SORTS: Record<string, (row: ProfitBreakdownRow) => string | number> = {
  label: ({ label }) => label,
  fees: ({ fees }) => Number(fees.total),
  ...Object.fromEntries(
    FIGURES.map((key) => [key, (row: ProfitBreakdownRow) => Number(row[key] ?? Number.NaN)]),
  ),
};

/** Returns all rows, unless the request sets a limit. Account-level amounts are always included, as the last row. */
export function breakdownOf(question: Question): ProfitBreakdown {
  const { account, span, q, sort, order, limit = Number.POSITIVE_INFINITY } = question;
  const found = searched(rowsOf(question), q, (row) => [
    row.label,
    row.sku,
    row.asin,
    row.title,
    row.brand,
    row.category,
  ]);
  const { own = [], items = [] } = Object.groupBy(found, ({ kind }) =>
    kind === "unattributed" ? "own" : "items",
  );
  const ranked = sortedByKey(items, SORTS, order === "desc" ? `-${sort}` : sort);
  return {
    ...frameOf(question),
    rows: [...ranked.slice(0, limit - own.length), ...own],
    totals: profitFigures(totalOf(account, span)),
    total_rows: found.length,
  };
}

export function comparisonOf(question: Question): ProfitComparison {
  const { account, span, dimension, keys } = question;
  if (keys.length < 2 || keys.length > 4) refuseField("query", "keys", "Compare two to four rows.");
  const rows = rowsOf(question);
  const keyOf = keyIn(dimension);
  const step =
    question.granularity ??
    defaultChartStep({ preset: "custom", start: dayText(span.from), end: dayText(span.to) });
  // Leave out days that aren't posted yet, because they would look like days without sales.
  const posted = { ...span, to: Math.min(span.to, account.postedThrough) };
  return {
    ...frameOf(question),
    items: keys.map((key) => {
      const row = rows.find((it) => it.key === key) ?? null;
      const points = bucketed(account, posted, step, (...sent) => keyOf(...sent) === key).map(pointOf);
      return { key, label: row?.label ?? key, row, points };
    }),
    notes: [
      "Account-level charges, such as the subscription, aren't included in these figures.",
      "An order with several products is counted for each of them.",
    ],
  };
}
