/*
 * Turns an account's figures and orders into API records: a profit and loss statement, a chart
 * series and a list of recent orders. The statement and the series take a span of days, get their
 * sums in cents from the shared figure functions and convert them to amounts at the end. The order
 * list doesn't use those figures. It reads orders straight from the account, going back from today
 * until it has enough.
 */
import type { AmazonOrder, BusinessSeriesPoint, ProfitAndLoss } from "#core/api/records/business.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import type { Account } from "#service/shop/account.ts";
import { type Day, FIRST_DAY, formatDay } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import type { Order } from "#service/shop/orders.ts";
import { formatDate } from "#shared/format.ts";
import type { ChartStep } from "#ui/money/profit-period.ts";
import { getFiguresByStep, getTotalFigures, MEASURES } from "./figures.ts";
import type { Span } from "./periods.ts";

/**
 * The rate applies to revenue plus refunds and promotions, which carry their own signs. With
 * 10,000 cents of revenue, -1,000 of refunds and -500 of promotions, a day's tax is 8,500 × 0.072
 * = 612 cents.
 */
const TAX_RATE = 0.072;

/**
 * Estimates the sales tax. Amazon doesn't post it, because buyers pay it on top of the price. The tax is rounded per
 * day, so that periods add up.
 */
const estimateTax = (account: Account, span: Span) =>
  getFiguresByStep(account, span, "day").reduce(
    (tax, { figures: { revenue, refunds, promotions } }) =>
      tax + Math.round((revenue + refunds + promotions) * TAX_RATE),
    0,
  );

/** Costs are negative, so each of the two columns adds up to its last line. */
export function getProfitAndLoss(account: Account, span: Span, currency: string): ProfitAndLoss {
  const { from, to } = span;
  const figures = getTotalFigures(account, span);
  // Purchases count as a positive sum here, so they are negated for their own line and subtracted
  // for the cash flow.
  const purchases = account.getPurchaseCosts(from, to);
  // Comparing with today keeps a period that runs into the future from looking incomplete. With
  // days 100 to 130 and today at 110, the note appears if posting ends at 108, but not if it ends
  // at 110.
  const isPartlyPosted = from <= account.lastPostedDay && account.lastPostedDay < Math.min(to, account.today);
  return {
    has_data: figures.lines > 0,
    period_start: formatDay(from),
    period_end: formatDay(to),
    currency,
    ledger: account.getSource(from, to),
    timezone: account.calendar.timeZone,
    units_sold: figures.units,
    units_refunded: figures.refundedUnits,
    cogs_missing_units: figures.unitsWithoutCost,
    revenue: centsToAmount(figures.revenue),
    refunds: centsToAmount(figures.refunds),
    amazon_fees: centsToAmount(figures.fees),
    advertising: centsToAmount(figures.advertising),
    promotions: centsToAmount(figures.promotions),
    reimbursements: centsToAmount(figures.reimbursements),
    other: centsToAmount(figures.other),
    cogs: centsToAmount(-figures.cost),
    accrual_profit: centsToAmount(figures.partialProfit),
    margin_pct: MEASURES.margin_pct.getValue(figures),
    posted_net_movement: centsToAmount(figures.cash),
    net_settlement_cash: centsToAmount(figures.cash),
    payouts: centsToAmount(account.getPayoutTotal(from, to)),
    inventory_purchases: centsToAmount(-purchases),
    cash_flow: centsToAmount(figures.cash - purchases),
    // The tax is unknown if there are uploaded reports, because they don't include it.
    tax_collected_excluded: account.hasUploadedSales(from, to)
      ? null
      : centsToAmount(estimateTax(account, span)),
    notes: [
      ...(isPartlyPosted
        ? [`Posted up to ${formatDate(formatDay(account.lastPostedDay))}: later days are still missing.`]
        : []),
      "Cash flow is the net amount posted minus what you spent on stock. Deposits are shown separately and aren't added, because they pay out settlements that cover other days.",
      "Refunds don't reduce the cost of goods.",
    ],
  };
}

/**
 * Here `cogs` keeps the sign of `figures.cost`, whereas the statement negates it.
 */
export const getSeries = (account: Account, span: Span, step: ChartStep): BusinessSeriesPoint[] =>
  getFiguresByStep(account, span, step).map(({ from, figures }) => ({
    bucket: formatDay(from),
    revenue: centsToAmount(figures.revenue),
    refunds: centsToAmount(figures.refunds),
    fees: centsToAmount(figures.fees),
    advertising: centsToAmount(figures.advertising),
    cogs: centsToAmount(figures.cost),
    profit: centsToAmount(figures.profit),
    profit_partial: centsToAmount(figures.partialProfit),
    units: figures.units,
  }));

/**
 * A cancellation wins over the day, so an order cancelled today is "Canceled", not "Pending".
 */
function getOrderStatus({ day, cancelled }: Order, today: Day): string {
  if (cancelled) return "Canceled";
  return day === today ? "Pending" : "Shipped";
}

/** Returns the latest orders, newest first. */
export function getLatestOrders(account: Account, syncedAt: string | null, limit: number): AmazonOrder[] {
  // Pending orders go first and count towards the limit. Without a sync time, the list starts
  // empty.
  const orders: Order[] = syncedAt ? account.getPendingOrders(Date.parse(syncedAt)) : [];
  // Each step covers seven days without overlap: from day 1000 it reads 994 to 1000, then 987 to
  // 993. `FIRST_DAY` ends the loop for accounts with few orders.
  for (let weekEnd = account.today; weekEnd >= FIRST_DAY && orders.length < limit; weekEnd -= 7) {
    orders.push(...account.getOrders(weekEnd - 6, weekEnd));
  }
  // A whole week is added at once, so the list can exceed the limit until it is cut here. Nothing
  // is sorted, so the result relies on the order in which the account returns each week.
  return orders.slice(0, limit).map((order) => ({
    amazon_order_id: order.id,
    purchase_date: toIsoString(order.at),
    status: getOrderStatus(order, account.today),
    fulfillment_channel: order.channel,
    items: order.items.map(({ sku, units }, i) => ({
      order_item_id: `${order.id}-${i + 1}`,
      quantity: units,
      asin: sku.asin,
      seller_sku: sku.name,
    })),
    order_total: order.cancelled ? null : order.total / 100,
    currency: order.items[0]?.sku.marketplace.currency ?? null,
  }));
}
