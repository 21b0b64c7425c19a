import { expect, test } from "vitest";
import { normalizeStrategyConfig } from "#features/repricer/strategy-config.ts";
import { decide } from "./engine.ts";
import type { Rival } from "./market.ts";
import type { Situation } from "./targets.ts";

const rival = (price: number, type: Rival["type"] = "fba", grade?: Rival["grade"]): Rival => ({
  grade,
  id: `A${price}`,
  type,
  price,
  feedback: null,
  handlingDays: 0,
});

const USUAL = {
  currency: "USD",
  price: 2000,
  min: 1500,
  max: 3000,
  map: null,
  floor: null,
  rivals: [rival(1900)],
  status: "not_winning" as const,
  ceiling: Infinity,
  isFba: true,
  ageDays: 45,
  minutesSinceChange: 600,
  minutesMissed: 0,
  profit: (price: number) => price - 1200,
};

const USED: Partial<Situation> = {
  grade: "mint",
  rivals: [rival(1800, "fba", "good"), rival(1900, "fba", "mint")],
};

const LEAD = { competitors: { fbm: { only_if_lower_by_amount: "1.50" } } };

test.each<[string, object, Partial<Situation>, number | null, string]>([
  ["beats the Buy Box", {}, {}, 1899, "follow_target"],
  ["competes with used offers of its own grade", {}, USED, 1899, "follow_target"],
  [
    "or with the grades that are ticked",
    { competitors: { sub_conditions: ["good"] } },
    USED,
    1799,
    "follow_target",
  ],
  ["stops at the price of a new one", {}, { ...USED, rivals: [], newPrice: 2100 }, 2100, "held_at_new_price"],
  ["but not below min for it", {}, { ...USED, newPrice: 1400 }, 1500, "held_at_min"],
  ["pursues in steps", { buy_box: { pursue: { step_amount: "0.25" } } }, {}, 1975, "pursue_buy_box"],
  ["stops at min", {}, { rivals: [rival(900)] }, 1500, "held_at_min"],
  ["keeps the price below min", { below_min: "no_change" }, { rivals: [rival(900)] }, null, "below_min"],
  [
    "may go to the floor",
    { reduced_profit_range: "allow_to_floor", max_change_pct: null },
    { rivals: [rival(900)], floor: 1200 },
    1200,
    "held_at_min",
  ],
  ["never goes below MAP", {}, { map: 1950 }, 1950, "held_at_map"],
  ["goes to max alone, within the cap", {}, { rivals: [] }, 2500, "change_capped"],
  ["leaves no price below min for a cap", {}, { price: 500 }, 1500, "held_at_min"],
  ["raises by its whole step", {}, { status: "winning", rivals: [rival(2015)] }, 2010, "raise_while_winning"],
  [
    "and by those of the intervals that were missed",
    {},
    { status: "winning", rivals: [rival(2100)], minutesMissed: 179 },
    2030,
    "raise_while_winning",
  ],
  [
    "since its last change",
    {},
    { status: "winning", rivals: [rival(2100)], minutesMissed: 179, minutesSinceChange: 130 },
    2020,
    "raise_while_winning",
  ],
  [
    "but not past the next offer",
    {},
    { status: "winning", rivals: [rival(2005)] },
    2004,
    "raise_while_winning",
  ],
  [
    "unless the strategy stays above the others",
    { adjustment: { mode: "above_amount", value: "0.50" } },
    { status: "winning", rivals: [rival(2005)] },
    2010,
    "raise_while_winning",
  ],
  [
    "stays further below it when told to",
    { buy_box: { maintain: { stay_below_next_competitor_by: "0.03" } } },
    { status: "winning", rivals: [rival(2005)] },
    2002,
    "raise_while_winning",
  ],
  [
    "raises only while its offer is still featured",
    {},
    { status: "winning", rivals: [rival(2500)], ceiling: 2006 },
    2005,
    "raise_while_winning",
  ],
  ["and alone goes no higher either", {}, { rivals: [], ceiling: 2201 }, 2200, "no_competition"],
  [
    "comes down to be featured again",
    {},
    { status: "suppressed", rivals: [rival(2400)], ceiling: 1951 },
    1950,
    "buy_box_suppressed",
  ],
  [
    "but for one that keeps its price then",
    { buy_box: { suppressed: { mode: "keep" } } },
    { status: "suppressed", rivals: [rival(2400)], ceiling: 1951 },
    null,
    "buy_box_suppressed",
  ],
  [
    "overlooks FBM",
    { competitors: { fbm: { compete: false } } },
    { rivals: [rival(1600, "fbm"), rival(1900)] },
    1899,
    "follow_target",
  ],
  [
    "comes down to its lead over FBM",
    LEAD,
    { price: 2200, rivals: [rival(1900, "fbm")] },
    2049,
    "follow_target",
  ],
  ["and stays there", LEAD, { price: 2049, rivals: [rival(1900, "fbm")] }, null, "follow_target"],
  [
    "takes a lead in percent as one of its own price",
    { competitors: { fbm: { only_if_lower_by_pct: "20" } } },
    { price: 2200, rivals: [rival(1600, "fbm")] },
    1999,
    "follow_target",
  ],
  [
    "keeps clear of Amazon",
    { competitors: { amazon: { mode: "dont_compete" } } },
    { rivals: [rival(1900, "amazon")] },
    null,
    "amazon_on_listing",
  ],
  ["obeys a condition", { conditions: [{ name: "", when: { offer_count_lte: 2 } }] }, {}, 1900, "condition"],
  ["waits out its cooldown", { cooldown_seconds: 120 }, { minutesSinceChange: 1 }, null, "cooldown"],
  ["liquidates by age, a step at a time", { kind: "liquidation" }, { rivals: [] }, 1900, "liquidation"],
  ["and keeps the price without an age", { kind: "liquidation" }, { ageDays: null }, null, "no_age"],
  ["takes the Buy Box where that pays", { kind: "maven" }, {}, 1899, "best_expected_profit"],
  [
    "tests no higher price without the Buy Box",
    { kind: "maven" },
    { min: 1950, price: 1950, rivals: [rival(1700)] },
    null,
    "best_expected_profit",
  ],
  [
    "looks past a rival that its min can't beat",
    { kind: "maven" },
    { rivals: [rival(1490), rival(1900)] },
    1899,
    "best_expected_profit",
  ],
])("a strategy %s", (_, config, situation, price, reason) => {
  expect(decide({ ...USUAL, ...situation, config: normalizeStrategyConfig(config) })).toMatchObject({
    price,
    reason,
  });
});

test.each([
  ["winning", 2000, "the next offer is $22.66 (3% above Amazon's $22.00)"],
  ["not_winning", 2400, "The best offer that counts is $22.66 (3% above Amazon's $22.00)"],
] as const)("while %s, what Amazon counts as is told beside its price", (status, price, sentence) => {
  const config = normalizeStrategyConfig({ competitors: { amazon: { mode: "stay_above_pct", pct: "3" } } });
  const rivals = [rival(2200, "amazon")];
  expect(decide({ ...USUAL, status, price, rivals, config }).explanation).toContain(sentence);
});
