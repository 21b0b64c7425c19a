/*
 * Checks that fees are grouped by currency with discounts taken off, and that rounding keeps equal
 * totals equal.
 */
import { expect, test } from "vitest";
import { feeText, findCheapestOption } from "./fees.ts";

/**
 * Without arguments, this builds a fee line that has no amount, which the totals must skip.
 */
const createFee = (amount?: number, code?: string) => ({ value: { amount, code } });

test.each([
  [
    { fees: [createFee(10), createFee(5, "CAD")], discounts: [createFee(2, "USD"), createFee()] },
    "$8.00 + CA$5.00",
  ],
  [{ fees: [createFee()] }, "No fee"],
])("adds up fees by currency (%$)", (option, text) => {
  expect(feeText(option)).toBe(text);
});

test("picks the first of two equal fees as the lowest", () => {
  // In floating point, 0.1 + 0.2 gives 0.30000000000000004. Unrounded, the third option would win
  // with 0.3; rounded, both cost 0.3 and the earlier one is returned.
  const options = [
    { fees: [createFee(1)] },
    { fees: [createFee(0.1), createFee(0.2)] },
    { fees: [createFee(0.3)] },
  ];
  expect(findCheapestOption(options)).toBe(options[1]);
});
