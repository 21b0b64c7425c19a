/*
 * Tests how personal and workspace buying criteria combine, mostly through the HTTP routes. The
 * analyst saves personal settings and the owner saves the team's, so each test can check which of
 * the two reaches the analyst.
 */
import { expect, test } from "vitest";
import type { SourcingScope, SourcingSettings } from "#core/api/records/sourcing.ts";
import { PEOPLE } from "#service/kernel/samples.ts";
import { findUserByEmail } from "#service/kernel/service.ts";
import { testService } from "#service/testing.ts";
import { getMemberSettings } from "./criteria.ts";

const { fetchBody, control, getWorkspace } = testService();
const CRITERIA = "/settings/sourcing";
const fetchCriteria = (as: "owner" | "analyst" = "analyst") =>
  fetchBody<SourcingSettings>(`GET ${CRITERIA}`, { as });
/**
 * The route takes a complete set of settings, so the changes are merged into what that user
 * currently gets.
 */
const saveCriteria = async (changes: Partial<SourcingSettings>, scope = "personal") => {
  const as = scope === "personal" ? "analyst" : "owner";
  await fetchBody(`PUT ${CRITERIA}?scope=${scope}`, {
    body: { ...(await fetchCriteria(as)), ...changes },
    as,
  });
};
const hasPersonalCopy = async () =>
  (await fetchBody<SourcingScope>(`GET ${CRITERIA}/scope`, { as: "analyst" })).personal;

// The second case changes only the columns. The empty formulas must still win over the team's,
// because the two are saved as a pair.
test.each<Partial<SourcingSettings>>([
  { seller_history_days: 180 },
  { sheets_columns: ["asin", "max_cost"], sheets_formulas: [] },
])(
  "changing %o keeps following the team's other settings, but changing a cost makes a personal copy",
  async (choice) => {
    await saveCriteria(choice);
    const team = { prep_cost: "2.5", sheets_formulas: [{ header: "Room", template: "=L{row}-K{row}" }] };
    await saveCriteria(team, "workspace");
    expect(await fetchCriteria()).toMatchObject({ ...team, ...choice });
    expect(await fetchCriteria("owner")).not.toMatchObject(choice);
    expect(await hasPersonalCopy()).toBe(false);

    // A cost isn't one of the separate choices, so this stores a full copy, and the team's later
    // cost of 3 no longer reaches the analyst.
    await saveCriteria({ prep_cost: "1" });
    await saveCriteria({ prep_cost: "3" }, "workspace");
    expect(await fetchCriteria()).toMatchObject({ ...choice, prep_cost: "1" });
    expect(await hasPersonalCopy()).toBe(true);
  },
);

test("saving the defaults drops a personal copy that only differs in the history period", async () => {
  const { prep_cost } = await fetchCriteria();
  await saveCriteria({ prep_cost: "1" });
  await saveCriteria({ prep_cost, seller_history_days: 30 });
  // Restoring the cost isn't enough to drop the copy; that happens when the defaults are next
  // saved.
  expect(await hasPersonalCopy()).toBe(true);
  await saveCriteria({ prep_cost: "2.5" }, "workspace");
  expect(await fetchCriteria()).toMatchObject({ seller_history_days: 30, prep_cost: "2.5" });
});

test("returns the same criteria object until they change, because lead figures are cached by it", async () => {
  const member = { workspace: getWorkspace(), user: findUserByEmail(control.service, PEOPLE.owner.email)! };
  const before = getMemberSettings(member);
  // toBe compares identity, so an equal but newly built object would fail.
  expect(getMemberSettings(member)).toBe(before);
  await fetchBody("PUT /settings/sourcing", { body: { ...before, seller_history_days: 365 } });
  expect(getMemberSettings(member)).toMatchObject({ seller_history_days: 365 });
  expect(getMemberSettings(member)).toBe(getMemberSettings(member));
});
