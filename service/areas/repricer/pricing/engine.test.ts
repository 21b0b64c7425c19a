/*
 * Runs decidePrice on a table of situations and checks the price and the reason it returns. Each
 * case changes a few fields of one shared baseline and a few strategy settings, and
 * normalizeStrategyConfig completes the settings. The cases therefore cover the target
 * calculation, the default settings and the order of the safety rails together. A separate test
 * checks the wording for Amazon's adjusted price.
 */
import { expect, test } from "vitest";
import { normalizeStrategyConfig } from "#features/repricer/strategy-config.ts";
import { decidePrice } from "./engine.ts";
import type { Rival } from "./market.ts";
import type { Situation } from "./targets.ts";

/**
 * Rivals differ in price, type and grade, while feedback and handling time stay the same. The id
 * is derived from the price, so two rivals at the same price in one case would share an id.
 */
const createRival = (price: number, type: Rival["type"] = "fba", grade?: Rival["grade"]): Rival => ({
  grade,
  id: `A${price}`,
  type,
  price,
  feedback: null,
  handlingDays: 0,
});

/**
 * The baseline that each case overrides, with prices in cents. The offer costs 2000 and the rival
 * 1900, so the plain strategy goes to 1899. The last change was 600 minutes ago and none were
 * missed, which keeps the cooldown and catch-up steps out of the other cases. `newItemPrice` is
 * absent, so decidePrice takes the max as the upper limit. Changing a number here shifts the
 * expected prices of many cases.
 */
const USUAL = {
  currency: "USD",
  price: 2000,
  min: 1500,
  max: 3000,
  map: null,
  breakEvenPrice: null,
  rivals: [createRival(1900)],
  status: "not_winning" as const,
  featuredPriceLimit: Infinity,
  isFba: true,
  ageDays: 45,
  minutesSinceChange: 600,
  minutesMissed: 0,
  // Profit is 699 at 1899 and 800 at 2000. The maven case that expects 1899 thus shows that the
  // profit per unit isn't the only thing that decides.
  getProfit: (price: number) => price - 1200,
};

/**
 * The cheaper rival has a different grade from the offer, so the result shows which one counted:
 * 1899 means that the mint one did, and 1799 the good one.
 */
const USED: Partial<Situation> = {
  grade: "mint",
  rivals: [createRival(1800, "fba", "good"), createRival(1900, "fba", "mint")],
};

/**
 * The FBM rival at 1900 may be up to 1.50 cheaper before the strategy reacts. A price of 2050
 * would reach that lead, so 2200 drops to 2049, and a price already at 2049 stays.
 */
const LEAD = { competitors: { fbm: { only_if_lower_by_amount: "1.50" } } };

// Each row holds the name, the strategy settings, the changed situation, the expected price and
// the expected reason. A null price means no change. The reason belongs to the last rule that
// replaced the price: without rivals the target exceeds 2500, but a change from 2000 is capped at
// 500, which gives "change_capped". The break-even case turns off the percentage cap because its
// drop of 800 to 1200 would otherwise stop at 1500. With a new item at 1400, the price is first
// held at 1400 and then raised to the min of 1500.
test.each<[string, object, Partial<Situation>, number | null, string]>([
  ["beats the Buy Box", {}, {}, 1899, "follow_target"],
  ["competes with used offers of its own grade", {}, USED, 1899, "follow_target"],
  [
    "competes with used offers of the selected grades",
    { competitors: { sub_conditions: ["good"] } },
    USED,
    1799,
    "follow_target",
  ],
  [
    "keeps a used offer at or below the price of a new one",
    {},
    { ...USED, rivals: [], newItemPrice: 2100 },
    2100,
    "held_at_new_price",
  ],
  [
    "doesn't go below min to match the price of a new one",
    {},
    { ...USED, newItemPrice: 1400 },
    1500,
    "held_at_min",
  ],
  ["pursues in steps", { buy_box: { pursue: { step_amount: "0.25" } } }, {}, 1975, "pursue_buy_box"],
  ["stops at min", {}, { rivals: [createRival(900)] }, 1500, "held_at_min"],
  [
    "keeps the price below min",
    { below_min: "no_change" },
    { rivals: [createRival(900)] },
    null,
    "below_min",
  ],
  [
    "can go down to the break-even floor",
    { reduced_profit_range: "allow_to_floor", max_change_pct: null },
    { rivals: [createRival(900)], breakEvenPrice: 1200 },
    1200,
    "held_at_min",
  ],
  ["never goes below MAP", {}, { map: 1950 }, 1950, "held_at_map"],
  ["goes to max without competition, within the cap", {}, { rivals: [] }, 2500, "change_capped"],
  ["ignores the cap to raise a price to min", {}, { price: 500 }, 1500, "held_at_min"],
  [
    "raises the price by a full step while winning",
    {},
    { status: "winning", rivals: [createRival(2015)] },
    2010,
    "raise_while_winning",
  ],
  [
    "makes up for missed intervals when it raises the price",
    {},
    { status: "winning", rivals: [createRival(2100)], minutesMissed: 179 },
    2030,
    "raise_while_winning",
  ],
  [
    "only makes up for intervals since the last change",
    {},
    { status: "winning", rivals: [createRival(2100)], minutesMissed: 179, minutesSinceChange: 130 },
    2020,
    "raise_while_winning",
  ],
  [
    "doesn't raise the price past the next offer",
    {},
    { status: "winning", rivals: [createRival(2005)] },
    2004,
    "raise_while_winning",
  ],
  [
    "raises the price past the next offer if it stays above competitors",
    { adjustment: { mode: "above_amount", value: "0.50" } },
    { status: "winning", rivals: [createRival(2005)] },
    2010,
    "raise_while_winning",
  ],
  [
    "keeps the set distance below the next offer",
    { buy_box: { maintain: { stay_below_next_competitor_by: "0.03" } } },
    { status: "winning", rivals: [createRival(2005)] },
    2002,
    "raise_while_winning",
  ],
  [
    "only raises the price as long as the offer is featured",
    {},
    { status: "winning", rivals: [createRival(2500)], featuredPriceLimit: 2006 },
    2005,
    "raise_while_winning",
  ],
  [
    "stays featured without competition",
    {},
    { rivals: [], featuredPriceLimit: 2201 },
    2200,
    "no_competition",
  ],
  [
    "lowers the price to be featured again",
    {},
    { status: "suppressed", rivals: [createRival(2400)], featuredPriceLimit: 1951 },
    1950,
    "buy_box_suppressed",
  ],
  [
    "keeps the price while the Buy Box is suppressed if set to",
    { buy_box: { suppressed: { mode: "keep" } } },
    { status: "suppressed", rivals: [createRival(2400)], featuredPriceLimit: 1951 },
    null,
    "buy_box_suppressed",
  ],
  [
    "ignores FBM offers",
    { competitors: { fbm: { compete: false } } },
    { rivals: [createRival(1600, "fbm"), createRival(1900)] },
    1899,
    "follow_target",
  ],
  [
    "lowers the price to the allowed lead over FBM",
    LEAD,
    { price: 2200, rivals: [createRival(1900, "fbm")] },
    2049,
    "follow_target",
  ],
  [
    "keeps the price at the allowed lead over FBM",
    LEAD,
    { price: 2049, rivals: [createRival(1900, "fbm")] },
    null,
    "follow_target",
  ],
  [
    "calculates a lead in percent from its own price",
    { competitors: { fbm: { only_if_lower_by_pct: "20" } } },
    { price: 2200, rivals: [createRival(1600, "fbm")] },
    1999,
    "follow_target",
  ],
  [
    "keeps the price while Amazon is on the listing",
    { competitors: { amazon: { mode: "dont_compete" } } },
    { rivals: [createRival(1900, "amazon")] },
    null,
    "amazon_on_listing",
  ],
  [
    "applies a matching condition",
    { conditions: [{ name: "", when: { offer_count_lte: 2 } }] },
    {},
    1900,
    "condition",
  ],
  ["waits for the cooldown", { cooldown_seconds: 120 }, { minutesSinceChange: 1 }, null, "cooldown"],
  [
    "lowers the price of aging stock step by step",
    { kind: "liquidation" },
    { rivals: [] },
    1900,
    "liquidation",
  ],
  ["doesn't liquidate stock of unknown age", { kind: "liquidation" }, { ageDays: null }, null, "no_age"],
  ["takes the Buy Box if that is more profitable", { kind: "maven" }, {}, 1899, "best_expected_profit"],
  [
    "doesn't test higher prices without the Buy Box",
    { kind: "maven" },
    { min: 1950, price: 1950, rivals: [createRival(1700)] },
    null,
    "best_expected_profit",
  ],
  [
    "ignores a competitor below its min",
    { kind: "maven" },
    { rivals: [createRival(1490), createRival(1900)] },
    1899,
    "best_expected_profit",
  ],
])("a strategy %s", (_, config, situation, price, reason) => {
  // The order of the spreads matters, since the case has to override the baseline. The explanation
  // isn't compared here, because toMatchObject ignores properties that aren't listed.
  expect(decidePrice({ ...USUAL, ...situation, config: normalizeStrategyConfig(config) })).toMatchObject({
    price,
    reason,
  });
});

// Amazon's 2200 plus 3% is 2266, so both sentences must show $22.66 next to the real $22.00. The
// status decides which of the two sentences is expected.
test.each([
  ["winning", 2000, "the next offer is $22.66 (3% above Amazon's $22.00)"],
  ["not_winning", 2400, "The best offer that counts is $22.66 (3% above Amazon's $22.00)"],
] as const)(
  "while %s, the explanation shows Amazon's real price and the one used",
  (status, price, sentence) => {
    const config = normalizeStrategyConfig({ competitors: { amazon: { mode: "stay_above_pct", pct: "3" } } });
    const rivals = [createRival(2200, "amazon")];
    // A partial match is enough because decidePrice appends a sentence for each rule that applies.
    expect(decidePrice({ ...USUAL, status, price, rivals, config }).explanation).toContain(sentence);
  },
);
