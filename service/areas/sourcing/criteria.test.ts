import { expect, test } from "vitest";
import type { SourcingScope, SourcingSettings } from "#core/api/records/sourcing.ts";
import { testService } from "#service/testing.ts";

const { ask } = testService();
const CRITERIA = "/settings/sourcing";
const criteria = (as: "owner" | "analyst" = "analyst") =>
  ask<SourcingSettings>(`GET ${CRITERIA}`, undefined, { as });
const change = async (changes: Partial<SourcingSettings>, scope = "personal") => {
  const as = scope === "personal" ? "analyst" : "owner";
  await ask(`PUT ${CRITERIA}?scope=${scope}`, { ...(await criteria(as)), ...changes }, { as });
};
const hasCopy = async () =>
  (await ask<SourcingScope>(`GET ${CRITERIA}/scope`, undefined, { as: "analyst" })).personal;

test("a period chosen while looking at a product leaves the team's costs in force, a cost of one's own doesn't", async () => {
  await change({ seller_history_days: 180 });
  await change({ prep_cost: "2.5" }, "workspace");
  expect(await criteria()).toMatchObject({ seller_history_days: 180, prep_cost: "2.5" });
  expect(await criteria("owner")).toMatchObject({ seller_history_days: 90 });
  expect(await hasCopy()).toBe(false);

  await change({ prep_cost: "1" });
  await change({ prep_cost: "3" }, "workspace");
  expect(await criteria()).toMatchObject({ seller_history_days: 180, prep_cost: "1" });
  expect(await hasCopy()).toBe(true);
});

test("a copy that is alike but for the period ends with the next save of the defaults", async () => {
  const { prep_cost } = await criteria();
  await change({ prep_cost: "1" });
  await change({ prep_cost, seller_history_days: 30 });
  expect(await hasCopy()).toBe(true);
  await change({ prep_cost: "2.5" }, "workspace");
  expect(await criteria()).toMatchObject({ seller_history_days: 30, prep_cost: "2.5" });
});
