/*
 * Renders the profit breakdown, the fee detail and the price bar, and checks the text and widths a
 * user would see. The shared profit lacks a cost price, so the breakdown tests cover the
 * incomplete state. Table rows are compared as plain text, in which the label and amount of a row
 * run together.
 */
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ProfitResult } from "#core/api/records/profit.ts";
import { PriceRibbon } from "./price-ribbon.tsx";
import { AmazonFeeDetail, ProfitBreakdown } from "./profit-breakdown.tsx";

const PROFIT = {
  lines: [
    { key: "referral_fee", label: "Referral fee", group: "amazon_fee", amount: "3.5" },
    { key: "prep_cost", label: "Prep", group: "landed_cost", amount: null },
  ],
  revenue: "20",
  net_profit: null,
  amazon_fees_total: "3.50",
  landed_cost: null,
  other_costs_total: null,
  total_costs: null,
  target_checks: [{ target: "min_roi_pct", met: null, required: "30", actual: null }],
  missing_inputs: ["acquisition_cost"],
  is_complete: false,
} as unknown as ProfitResult;

/**
 * Unmounting removes the table, so a later call in the same test reads only its own rows.
 */
const getRows = (profit: ProfitResult) => {
  const { unmount } = render(<ProfitBreakdown profit={profit} />);
  const rows = screen.getAllByRole("row").map(({ textContent }) => textContent);
  unmount();
  return rows;
};

test("the breakdown lists every group, and what is missing", () => {
  expect(getRows(PROFIT)).toEqual([
    "Sale price$20.00",
    "Amazon fees−$3.50",
    "Referral fee−$3.50",
    "Landed cost",
    "Prep$0.00",
    "Cost price: enter it above to include it",
    "Other costsNone",
    "None",
    "Total costsUnknown",
    "Net profitUnknownEnter a cost price",
  ]);
  // With no fee lines and a fee among the missing inputs, the section must say "Unknown", since
  // "None" would claim that there are no fees. The slice skips the sale price row.
  const rowsWithoutFees = getRows({
    ...PROFIT,
    lines: [],
    amazon_fees_total: null,
    missing_inputs: ["referral_fee"],
  });
  expect(rowsWithoutFees.slice(1, 3)).toEqual(["Amazon feesUnknown", "Unknown"]);
});

test("shows the minimum for each target, and whether it's met", () => {
  render(<ProfitBreakdown profit={PROFIT} />);
  expect(screen.getByText("Your targets").closest("div")?.parentElement?.textContent).toContain(
    "Minimum ROIUnknownneed 30%",
  );
});

test("shows nothing if there are no fee details", () => {
  const { container } = render(<AmazonFeeDetail fees={null} />);
  expect(container.textContent).toBe("");
});

/**
 * The loss overlay has a left offset instead of a width, so the offset is read when the width is
 * empty.
 */
const getWidths = () =>
  Array.from(document.querySelectorAll<HTMLElement>("[data-part]"), ({ dataset, style }) => [
    dataset.part,
    style.width || style.left,
  ]);

test("the bar splits the price, and a loss extends beyond it", () => {
  // The profit isn't passed, so it is 20 - 5 - 10 = 5, or 25% of the price. The null amount gets
  // no part.
  const { rerender } = render(<PriceRibbon price="20" cost="5" fees="10" other={null} />);
  expect(screen.getByRole("figure").getAttribute("aria-label")).toBe(
    "Sale price $20.00, Your cost $5.00, Amazon fees $10.00, profit $5.00",
  );
  expect(getWidths()).toEqual([
    ["cost", "25%"],
    ["fees", "50%"],
    ["profit", "25%"],
  ]);

  // The costs of 30 set the scale, so the loss of 6 starts at 24 / 30 = 80%.
  rerender(<PriceRibbon price={24} cost={30} />);
  expect(getWidths()).toEqual([
    ["cost", "100%"],
    ["loss", "80%"],
  ]);
  expect(screen.getByRole("list").textContent).toMatch(/Loss\$6\.00$/);

  rerender(<PriceRibbon price={0} cost={30} />);
  expect(document.body.textContent).toBe("Needs a sale price");
});
