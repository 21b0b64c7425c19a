/*
 * Pins down which typed texts count as numbers, whole-number lists or blanks.
 */
import { expect, test } from "vitest";
import { hasInvalidInteger, invalidNumberFields, isInvalidNumber } from "./numeric-input.ts";

test.each(["", "  ", undefined, "1,234.5", "15 %", "-3e2", " +.5 ", "%"])(
  "%j is a number or blank",
  (text) => {
    expect(isInvalidNumber(text)).toBe(false);
  },
);

// Number() alone would accept "Infinity" and "0x10", so the pattern rejects them. "1e999" matches
// the pattern but overflows to Infinity.
test.each(["abc", "1.2.3", "Infinity", "0x10", "1e999", "19,99"])("%j is no number", (text) => {
  expect(isInvalidNumber(text)).toBe(true);
});

// Separators alone, as in " , ", leave no pieces and therefore nothing invalid.
test.each([
  ["12, 7 -3\n4", false],
  [" , ", false],
  ["1.5", true],
  ["+2", true],
  ["1, x", true],
])("%j has a piece that is no whole number: %s", (text, expected) => {
  expect(hasInvalidInteger(text)).toBe(expected);
});

test("the fields are named in the order of the form", () => {
  expect(invalidNumberFields({ min: "x", rank: "5", max: "y" }, ["max", "rank", "min"])).toEqual([
    "max",
    "min",
  ]);
});
