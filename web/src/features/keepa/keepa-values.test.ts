/*
 * Pins down the conversion between typed text and stored Keepa numbers in both directions,
 * including the text that must be refused with null.
 */
import { expect, test } from "vitest";
import { formatKeepaValue, parseKeepaValue, percentInputValue } from "./keepa-values.ts";

test.each([
  ["cents", " $1,234.5 ", 123_450],
  ["cents", "1.005", 101],
  ["cents", "$", null],
  ["cents", "19,99", null],
  ["rating", "4.25", 43],
  ["count", "7.5", 8],
  ["rank", "1.250.000", 1_250_000],
  ["grams", "1.250", 1250],
  ["count", "0x10", null],
  ["float", "0.125", 0.125],
  ["minutes", "2011-01-01T01:00Z", 60],
  ["minutes", "2010-12-31", -1440],
  ["minutes", "week 1", null],
  ["minutes", "2011-02-30", null],
  ["minutes", " ", null],
])("in %s, the text %j is stored as %j", (unit, text, value) => {
  expect(parseKeepaValue(unit, text)).toBe(value);
});

// One minute before the start of 2011 shows the previous day. 1e15 minutes is beyond what a
// JavaScript date can hold, so the raw number is shown.
test.each([
  ["cents", 5, "0.05"],
  ["rating", 40, "4.0"],
  ["minutes", -1, "2010-12-31"],
  ["minutes", 1e15, "1000000000000000"],
  ["percent", 12.5, "12.5"],
])("in %s, the value %d is shown as %j", (unit, value, text) => {
  expect(formatKeepaValue(unit, value)).toBe(text);
});

test("removes the percent sign from a typed rate", () => {
  expect([" 15 % ", "%"].map(percentInputValue)).toEqual(["15", null]);
});
