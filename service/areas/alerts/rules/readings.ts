/*
 * Supplies the current value behind each alert metric, as a number or as a sentence to show when
 * the value can't be worked out. A lookup by metric yields a function of a reader (workspace plus
 * time) and a product. Simple figures come straight from that day's market record, while profit
 * and ROI go through the lead, the workspace settings and the fee calculation. Nothing here
 * compares against a threshold; that is left to the caller, who must first rule out a string.
 */
import type { AlertMetric } from "#core/api/records/alerts.ts";
import { eligibilityOf } from "#service/areas/eligibility/eligibility.ts";
import { Day, lastDays, type Reader } from "#service/areas/keepa/days.ts";
import { keepaRow } from "#service/areas/keepa/rows.ts";
import { keptAnalysis } from "#service/areas/research/kept-analyses.ts";
import { profitOf, salePriceOf } from "#service/areas/research/pricing.ts";
import { workspaceSettingsOf } from "#service/areas/sourcing/criteria.ts";
import { fulfillmentOf } from "#service/areas/sourcing/leads/figures.ts";
import { findLead } from "#service/areas/sourcing/leads/leads.ts";
import { statisticsOf } from "#service/kernel/statistics.ts";
import type { Market, Product } from "#service/world/world.ts";
import { toNumberOrNull } from "#shared/format.ts";

/** Returns a value, or a message that says why there is none. */
type Reading = (reader: Reader, product: Product) => number | string;

const NO_BUY_COST = "This product has no lead with a buy cost. Save one first.";
const NO_BUY_BOX = "This product currently has no Buy Box price.";

/**
 * Builds a reading for one market field. The fallback applies to null and undefined but not to 0,
 * which stays a valid figure.
 */
const ofMarket =
  (figure: keyof Market, missing = ""): Reading =>
  (reader, product) =>
    new Day(reader, product).market[figure] ?? missing;
const price: Reading = (reader, product) => new Day(reader, product).price ?? NO_BUY_BOX;
const rank = ofMarket("rank", "This product currently has no sales rank.");
const offers = ofMarket("offerCount");

/**
 * A null price becomes an empty array, which flatMap flattens away, so 12, null, 15 gives 12, 15.
 */
const pricesOf = (days: readonly Day[]) => days.flatMap(({ price }) => price ?? []);

/**
 * Leaves out the final day, which the caller compares against this result. If no earlier day has a
 * price, the result is Infinity and not an error.
 */
export const lowestBefore = (reader: Reader, product: Product) =>
  Math.min(...pricesOf(lastDays(reader, product).slice(0, -1)));

/** Creates the reading for the profit or ROI. It returns what a new analysis of the product's lead would calculate. */
const earned =
  (figure: "net_profit" | "roi_pct"): Reading =>
  ({ workspace, now }, product) => {
    const lead = findLead(workspace, product.asin);
    // A lead saved without a cost is treated like no lead at all, but a cost of 0 is accepted.
    if (!lead || lead.acquisition_cost === null) return NO_BUY_COST;
    const criteria = workspaceSettingsOf(workspace);
    const { price } = salePriceOf(workspace.world, product, criteria, now);
    if (price === null) return NO_BUY_BOX;
    const fulfillment = fulfillmentOf({ workspace, criteria }, lead, keptAnalysis(workspace, product));
    // Uses the default sale price together with the lead's own cost and fulfillment, so editing
    // the lead changes later readings.
    const result = profitOf(product, criteria, { price, cost: lead.acquisition_cost, fulfillment });
    return toNumberOrNull(result[figure]) ?? "Amazon returned no fees for this product.";
  };

export const READINGS: Record<AlertMetric, Reading> = {
  buy_box_price: price,
  bsr: rank,
  offer_count: offers,
  roi_pct: earned("roi_pct"),
  profit: earned("net_profit"),
  eligibility({ workspace, now }, { asin }) {
    const eligibility = eligibilityOf(workspace);
    // The check is made at the reader's time, and the status is read only afterwards.
    eligibility.check(asin, "Alert rule", { at: now });
    const status = eligibility.status(asin);
    return status === "eligible"
      ? 1
      : status === "restricted"
        ? 2
        : "Amazon didn't say whether you can sell it.";
  },
  keepa_amazon_price: ofMarket("amazonPrice", "Amazon currently doesn't sell this product."),
  keepa_buy_box_price: price,
  /** Returns the price if it's the lowest ever. Otherwise, returns 0. */
  keepa_historical_low(reader, product) {
    // Here "now" is a price, not a time. A missing price returns its message before the
    // comparison, which needs a number.
    const now = price(reader, product);
    if (typeof now === "string") return now;
    return now <= lowestBefore(reader, product) ? now : 0;
  },
  keepa_bsr: rank,
  keepa_seller_count: offers,
  keepa_amazon_returns: (reader, product) => Number(new Day(reader, product).hasAmazon),
  keepa_competition_score: (reader, product) =>
    keepaRow(reader, product).competition_score ?? "Keepa has too little data on this product to score it.",
  // Works on the prices of the last 30 days. The optional chaining covers the case where no
  // statistics come back, which gives the Buy Box message.
  keepa_volatility: (reader, product) =>
    statisticsOf(pricesOf(lastDays(reader, product, 30)))?.volatility_pct ?? NO_BUY_BOX,
};
