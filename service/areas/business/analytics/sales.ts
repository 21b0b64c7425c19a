import type { MoverMetric, ProfitMover, ProfitSales } from "#core/api/records/business-analytics.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { centsToAmount } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import type { Figures } from "#service/shop/sums.ts";
import {
  getChangePct,
  getFiguresBySku,
  getTotalFigures,
  MEASURES,
  serializeValue,
  toProfitOutcome,
} from "../figures.ts";
import {
  getPostedComparisonSpan,
  getPostedSpan,
  type Preset,
  resolveSpan,
  type Span,
  toLabelledComparison,
  toLabelledPeriod,
} from "../periods.ts";
import { createBreakdownRow, toProfitProduct } from "./breakdown.ts";
import { getSharedFields, type ProfitQuery } from "./profit-query.ts";

const SALES_PERIODS: Preset[] = ["today", "yesterday", "7d", "30d", "90d", "mtd", "qtd", "ytd", "last_year"];

const METRIC_GETTERS: Record<MoverMetric, (figures: Figures) => number | null> = {
  revenue: ({ revenue }) => revenue,
  net_profit: ({ profit }) => profit,
  units: ({ units }) => units,
};

function getMovers({ account, span, metric }: ProfitQuery, comparison: Span, limit: number) {
  const getValues = (period: Span) =>
    new Map(
      getFiguresBySku(account, period).map(({ sku, figures }) => [sku, METRIC_GETTERS[metric](figures)]),
    );
  const [currentValues, previousValues] = [getValues(span), getValues(comparison)];
  const getValue = (values: typeof currentValues, sku: Sku) =>
    values.has(sku) ? (values.get(sku) ?? null) : 0;
  // Leave out all products if Amazon hasn't posted anything in the period yet. Otherwise, every product would seem to
  // have dropped.
  const skus =
    span.from > account.lastPostedDay
      ? []
      : [...new Set([...currentValues.keys(), ...previousValues.keys()])];
  const changes = skus.flatMap((sku) => {
    const [current, previous] = [getValue(currentValues, sku), getValue(previousValues, sku)];
    return current === null || previous === null
      ? []
      : { sku, current, previous, change: current - previous };
  });
  const rankMovers = (sign: 1 | -1) =>
    sortBy(
      changes.filter(({ change }) => change * sign > 0),
      ({ change }) => -sign * change,
    )
      .slice(0, limit)
      .map(
        ({ sku, current, previous, change }): ProfitMover => ({
          key: sku.name,
          label: sku.name,
          ...toProfitProduct(sku),
          previous: serializeValue(MEASURES[metric], previous),
          current: serializeValue(MEASURES[metric], current),
          delta_abs: serializeValue(MEASURES[metric], change),
          delta_pct: getChangePct(current, previous),
        }),
      );
  return { gainers: rankMovers(1), decliners: rankMovers(-1), movers_excluded: skus.length - changes.length };
}

export function getSales(query: ProfitQuery, limit = query.limit ?? 10): ProfitSales {
  const { account, span, compare, metric } = query;
  const comparison = getPostedComparisonSpan(
    span,
    compare === "none" ? "previous" : compare,
    account.lastPostedDay,
  );
  const products = getFiguresBySku(account, span);
  const losingProducts = products.filter(({ figures }) => (figures.profit ?? figures.posted) < 0);
  const uncostedProducts = products.filter(({ figures }) => figures.unitsWithoutCost > 0);
  return {
    ...getSharedFields(query),
    metric,
    comparison: toLabelledComparison(comparison, account.firstPostedDay),
    periods: SALES_PERIODS.map((preset) => {
      const presetSpan = resolveSpan({ period: preset }, account.today);
      const postedSpan = getPostedSpan(presetSpan, account.lastPostedDay);
      return {
        preset,
        ...toLabelledPeriod(postedSpan),
        ...toProfitOutcome(getTotalFigures(account, presetSpan)),
      };
    }),
    ...getMovers(query, comparison, limit),
    losing: sortBy(losingProducts, ({ figures }) => figures.profit ?? figures.posted).map(
      ({ sku, figures }) => ({
        row: createBreakdownRow("sku", sku.name, [sku], figures),
        certain: figures.posted < 0,
      }),
    ),
    missing_costs: sortBy(uncostedProducts, ({ figures }) => figures.unitsWithoutCost, "desc").map(
      ({ sku, figures }) => ({
        ...toProfitProduct(sku),
        sku: sku.name,
        units_missing_cost: figures.unitsWithoutCost,
        units_sold: figures.units,
        has_any_lot:
          sku.lots.some(({ day }) => day <= span.to) &&
          !account.getStock(sku).remainingLots.some(({ day }) => day <= span.to),
        revenue: centsToAmount(figures.revenue),
      }),
    ),
  };
}
