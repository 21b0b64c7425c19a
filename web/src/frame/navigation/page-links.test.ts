/*
 * Checks how the origin of a product or lead decides which page its link opens, and how values are
 * escaped in the links.
 */
import { expect, test } from "vitest";
import { brandLink, productLinkFor, researchLink } from "./page-links.ts";

// The origin is trimmed and lowercased before it is compared. `scanner` lacks the colon of the
// `scan:` prefix, so it counts as unknown and gets `run=ask`.
test.each([
  [" Keepa_Research ", "/keepa?asin=B0SB000001"],
  ["amazon_research", "/research/B0SB000001"],
  ["scan:42", "/research/B0SB000001"],
  ["scanner", "/research/B0SB000001?run=ask"],
  [undefined, "/research/B0SB000001?run=ask"],
])("a product with the origin %j opens at %s", (origin, link) => {
  expect(researchLink("B0SB000001", origin)).toBe(link);
});

// In the second case, the empty origin falls through to `data_source`, which counts only if it is
// from Keepa. The origin is therefore undefined, and `from=lead` joins the existing query with
// `&`.
test.each([
  [{ origin: "manual", acquisition_cost: "4.50" }, "/research/A%2F1?from=lead"],
  [{ origin: "", data_source: "manual" }, "/research/A%2F1?run=ask&from=lead"],
  [{ data_source: "keepa" }, "/keepa?asin=A%2F1"],
])("the lead %j opens at %s", (lead, link) => {
  expect(productLinkFor({ asin: "A/1", ...lead })).toBe(link);
});

// `encodeURIComponent` throws on a lone surrogate, so `brandLink` first replaces it with U+FFFD,
// which is encoded as `%EF%BF%BD`.
test("escapes a brand's name in links, even if it ends with half a character", () => {
  expect(brandLink("A/B & C", "keepa")).toBe("/brands/A%2FB%20%26%20C?source=keepa");
  expect(brandLink("Cut \ud83d")).toBe("/brands/Cut%20%EF%BF%BD");
});
