/*
 * Pins down which page a stored product opens in and which values its link carries.
 */
import { expect, test } from "vitest";
import { type ProductRecord, productLinkFor, researchLink } from "./product-links.ts";

// Origins are trimmed and lowercased first. "scan:42" matches by its prefix including the colon,
// so "scanner" doesn't count as research and asks first.
test.each([
  [" Keepa_Research ", "/keepa?asin=B0SB000001"],
  ["amazon_research", "/research/B0SB000001"],
  ["scan:42", "/research/B0SB000001"],
  ["scanner", "/research/B0SB000001?run=ask"],
  [undefined, "/research/B0SB000001?run=ask"],
])("a product of origin %j opens at %s", (origin, link) => {
  expect(researchLink("B0SB000001", origin)).toBe(link);
});

// A cost of 0 is kept but an empty one isn't, and a price needs the override flag. The slash in
// the ASIN checks the encoding.
test.each<[Omit<ProductRecord, "asin">, string]>([
  [{ origin: "manual", acquisition_cost: 0 }, "/research/A%2F1?cost=0"],
  [{ origin: "manual", acquisition_cost: "", sale_price: 9 }, "/research/A%2F1"],
  [
    { acquisition_cost: "4.50", sale_price: "19.99", sale_price_is_override: true },
    "/research/A%2F1?run=ask&cost=4.50&sale_price=19.99",
  ],
  [{ origin: "", data_source: "manual" }, "/research/A%2F1?run=ask"],
  [{ data_source: "keepa", acquisition_cost: 4 }, "/keepa?asin=A%2F1"],
])("%j opens at %s", (record, link) => {
  expect(productLinkFor({ asin: "A/1", ...record })).toBe(link);
});
