/*
 * Provides the sort choices for the seller list and applies one of them after filtering by text.
 * The same record supplies the labels for the menu and the comparisons for findSellers, so a new
 * entry reaches both.
 */
import type { OfferWatchSeller as Seller } from "#core/api/records/alerts.ts";
import { filterByText } from "#ui/controls/typed-text.ts";
import { offerWatchSellerName } from "../vocabulary.ts";

type SellerComparison = (a: Seller, b: Seller) => number;

/**
 * Missing figures count as -1, which puts them below a real 0.
 */
const compareDescending =
  (getFigure: (seller: Seller) => number | null): SellerComparison =>
  (a, b) =>
    (getFigure(b) ?? -1) - (getFigure(a) ?? -1);

export const SELLER_SORT_ORDERS: Record<string, { label: string; compare: SellerComparison }> = {
  name: { label: "Name", compare: (a, b) => offerWatchSellerName(a).localeCompare(offerWatchSellerName(b)) },
  observed: { label: "Most products observed", compare: compareDescending(({ observed }) => observed) },
  new: { label: "Most new this week", compare: compareDescending(({ new_7d }) => new_7d) },
  checked: {
    label: "Recently checked",
    // Timestamps are compared as text, so this matches time order only while they share one
    // sortable format.
    compare: (a, b) => (b.last_success_at ?? "").localeCompare(a.last_success_at ?? ""),
  },
  rating: { label: "Highest rating", compare: compareDescending(({ feedback_pct }) => feedback_pct) },
  reviews: { label: "Most reviews", compare: compareDescending(({ feedback_count }) => feedback_count) },
};

/**
 * An unknown sortKey leaves the comparison undefined; plain objects then all compare as equal
 * text, so the filtered order stays.
 */
export function findSellers(sellers: readonly Seller[], search: string, sortKey: string): Seller[] {
  const matches = filterByText(sellers, search, ({ seller_id, display_name }) => [seller_id, display_name]);
  return matches.sort(SELLER_SORT_ORDERS[sortKey]?.compare);
}
