/*
 * Covers reading tabs from the query, redirecting old links and building new ones, mostly with odd
 * or outdated values.
 */
import { expect, it } from "vitest";
import {
  legacyTrackingRedirect,
  normalizeSellerDetailTab,
  readTrackingTab,
  sellerActivityLink,
} from "./links.ts";

// `toString` is a property that plain objects inherit, so this row fails if tabs are ever looked
// up in an ordinary object.
it.each([
  ["", "feed", "new"],
  ["tab=toString", "feed", "new"],
  ["tab=new&change=prices", "changes", "new"],
  ["tab=changes&change=removed", "changes", "removed"],
  ["tab=settings&change=removed", "alerts", "removed"],
])("?%s opens the tab %s, with the changes %s", (query, tab, change) => {
  expect(readTrackingTab(new URLSearchParams(query))).toEqual({ tab, change });
});

// The `prices` row shows that the tab alone can cause a redirect, whatever the source. The last
// row is a current link and stays put.
it.each([
  ["tab=known_asin&view=history", "/alerts?activity=runs"],
  ["tab=known_asin&view=settings", "/alerts?alert=seller_activity"],
  ["tab=known_asin&view=constructor", "/alerts?activity=sellers"],
  ["tab=prices&source=keepa", "/alerts?activity=prices"],
  ["source=amazon&tab=changes&change=removed", "/alerts?activity=removed"],
  ["source=amazon&tab=status", "/alerts?activity=runs"],
  ["source=amazon", "/alerts?activity=sellers"],
  ["tab=status", null],
])("redirects ?%s to %s", (query, link) => {
  expect(legacyTrackingRedirect(new URLSearchParams(query))).toBe(link);
});

it("leaves empty values out of a link, and only accepts exact tab names", () => {
  // The order of the parameters is fixed by the code, not by the options passed in, and a space is
  // encoded as `+`.
  expect(sellerActivityLink("edit", { asin: "B 1", seller: "A1", name: "" })).toBe(
    "/alerts?alert=seller_activity&seller=A1&asin=B+1",
  );
  expect(["changes", "history", "HISTORY"].map(normalizeSellerDetailTab)).toEqual([
    "alerts",
    "history",
    "products",
  ]);
});
