import type {
  BusinessMetric,
  BusinessOverview,
  ProductProfitRow,
  RankedProduct,
} from "#core/api/records/business.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Account } from "#service/shop/account.ts";
import { dayText } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import { isListed } from "#service/shop/sku.ts";
import { countOf } from "#shared/format.ts";
import {
  bySku,
  changePct,
  isComparable,
  MEASURES,
  measured,
  measuredBefore,
  totalBefore,
  totalOf,
  written,
} from "./figures.ts";
import { likeForLike, type Span } from "./periods.ts";
import { stockOf } from "./stock.ts";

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
export const productsOf = (account: Account, span: Span): (ProductProfitRow & RankedProduct)[] =>
  bySku(account, span)
    .filter(({ figures }) => figures.units > 0 || figures.refunds !== 0)
    .map(({ sku, figures }) => ({
      seller_sku: sku.sku,
      asin: sku.asin,
      title: sku.title,
      brand: sku.product?.brand ?? null,
      image: sku.product?.image ?? null,
      units: figures.units,
      revenue: money(figures.revenue),
      net_profit: money(figures.profit),
      margin_pct: figures.marginPct,
      roi_pct: figures.roiPct,
      return_rate_pct: figures.refundRatePct,
      price: isListed(sku) ? money(sku.offer.price) : null,
      available: sku.available,
      currency: sku.marketplace.currency,
    }));

function stockMetrics({
  atCost,
  uncosted,
  kpis,
  active,
  inStock,
  short,
  medianDays,
}: ReturnType<typeof stockOf>): BusinessMetric[] {
  const metric = (key: string, value: BusinessMetric["value"]): BusinessMetric => ({
    key,
    value,
    previous: null,
    change_pct: null,
    status: value === null ? "unknown" : "complete",
    available: value !== null,
  });
  return [
    {
      ...metric("inventory_value", atCost),
      ...(atCost === null
        ? { note: "No buy costs recorded yet." }
        : uncosted > 0 && {
            status: "partial",
            note: `Leaves out ${countOf(uncosted, "SKU")} without a buy cost.`,
          }),
    },
    metric("active_listings", active),
    metric("in_stock", inStock),
    metric("low_stock", short.length),
    metric("reorder_now", kpis.reorder_now),
    metric("days_of_supply", medianDays),
  ];
}

export function overviewOf(workspace: Workspace, account: Account, span: Span): BusinessOverview {
  const { currency } = workspace.marketplace;
  const comparison = likeForLike(span, "previous", account.postedThrough);
  const [now, before] = [totalOf(account, span), totalBefore(account, comparison)];
  const stock = stockOf(workspace);
  const ranked = sorted(
    productsOf(account, span).filter(({ units, net_profit }) => Number(units) > 0 && net_profit !== null),
    ({ net_profit }) => Number(net_profit),
    "desc",
  );
  const moneyMetrics = Object.entries(MONEY_METRICS).map(([key, measure]): BusinessMetric => {
    const { value, ...state } = measured(measure, now);
    const previous = measuredBefore(measure, before, now).value;
    return {
      key,
      value: written(measure, value),
      previous: written(measure, previous),
      change_pct: changePct(value, previous),
      available: value !== null,
      ...state,
    };
  });
  return {
    has_data: account.hasBusiness || account.postedSince !== null,
    ledger: account.source(span.from, span.to),
    start: dayText(span.from),
    ...(isComparable(account, comparison) && { previous_start: dayText(comparison.from) }),
    end: dayText(span.to),
    posted_through: dayText(account.postedThrough),
    timezone: account.calendar.timeZone,
    currency,
    metrics: [...moneyMetrics, ...stockMetrics(stock)].map((metric) => ({ ...metric, currency })),
    top_products: ranked.slice(0, 10),
    worst_products: ranked.slice(-10).reverse(),
    low_stock: stock.short.slice(0, 20).map((row) => ({
      seller_sku: row.seller_sku,
      asin: row.asin,
      title: row.title,
      available: row.available ?? 0,
      inbound: row.inbound,
      days_of_supply: row.days_left,
    })),
    fee_breakdown: {
      referral: money(now.referral),
      fba_fulfillment: money(now.fulfilment),
      storage: money(now.storage),
      other: money(now.otherFees),
    },
  };
}
