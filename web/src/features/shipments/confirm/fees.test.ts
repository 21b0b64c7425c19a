import { expect, test } from "vitest";
import { feeText, lowestFee } from "./fees.ts";

const line = (amount?: number, code?: string) => ({ value: { amount, code } });

test.each([
  [{ fees: [line(10), line(5, "CAD")], discounts: [line(2, "USD"), line()] }, "$8.00 + CA$5.00"],
  [{ fees: [line()] }, "No fee"],
])("adds up fees by currency (%$)", (option, text) => {
  expect(feeText(option)).toBe(text);
});

test("picks the first of two equal fees as the lowest", () => {
  const options = [{ fees: [line(1)] }, { fees: [line(0.1), line(0.2)] }, { fees: [line(0.3)] }];
  expect(lowestFee(options)).toBe(options[1]);
});
