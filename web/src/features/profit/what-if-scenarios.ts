import type { WhatIfScenario } from "#core/api/records/profit.ts";

const createScenario = (label: string, price: string, cost: string, fees: string): WhatIfScenario => ({
  label,
  price_change_pct: price,
  cost_change_pct: cost,
  fee_change_pct: fees,
});

/** The service's default scenarios. Once users add their own, requests must include these too. */
export const BUILT_IN_SCENARIOS: readonly WhatIfScenario[] = [
  createScenario("Base case", "0", "0", "0"),
  createScenario("Price −10%", "-10", "0", "0"),
  createScenario("Price −20% (price war)", "-20", "0", "0"),
  createScenario("Price +10%", "10", "0", "0"),
  createScenario("Cost +10%", "0", "10", "0"),
  createScenario("Fees +10%", "0", "0", "10"),
];

const CHANGE_FIELDS = ["price_change_pct", "cost_change_pct", "fee_change_pct"] as const;

/** Accepts an empty string, or a percentage above −100 and up to 1,000. */
export function isScenarioChange(text: string): boolean {
  const change = Number(text);
  return change > -100 && change <= 1000;
}

/** Whether the typed scenario has a name and changes something. */
export const isCompleteScenario = (newScenario: WhatIfScenario): boolean =>
  newScenario.label.trim() !== "" &&
  CHANGE_FIELDS.every((field) => isScenarioChange(newScenario[field])) &&
  CHANGE_FIELDS.some((field) => newScenario[field].trim() !== "");

/** Adds a scenario to the end of the list, and removes an older one with the same name. */
export function addScenario(
  customScenarios: readonly WhatIfScenario[],
  newScenario: WhatIfScenario,
): WhatIfScenario[] {
  const label = newScenario.label.trim();
  const getChange = (field: (typeof CHANGE_FIELDS)[number]) => newScenario[field].trim() || "0";
  return [
    ...removeScenario(customScenarios, label),
    createScenario(
      label,
      getChange("price_change_pct"),
      getChange("cost_change_pct"),
      getChange("fee_change_pct"),
    ),
  ];
}

export const removeScenario = (customScenarios: readonly WhatIfScenario[], label: string): WhatIfScenario[] =>
  customScenarios.filter((scenario) => scenario.label !== label);
