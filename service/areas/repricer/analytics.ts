/*
 * Builds the repricer's analytics for a period from two sources: posted sales from the account,
 * and price decisions and market data from each listing. `getAnalytics` chooses the listings, then
 * has the counting functions add each listing's activity to shared tallies for the whole period,
 * the listing and the day. These tallies are changed in place, so all the counting must finish
 * before the records are built from them. The remaining functions turn sums and tallies into the
 * totals, daily series, products, recent changes and notes.
 */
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
  type Decision,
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
const MAX_PRICE_CHANGES = 50;

const analyticsQuery = periodSchema.extend({
  channel: z.enum(["amazon", "walmart"]).optional(),
  marketplace_id: z.string().optional(),
});

/**
 * Each call returns a new object, because tallies are changed in place. `changePct` adds up the
 * percentages of applied changes, and `observedDays` is what `buyBoxDays` is divided by.
 */
const createActivityTally = () => ({
  decisions: 0,
  updates: 0,
  changePct: 0,
  observedDays: 0,
  buyBoxDays: 0,
});
type ActivityTally = ReturnType<typeof createActivityTally>;

/** Returns the tallies that a day of the listing counts towards. */
type GetTallies = (day: Day) => ActivityTally[];

/** Counts the decisions, and the daily totals of those that the log has dropped. */
function countDecisions(
  listing: Listing,
  decisions: readonly Decision[],
  [from, to]: [Day, Day],
  getTallies: GetTallies,
): void {
  // The caller must pass only decisions within the period, because `getTallies` finds a day's
  // tally by its distance from the first day.
  const { getDayAt } = getCalendar(listing.workspace);
  for (const decision of decisions)
    for (const tally of getTallies(getDayAt(decision.at))) {
      tally.decisions++;
      // A decision that wasn't applied still counts as a decision, but must not affect the number
      // of updates or their average change.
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
}

/**
 * Counts the days on which the listing was in stock and, of those, the days on which its price
 * would have won the Buy Box. Several listings can add to the same day: if two were in stock and
 * one had the Buy Box, that day's share is 50%.
 */
function countBuyBoxDays(
  listing: Listing,
  [from, to]: [Day, Day],
  now: number,
  getTallies: GetTallies,
): void {
  if (!hasKnownOffers(listing)) return;
  const { getDayAt, endOf } = getCalendar(listing.workspace);
  const getPriceAt = createPriceLookup(listing);
  // Starts no earlier than the day the listing was added and ends no later than today. If the
  // period lies outside that range, the loop doesn't run.
  const firstDay = Math.max(from, getDayAt(listing.settings.addedAt));
  const lastDay = Math.min(to, getDayAt(now));
  for (let day = firstDay; day <= lastDay; day++) {
    // Skip days without stock, because the listing couldn't have the Buy Box at any price.
    if (!wasInStock(listing, day)) continue;
    // Compare prices at the end of the marketplace's day. Market data uses UTC days, so look up the UTC day at that
    // time.
    const at = Math.min(endOf(day), now);
    // The price must be strictly lower, so an equal price doesn't count. For today, the comparison
    // uses the current time, because the day hasn't ended.
    const hasBuyBox = getPriceAt(at) < getPriceToBeat(listing, toUtcDay(at));
    for (const tally of getTallies(day)) {
      tally.observedDays++;
      if (hasBuyBox) tally.buyBoxDays++;
    }
  }
}

/**
 * Money and units are null when no transaction was posted, which keeps "no data yet" apart from a
 * real zero. The Buy Box share and the price updates come from the activity, so they don't depend
 * on transactions.
 */
function toResults(sums: Sums, { updates, observedDays, buyBoxDays }: ActivityTally) {
  const { lines, revenue, fees, profit, cost, unitsWithoutCost, units, roiPct } = calculateFigures(sums);
  const hasPostedTransactions = lines > 0;
  const nullUnlessPosted = <Value>(value: Value) => (hasPostedTransactions ? value : null);
  // Fees are negative in the sums, so the sign is turned for display. A single unit without a cost
  // makes the cost of goods null, because a partial total would look too low.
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

function toDayRecord(day: Day, sums: Sums, activity: ActivityTally): RepricerAnalytics["series"][number] {
  const { revenue, net_profit, price_updates, buy_box_pct } = toResults(sums, activity);
  // For example, changes of 2% and 4% add up to 6. As a fraction that is 0.06, which over two
  // updates gives an average of 3%.
  const { decisions, changePct, updates } = activity;
  // `changePct` is a sum of percentages, so convert it to a fraction before calculating the average.
  const averageChangePct = getPercent(changePct / 100, updates);
  return {
    day: formatDay(day),
    revenue,
    profit: net_profit,
    price_updates,
    decisions,
    buy_box_pct,
    avg_price_change_pct: averageChangePct,
  };
}

interface ListingResults {
  listing: Listing;
  /**
   * The same object that the counting functions add to, so it is complete only after both have
   * run.
   */
  activity: ActivityTally;
  /** The period's decisions that are still in the log. */
  decisions: Decision[];
  /**
   * The whole period's sums for the listing's SKU, or empty sums if it has no Amazon SKU or no
   * entries.
   */
  sums: Sums;
}

function toProductRecord({ listing, sums, activity }: ListingResults): RepricerAnalytics["products"][number] {
  const { settings, title, itemId, currency } = listing;
  return {
    ...toResults(sums, activity),
    settings_id: settings.id,
    title,
    sku: settings.sku,
    asin: itemId,
    currency,
    refunds: centsToAmount(-sums.refunds),
  };
}

/** Returns the latest price changes, newest first. */
function getRecentActivity(results: readonly ListingResults[]): RepricerAnalytics["activity"] {
  // Decisions without a price are left out, because they changed nothing. The listing stays
  // attached, since a decision's record also needs its SKU and currency.
  const priceChanges = results.flatMap(({ listing, decisions }) =>
    decisions.filter(({ price }) => price !== null).map((decision) => ({ decision, listing })),
  );
  // Sorts the changes of all listings together before cutting the list, so one busy listing can
  // fill it.
  return sortBy(priceChanges, ({ decision }) => decision.at, "desc")
    .slice(0, MAX_PRICE_CHANGES)
    .map(({ decision, listing: { settings, currency } }) => ({
      ...toDecisionRecord(decision),
      at: toIsoString(decision.at),
      sku: settings.sku,
      currency,
    }));
}

function getNotes({
  isBaseline,
  otherRevenue,
  otherAmounts,
  storage,
  soldCount,
  hasWalmartListings,
  currency,
}: {
  /** Whether no listing has been repriced yet. */
  isBaseline: boolean;
  /** The revenue of SKUs that the figures leave out. */
  otherRevenue: Cents;
  /** The part of the profit that is neither revenue nor fees. */
  otherAmounts: Cents;
  storage: Cents;
  soldCount: number;
  hasWalmartListings: boolean;
  currency: string;
}): string[] {
  const formatMoney = (cents: Cents) => formatCurrency(cents / 100, currency);
  const notes: string[] = [];
  if (isBaseline)
    notes.push(
      "No SKU has been repriced yet, so these figures cover every SKU in the repricer, as a baseline.",
    );
  if (otherRevenue > 0)
    notes.push(`Other SKUs sold for another ${formatMoney(otherRevenue)}, which Profit Analytics includes.`);
  // Refunds and reimbursements pull in opposite directions, so this amount can have either sign.
  // Only an exact zero drops the note.
  if (otherAmounts !== 0)
    notes.push(
      `Estimated profit also includes refunds, promotions, advertising, FBM postage and reimbursements, in total ${formatMoney(otherAmounts)}.`,
    );
  notes.push("Estimated profit doesn't include charges that don't belong to a SKU.");
  if (storage !== 0) notes.push("A month's storage fees count on the day that Amazon bills them.");
  if (soldCount > MAX_PRODUCTS)
    notes.push(
      `Products lists the ${MAX_PRODUCTS} SKUs with the most revenue. The results include all ${soldCount.toLocaleString("en-US")}.`,
    );
  notes.push("The Buy Box share only counts days in stock.");
  if (hasWalmartListings)
    notes.push(
      "Walmart sales aren't stored, so Walmart listings only count in the Buy Box share and the activity.",
    );
  return notes;
}

export function getAnalytics({ workspace, parseQuery, now }: Context): RepricerAnalytics {
  const filters = parseQuery(analyticsQuery);
  const account = getAccount(workspace);
  const { getDayAt } = account.calendar;
  const { from, to } = resolveSpan(filters, account.today, { maxPeriod: MAX_PERIOD });
  const matchingListings = getRepricedListings(workspace).filter(
    ({ settings, marketplaceId }) =>
      (filters.channel == null || filters.channel === settings.channel) &&
      (filters.marketplace_id == null || filters.marketplace_id === marketplaceId),
  );
  // A listing whose repricing is now off still counts if its price was ever changed, so turning it
  // off doesn't remove its past results.
  const repricedListings = matchingListings.filter(
    (it) => it.settings.enabled || getLastChangeTime(it) !== null,
  );
  // If no listing has been repriced yet, include all of them as a baseline.
  const listings = repricedListings.length > 0 ? repricedListings : matchingListings;

  const includedSkus = new Set<Sku | null>(listings.map(({ amazonSku }) => amazonSku));
  // There must be one entry for each day in order, even without sales: entry 0 is the first day,
  // and `day - from` finds any other. The daily tallies are created from the same list and rely on
  // this too.
  const dailySums = account.getDailySums(from, to, (sku) => includedSkus.has(sku));
  const sumsBySku = account.groupSums(from, to, (sku) => sku);
  const totalActivity = createActivityTally();
  const dailyActivity = dailySums.map(createActivityTally);
  const results = listings.map((listing): ListingResults => {
    const activity = createActivityTally();
    const getTallies = (day: Day) => [totalActivity, activity, dailyActivity[day - from]!];
    // Days outside the period have no daily tally, so such decisions must be dropped before they
    // are counted.
    const decisions = getDecisions(listing).filter(({ at }) => getDayAt(at) >= from && getDayAt(at) <= to);
    countDecisions(listing, decisions, [from, to], getTallies);
    countBuyBoxDays(listing, [from, to], now, getTallies);
    const sums = (listing.amazonSku && sumsBySku.get(listing.amazonSku)) ?? addSums([]);
    return { listing, activity, decisions, sums };
  });
  // Listings without sold units are left out. The full list is kept for the count of SKUs that
  // miss a cost, and is cut only for the products.
  const soldProducts = sortBy(
    results.filter(({ sums }) => sums.units > 0),
    ({ sums }) => sums.revenue,
    "desc",
  );
  // The totals come from the days, not from the products, which leave out SKUs that had fees or
  // refunds but no sold units.
  const sums = addSums(dailySums);
  const { revenue, fees, posted, marginPct } = calculateFigures(sums);
  // Only statuses that at least one listing has get a group, so the others are absent from the
  // inventory rather than 0.
  const listingsByStock = Object.entries(Object.groupBy(listings, getStockStatus));

  // Since fees are negative, subtracting them adds them back. If 7000 cents were posted, with
  // 10000 of revenue and −2500 of fees, the other amounts are 7000 − 10000 + 2500 = −500.
  return {
    start: formatDay(from),
    end: formatDay(to),
    posted_through: formatDay(account.lastPostedDay),
    totals: {
      ...toResults(sums, totalActivity),
      skus_missing_cost: soldProducts.filter((it) => it.sums.unitsWithoutCost > 0).length,
      decisions: totalActivity.decisions,
      margin_pct: marginPct,
    },
    series: dailyActivity.map((activity, i) => toDayRecord(from + i, dailySums[i]!, activity)),
    products: soldProducts.slice(0, MAX_PRODUCTS).map(toProductRecord),
    activity: getRecentActivity(results),
    inventory: Object.fromEntries(listingsByStock.map(([status, group]) => [status, group.length])),
    notes: getNotes({
      isBaseline: repricedListings.length === 0 && matchingListings.length > 0,
      otherRevenue: account.getTotal(from, to).revenue - revenue,
      otherAmounts: posted - revenue - fees,
      storage: sums.storage,
      soldCount: soldProducts.length,
      hasWalmartListings: listings.some(({ amazonSku }) => !amazonSku),
      currency: workspace.marketplace.currency,
    }),
  };
}
