/*
 * Builds the business overview for a period, along with the product rows that its rankings use.
 * Money metrics are evaluated from the period's total figures and compared with an earlier period
 * that is cut to the same posted length. Stock metrics come from a summary of the workspace that
 * doesn't depend on the period, so they have no comparison. Both kinds end up in one list, next to
 * the product rankings, the low stock rows and the fee breakdown.
 */
import type {
  BusinessMetric,
  BusinessOverview,
  ProductProfitRow,
  RankedProduct,
} from "#core/api/records/business.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Account } from "#service/shop/account.ts";
import { formatDay } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { isListed } from "#service/shop/sku.ts";
import { formatCount } from "#shared/format.ts";
import {
  evaluateMeasure,
  evaluatePreviousMeasure,
  getChangePct,
  getComparisonFigures,
  getFiguresBySku,
  getTotalFigures,
  isComparable,
  MEASURES,
  serializeValue,
} from "./figures.ts";
import { getPostedComparisonSpan, type Span } from "./periods.ts";
import { getStockSummary } from "./stock.ts";

/**
 * The keys are the names that the API returns, and their order is the order of the metrics. A key
 * can differ from its measure's name: `amazon_fees` reads `fees_total`.
 */
const MONEY_METRICS = {
  net_profit: MEASURES.net_profit,
  revenue: MEASURES.revenue,
  amazon_fees: MEASURES.fees_total,
  cogs: MEASURES.cogs,
  refunds: MEASURES.refunds,
  advertising: MEASURES.ad_spend,
  margin: MEASURES.margin_pct,
  units: MEASURES.units,
  orders: MEASURES.orders,
  aov: MEASURES.aov,
};

/** Returns the SKUs that were sold or refunded in the period. */
export const getProducts = (account: Account, span: Span): (ProductProfitRow & RankedProduct)[] =>
  getFiguresBySku(account, span)
    .filter(({ figures }) => figures.units > 0 || figures.refunds !== 0)
    .map(({ sku, figures }) => ({
      seller_sku: sku.name,
      asin: sku.asin,
      title: sku.title,
      brand: sku.product?.brand ?? null,
      image: sku.product?.image ?? null,
      units: figures.units,
      revenue: centsToAmount(figures.revenue),
      net_profit: centsToAmount(figures.profit),
      margin_pct: figures.marginPct,
      roi_pct: figures.roiPct,
      return_rate_pct: figures.refundRatePct,
      price: isListed(sku) ? centsToAmount(sku.offer.price) : null,
      available: sku.available,
      currency: sku.marketplace.currency,
    }));

/**
 * The summary describes the stock without regard to a period, so there is no previous value or
 * change to report.
 */
function createStockMetrics({
  valueAtCost,
  uncostedCount,
  kpis,
  activeCount,
  inStock,
  lowStockRows,
  medianDays,
}: ReturnType<typeof getStockSummary>): BusinessMetric[] {
  // Only null counts as unknown. A value of 0, such as no SKUs to reorder, is complete and
  // available.
  const createMetric = (key: string, value: BusinessMetric["value"]): BusinessMetric => ({
    key,
    value,
    previous: null,
    change_pct: null,
    status: value === null ? "unknown" : "complete",
    available: value !== null,
  });
  const inventoryValue = createMetric("inventory_value", valueAtCost);
  // Without any buy cost, the value stays null and the metric unknown. If only some SKUs lack a
  // cost, the value is still available, but it is marked as partial and the note says how many are
  // left out.
  if (valueAtCost === null) inventoryValue.note = "No buy costs recorded yet.";
  else if (uncostedCount > 0) {
    inventoryValue.status = "partial";
    inventoryValue.note = `Leaves out ${formatCount(uncostedCount, "SKU")} without a buy cost.`;
  }
  // `low_stock` counts all low stock rows, while the overview lists at most 20 of them.
  return [
    inventoryValue,
    createMetric("active_listings", activeCount),
    createMetric("in_stock", inStock),
    createMetric("low_stock", lowStockRows.length),
    createMetric("reorder_now", kpis.reorder_now),
    createMetric("days_of_supply", medianDays),
  ];
}

export function getOverview(workspace: Workspace, account: Account, span: Span): BusinessOverview {
  const { currency } = workspace.marketplace;
  // If days 101 to 130 are only posted up to 120, the previous period of 71 to 100 is cut to 71 to
  // 90, so that 20 days are compared with 20.
  const comparison = getPostedComparisonSpan(span, "previous", account.lastPostedDay);
  const currentFigures = getTotalFigures(account, span);
  const previousFigures = getComparisonFigures(account, comparison);
  const stock = getStockSummary(workspace);
  // Products with refunds but no units sold are left out of the ranking. Those with an unknown
  // profit must go too, because `Number(null)` is 0 and would rank them between gains and losses.
  const rankedProducts = sortBy(
    getProducts(account, span).filter(({ units, net_profit }) => Number(units) > 0 && net_profit !== null),
    ({ net_profit }) => Number(net_profit),
    "desc",
  );
  // The change is calculated from the raw values, before they are serialized. `state` is spread
  // last, so its fields win over those set above it.
  const moneyMetrics = Object.entries(MONEY_METRICS).map(([key, measure]): BusinessMetric => {
    const { value, ...state } = evaluateMeasure(measure, currentFigures);
    const previous = evaluatePreviousMeasure(measure, previousFigures, currentFigures).value;
    return {
      key,
      value: serializeValue(measure, value),
      previous: serializeValue(measure, previous),
      change_pct: getChangePct(value, previous),
      available: value !== null,
      ...state,
    };
  });
  // `has_data` is about the account, so it can be true for a period without sales. The two
  // rankings overlap if there are fewer than 20 products: with 12, the top list has ranks 1 to 10
  // and the worst list has ranks 12 down to 3. `previous_start` is left out entirely if the
  // periods can't be compared.
  return {
    has_data: account.hasEverConnected || account.firstPostedDay !== null,
    ledger: account.getSource(span.from, span.to),
    start: formatDay(span.from),
    ...(isComparable(account, comparison) && { previous_start: formatDay(comparison.from) }),
    end: formatDay(span.to),
    posted_through: formatDay(account.lastPostedDay),
    timezone: account.calendar.timeZone,
    currency,
    metrics: [...moneyMetrics, ...createStockMetrics(stock)].map((metric) => ({ ...metric, currency })),
    top_products: rankedProducts.slice(0, 10),
    worst_products: rankedProducts.slice(-10).reverse(),
    low_stock: stock.lowStockRows.slice(0, 20).map((row) => ({
      seller_sku: row.seller_sku,
      asin: row.asin,
      title: row.title,
      available: row.available ?? 0,
      inbound: row.inbound,
      days_of_supply: row.days_left,
    })),
    fee_breakdown: {
      referral: centsToAmount(currentFigures.referral),
      fba_fulfillment: centsToAmount(currentFigures.fulfilment),
      storage: centsToAmount(currentFigures.storage),
      other: centsToAmount(currentFigures.otherFees),
    },
  };
}
