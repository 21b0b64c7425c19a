import { qk } from "./query-keys.ts";

const moneyQueryKeys = [["finance"], qk.business, ["profit-analytics"]];

/**
 * The queries to refetch after a change that affects other areas. Pass one of these lists to a write, such as
 * `invalidates: affectedBy.price`. They contain no Keepa queries, because refetching those would cost tokens again.
 */
export const affectedBy = {
  /** Refetch these after a change to Amazon's postings or to buy costs. */
  money: moneyQueryKeys,
  /** Refetch these after a change to units or their costs. */
  stock: [["inventory"], ["listings"], ["repricer"], ...moneyQueryKeys],
  /** Refetch these after a change to an offer, its price or its limits. */
  price: [["listings"], ["repricer"], ["inventory"], qk.business],
  /** Refetch these after a request to Amazon for a product's sellers and the user's eligibility. */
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
   * Refetch these after a product becomes a lead or stops being one, or after a lead's cost or tags change. Alert rules
   * are included, because profit alerts use the cost.
   */
  lead: [qk.leadsAll, qk.leadTags, qk.competitorsAll, qk.alertRules],
  /** Refetch these after a tracked seller is added, renamed or removed. */
  trackedSeller: [qk.competitorsAll, qk.discoverAll, ["sellers"], qk.notifications],
  watchlist: [qk.watchlists, qk.competitorsAll],
  /** Refetch these after a change to the buying criteria. */
  criteria: [qk.settingsScope, qk.productsAll, qk.leadsAll],
};
