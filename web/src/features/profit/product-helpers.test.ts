/*
 * Checks the functions that turn a product's figures into the texts and input states of the profit
 * pages. Most tests are tables or short lists of inputs with the exact wording expected, so a
 * change of wording has to be made here too. The Max cost tests share one set of profit figures
 * and override single fields, which keeps the sums in the expected texts easy to follow. Fixtures
 * hold just the fields a test needs and are cast to the full record types.
 */
import { expect, test } from "vitest";
import type { BuyingTargets, ProfitResult } from "#core/api/records/profit.ts";
import type { FeeComponent, ProductAnalysis } from "#core/api/records/research.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import {
  amazonFeesTotalOf,
  costInputState,
  leadMaxCostState,
  limitingTargetText,
  maxCostNoneReason,
  maxCostState,
  maxCostTargetHint,
  missingInputsText,
  opportunityWithheldText,
  orderFeeDetail,
  parseCostInput,
  provenanceNoteText,
  salePriceSourceNote,
  scenarioMaxCostState,
} from "./product-helpers.ts";

/** At a price of $20, Amazon's fees are $8.50 and other costs are $3.00. The rest is left for the purchase. */
const createProfit = (figures: Partial<ProfitResult> = {}) =>
  ({
    revenue: "20",
    amazon_fees_total: "8.50",
    max_cost: null,
    lines: [
      { key: "referral_fee", label: "Referral fee", group: "amazon_fee", amount: "8.5" },
      { key: "prep_cost", label: "Prep", group: "landed_cost", amount: "3.00", exact: "2.9999" },
      { key: "acquisition_cost", label: "Cost price", group: "landed_cost", amount: "7" },
    ],
    ...figures,
  }) as ProfitResult;

/**
 * The amount left is 20 - 8.50 - 3.00 = 8.50. The cost price of 7 isn't among the other costs,
 * because the text is about what remains before paying it.
 */
const COST_SUMMARY =
  "At $20.00, Amazon's fees are $8.50 and your other costs $3.00, leaving $8.50 before your cost";

// Each row holds the changed figures, the targets, the expected kind and the expected text. "none"
// means that no purchase cost works, while "unknown" means that an input, a target or the result
// itself is absent. A Max cost of 0 is still a known value. At a price of 11.50, the fees and
// other costs use up everything (11.50 - 8.50 - 3.00 = 0), so the text speaks of a loss instead of
// the ROI target.
test.each<[Partial<ProfitResult>, BuyingTargets | undefined, string, string | null]>([
  [{ max_cost: 0 }, {}, "known", "$0.00"],
  [
    { max_cost_binding_constraint: "min_margin_pct" },
    { min_margin_pct: "50.0" },
    "none",
    `${COST_SUMMARY}, too little for your 50% minimum margin at any cost.`,
  ],
  [
    { max_cost_unknown_reason: "infeasible", max_cost_binding_constraint: "min_profit" },
    { min_profit: 8.5 },
    "none",
    `${COST_SUMMARY}, which is below your $8.50 minimum profit.`,
  ],
  [
    { max_cost_binding_constraint: "min_roi_pct", revenue: 11.5 },
    { min_roi_pct: 30 },
    "none",
    "At $11.50, Amazon's fees are $8.50 and your other costs $3.00, leaving $0.00 before your cost, so you lose money at any cost.",
  ],
  [
    { max_cost_binding_constraint: "break_even", lines: [] },
    undefined,
    "none",
    "No purchase cost meets breaking even at this price.",
  ],
  [
    { max_cost_unknown_reason: "needs_fees", max_cost_binding_constraint: "insufficient_inputs" },
    {},
    "unknown",
    "Needs Amazon's fees to work out Max cost",
  ],
  [{}, {}, "unknown", "Set a minimum profit or ROI in Settings to work out Max cost"],
  [{ revenue: null }, { min_profit: 1 }, "unknown", "Needs a sale price to work out Max cost"],
  [
    {},
    { min_profit: 1 },
    "unknown",
    "This analysis doesn't include Max cost. Refresh it to work Max cost out",
  ],
])("describes the Max cost of %j with the targets %j", (figures, targets, kind, text) => {
  // A known state is compared by its value and the others by their reason, so one column can hold
  // either text.
  const state = maxCostState(createProfit(figures), targets);
  expect([state.kind, state.value ?? state.reason]).toEqual([kind, text]);
});

test("a separate Max cost replaces the one in the profit, even if it's null", () => {
  // The third argument wins over the 5 in the profit. When it's left out, as in the table above,
  // the profit's own Max cost is used.
  expect(maxCostState(createProfit({ max_cost: 5 }), null, null).kind).toBe("unknown");
  // Nothing here says which target was the limit, so the expected text speaks of "your minimums"
  // in general.
  const analysis = {
    profit: createProfit({ max_cost_unknown_reason: "infeasible" }),
    quick_info: { max_cost: null },
    settings_used: {},
  } as ProductAnalysis;
  expect(maxCostNoneReason(analysis)).toBe(`${COST_SUMMARY}, too little to meet your minimums at any cost.`);
  // Without the "infeasible" reason, the Max cost is merely unknown, so there is no "none" reason
  // to give.
  expect(maxCostNoneReason({ ...analysis, profit: createProfit() })).toBeNull();
});

// The default price of 11 leaves 11 - 8.50 - 3.00 = -0.50, so no cost can work. At 30, 18.50 is
// left, so a missing Max cost only means that it wasn't saved. The stale row has the same losing
// price as the default row, which shows that staleness is reported first.
test.each<[Partial<Lead>, string, string]>([
  [{ max_cost: "12.4" }, "known", "$12.40"],
  [{ figures_stale: true }, "unknown", "Its cost, price or fulfillment changed."],
  [{}, "none", "At $11.00, Amazon's fees are $8.50 and your other costs $3.00, leaving -$0.50"],
  [{ sale_price: "30" }, "unknown", "Saved before Max cost was worked out."],
  [{ sale_price: null }, "unknown", "Needs a sale price"],
  [{ fee_assumptions: null }, "unknown", "Needs Amazon's fees"],
])("describes the Max cost of a lead with %j", (lead, kind, text) => {
  const { lines } = createProfit();
  // The row's fields are spread last, so a null in a row removes the default price or fees.
  const state = leadMaxCostState({ sale_price: "11", fee_assumptions: { lines }, ...lead } as Lead);
  expect([state.kind, state.value ?? state.reason]).toEqual([kind, expect.stringContaining(text)]);
});

// Only "infeasible" counts as "none"; without a reason, the text lists the inputs that a Max cost
// needs.
test("gives a short reason if a scenario has no Max cost", () => {
  const getState = (reason: string | null) =>
    scenarioMaxCostState({ max_cost: null, max_cost_unknown_reason: reason });
  expect(getState("infeasible").kind).toBe("none");
  expect(getState(null).reason).toBe("Needs a sale price, Amazon's fees and a minimum profit or ROI");
});

test("says what limits the Max cost, and whether it meets the targets", () => {
  expect(limitingTargetText("min_roi_pct", { min_roi_pct: "30.0" })).toBe("Limited by: minimum ROI 30%");
  expect(limitingTargetText("break_even")).toBe("Break-even: no minimum profit set");
  expect(limitingTargetText("insufficient_inputs")).toBeNull();
  // The Max cost stays at 3, so the hint depends on just the two arguments. An ROI of 30.04 is
  // shown as 30%, and an unknown result gives no hint, even with an ROI.
  const getHint = (meets: boolean | null, roi: string | null) =>
    maxCostTargetHint({ max_cost: "3", max_cost_roi_pct: roi, max_cost_meets_targets: meets }).hint;
  expect([getHint(true, "30.04"), getHint(true, null), getHint(false, "30"), getHint(null, "30")]).toEqual([
    "ROI at Max cost: 30% (meets your minimums)",
    "Meets your minimum profit, ROI and margin",
    "Below your minimum margin at Max cost",
    null,
  ]);
});

// The first row lacks both a price and a cost, and the price is asked for first. An empty list
// still asks for a cost if none was entered.
test.each([
  [["acquisition_cost", "sale_price"], true, "Needs a sale price"],
  [["fulfillment_fee"], false, "Needs Amazon's fees"],
  [[], false, "Enter a cost price"],
  [["prep_cost", "tax_pct"], true, "Missing: Prep cost, Tax %"],
  [[], true, "Not enough inputs to calculate"],
])("describes the missing inputs %j, with a cost: %s", (missing, hasCost, text) => {
  expect(missingInputsText(missing, hasCost)).toBe(text);
});

test("sends a valid cost as text, and leaves out an invalid one", () => {
  // "$0" is a valid cost, unlike blank text. "29,99" is rejected because its comma could be a
  // decimal or a thousands separator.
  expect([" $1,234.50 ", "US$12.50", "$0", "", "  ", "-3", "abc", "29,99"].map(parseCostInput)).toEqual([
    "1234.50",
    "12.50",
    "0",
    null,
    null,
    null,
    null,
    null,
  ]);
  // An untouched field displays the saved cost but sends null, so the shown 7.5 isn't passed on as
  // a cost the user typed.
  expect(costInputState(false, "", 7.5)).toEqual({ value: "7.5", lastUsed: "7.5", query: { cost: null } });
  expect(costInputState(true, "$9", 7.5)).toEqual({ value: "$9", lastUsed: null, query: { cost: "9" } });
  // Unreadable text sets `no_cost` instead of quietly going back to the saved 7.5.
  expect(costInputState(true, "abc", 7.5).query).toEqual({ cost: null, no_cost: true });
});

test("says where the sale price comes from, and offers the other one", () => {
  // The sale price equals the Prime-exclusive price here, so by default that price is the one in
  // use.
  const prices = { sale_price: 18, regular_sale_price: "20.00", prime_exclusive_price: 18 };
  const getNote = (typed: string, basis = "prime_exclusive", others = {}) =>
    salePriceSourceNote({ ...prices, sale_price_basis: basis, ...others }, typed);
  expect(getNote("")).toEqual({
    text: "Prime-exclusive price active: using $18.00; regular Buy Box $20.00.",
    switchTo: { label: "Use the regular price ($20.00)", value: "20.00" },
  });
  // The sale price is raised to 20 so that it differs from the Prime-exclusive 18. If both are
  // equal, as in the "average" case below, no switch is offered.
  expect(getNote("", "featured", { sale_price: 20 }).switchTo?.label).toBe(
    "Use the Prime-exclusive price ($18.00)",
  );
  expect(getNote("", "average")).toEqual({ text: "Using $18.00 (average Buy Box price)" });
  // A typed price that matches the alternative offers a way back, and the empty value clears the
  // field to restore the analysis price. A price of 19 matches neither, so it offers nothing.
  expect(getNote("20").switchTo).toEqual({ label: "Back to the Prime-exclusive price", value: "" });
  expect(getNote("18", "featured", { regular_sale_price: null }).switchTo?.label).toBe(
    "Back to the regular Buy Box price",
  );
  expect(getNote("19").switchTo).toBeUndefined();
});

test("treats a quote for another price as an estimate", () => {
  // The two totals differ on purpose, 8.10 in the quote and 8.50 in the profit, so the result
  // shows which one was used.
  const analysis = {
    fees: { total_fees: "8.10", price: "22" },
    fees_current: true,
    profit: createProfit(),
  } as ProductAnalysis;
  expect(amazonFeesTotalOf(analysis)).toEqual({ value: "8.10", estimated: false, quotedAt: null });
  // A quote that is no longer current isn't used as the total, but its price of 22 is kept to say
  // what it was for.
  expect(amazonFeesTotalOf({ ...analysis, fees_current: false })).toEqual({
    value: "8.50",
    estimated: true,
    quotedAt: "22",
  });
});

test("lists the parts of a fee below it, and parts of unknown fees at the end", () => {
  const createFee = (fee_type: string, parent: string | null = null) =>
    ({ fee_type, parent }) as FeeComponent;
  // "pick" comes before its parent, so the order of the input can't produce the expected result by
  // itself. The parent of "lost" isn't in the list, but the fee must still appear.
  const ordered = orderFeeDetail([
    createFee("pick", "fba"),
    createFee("lost", "gone"),
    createFee("fba"),
    createFee("referral"),
  ]);
  expect(ordered.map(([{ fee_type }, isPart]) => (isPart ? `- ${fee_type}` : fee_type))).toEqual([
    "fba",
    "- pick",
    "referral",
    "- lost",
  ]);
  expect(orderFeeDetail(null)).toEqual([]);
});

test("doesn't show an opportunity score without a cost", () => {
  // The profitability part exists but has no score, which is how a missing cost shows up even when
  // the total is 72.
  const components = [{ key: "profitability", score: null, weight: 1, explanation: "" }];
  expect(opportunityWithheldText({ score: 72, components })).toBe("Needs a cost");
  // A given reason is handled before the components. An unlisted one gets the general text, not
  // "Needs a cost".
  expect(opportunityWithheldText({ score: null, components, withheld_reason: "other" })).toBe(
    "Needs more inputs",
  );
  expect(opportunityWithheldText({ score: 72, components: [] })).toBeNull();
});

// The prefix is matched in upper or lower case, and the remaining text gets a capital letter. If
// nothing remains, the fallback is used.
test("removes the service's prefix from a note", () => {
  expect(provenanceNoteText("Unknown sales estimate: no rank yet", "None")).toBe("No rank yet");
  expect(provenanceNoteText("unknown rank:", "No sales estimate available")).toBe(
    "No sales estimate available",
  );
});
