/*
 * Takes the what-if scenarios from typed text, through adding and replacing, to the request built
 * from them.
 */
import { expect, test } from "vitest";
import { CALCULATOR_DEFAULTS } from "./calculator/form-values.ts";
import { toScenarioRequest } from "./calculator/requests.ts";
import { addScenario, BUILT_IN_SCENARIOS, isCompleteScenario, removeScenario } from "./what-if-scenarios.ts";

test("adds the user's scenarios to the built-in ones, and replaces one with the same name", () => {
  const createScenario = (label: string, price_change_pct: string) => ({
    label,
    price_change_pct,
    cost_change_pct: "",
    fee_change_pct: "",
  });
  // The lower bound is exclusive and the upper one inclusive. The space passes as 0 but changes
  // nothing, because the other two fields are blank too.
  const changes = ["-100", "-99.9", "1000", "1000.5", "x", " "];
  expect(changes.filter((change) => isCompleteScenario(createScenario("Dip", change)))).toEqual([
    "-99.9",
    "1000",
  ]);
  expect(isCompleteScenario(createScenario("  ", "5"))).toBe(false);

  // The third label is trimmed to "Dip", so it removes the first entry and goes last, after Rise.
  const custom = [
    createScenario("Dip", "-5"),
    createScenario("Rise", "5"),
    createScenario(" Dip ", "-7"),
  ].reduce(addScenario, []);
  expect(custom.map(({ label, price_change_pct }) => label + price_change_pct)).toEqual(["Rise5", "Dip-7"]);
  expect(custom[1]).toMatchObject({ cost_change_pct: "0", fee_change_pct: "0" });
  expect(toScenarioRequest(CALCULATOR_DEFAULTS, custom).scenarios).toEqual([
    ...BUILT_IN_SCENARIOS,
    ...custom,
  ]);
  // Only Dip is left after the slice; removing it makes the request carry null instead of the
  // built-in scenarios.
  expect(toScenarioRequest(CALCULATOR_DEFAULTS, removeScenario(custom.slice(1), "Dip")).scenarios).toBeNull();
});
