/*
 * Turns an alert metric and a product into a number that a rule can compare, or into a sentence
 * saying why there is no number. Callers pick a reader from the table by metric and give it a
 * context holding the workspace and the time to read at. Failure is told apart by type alone, so
 * they must test for a string before doing arithmetic. Most readers look at one day's market data.
 * The rest use a span of days, the lead's cost or the eligibility check.
 */
import type { AlertMetric } from "#core/api/records/alerts.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { Day, getLastDays, type MarketContext } from "#service/areas/keepa/days.ts";
import { createKeepaRow } from "#service/areas/keepa/rows.ts";
import { getDefaultPrice, getProductProfit } from "#service/areas/research/pricing.ts";
import { findSavedAnalysis } from "#service/areas/research/saved-analyses.ts";
import { getWorkspaceSettings } from "#service/areas/sourcing/criteria.ts";
import { getFulfillment } from "#service/areas/sourcing/leads/figures.ts";
import { findLead } from "#service/areas/sourcing/leads/leads.ts";
import { calculateStatistics } from "#service/kernel/statistics.ts";
import type { Market, Product } from "#service/world/world.ts";
import { toNumberOrNull } from "#shared/format.ts";

/** Returns a value, or a message that says why there is none. */
type MetricReader = (context: MarketContext, product: Product) => number | string;

const NO_BUY_COST = "This product has no lead with a buy cost. Save one first.";
const NO_BUY_BOX = "This product currently has no Buy Box price.";

/**
 * Only null or undefined counts as missing here, so a stored 0 is returned as a real reading.
 */
const createMarketReader =
  (field: keyof Market, missingMessage = ""): MetricReader =>
  (context, product) =>
    new Day(context, product).market[field] ?? missingMessage;
const readPrice: MetricReader = (context, product) => new Day(context, product).price ?? NO_BUY_BOX;
const readRank = createMarketReader("rank", "This product currently has no sales rank.");
const readOfferCount = createMarketReader("offerCount");

const getPrices = (days: readonly Day[]) => days.map(({ price }) => price).filter((price) => price !== null);

/**
 * The last day is dropped so that the current price isn't compared with itself. With no earlier
 * prices, Math.min gets no arguments and returns Infinity, so any current price passes as a new
 * low.
 */
export const getPreviousLow = (context: MarketContext, product: Product) =>
  Math.min(...getPrices(getLastDays(context, product).slice(0, -1)));

/** Creates the reader for the profit or ROI. It returns what a new analysis of the product's lead would calculate. */
const createProfitReader =
  (field: "net_profit" | "roi_pct"): MetricReader =>
  ({ workspace, now }, product) => {
    // The buy cost exists only on the lead, so the reader stops here before it asks for a price or
    // fees.
    const lead = findLead(workspace, product.asin);
    if (!lead || lead.acquisition_cost === null) return NO_BUY_COST;
    const criteria = getWorkspaceSettings(workspace);
    const { price } = getDefaultPrice(workspace.world, product, criteria, now);
    if (price === null) return NO_BUY_BOX;
    const fulfillment = getFulfillment({ workspace, criteria }, lead, findSavedAnalysis(workspace, product));
    const result = getProductProfit(product, criteria, { price, cost: lead.acquisition_cost, fulfillment });
    return toNumberOrNull(result[field]) ?? "Amazon returned no fees for this product.";
  };

/**
 * The Record type requires an entry for each AlertMetric, so a new metric won't compile until it
 * has a reader.
 */
export const METRIC_READERS: Record<AlertMetric, MetricReader> = {
  buy_box_price: readPrice,
  bsr: readRank,
  offer_count: readOfferCount,
  roi_pct: createProfitReader("roi_pct"),
  profit: createProfitReader("net_profit"),
  // Encodes the status as a number so that threshold operators work on it: 1 is eligible and 2 is
  // restricted. Another status gives the message.
  eligibility({ workspace, now }, { asin }) {
    const eligibility = createEligibilityChecker(workspace);
    eligibility.check(asin, "Alert rule", { at: now });
    const status = eligibility.getStatus(asin);
    if (status === "eligible") return 1;
    return status === "restricted" ? 2 : "Amazon didn't say whether you can sell it.";
  },
  keepa_amazon_price: createMarketReader("amazonPrice", "Amazon currently doesn't sell this product."),
  keepa_buy_box_price: readPrice,
  /** Returns the price if it's the lowest ever. Otherwise, returns 0. */
  keepa_historical_low(context, product) {
    // A tie counts as a low: with earlier prices of 20 and 18, a current price of 18 returns 18,
    // while 19 returns 0.
    const currentPrice = readPrice(context, product);
    if (typeof currentPrice === "string") return currentPrice;
    return currentPrice <= getPreviousLow(context, product) ? currentPrice : 0;
  },
  keepa_bsr: readRank,
  keepa_seller_count: readOfferCount,
  // Turns the flag into 1 or 0, so a "gt 0" rule matches while Amazon is selling.
  keepa_amazon_returns: (context, product) => Number(new Day(context, product).hasAmazon),
  keepa_competition_score: (context, product) =>
    createKeepaRow(context, product).competition_score ??
    "Keepa has too little data on this product to score it.",
  keepa_volatility: (context, product) =>
    calculateStatistics(getPrices(getLastDays(context, product, 30)))?.volatility_pct ?? NO_BUY_BOX,
};
