/*
 * Pins down the calculator's logic without rendering anything: checking the typed text, summing up
 * the groups, building the requests, editing the scenarios and wording the answer. Form values go
 * in as the strings a user types, built by `form`, and results come from `result` and `check`, so
 * no server is needed. The expected texts are compared in full, which means that a change of
 * wording in the tested modules has to be made here as well.
 */
import { expect, test } from "vitest";
import type { ProfitResult, TargetCheck } from "#core/api/records/calculator.ts";
import {
  breakEvenUnknownText,
  calcTargetRows,
  calcVerdict,
  maxCostDisplay,
  priceWaterfall,
} from "./answer.ts";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues, checkForm } from "./form-values.ts";
import { groupErrorCount, groupSummary } from "./groups.ts";
import { toProfitRequest, toScenarioRequest } from "./requests.ts";
import { addScenario, BUILT_IN_SCENARIOS, isScenario, removeScenario } from "./scenarios.ts";

/**
 * A complete set of form values with only the named fields changed. The cases therefore also
 * depend on CALCULATOR_DEFAULTS, for example on its tiers and its minimum referral fee.
 */
const form = (changes: Partial<CalculatorFormValues> = {}) => ({ ...CALCULATOR_DEFAULTS, ...changes });

// Each case pairs changes with the full set of messages, keyed by field path. The first one shows
// what is allowed: spaces around a number, exactly 100000 as a price, a negative minimum profit
// and an ROI above 100. A quantity of "48.0" fails although it equals 48, because the text must be
// a whole number. Tiers are compared as numbers, so "10" followed by "10.0" isn't ascending, and
// the message goes to the second of the two.
test.each<[Partial<CalculatorFormValues>, Record<string, string>]>([
  [{ sale_price: " 100000 ", min_profit: "-2", min_roi_pct: "250" }, {}],
  [{ sale_price: "100000.01" }, { sale_price: "Must be 100,000 or less" }],
  [
    { sale_price: "-1", acquisition_cost: "abc" },
    { sale_price: "Enter a number ≥ 0", acquisition_cost: "Enter a number ≥ 0" },
  ],
  [{ min_margin_pct: "101" }, { min_margin_pct: "Enter a percentage from 0 to 100" }],
  [{ quantity: "48.0" }, { quantity: "Whole number from 1 to 1,000,000" }],
  [{ quantity: "0" }, { quantity: "Whole number from 1 to 1,000,000" }],
  [
    { custom_costs: [{ label: " ", amount: "", kind: "per_unit" }] },
    { "custom_costs.0.label": "Label required", "custom_costs.0.amount": "Required" },
  ],
  [{ fulfillment_mode: "bands" }, { fulfillment_bands: "Add at least one band" }],
  [
    {
      referral_mode: "schedule",
      referral_tiers: [
        { up_to: "10", rate_pct: "8" },
        { up_to: "10.0", rate_pct: "" },
      ],
    },
    {
      "referral_tiers.1.rate_pct": "Required",
      "referral_tiers.1.up_to": "Tiers must be in ascending order",
    },
  ],
  [
    {
      referral_mode: "schedule",
      referral_tiers: [
        { up_to: "", rate_pct: "8" },
        { up_to: "5", rate_pct: "15" },
      ],
    },
    { "referral_tiers.0.up_to": "Only the last tier can be open-ended" },
  ],
  // A row counts in every mode, the order of the rows only in theirs.
  [
    {
      referral_tiers: [
        { up_to: "", rate_pct: "" },
        { up_to: "", rate_pct: "8" },
      ],
    },
    { "referral_tiers.0.rate_pct": "Required" },
  ],
])("checking %j", (changes, messages) => {
  // Compares the whole object, so a message too many fails just like a missing one.
  expect(checkForm(form(changes)).messages).toEqual(messages);
});

test("the header of a group counts its messages, and sums up what is set", () => {
  const { messages } = checkForm(
    form({ fulfillment_mode: "bands", custom_costs: [{ label: "", amount: "", kind: "per_unit" }] }),
  );
  // The fees have one message, for the empty list of bands. The cost group has two, for the label
  // and the amount of its single custom row.
  expect([groupErrorCount("fees", messages), groupErrorCount("cost", messages)]).toEqual([1, 2]);

  const filled = form({
    sale_price: " 12.50",
    prep_cost: "0.4",
    advertising_pct: "0",
    custom_costs: [{ label: "Bag", amount: "1", kind: "per_unit" }],
    referral_rate: "15",
    storage_fee: "0.20",
    min_profit: "3",
    min_margin_pct: "10",
    quantity: "48",
  });
  const summaries = (values: CalculatorFormValues) =>
    (["price", "cost", "fees", "targets", "bulk"] as const).map((group) => groupSummary(group, values));
  // "2 more" stands for the prep cost and the custom cost "Bag"; advertising of "0" doesn't count
  // as set. "1 more" is the storage fee.
  expect(summaries(filled)).toEqual([
    "Sale price $12.50",
    "Cost price not entered · 2 more",
    "Referral 15% · fulfilment not entered · 1 more",
    "Profit $3 · margin 10%",
    "48 units",
  ]);
  // The two tiers come from the defaults, since this form sets none itself. In these modes the
  // summary counts rows instead of showing a rate or a fee.
  expect(summaries(form({ referral_mode: "schedule", fulfillment_mode: "bands" }))).toEqual([
    "Sale price not entered",
    "Cost price not entered",
    "Referral: 2 tiers · 0 price bands",
    "No targets set",
    "Not used",
  ]);
});

test("numbers travel as they were typed, and only those of the chosen mode", () => {
  const { valid } = checkForm(form({ sale_price: " 12.5 ", referral_rate: "15", quantity: "48" }));
  // A plain rate of 15 travels as a schedule with one tier that has no upper limit. Amounts stay
  // strings, so "12.5" isn't rounded on the way, while the quantity becomes a number. A cost price
  // that wasn't entered is null, not "0", which would mean that the product is free. The minimum
  // fee of "0.30" is the default.
  expect(toProfitRequest(valid!)).toMatchObject({
    inputs: {
      sale_price: "12.5",
      acquisition_cost: null,
      supplier_shipping: "0",
      referral_fee: { mode: "schedule", tiers: [{ up_to: null, rate_pct: "15" }], min_fee: "0.30" },
      fulfillment_fee: null,
    },
    quantity: 48,
    est_monthly_units_for_you: null,
  });
  const { inputs } = toProfitRequest(
    form({
      referral_mode: "amount",
      referral_amount: "4.50",
      fulfillment_mode: "bands",
      fulfillment_fee: "3",
      fulfillment_bands: [{ up_to: "", fee: "2" }],
    }),
  );
  // The single fee of "3" is left out because the mode is "bands", and a fixed referral amount is
  // sent with a minimum fee of "0". The blank "up to" becomes null, which means no upper limit.
  expect(inputs).toMatchObject({
    referral_fee: { mode: "amount", amount: "4.50", tier_basis: "whole", min_fee: "0" },
    fulfillment_fee: null,
    fulfillment_bands: [{ up_to: null, fee: "2" }],
  });
  // With no referral rate entered the whole fee is null, so it counts as unknown and not as zero.
  expect(toProfitRequest(form()).inputs.referral_fee).toBeNull();
});

test("own scenarios follow the built-in ones; a name stands for one of them", () => {
  const typed = (label: string, price_change_pct: string) => ({
    label,
    price_change_pct,
    cost_change_pct: "",
    fee_change_pct: "",
  });
  // The limits of a change: it must be above -100 and at most 1000. Text that isn't a number and a
  // blank price change are refused, but the blank cost and fee changes in `typed` are accepted.
  const changes = ["-100", "-99.9", "1000", "1000.5", "x", " "];
  expect(changes.filter((change) => isScenario(typed("Dip", change)))).toEqual(["-99.9", "1000"]);
  expect(isScenario(typed("  ", "5"))).toBe(false);

  // The third entry is trimmed to "Dip" and so replaces the first. The replacement goes to the
  // end, which gives Rise, then Dip with -7.
  const custom = [typed("Dip", "-5"), typed("Rise", "5"), typed(" Dip ", "-7")].reduce(addScenario, []);
  expect(custom.map(({ label, price_change_pct }) => label + price_change_pct)).toEqual(["Rise5", "Dip-7"]);
  // Changes left blank are stored as "0".
  expect(custom[1]).toMatchObject({ cost_change_pct: "0", fee_change_pct: "0" });
  expect(toScenarioRequest(form(), custom).scenarios).toEqual([...BUILT_IN_SCENARIOS, ...custom]);
  // `custom.slice(1)` holds only "Dip", so removing it leaves no own scenarios. The request then
  // carries null instead of a copy of the built-in list.
  expect(toScenarioRequest(form(), removeScenario(custom.slice(1), "Dip")).scenarios).toBeNull();
});

/**
 * The default of "30" is where "≥ 30%" in the expected texts below comes from.
 */
const check = (target: string, met: boolean | null, required = "30"): TargetCheck => ({
  target,
  met,
  required,
  actual: null,
});
/**
 * Only has the fields that the tested functions need, hence the cast. A function that starts to
 * read another field gets undefined here until a case or this base sets it.
 */
const result = (figures: Partial<ProfitResult>) =>
  ({
    net_profit: "5",
    roi_pct: "40",
    margin_pct: "20",
    target_checks: [],
    missing_inputs: [],
    lines: [],
    ...figures,
  }) as unknown as ProfitResult;

// The cases follow an order of precedence: an unknown profit, a loss, exactly zero, and only then
// the targets. At "0.00" the missed margin isn't mentioned. A target whose `met` is null isn't
// counted as missed, so one met and one unknown still read as meeting the targets.
test.each<[string | null, TargetCheck[], string]>([
  [null, [], "Unknown until the missing inputs are filled in"],
  ["-0.01", [], "Loses money at this price and cost"],
  ["0.00", [check("min_margin_pct", false)], "Breaks even: no profit at this price and cost"],
  [
    "5",
    [check("min_profit", false), check("min_roi_pct", false)],
    "Profitable, but misses 2 of your targets",
  ],
  ["5", [check("min_profit", true), check("min_roi_pct", null)], "Profitable and meets your targets"],
  ["5", [], "Profitable"],
])("a net profit of %s with %j", (net_profit, target_checks, text) => {
  expect(calcVerdict(result({ net_profit, target_checks })).text).toBe(text);
});

test("a missed target leaves a positive figure neutral, and a negative one red", () => {
  // Picks the ROI row by its position, so reordering the rows of calcTargetRows breaks this test.
  const roi = (roi_pct: string, met: boolean | null) =>
    calcTargetRows(result({ roi_pct, target_checks: [check("min_roi_pct", met)] }))[2];
  // An ROI of 12 against 30 misses the target but still earns money, so it gets no tone. At -12
  // the same miss is "down".
  expect(roi("12", false)).toMatchObject({ value: "12.0%", text: "Below ≥ 30%", tone: undefined });
  expect(roi("-12", false).tone).toBe("down");
  expect(roi("40", true)).toMatchObject({ text: "Meets ≥ 30%", tone: "up" });
  expect(roi("0", null)).toMatchObject({ text: "Target ≥ 30%: unknown", tone: undefined });
});

test("Max cost is shown with what limits it", () => {
  // The second argument supplies the number in the text: the constraint "min_roi_pct" with "30"
  // gives "minimum ROI 30%".
  const shown = (max_cost_binding_constraint: ProfitResult["max_cost_binding_constraint"]) =>
    maxCostDisplay(result({ max_cost: "9", max_cost_binding_constraint }), { min_roi_pct: "30" }).binding;
  expect(shown("min_roi_pct")).toBe("Max cost limited by: minimum ROI 30%.");
  expect(shown("break_even")).toBe("Max cost break-even: no minimum profit set.");
});

test("a break-even that isn't known says what it needs", () => {
  const needs = (side: "sale" | "cost", ...missing_inputs: string[]) =>
    breakEvenUnknownText(result({ missing_inputs }), side);
  // Both the cost price and the referral fee are missing here, and the fees are named first. The
  // cost price is only asked for once it's the one thing missing.
  expect(needs("sale", "acquisition_cost", "referral_fee")).toBe("Needs Amazon's fees");
  expect(needs("sale", "acquisition_cost")).toBe("Enter a cost price to see it");
  expect(needs("cost", "sale_price")).toBe("Needs a sale price");
});

test("where the price goes", () => {
  const rows = (figures: Partial<ProfitResult>) =>
    priceWaterfall(result(figures)).map(({ key, amount, share, note }) => [key, amount, share, note]);
  const figures = {
    revenue: "20",
    amazon_fees_total: "5",
    lines: [{ key: "referral_fee", label: "Referral fee", group: "amazon_fee" as const, amount: "5" }],
    landed_cost: null,
    other_costs_total: null,
    total_costs: null,
    net_profit: null,
    missing_inputs: ["acquisition_cost"],
  };
  // Costs are negative and the share is taken of the revenue: 5 of 20 gives -5 and 0.25. The total
  // of a group comes before its lines. The missing cost price gets a row of its own, with a note
  // that asks for it, while "other" has nothing missing and says "None".
  expect(rows(figures)).toEqual([
    ["revenue", 20, 1, undefined],
    ["amazon_fee", -5, 0.25, undefined],
    ["referral_fee", -5, 0.25, undefined],
    ["landed_cost", null, null, undefined],
    ["missing_cost", null, null, "Enter it to include it"],
    ["other", null, null, "None"],
    ["total_costs", null, null, undefined],
    ["net_profit", null, null, undefined],
  ]);
  // With a revenue of 0 no share can be computed, so the seven other rows have null instead of a
  // division by zero. The revenue itself keeps its share of 1.
  expect(rows({ ...figures, revenue: "0" }).map(([, , share]) => share)).toEqual([1, ...Array(7).fill(null)]);
  // Fees that are missing aren't "None".
  const open = rows({ ...figures, lines: [], amazon_fees_total: null, missing_inputs: ["referral_fee"] });
  expect(open[1]).toEqual(["amazon_fee", null, null, undefined]);
});
