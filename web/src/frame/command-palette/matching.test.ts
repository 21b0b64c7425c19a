/*
 * Checks page ranking against the real page catalog, and the rules for product IDs, product
 * searches and questions with plain strings. The expected results include scores, so a change to
 * the catalog's labels, keywords or page count can fail these tests just as a change to the
 * matching can.
 */
import { expect, test } from "vitest";
import { SEARCHABLE_PAGES } from "../navigation/catalog.ts";
import {
  looksLikeProductId,
  looksLikeQuestion,
  pageMatchScore,
  rankPages,
  shouldOfferProductSearch,
} from "./matching.ts";

const searchPages = (query: string) =>
  rankPages(SEARCHABLE_PAGES, query).map((page) => `${page.label} ${pageMatchScore(page, query)}`);

// "lead" starts the label "Leads" and leaves one letter over, so it scores 800 - 1 = 799.
test.each([
  ["lead", ["Leads 799"]],
  ["compare", ["Compare sellers 792", "Compare products 791"]],
  ["set", ["Settings 795", "Notification settings 600", "Repricer settings 600", "Profit Analytics 400"]],
  [
    "discover",
    ["Sellers 500", "Brands 500", "Product Finder 200", "Subcategories 200", "Seller Tracking 200"],
  ],
  ["restock", ["Restock 1000", "Inventory 500"]],
  ["PRODUCT FINDER", ["Product Finder 1000"]],
  ["Réstöck", ["Restock 1000"]],
  ["b0abc12345", []],
  ["how do I restock", []],
])("finds the right pages for %s, best match first", (query, expected) => {
  // An empty expectation takes up to 40 results instead of none, since slice(0, 0) would pass
  // whatever matched.
  expect(searchPages(query).slice(0, expected.length || 40)).toEqual(expected);
});

test("a query without letters or digits matches every page", () => {
  expect(searchPages("?")).toHaveLength(40);
  // With no words to check, the test on the label's words holds for every page, hence 600
  // throughout.
  expect(new Set(rankPages(SEARCHABLE_PAGES, "?").map((page) => pageMatchScore(page, "?")))).toEqual(
    new Set([600]),
  );
  expect(searchPages(" ")).toEqual([]);
});

test.each([
  ["b0abc12345", true],
  ["12345678", true],
  ["1234567", false],
  ["123456789X", true],
  ["979123456789x", true],
  ["123456789012345", false],
])("%s looks like a product ID: %s", (text, expected) => {
  expect(looksLikeProductId(text)).toBe(expected);
});

test("offers a product search for product IDs, and for longer queries that match no page", () => {
  expect(shouldOfferProductSearch("zz", 0)).toBe(false);
  expect(shouldOfferProductSearch("zzz", 0)).toBe(true);
  expect(shouldOfferProductSearch("zzz", 1)).toBe(false);
  expect(shouldOfferProductSearch("12345678", 1)).toBe(true);
});

// "island" fails because a letter follows "is", and "is" alone is too short.
test.each([
  ["is", false],
  ["is it", true],
  ["island", false],
  ["What's new", true],
  ["Show me leads", true],
  ["stock?", true],
  ["one two three four five", true],
  ["one two three four", false],
])("%s looks like a question: %s", (text, expected) => {
  expect(looksLikeQuestion(text)).toBe(expected);
});
