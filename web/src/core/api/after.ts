import { qk } from "./query-keys.ts";

const money = [["finance"], qk.business, ["profit-analytics"]];

/**
 * What is old after a change that shows outside its own area. A write says `refreshes: after.price`.
 *
 * Each list names whole families. None of Keepa's: an answer that is marked as old costs its tokens again.
 */
export const after = {
  /** What is added up from Amazon's postings and the buy costs. */
  money,
  /** Units, and what they cost. */
  stock: [["inventory"], ["listings"], ["repricer"], ...money],
  /** An offer, its price or its limits. */
  price: [["listings"], ["repricer"], ["inventory"], qk.business],
  /** Amazon was asked about a product: who sells it, and whether one may do so oneself. */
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
  /** A product becomes a lead, or no longer is one, costs something else (profit alerts go by that) or has other tags. */
  lead: [qk.leadsAll, qk.leadTags, qk.competitorsAll, qk.alertRules],
  /** A seller is tracked, under another name or no longer. */
  trackedSeller: [qk.competitorsAll, qk.discoverAll, ["sellers"], qk.notifications],
  watchlist: [qk.watchlists, qk.competitorsAll],
  /** What a product has to earn. */
  criteria: [qk.settingsScope, qk.productsAll, qk.leadsAll],
};
