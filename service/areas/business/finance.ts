import type { AmazonOrder, BusinessSeriesPoint, ProfitAndLoss } from "#core/api/records/business.ts";
import { iso } from "#service/kernel/clock.ts";
import type { Account } from "#service/shop/account.ts";
import { dayText, FIRST_DAY } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import type { Order } from "#service/shop/orders.ts";
import { formatDate } from "#shared/format.ts";
import type { ChartStep } from "#ui/money/profit-period.ts";
import { bucketed, MEASURES, totalOf } from "./figures.ts";
import type { Span } from "./periods.ts";

const TAX_RATE = 0.072;

/**
 * Estimates the sales tax. Amazon doesn't post it, because buyers pay it on top of the price. The tax is rounded per
 * day, so that periods add up.
 */
const taxOf = (account: Account, span: Span) =>
  bucketed(account, span, "day").reduce(
    (tax, { figures: { revenue, refunds, promotions } }) =>
      tax + Math.round((revenue + refunds + promotions) * TAX_RATE),
    0,
  );

/** Costs are negative, so each of the two columns adds up to its last line. */
export function profitAndLossOf(account: Account, span: Span, currency: string): ProfitAndLoss {
  const { from, to } = span;
  const figures = totalOf(account, span);
  const purchases = account.purchases(from, to);
  const isPartlyPosted = from <= account.postedThrough && account.postedThrough < Math.min(to, account.today);
  return {
    has_data: figures.lines > 0,
    period_start: dayText(from),
    period_end: dayText(to),
    currency,
    ledger: account.source(from, to),
    timezone: account.calendar.timeZone,
    units_sold: figures.units,
    units_refunded: figures.refundedUnits,
    cogs_missing_units: figures.withoutCost,
    revenue: money(figures.revenue),
    refunds: money(figures.refunds),
    amazon_fees: money(figures.fees),
    advertising: money(figures.advertising),
    promotions: money(figures.promotions),
    reimbursements: money(figures.reimbursements),
    other: money(figures.other),
    cogs: money(-figures.cost),
    accrual_profit: money(figures.partialProfit),
    margin_pct: MEASURES.margin_pct.of(figures),
    posted_net_movement: money(figures.cash),
    net_settlement_cash: money(figures.cash),
    payouts: money(account.paidOut(from, to)),
    inventory_purchases: money(-purchases),
    cash_flow: money(figures.cash - purchases),
    // The tax is unknown if there are uploaded reports, because they don't include it.
    tax_collected_excluded: account.hasUploadedSales(from, to) ? null : money(taxOf(account, span)),
    notes: [
      ...(isPartlyPosted
        ? [`Posted up to ${formatDate(dayText(account.postedThrough))}: later days are still missing.`]
        : []),
      "Cash flow is the net amount posted minus what you spent on stock. Deposits are shown separately and aren't added, because they pay out settlements that cover other days.",
      "Refunds don't reduce the cost of goods.",
    ],
  };
}

export const seriesOf = (account: Account, span: Span, step: ChartStep): BusinessSeriesPoint[] =>
  bucketed(account, span, step).map(({ from, figures }) => ({
    bucket: dayText(from),
    revenue: money(figures.revenue),
    refunds: money(figures.refunds),
    fees: money(figures.fees),
    advertising: money(figures.advertising),
    cogs: money(figures.cost),
    profit: money(figures.profit),
    profit_partial: money(figures.partialProfit),
    units: figures.units,
  }));

/** Returns the latest orders, newest first. */
export function latestOrders(account: Account, syncedAt: string | null, limit: number): AmazonOrder[] {
  const orders: Order[] = syncedAt ? account.pendingOrders(Date.parse(syncedAt)) : [];
  for (let to = account.today; to >= FIRST_DAY && orders.length < limit; to -= 7) {
    orders.push(...account.orders(to - 6, to));
  }
  return orders.slice(0, limit).map(({ id, day, at, channel, items, total, cancelled }) => ({
    amazon_order_id: id,
    purchase_date: iso(at),
    status: cancelled ? "Canceled" : day === account.today ? "Pending" : "Shipped",
    fulfillment_channel: channel,
    items: items.map(({ sku, units }, i) => ({
      order_item_id: `${id}-${i + 1}`,
      quantity: units,
      asin: sku.asin,
      seller_sku: sku.sku,
    })),
    order_total: cancelled ? null : total / 100,
    currency: items[0]?.sku.marketplace.currency ?? null,
  }));
}
