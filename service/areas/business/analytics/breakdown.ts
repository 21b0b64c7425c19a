/*
 * Groups an account's posted amounts by one dimension, such as SKU or brand, into rows of profit
 * figures. The breakdown and the comparison both start from getBreakdownRows, which pairs the sums
 * of each group with its SKUs. The breakdown then searches, sorts and limits the rows, while the
 * comparison picks two to four by key and adds chart points. Sums, SKUs and points must use the
 * same key getter, or a row and its points would cover different SKUs.
 */
import type {
  BreakdownDimension,
  ProfitBreakdown,
  ProfitBreakdownRow,
  ProfitComparison,
  ProfitProduct,
} from "#core/api/records/business-analytics.ts";
import { searchItems, sortByKey } from "#service/kernel/lists.ts";
import { rejectField } from "#service/kernel/refusal.ts";
import { formatDay } from "#service/shop/days.ts";
import type { Sku } from "#service/shop/sku.ts";
import { calculateFigures, type Figures } from "#service/shop/sums.ts";
import { defaultChartStep } from "#ui/money/profit-period.ts";
import { getFiguresBySku, getFiguresByStep, getTotalFigures, toProfitFigures } from "../figures.ts";
import { toTrendPoint } from "./dashboard.ts";
import { getSharedFields, type ProfitQuery } from "./profit-query.ts";

const UNKNOWN = "(unknown)";
const UNATTRIBUTED = "(unattributed)";

type GetName = (sku: Sku) => string | null | undefined;

const NAME_GETTERS: Record<BreakdownDimension, GetName> = {
  sku: ({ name }) => name,
  asin: ({ asin }) => asin,
  category: ({ product }) => product?.category.name,
  brand: ({ product }) => product?.brand,
  channel: ({ channel }) => channel,
  marketplace: ({ marketplace }) => marketplace.name,
};

/**
 * SKUs without a value, such as those without a product, share the "(unknown)" group. That differs
 * from a null key, which stands for amounts that belong to no SKU.
 */
const createKeyGetter = (dimension: BreakdownDimension) => (sku: Sku) =>
  NAME_GETTERS[dimension](sku) ?? UNKNOWN;

export const toProfitProduct = (sku?: Sku): ProfitProduct => ({
  sku: sku?.name ?? null,
  asin: sku?.asin ?? null,
  title: sku?.title ?? null,
  image_url: sku?.product?.image ?? null,
});

function identifyRow(key: string | null): Pick<ProfitBreakdownRow, "kind" | "key" | "label"> {
  if (key === null) return { kind: "unattributed", key: UNATTRIBUTED, label: "Unattributed" };
  if (key === UNKNOWN) return { kind: "unknown", key, label: "Unknown" };
  return { kind: "item", key, label: key };
}

/**
 * Product details come from the first SKU, and only in SKU and ASIN rows, because a brand or
 * category row would otherwise show one arbitrary product.
 */
export function createBreakdownRow(
  dimension: BreakdownDimension,
  key: string | null,
  skus: readonly Sku[],
  figures: Figures,
): ProfitBreakdownRow {
  const identity = identifyRow(key);
  const isProductRow = identity.kind === "item" && (dimension === "sku" || dimension === "asin");
  const shownSku = isProductRow ? skus[0] : undefined;
  return {
    ...identity,
    ...toProfitProduct(shownSku),
    // An ASIN can have several SKUs, so don't name just one of them.
    ...(skus.length > 1 && { sku: null }),
    brand: shownSku?.product?.brand ?? null,
    category: shownSku?.product?.category.name ?? null,
    sku_count: skus.length,
    ...toProfitFigures(figures),
  };
}

function getBreakdownRows({ account, span, dimension }: ProfitQuery): ProfitBreakdownRow[] {
  const getKey = createKeyGetter(dimension);
  // Must cover the same span as groupSums below, because the lookup by key asserts that each group
  // with a key has posted SKUs.
  const postedSkus = getFiguresBySku(account, span).map(({ sku }) => sku);
  const skusByKey = Map.groupBy(postedSkus, getKey);
  return [...account.groupSums(span.from, span.to, getKey)].map(([key, sums]) => {
    // Account-level amounts have no key and no SKUs.
    const skus = key === null ? [] : skusByKey.get(key)!;
    return createBreakdownRow(dimension, key, skus, calculateFigures(sums));
  });
}

const NUMERIC_FIELDS = [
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

/**
 * Number makes amounts held as text sort by size, so "9.50" comes before "10.00". A missing figure
 * becomes NaN, which keeps it distinct from a real zero.
 */
const SORT_GETTERS: Record<string, (row: ProfitBreakdownRow) => string | number> = {
  label: ({ label }) => label,
  fees: ({ fees }) => Number(fees.total),
  ...Object.fromEntries(
    NUMERIC_FIELDS.map((key) => [key, (row: ProfitBreakdownRow) => Number(row[key] ?? Number.NaN)]),
  ),
};

/** Returns all rows, unless the request sets a limit. Account-level amounts are always included, as the last row. */
export function getBreakdown(query: ProfitQuery): ProfitBreakdown {
  const { account, span, q, sort, order, limit = Number.POSITIVE_INFINITY } = query;
  const matchingRows = searchItems(getBreakdownRows(query), q, (row) => [
    row.label,
    row.sku,
    row.asin,
    row.title,
    row.brand,
    row.category,
  ]);
  // Account-level rows are set aside so that sorting can't move them and the limit can't cut them.
  // With a limit of 25 and one such row, the result has 24 items and that row.
  const accountRows = matchingRows.filter(({ kind }) => kind === "unattributed");
  const itemRows = matchingRows.filter(({ kind }) => kind !== "unattributed");
  const sortedRows = sortByKey(itemRows, SORT_GETTERS, order === "desc" ? `-${sort}` : sort);
  // The totals cover the whole span, whatever the search text, and total_rows counts the matches
  // before the limit is applied.
  return {
    ...getSharedFields(query),
    rows: [...sortedRows.slice(0, limit - accountRows.length), ...accountRows],
    totals: toProfitFigures(getTotalFigures(account, span)),
    total_rows: matchingRows.length,
  };
}

export function getComparison(query: ProfitQuery): ProfitComparison {
  const { account, span, dimension, keys } = query;
  if (keys.length < 2 || keys.length > 4) rejectField("query", "keys", "Compare two to four rows.");
  const rows = getBreakdownRows(query);
  const getKey = createKeyGetter(dimension);
  const step =
    query.granularity ??
    defaultChartStep({ preset: "custom", start: formatDay(span.from), end: formatDay(span.to) });
  // Leave out days that aren't posted yet, because they would look like days without sales.
  const postedSpan = { ...span, to: Math.min(span.to, account.lastPostedDay) };
  return {
    ...getSharedFields(query),
    items: keys.map((key) => {
      // A key without a row isn't refused: row is null, the label falls back to the key, and the
      // points are still calculated.
      const row = rows.find((it) => it.key === key) ?? null;
      const buckets = getFiguresByStep(account, postedSpan, step, (sku) => getKey(sku) === key);
      return { key, label: row?.label ?? key, row, points: buckets.map(toTrendPoint) };
    }),
    notes: [
      "Account-level charges, such as the subscription, aren't included in these figures.",
      "An order with several products is counted for each of them.",
    ],
  };
}
