/*
 * Checks how typed text becomes a product or a search, and that a search survives the trip through
 * its link.
 */
import { expect, test } from "vitest";
import type { ProductIdType } from "#core/api/records/research.ts";
import { getSearchLink, parseSearchText, readSearch } from "./lookup.ts";

// Ten digits stay a search under AUTO but open a product when the user chose ASIN.
test.each<[string, ProductIdType, ReturnType<typeof parseSearchText>]>([
  [" b0sb000001 ", "AUTO", { asin: "B0SB000001" }],
  ["0306406152", "AUTO", { q: "0306406152", idType: "AUTO" }],
  ["0306406152", "ASIN", { asin: "0306406152" }],
  ["B0SB00000", "ASIN", { q: "B0SB00000", idType: "ASIN" }],
  ["B0SB000001", "KEYWORD", { q: "B0SB000001", idType: "KEYWORD" }],
  ["water \t bottle", "AUTO", { q: "water bottle", idType: "AUTO" }],
  [" x ", "AUTO", undefined],
])("looks up %j as %s", (text, idType, expected) => {
  expect(parseSearchText(text, idType)).toEqual(expected);
});

test("reads the same search back from its link", () => {
  const search = { q: "50% off: a&b", idType: "KEYWORD" } as const;
  // The link is only a path, so `URL` needs a base to parse it.
  expect(readSearch(new URL(getSearchLink(search), "https://x.example").searchParams)).toEqual(search);
  // Every plain object inherits `toString`, so this fails if inherited names count as types.
  expect(readSearch(new URLSearchParams("q=+lamp+&id_type=toString"))).toEqual({ q: "lamp", idType: "AUTO" });
});

test("shortens the text from a link to what the service accepts", () => {
  // Fifty words of five characters make 250. Forty make 200, or 199 without the last space.
  expect(readSearch(new URLSearchParams({ q: "lamp ".repeat(50) })).q).toBe("lamp ".repeat(40).trim());
});
