/*
 * Checks that list helpers order, search and page plain arrays, with each expected result written
 * out by hand.
 */
import { expect, test } from "vitest";
import { getNumberedPage, searchItems, sortByKey } from "./lists.ts";

test.each([
  ["value", [3, null, 0, Number.NaN, -1], [-1, 0, 3, null, Number.NaN]],
  ["-value", [3, null, 0, undefined, -1], [3, 0, -1, null, undefined]],
  ["value", ["SKU-10", "", "sku-9", "Éclair"], ["Éclair", "sku-9", "SKU-10", ""]],
])("sorting by %s puts the missing values in %j last", (sort, values, expected) => {
  expect(sortByKey<(typeof values)[number]>(values, { value: (it) => it }, sort)).toEqual(expected);
});

test("refuses an unknown sort key", () => {
  // The minus is stripped first, then `constructor` is refused because only the record's own keys
  // count, not inherited ones.
  expect(() => sortByKey([1], { value: Number }, "-constructor")).toThrow("Sort by one of: value");
});

test("finds items that contain every word, in any of their texts", () => {
  const rows = [
    ["Maison Orée", "Mug"],
    ["Maison Orée", null],
  ];
  expect(searchItems(rows, " MUG oree ", (row) => row)).toEqual([rows[0]]);
});

test("numbers pages from 1", () => {
  // Page 2 starts at offset (2 - 1) * 2 = 2, leaving one item, while `total` still counts the
  // whole list.
  expect(getNumberedPage([1, 2, 3], { page: 2, page_size: 2 })).toMatchObject({ items: [3], total: 3 });
});
