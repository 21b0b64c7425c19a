/*
 * Checks the edge cases of the product page's text helpers: very small percentiles, offer counts
 * that are partly unknown, and repeated tags.
 */
import { expect, test } from "vitest";
import { formatOfferChannels, parseNoteTags, topPercentText } from "./product-format.ts";

test.each([
  [0.05, "Top 0.1%"],
  ["0.5", "Top 0.5%"],
  [0.99, "Top 1%"],
  [12.4, "Top 12%"],
  [null, null],
])("formats a percentile of %s", (percentile, text) => {
  expect(topPercentText(percentile)).toBe(text);
});

test.each([
  [3, null, "3 FBA · ? FBM"],
  [0, 0, "0 FBA · 0 FBM"],
  [null, null, null],
])("describes %s FBA and %s FBM offers", (fba_offer_count, fbm_offer_count, text) => {
  expect(formatOfferChannels({ fba_offer_count, fbm_offer_count })).toBe(text);
});

test("removes duplicate tags, and keeps up to twenty", () => {
  expect(parseNoteTags("supplier, Supplier, , q4, supplier")).toEqual(["supplier", "Supplier", "q4"]);
  // The 25 numbers from 0 to 24 are all different, so only the limit can shorten them to 20.
  expect(parseNoteTags(`,${[...Array(25).keys()].join()}`)).toHaveLength(20);
});
