import { qk } from "./query-keys.ts";

const money = [["finance"], qk.business, ["profit-analytics"]];
const eligibility = [["ungating"], qk.brandsAll, qk.leadsAll];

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
  /** What a check or an analysis of a product finds. */
  eligibility,
  /** A product becomes a lead, which may analyse it, or no longer is one. */
  lead: [...eligibility, qk.competitorsAll],
  watchlist: [qk.watchlists, qk.competitorsAll],
  /** What a product has to earn. */
  criteria: [qk.settingsScope, qk.productsAll],
};
