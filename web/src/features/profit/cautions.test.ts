/*
 * Checks the comparison with a Max cost for a cost above it, equal to it, and missing.
 */
import { expect, test } from "vitest";
import { compareWithMaxCost } from "./cautions.ts";

test.each([
  ["15.50", { isWithinMaxCost: false, text: "$1.50 over max cost" }],
  [14, { isWithinMaxCost: true, text: "$0.00 of room under max cost" }],
  [null, null],
])("compares a cost of %s with a Max cost of 14", (cost, comparison) => {
  expect(compareWithMaxCost("14.00", cost)).toEqual(comparison);
});
