import { expect, test } from "vitest";
import type { SourcingScope, SourcingSettings } from "#core/api/records/sourcing.ts";
import { PEOPLE } from "#service/kernel/samples.ts";
import { userByEmail } from "#service/kernel/service.ts";
import { testService } from "#service/testing.ts";
import { settingsOf } from "./criteria.ts";

const { ask, control, workspace } = testService();
const CRITERIA = "/settings/sourcing";
const criteria = (as: "owner" | "analyst" = "analyst") =>
  ask<SourcingSettings>(`GET ${CRITERIA}`, undefined, { as });
const change = async (changes: Partial<SourcingSettings>, scope = "personal") => {
  const as = scope === "personal" ? "analyst" : "owner";
  await ask(`PUT ${CRITERIA}?scope=${scope}`, { ...(await criteria(as)), ...changes }, { as });
};
const hasCopy = async () =>
  (await ask<SourcingScope>(`GET ${CRITERIA}/scope`, undefined, { as: "analyst" })).personal;

test.each<Partial<SourcingSettings>>([
  { seller_history_days: 180 },
  { sheets_columns: ["asin", "max_cost"], sheets_formulas: [] },
])(
  "changing %o keeps following the team's other settings, but changing a cost makes a personal copy",
  async (choice) => {
    await change(choice);
    const team = { prep_cost: "2.5", sheets_formulas: [{ header: "Room", template: "=L{row}-K{row}" }] };
    await change(team, "workspace");
    expect(await criteria()).toMatchObject({ ...team, ...choice });
    expect(await criteria("owner")).not.toMatchObject(choice);
    expect(await hasCopy()).toBe(false);

    await change({ prep_cost: "1" });
    await change({ prep_cost: "3" }, "workspace");
    expect(await criteria()).toMatchObject({ ...choice, prep_cost: "1" });
    expect(await hasCopy()).toBe(true);
  },
);

test("saving the defaults drops a personal copy that only differs in the history period", async () => {
  const { prep_cost } = await criteria();
  await change({ prep_cost: "1" });
  await change({ prep_cost, seller_history_days: 30 });
  expect(await hasCopy()).toBe(true);
  await change({ prep_cost: "2.5" }, "workspace");
  expect(await criteria()).toMatchObject({ seller_history_days: 30, prep_cost: "2.5" });
});

test("returns the same criteria object until they change, because lead figures are cached by it", async () => {
  const member = { workspace: workspace(), user: userByEmail(control.service, PEOPLE.owner.email)! };
  const before = settingsOf(member);
  expect(settingsOf(member)).toBe(before);
  await ask("PUT /settings/sourcing", { ...before, seller_history_days: 365 });
  expect(settingsOf(member)).toMatchObject({ seller_history_days: 365 });
  expect(settingsOf(member)).toBe(settingsOf(member));
});
