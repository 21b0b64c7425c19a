/*
 * Checks the two profit calculator endpoints through a test service, from form values to the
 * answers. The tests share one set of form values, override some of them where needed, and build
 * the request bodies with the calculator's own conversion functions. They then compare the answers
 * with fixed amounts or with each other, because both endpoints must agree on the same inputs.
 */
import { expect, test } from "vitest";
import type { CalculatorAnswer, ScenarioRow } from "#core/api/records/profit.ts";
import { CALCULATOR_DEFAULTS } from "#features/profit/calculator/form-values.ts";
import { toProfitRequest, toScenarioRequest } from "#features/profit/calculator/requests.ts";
import { testService } from "#service/testing.ts";

const { fetchBody } = testService();

/**
 * One unit earns 7.00: 20 less 8 for the item, a 10% referral fee of 2 and a fulfillment fee of 3.
 */
const FORM_VALUES = {
  ...CALCULATOR_DEFAULTS,
  sale_price: "20",
  acquisition_cost: "8",
  referral_rate: "10",
  fulfillment_fee: "3",
  quantity: "48",
  est_monthly_units_for_you: "32",
};

test("calculates the totals for a quantity", async () => {
  // 48 units cost 48 × 8 = 384 and earn 48 × 7 = 336. At 32 sales a month, they take 1.5 months to
  // sell.
  expect(
    await fetchBody<CalculatorAnswer>("POST /calculator/profit", { body: toProfitRequest(FORM_VALUES) }),
  ).toMatchObject({
    result: { net_profit: "7.00" },
    batch: { total_investment: "384.00", total_profit: "336.00", est_months_to_sell: "1.5" },
  });
});

test("doesn't round until the totals are calculated", async () => {
  // The exact unit profit is 14.875. Rounding it to cents before multiplying by 1000 would shift
  // the total by several units of currency.
  const values = { ...FORM_VALUES, acquisition_cost: "0.125", quantity: "1000" };
  const { result, batch } = await fetchBody<CalculatorAnswer>("POST /calculator/profit", {
    body: toProfitRequest(values),
  });
  expect(batch).toMatchObject({ total_investment: "125.00", total_profit: "14875.00" });
  const [base] = await fetchBody<ScenarioRow[]>("POST /calculator/scenarios", {
    body: toScenarioRequest(values, []),
  });
  expect(base?.net_profit).toBe(result.net_profit);
});

test("adjusts a fixed referral fee at other prices", async () => {
  const request = toProfitRequest(FORM_VALUES);
  // A fee of 2 at a price of 20 equals the 10% rate, so both requests must give the same
  // break-even price and scenarios.
  const amount = { mode: "amount", amount: "2", tier_basis: "whole", min_fee: "0" };
  const inputs = { ...request.inputs, referral_fee: amount };
  const rated = await fetchBody<CalculatorAnswer>("POST /calculator/profit", { body: request });
  const fixed = await fetchBody<CalculatorAnswer>("POST /calculator/profit", {
    body: { ...request, inputs },
  });
  expect(fixed.result.breakeven_sale_price).toBe(rated.result.breakeven_sale_price);
  const scenarios = toScenarioRequest(FORM_VALUES, []);
  expect(await fetchBody("POST /calculator/scenarios", { body: { ...scenarios, inputs } })).toEqual(
    await fetchBody("POST /calculator/scenarios", { body: scenarios }),
  );
});

test("doesn't change a fixed referral fee at the current price", async () => {
  const referral = { referral_mode: "amount", referral_amount: "2.51" } as const;
  // The highest cost that still leaves the min profit is 16.72 − 2.51 − 4.71 − 3 = 6.50. A cent
  // lost in converting the fee to a rate and back would show here.
  const values = {
    ...FORM_VALUES,
    ...referral,
    sale_price: "16.72",
    fulfillment_fee: "4.71",
    min_profit: "3",
  };
  const { result } = await fetchBody<CalculatorAnswer>("POST /calculator/profit", {
    body: toProfitRequest(values),
  });
  const [current] = await fetchBody<ScenarioRow[]>("POST /calculator/scenarios", {
    body: toScenarioRequest(values, []),
  });
  expect([result.max_cost, current?.max_cost]).toEqual(["6.50", "6.50"]);
});

test("returns scenarios in order, even if one of them can't be calculated", async () => {
  const getProfits = (rows: ScenarioRow[]) => rows.map(({ net_profit, error }) => net_profit ?? error);
  const builtInProfits = ["7.00", "5.20", "3.40", "8.80", "6.20", "6.50"];
  expect(
    getProfits(
      await fetchBody<ScenarioRow[]>("POST /calculator/scenarios", {
        body: toScenarioRequest(FORM_VALUES, []),
      }),
    ),
  ).toEqual(builtInProfits);

  const createScenario = (price_change_pct: string) => ({
    label: "Own",
    price_change_pct,
    cost_change_pct: "0",
    fee_change_pct: "0",
  });
  // A change of exactly −100% is refused, but its row keeps its place. At +5%, the price is 21 and
  // the referral fee 2.10, which leaves 7.90.
  const rows = await fetchBody<ScenarioRow[]>("POST /calculator/scenarios", {
    body: toScenarioRequest(FORM_VALUES, [createScenario("-100"), createScenario("5")]),
  });
  expect(getProfits(rows)).toEqual([...builtInProfits, "Each change must be a number above −100%.", "7.90"]);
});
