import { z } from "zod";
import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { periodSchema, resolveSpan } from "#service/areas/business/periods.ts";
import { toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Context } from "#service/kernel/route.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Day, formatDay, getCalendar } from "#service/shop/days.ts";
import { type Cents, centsToAmount, getPercent } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import { addSums, calculateFigures, type Sums } from "#service/shop/sums.ts";
import { formatCurrency } from "#shared/format.ts";
import { getRepricedListings, getStockStatus, type Listing, wasInStock } from "./listings.ts";
import {
  createPriceLookup,
  getChangePercent,
  getDailyTotals,
  getDecisions,
  getLastChangeTime,
  toDecisionRecord,
  wasApplied,
} from "./pricing/log.ts";
import { getPriceToBeat, hasKnownOffers } from "./pricing/market.ts";

const MAX_PERIOD = { days: 1099, label: "three years" };
const MAX_PRODUCTS = 100;

const analyticsQuery = periodSchema.extend({
  channel: z.enum(["amazon", "walmart"]).optional(),
  marketplace_id: z.string().optional(),
});

const createActivityTally = () => ({
  decisions: 0,
  updates: 0,
  changePct: 0,
  observedDays: 0,
  buyBoxDays: 0,
});
type ActivityTally = ReturnType<typeof createActivityTally>;

/**
 * Adds a listing's decisions and its days with the Buy Box to the tallies that `getTallies` returns for each day.
 * Returns the period's decisions that are still in the log.
 */
function countActivity(
  listing: Listing,
  [from, to]: [Day, Day],
  now: number,
  getTallies: (day: Day) => ActivityTally[],
) {
  const { getDayAt, endOf } = getCalendar(listing.workspace);
  const decisions = getDecisions(listing).filter(({ at }) => getDayAt(at) >= from && getDayAt(at) <= to);
  for (const decision of decisions)
    for (const tally of getTallies(getDayAt(decision.at))) {
      tally.decisions++;
      if (!wasApplied(decision)) continue;
      tally.updates++;
      tally.changePct += getChangePercent(decision);
    }
  for (const dailyTotal of getDailyTotals(listing).filter(({ day }) => day >= from && day <= to))
    for (const tally of getTallies(dailyTotal.day)) {
      tally.decisions += dailyTotal.decisions;
      tally.updates += dailyTotal.updates;
      tally.changePct += dailyTotal.changePct;
    }
  if (!hasKnownOffers(listing)) return decisions;
  const getPriceAt = createPriceLookup(listing);
  for (
    let day = Math.max(from, getDayAt(listing.settings.addedAt));
    day <= Math.min(to, getDayAt(now));
    day++
  ) {
    // Skip days without stock, because the listing couldn't have the Buy Box at any price.
    if (!wasInStock(listing, day)) continue;
    // Compare prices at the end of the marketplace's day. Market data uses UTC days, so look up the UTC day at that
    // time.
    const at = Math.min(endOf(day), now);
    const hasBuyBox = getPriceAt(at) < getPriceToBeat(listing, toUtcDay(at));
    for (const tally of getTallies(day)) {
      tally.observedDays++;
      if (hasBuyBox) tally.buyBoxDays++;
    }
  }
  return decisions;
}

function toResults(sums: Sums, { updates, observedDays, buyBoxDays }: ActivityTally) {
  const { lines, revenue, fees, profit, cost, unitsWithoutCost, units, roiPct } = calculateFigures(sums);
  const nullUnlessPosted = <Value>(value: Value) => (lines > 0 ? value : null);
  return {
    revenue: nullUnlessPosted(centsToAmount(revenue)),
    net_profit: nullUnlessPosted(centsToAmount(profit)),
    fees: nullUnlessPosted(centsToAmount(-fees)),
    cogs: unitsWithoutCost > 0 ? null : nullUnlessPosted(centsToAmount(cost)),
    units: nullUnlessPosted(units),
    roi_pct: roiPct,
    buy_box_pct: getPercent(buyBoxDays, observedDays),
    price_updates: updates,
  };
}

export function getAnalytics({ workspace, parseQuery, now }: Context): RepricerAnalytics {
  const filters = parseQuery(analyticsQuery);
  const account = getAccount(workspace);
  const { from, to } = resolveSpan(filters, account.today, "query", MAX_PERIOD);
  const matchingListings = getRepricedListings(workspace).filter(
    ({ settings, marketplaceId }) =>
      (filters.channel ?? settings.channel) === settings.channel &&
      (filters.marketplace_id ?? marketplaceId) === marketplaceId,
  );
  const repricedListings = matchingListings.filter(
    (it) => it.settings.enabled || getLastChangeTime(it) !== null,
  );
  // If no listing has been repriced yet, include all of them as a baseline.
  const listings = repricedListings.length > 0 ? repricedListings : matchingListings;

  const includedSkus = new Set<Sku | null>(listings.map(({ amazonSku }) => amazonSku));
  const dailySums = account.getDailySums(from, to, (sku) => includedSkus.has(sku));
  const sumsBySku = account.groupSums(from, to, (sku) => sku);
  const totalActivity = createActivityTally();
  const dailyActivity = dailySums.map(createActivityTally);
  const listingRows = listings.map((listing) => {
    const activity = createActivityTally();
    const decisions = countActivity(listing, [from, to], now, (day) => [
      totalActivity,
      activity,
      dailyActivity[day - from]!,
    ]);
    return {
      listing,
      activity,
      decisions,
      sums: (listing.amazonSku && sumsBySku.get(listing.amazonSku)) ?? addSums([]),
    };
  });
  const soldRows = sortBy(
    listingRows.filter(({ sums }) => sums.units > 0),
    ({ sums }) => sums.revenue,
    "desc",
  );
  const priceChanges = listingRows.flatMap(({ listing, decisions }) =>
    decisions.flatMap((decision) => (decision.price === null ? [] : { decision, listing })),
  );
  const sums = addSums(dailySums);
  const { revenue, fees, posted, marginPct } = calculateFigures(sums);
  const otherAmounts = posted - revenue - fees;
  const formatMoney = (cents: Cents) => formatCurrency(cents / 100, workspace.marketplace.currency);
  const otherRevenue = account.getTotal(from, to).revenue - revenue;
  const listingsByStock = Object.entries(Object.groupBy(listings, getStockStatus));

  return {
    start: formatDay(from),
    end: formatDay(to),
    posted_through: formatDay(account.lastPostedDay),
    totals: {
      ...toResults(sums, totalActivity),
      skus_missing_cost: soldRows.filter((row) => row.sums.unitsWithoutCost > 0).length,
      decisions: totalActivity.decisions,
      margin_pct: marginPct,
    },
    series: dailyActivity.map((activity, i) => {
      const { revenue, net_profit, price_updates, buy_box_pct } = toResults(dailySums[i]!, activity);
      const { decisions, changePct, updates } = activity;
      return {
        day: formatDay(from + i),
        revenue,
        profit: net_profit,
        price_updates,
        decisions,
        buy_box_pct,
        avg_price_change_pct: getPercent(changePct / 100, updates),
      };
    }),
    products: soldRows
      .slice(0, MAX_PRODUCTS)
      .map(({ listing: { settings, title, itemId, currency }, sums, activity }) => ({
        ...toResults(sums, activity),
        settings_id: settings.id,
        title,
        sku: settings.sku,
        asin: itemId,
        currency,
        refunds: centsToAmount(-sums.refunds),
      })),
    activity: sortBy(priceChanges, ({ decision }) => decision.at, "desc")
      .slice(0, 50)
      .map(({ decision, listing: { settings, currency } }) => ({
        ...toDecisionRecord(decision),
        at: toIsoString(decision.at),
        sku: settings.sku,
        currency,
      })),
    inventory: Object.fromEntries(listingsByStock.map(([status, group]) => [status, group.length])),
    notes: [
      repricedListings.length === 0 &&
        matchingListings.length > 0 &&
        "No SKU has been repriced yet, so these figures cover every SKU in the repricer, as a baseline.",
      otherRevenue > 0 &&
        `Other SKUs sold for another ${formatMoney(otherRevenue)}, which Profit Analytics includes.`,
      otherAmounts !== 0 &&
        `Estimated profit also includes refunds, promotions, advertising, FBM postage and reimbursements, in total ${formatMoney(otherAmounts)}.`,
      "Estimated profit doesn't include charges that don't belong to a SKU.",
      sums.storage !== 0 && "A month's storage fees count on the day that Amazon bills them.",
      soldRows.length > MAX_PRODUCTS &&
        `Products lists the ${MAX_PRODUCTS} SKUs with the most revenue. The results include all ${soldRows.length.toLocaleString("en-US")}.`,
      "The Buy Box share only counts days in stock.",
      listings.some(({ amazonSku }) => !amazonSku) &&
        "Walmart sales aren't stored, so Walmart listings only count in the Buy Box share and the activity.",
    ].filter((note) => note !== false),
  };
}
