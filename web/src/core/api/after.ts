import { qk } from "./query-keys.ts";

const money = [["finance"], qk.business, ["profit-analytics"]];

/**
 * Lists the queries to refetch after a change that affects other areas. A write uses them as `refreshes: after.price`.
 * The lists contain no Keepa queries, because refetching those would cost tokens again.
 */
export const after = {
  /** After a change to Amazon's postings or to buy costs. */
  money,
  /** After a change to units or their costs. */
  stock: [["inventory"], ["listings"], ["repricer"], ...money],
  /** After a change to an offer, its price or its limits. */
  price: [["listings"], ["repricer"], ["inventory"], qk.business],
  /** After a request to Amazon for a product's sellers and the user's eligibility. */
  analysis: [
    ["ungating"],
    qk.brandsAll,
    ["sellers"],
    ["subcategories"],
    ["market", "competition"],
    qk.leadsAll,
    qk.watchlists,
    qk.competitorsAll,
  ],
  /**
   * After a product becomes a lead or stops being one, or after a lead's cost or tags change. Profit alerts use the
   * cost.
   */
  lead: [qk.leadsAll, qk.leadTags, qk.competitorsAll, qk.alertRules],
  /** After a seller is tracked, renamed or no longer tracked. */
  trackedSeller: [qk.competitorsAll, qk.discoverAll, ["sellers"], qk.notifications],
  watchlist: [qk.watchlists, qk.competitorsAll],
  /** After a change to the buying criteria. */
  criteria: [qk.settingsScope, qk.productsAll, qk.leadsAll],
};
