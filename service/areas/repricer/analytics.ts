import { z } from "zod";
import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { periodFields, spanOf } from "#service/areas/business/periods.ts";
import { dayOf, iso } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Context } from "#service/kernel/route.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, type Day, dayText } from "#service/shop/days.ts";
import { type Cents, money, percent } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import { addUp, figuresOf, type Sums } from "#service/shop/sums.ts";
import { formatCurrency } from "#shared/format.ts";
import { type Listing, listingsOf, stockStatusOf, wasInStock } from "./listings.ts";
import {
  changePctOf,
  decisionRecord,
  decisionsOf,
  lastChangeAt,
  priceHistoryOf,
  talliesOf,
  wasApplied,
} from "./pricing/log.ts";
import { isObserved, toBeatOn } from "./pricing/market.ts";

const LONGEST = { days: 1099, words: "three years" };
const MOST_PRODUCTS = 100;

const analyticsQuery = periodFields.extend({
  channel: z.enum(["amazon", "walmart"]).optional(),
  marketplace_id: z.string().optional(),
});

const noActivity = () => ({ decisions: 0, updates: 0, changePct: 0, observed: 0, held: 0 });
type Activity = ReturnType<typeof noActivity>;

/**
 * Adds a listing's decisions and its days with the Buy Box to the tallies that `talliesOn` returns for each day.
 * Returns the period's decisions that are still in the log.
 */
function countActivity(
  listing: Listing,
  [from, to]: [Day, Day],
  now: number,
  talliesOn: (day: Day) => Activity[],
) {
  const { dayAt, endOf } = calendarOf(listing.workspace);
  const decisions = decisionsOf(listing).filter(({ at }) => dayAt(at) >= from && dayAt(at) <= to);
  for (const decision of decisions)
    for (const tally of talliesOn(dayAt(decision.at))) {
      tally.decisions++;
      if (!wasApplied(decision)) continue;
      tally.updates++;
      tally.changePct += changePctOf(decision);
    }
  for (const dropped of talliesOf(listing).filter(({ day }) => day >= from && day <= to))
    for (const tally of talliesOn(dropped.day)) {
      tally.decisions += dropped.decisions;
      tally.updates += dropped.updates;
      tally.changePct += dropped.changePct;
    }
  if (!isObserved(listing)) return decisions;
  const priceAt = priceHistoryOf(listing);
  for (let day = Math.max(from, dayAt(listing.settings.addedAt)); day <= Math.min(to, dayAt(now)); day++) {
    // Skip days without stock, because the listing couldn't have the Buy Box at any price.
    if (!wasInStock(listing, day)) continue;
    // Compare prices at the end of the marketplace's day. Market data uses UTC days, so look up the UTC day at that
    // time.
    const at = Math.min(endOf(day), now);
    const held = priceAt(at) < toBeatOn(listing, dayOf(at));
    for (const tally of talliesOn(day)) {
      tally.observed++;
      if (held) tally.held++;
    }
  }
  return decisions;
}

function resultsOf(sums: Sums, { updates, observed, held }: Activity) {
  const { lines, revenue, fees, profit, cost, withoutCost, units, roiPct } = figuresOf(sums);
  const posted = <Value>(value: Value) => (lines > 0 ? value : null);
  return {
    revenue: posted(money(revenue)),
    net_profit: posted(money(profit)),
    fees: posted(money(-fees)),
    cogs: withoutCost > 0 ? null : posted(money(cost)),
    units: posted(units),
    roi_pct: roiPct,
    buy_box_pct: percent(held, observed),
    price_updates: updates,
  };
}

export function analyticsOf({ workspace, query, now }: Context): RepricerAnalytics {
  const asked = query(analyticsQuery);
  const account = accountOf(workspace);
  const { from, to } = spanOf(asked, account.today, "query", LONGEST);
  const managed = listingsOf(workspace).filter(
    ({ settings, marketplaceId }) =>
      (asked.channel ?? settings.channel) === settings.channel &&
      (asked.marketplace_id ?? marketplaceId) === marketplaceId,
  );
  const repriced = managed.filter((it) => it.settings.enabled || lastChangeAt(it) !== null);
  // If no listing has been repriced yet, include all of them as a baseline.
  const listings = repriced.length > 0 ? repriced : managed;

  const inView = new Set<Sku | null>(listings.map(({ own }) => own));
  const daily = account.daily(from, to, (sku) => inView.has(sku));
  const bySku = account.grouped(from, to, (sku) => sku);
  const total = noActivity();
  const days = daily.map(noActivity);
  const rows = listings.map((listing) => {
    const activity = noActivity();
    const decisions = countActivity(listing, [from, to], now, (day) => [total, activity, days[day - from]!]);
    return { listing, activity, decisions, sums: (listing.own && bySku.get(listing.own)) ?? addUp([]) };
  });
  const sold = sorted(
    rows.filter(({ sums }) => sums.units > 0),
    ({ sums }) => sums.revenue,
    "desc",
  );
  const priced = rows.flatMap(({ listing, decisions }) =>
    decisions.flatMap((decision) => (decision.price === null ? [] : { decision, listing })),
  );
  const sums = addUp(daily);
  const { revenue, fees, posted, marginPct } = figuresOf(sums);
  const neitherSaleNorFee = posted - revenue - fees;
  const inMoney = (cents: Cents) => formatCurrency(cents / 100, workspace.marketplace.currency);
  const leftOut = account.total(from, to).revenue - revenue;
  const stock = Object.entries(Object.groupBy(listings, stockStatusOf));

  return {
    start: dayText(from),
    end: dayText(to),
    posted_through: dayText(account.postedThrough),
    totals: {
      ...resultsOf(sums, total),
      skus_missing_cost: sold.filter((row) => row.sums.withoutCost > 0).length,
      decisions: total.decisions,
      margin_pct: marginPct,
    },
    series: days.map((activity, i) => {
      const { revenue, net_profit, price_updates, buy_box_pct } = resultsOf(daily[i]!, activity);
      const { decisions, changePct, updates } = activity;
      return {
        day: dayText(from + i),
        revenue,
        profit: net_profit,
        price_updates,
        decisions,
        buy_box_pct,
        avg_price_change_pct: percent(changePct / 100, updates),
      };
    }),
    products: sold
      .slice(0, MOST_PRODUCTS)
      .map(({ listing: { settings, title, itemId, currency }, sums, activity }) => ({
        ...resultsOf(sums, activity),
        settings_id: settings.id,
        title,
        sku: settings.sku,
        asin: itemId,
        currency,
        refunds: money(-sums.refunds),
      })),
    activity: sorted(priced, ({ decision }) => decision.at, "desc")
      .slice(0, 50)
      .map(({ decision, listing: { settings, currency } }) => ({
        ...decisionRecord(decision),
        at: iso(decision.at),
        sku: settings.sku,
        currency,
      })),
    inventory: Object.fromEntries(stock.map(([status, its]) => [status, its.length])),
    notes: [
      repriced.length === 0 &&
        managed.length > 0 &&
        "No SKU has been repriced yet, so these figures cover every SKU in the repricer, as a baseline.",
      leftOut > 0 && `Other SKUs sold for another ${inMoney(leftOut)}, which Profit Analytics includes.`,
      neitherSaleNorFee !== 0 &&
        `Estimated profit also includes refunds, promotions, advertising, FBM postage and reimbursements, in total ${inMoney(neitherSaleNorFee)}.`,
      "Estimated profit doesn't include charges that don't belong to a SKU.",
      sums.storage !== 0 && "A month's storage fees count on the day that Amazon bills them.",
      sold.length > MOST_PRODUCTS &&
        `Products lists the ${MOST_PRODUCTS} SKUs with the most revenue. The results include all ${sold.length.toLocaleString("en-US")}.`,
      "The Buy Box share only counts days in stock.",
      listings.some(({ own }) => !own) &&
        "Walmart sales aren't stored, so Walmart listings only count in the Buy Box share and the activity.",
    ].filter((note) => note !== false),
  };
}
