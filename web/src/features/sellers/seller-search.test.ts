/*
 * Checks how text typed or pasted into the seller search is classified and reduced to IDs, and how
 * a finder search survives being saved or put in a link. Each case calls the pure functions
 * directly.
 */
import { expect, test } from "vitest";
import {
  checkLookupSize,
  classifySellerInput,
  parseSellerFinderParam,
  pickSellerFinderQuery,
  sellerFinderLink,
  sellerIdFromInput,
} from "./seller-search.ts";

// All entries must agree: a seller ID next to an ASIN makes the whole input a "name". A
// nine-character ID and a seller parameter on another site aren't recognized either.
test.each([
  [[], "empty"],
  [["012345678X", "b0abcdefgh"], "asins"],
  [["A1B2C3D4E5", "https://www.amazon.co.uk/sp?ie=UTF8", "amazon.de/shops/acme"], "sellers"],
  [["https://www.amazon.com/s?k=mug&rh=p_6:A1B2C3D4E5"], "sellers"],
  [["A1B2C3D4E5", "B0ABCDEFGH"], "name"],
  [["A12345678"], "name"],
  [["https://www.amazon.com/dp/B0ABCDEFGH"], "name"],
  [["https://example.com/?seller=A1B2C3D4E5"], "name"],
])("recognizes %j as %s", (entries, kind) => {
  expect(classifySellerInput(entries)).toBe(kind);
});

// IDs are found in several URL forms, percent-encoded ones included, and upper-cased. Text without
// an ID comes back trimmed, with its case kept.
test.each([
  ["https://www.amazon.com/s?i=all&me=a1b2c3d4e5f6&page=2", "A1B2C3D4E5F6"],
  ["https://www.amazon.com/dp/B0ABCDEFGH?smid=A1B2C3D4E5F6", "A1B2C3D4E5F6"],
  ["https://www.amazon.com/s?rh=n%3A172282%2Cp_6%3AA1B2C3D4E5F6&dc", "A1B2C3D4E5F6"],
  ["amazon.de/shops/a1b2c3d4e5f6?ref=x", "A1B2C3D4E5F6"],
  ["https://www.amazon.com/s?name=acme", "https://www.amazon.com/s?name=acme"],
  [" a12345678901 ", "A12345678901"],
  [" Acme Tools ", "Acme Tools"],
])("reads %j as %j", (entry, id) => {
  expect(sellerIdFromInput(entry)).toBe(id);
});

// Only the array's length matters, so empty slots are enough.
test("a lookup accepts up to 100 sellers", () => {
  expect(checkLookupSize(Array(100))).toEqual({ ok: true, message: "100 sellers · up to 100 per lookup" });
  expect(checkLookupSize(Array(101))).toEqual({ ok: false, message: expect.stringContaining("Remove 1,") });
});

// Page and confirm are dropped and the keys take a fixed order, while null and an empty list are
// kept.
test("the same search is always saved as the same text", () => {
  const body = { order: "asc" as const, page: 3, has_fba: null, confirm: true, brands: [], search: "a" };
  expect(JSON.stringify(pickSellerFinderQuery(body))).toBe(
    '{"search":"a","brands":[],"has_fba":null,"order":"asc"}',
  );
});

// The characters &, % and # would break an unencoded link, and false and 0 must not be lost as if
// they were unset.
test("a link restores its search", () => {
  const query = { search: "A&B 100% #1", has_fba: false, min_rating: 0, per_page: 100 as const };
  const link = new URL(sellerFinderLink(query), "app://zanquill");
  expect(parseSellerFinderParam(link.searchParams.get("finder"))).toEqual(query);
});

// Invalid fields or list items are dropped one by one: [1.5, 2, "3"] leaves [2]. Text that isn't a
// JSON object gives null.
test.each([
  ['{"per_page":25,"order":"up","search":"","brands":[],"min_rating":"9","page":1}', {}],
  ['{"root_categories":[1.5,2,"3"],"countries":["us",4]}', { root_categories: [2], countries: ["us"] }],
  ["[]", null],
  ["{", null],
  [null, null],
])("reads the search %s as %j", (text, query) => {
  // Unlike toEqual, toStrictEqual also rejects dropped fields that remain as undefined keys.
  expect(parseSellerFinderParam(text)).toStrictEqual(query);
});
