/*
 * Filters sellers by search text and sorts them by a named order. Each entry pairs the label to
 * display with its comparison, and findSellers looks the entry up by key.
 */
import type { OfferWatchSeller as Seller } from "#core/api/records/alerts.ts";
import { matching } from "#ui/controls/typed-text.ts";
import { offerWatchSellerName } from "../vocabulary.ts";

type Order = (a: Seller, b: Seller) => number;

/**
 * Sorts high to low with null counted as -1, so figures of 5, null and 0 come out as 5, 0, null.
 */
const most =
  (figure: (seller: Seller) => number | null): Order =>
  (a, b) =>
    (figure(b) ?? -1) - (figure(a) ?? -1);

export const SELLER_ORDERS: Record<string, { label: string; compare: Order }> = {
  name: { label: "Name", compare: (a, b) => offerWatchSellerName(a).localeCompare(offerWatchSellerName(b)) },
  observed: { label: "Most products observed", compare: most(({ observed }) => observed) },
  new: { label: "Most new this week", compare: most(({ new_7d }) => new_7d) },
  checked: {
    label: "Recently checked",
    compare: (a, b) => (b.last_success_at ?? "").localeCompare(a.last_success_at ?? ""),
  },
  rating: { label: "Highest rating", compare: most(({ feedback_pct }) => feedback_pct) },
  reviews: { label: "Most reviews", compare: most(({ feedback_count }) => feedback_count) },
};

/**
 * Searches the seller ID as well as the display name, so sellers without a name can be found.
 */
export function findSellers(sellers: readonly Seller[], search: string, order: string): Seller[] {
  const found = matching(sellers, search, ({ seller_id, display_name }) => [seller_id, display_name]);
  return found.sort(SELLER_ORDERS[order]?.compare);
}
