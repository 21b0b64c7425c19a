/*
 * Pins the verdict and its wording for each outcome, including the order of the rules: a loss
 * outranks a restricted listing, which in turn outranks a profit that meets its targets.
 */
import { expect, test } from "vitest";
import { buyVerdict } from "./verdict.ts";

/**
 * Each argument is the result of one check, first ROI and then margin. There are two target names,
 * so pass at most two results. No arguments means that no targets are set.
 */
const createChecks = (...met: (boolean | null)[]) => ({
  target_checks: met.map((it, i) => ({
    target: ["min_roi_pct", "min_margin_pct"][i]!,
    met: it,
    required: 30,
    actual: null,
  })),
});

test.each([
  [null, "eligible", createChecks(), "unknown", "No verdict yet: needs Amazon's fees"],
  ["-3", "restricted", createChecks(), "down", "Loses money at this cost and price"],
  [
    "12.40",
    "restricted",
    createChecks(true),
    "caution",
    "Needs approval: your account can't list it as new yet",
  ],
  ["0.00", "eligible", createChecks(true), "caution", "Breaks even: no profit at this cost"],
  [
    5,
    "eligible",
    createChecks(false, false),
    "caution",
    "Profitable, but below your minimum ROI and minimum margin",
  ],
  [5, "eligible", createChecks(true, null), "up", "Profitable: meets all your targets"],
  [5, "eligible", createChecks(), "up", "Profitable at this cost"],
  [5, null, createChecks(true), "caution", "Profitable, but eligibility is unknown"],
])("judges a profit of %s for a product that is %s (%#)", (profit, eligibility, targets, verdict, text) => {
  expect(buyVerdict(targets, profit, eligibility, "Needs Amazon's fees")).toEqual({ verdict, text });
});
