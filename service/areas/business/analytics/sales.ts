/*
 * Builds the sales answer of the profit analytics: totals for a fixed set of periods, the products
 * whose metric rose or dropped the most, the products that lose money, and those sold without a
 * buy cost. The query's span drives the product lists, while the fixed periods are resolved from
 * the account's current day. Figures are gathered per SKU and compared as raw numbers, with money
 * in cents, and are only turned into response values when the rows are built.
 */
import type { MoverMetric, ProfitMover, ProfitSales } from "#core/api/records/business-analytics.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Account } from "#service/shop/account.ts";
import type { Day } from "#service/shop/days.ts";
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

/**
 * `profit` can be null, unlike the partial profit that `MEASURES.net_profit` reads. A product
 * whose profit is unknown is therefore left out of the ranking, instead of being ranked by an
 * overstated amount.
 */
const METRIC_GETTERS: Record<MoverMetric, (figures: Figures) => number | null> = {
  revenue: ({ revenue }) => revenue,
  net_profit: ({ profit }) => profit,
  units: ({ units }) => units,
};

/**
 * Holds known values only, in the metric's own unit: cents for revenue and net profit, a count for
 * units.
 */
interface ProductChange {
  sku: Sku;
  current: number;
  previous: number;
  change: number;
}

/** Returns 0 for a product without postings in the period, and null if its value is unknown. */
function getValue(valueBySku: ReadonlyMap<Sku, number | null>, sku: Sku): number | null {
  // `??` would be wrong here, because it would also turn an unknown value (null) into 0.
  const value = valueBySku.get(sku);
  return value === undefined ? 0 : value;
}

/**
 * Compares each product's metric in the two periods. Products with an unknown value in either period are counted, but
 * not compared.
 */
function compareProducts({ account, span, metric }: ProfitQuery, comparison: Span) {
  const changes: ProductChange[] = [];
  let unknownCount = 0;
  // If Amazon hasn't posted anything in the period yet, every product would seem to have dropped.
  if (span.from > account.lastPostedDay) return { changes, unknownCount };

  const getValueBySku = (period: Span) =>
    new Map(
      getFiguresBySku(account, period).map(({ sku, figures }) => [sku, METRIC_GETTERS[metric](figures)]),
    );
  const currentValues = getValueBySku(span);
  const previousValues = getValueBySku(comparison);
  // Joins the SKUs of both periods, so a product that only sold earlier counts as a drop to 0.
  // With 500 before and nothing now, its change is -500.
  for (const sku of new Set([...currentValues.keys(), ...previousValues.keys()])) {
    const current = getValue(currentValues, sku);
    const previous = getValue(previousValues, sku);
    if (current === null || previous === null) unknownCount++;
    else changes.push({ sku, current, previous, change: current - previous });
  }
  return { changes, unknownCount };
}

function toMover({ sku, current, previous, change }: ProductChange, metric: MoverMetric): ProfitMover {
  const measure = MEASURES[metric];
  return {
    key: sku.name,
    label: sku.name,
    ...toProfitProduct(sku),
    previous: serializeValue(measure, previous),
    current: serializeValue(measure, current),
    delta_abs: serializeValue(measure, change),
    delta_pct: getChangePct(current, previous),
  };
}

/**
 * The limit applies to gainers and decliners separately. Products without a change are in neither
 * list.
 */
function getMovers(query: ProfitQuery, comparison: Span, limit: number) {
  const { changes, unknownCount } = compareProducts(query, comparison);
  const gains = changes.filter(({ change }) => change > 0);
  const drops = changes.filter(({ change }) => change < 0);
  const toMovers = (sortedChanges: ProductChange[]) =>
    sortedChanges.slice(0, limit).map((it) => toMover(it, query.metric));
  return {
    gainers: toMovers(sortBy(gains, ({ change }) => change, "desc")),
    decliners: toMovers(sortBy(drops, ({ change }) => change)),
    movers_excluded: unknownCount,
  };
}

/** Whether the product had buy costs by that day, but earlier sales have used them up. */
function hasUsedUpCosts(account: Account, sku: Sku, lastDay: Day): boolean {
  const isBought = ({ day }: { day: Day }) => day <= lastDay;
  // Both checks use the same last day, so a lot bought later neither counts as a former cost nor
  // as remaining stock.
  return sku.lots.some(isBought) && !account.getStock(sku).remainingLots.some(isBought);
}

/** Returns the profit. If it's unknown, returns the profit before buy costs. */
const getKnownProfit = ({ figures }: { figures: Figures }) => figures.profit ?? figures.posted;

/**
 * The limit only shortens the movers. Losing products and missing costs are returned in full.
 */
export function getSales(query: ProfitQuery, limit = query.limit ?? 10): ProfitSales {
  const { account, span, compare, metric } = query;
  // Movers can't be calculated without a second period, so "none" falls back to the previous one.
  const comparison = getPostedComparisonSpan(
    span,
    compare === "none" ? "previous" : compare,
    account.lastPostedDay,
  );
  const products = getFiguresBySku(account, span);
  const losingProducts = products.filter((product) => getKnownProfit(product) < 0);
  const uncostedProducts = products.filter(({ figures }) => figures.unitsWithoutCost > 0);
  return {
    ...getSharedFields(query),
    metric,
    comparison: toLabelledComparison(comparison, account.firstPostedDay),
    periods: SALES_PERIODS.map((preset) => {
      // The label uses the span after `getPostedSpan`, but the totals are summed over the whole
      // preset.
      const presetSpan = resolveSpan({ period: preset }, account.today);
      const postedSpan = getPostedSpan(presetSpan, account.lastPostedDay);
      return {
        preset,
        ...toLabelledPeriod(postedSpan),
        ...toProfitOutcome(getTotalFigures(account, presetSpan)),
      };
    }),
    ...getMovers(query, comparison, limit),
    losing: sortBy(losingProducts, getKnownProfit).map(({ sku, figures }) => ({
      row: createBreakdownRow("sku", sku.name, [sku], figures),
      certain: figures.posted < 0,
    })),
    missing_costs: sortBy(uncostedProducts, ({ figures }) => figures.unitsWithoutCost, "desc").map(
      ({ sku, figures }) => ({
        ...toProfitProduct(sku),
        sku: sku.name,
        units_missing_cost: figures.unitsWithoutCost,
        units_sold: figures.units,
        has_any_lot: hasUsedUpCosts(account, sku, span.to),
        revenue: centsToAmount(figures.revenue),
      }),
    ),
  };
}
