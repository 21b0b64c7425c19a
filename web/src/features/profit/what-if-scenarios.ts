import type { WhatIfScenario } from "#core/api/records/profit.ts";

const scenario = (label: string, price: string, cost: string, fees: string): WhatIfScenario => ({
  label,
  price_change_pct: price,
  cost_change_pct: cost,
  fee_change_pct: fees,
});

/** The service's default scenarios. Once users add their own, requests must include these too. */
export const BUILT_IN_SCENARIOS: readonly WhatIfScenario[] = [
  scenario("Base case", "0", "0", "0"),
  scenario("Price −10%", "-10", "0", "0"),
  scenario("Price −20% (price war)", "-20", "0", "0"),
  scenario("Price +10%", "10", "0", "0"),
  scenario("Cost +10%", "0", "10", "0"),
  scenario("Fees +10%", "0", "0", "10"),
];

const CHANGE_FIELDS = ["price_change_pct", "cost_change_pct", "fee_change_pct"] as const;

/** Accepts an empty string, or a percentage above −100 and up to 1,000. */
export function isScenarioChange(text: string): boolean {
  const change = Number(text);
  return change > -100 && change <= 1000;
}

/** Whether the typed scenario has a name and changes something. */
export const isScenario = (typed: WhatIfScenario): boolean =>
  typed.label.trim() !== "" &&
  CHANGE_FIELDS.every((field) => isScenarioChange(typed[field])) &&
  CHANGE_FIELDS.some((field) => typed[field].trim() !== "");

/** Adds a scenario to the end of the list, and removes an older one with the same name. */
export function addScenario(custom: readonly WhatIfScenario[], typed: WhatIfScenario): WhatIfScenario[] {
  const label = typed.label.trim();
  const change = (field: (typeof CHANGE_FIELDS)[number]) => typed[field].trim() || "0";
  return [
    ...removeScenario(custom, label),
    scenario(label, change("price_change_pct"), change("cost_change_pct"), change("fee_change_pct")),
  ];
}

export const removeScenario = (custom: readonly WhatIfScenario[], label: string): WhatIfScenario[] =>
  custom.filter((scenario) => scenario.label !== label);
