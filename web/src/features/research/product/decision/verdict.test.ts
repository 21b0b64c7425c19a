import { expect, test } from "vitest";
import { buyVerdict } from "./verdict.ts";

const checks = (...met: (boolean | null)[]) => ({
  target_checks: met.map((it, i) => ({
    target: ["min_roi_pct", "min_margin_pct"][i]!,
    met: it,
    required: 30,
    actual: null,
  })),
});

test.each([
  [null, "eligible", checks(), "unknown", "No verdict yet: needs Amazon's fees"],
  ["-3", "restricted", checks(), "down", "Loses money at this cost and price"],
  ["12.40", "restricted", checks(true), "caution", "Needs approval: your account can't list it as new yet"],
  ["0.00", "eligible", checks(true), "caution", "Breaks even: no profit at this cost"],
  [
    5,
    "eligible",
    checks(false, false),
    "caution",
    "Profitable, but below your minimum ROI and minimum margin",
  ],
  [5, "eligible", checks(true, null), "up", "Profitable: meets all your targets"],
  [5, "eligible", checks(), "up", "Profitable at this cost"],
  [5, null, checks(true), "caution", "Profitable, but eligibility is unknown"],
])("judges a profit of %s for a product that is %s (%#)", (profit, eligibility, targets, verdict, text) => {
  expect(buyVerdict(targets, profit, eligibility, "Needs Amazon's fees")).toEqual({ verdict, text });
});
