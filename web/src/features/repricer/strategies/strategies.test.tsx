/*
 * Checks how a strategy's settings turn into a plain sentence and into warnings, then drives the
 * strategies page the way a user would. The two table tests call the wording functions directly,
 * and the page tests open "/repricer/strategies" and work through the editor sheet. Those later
 * tests follow the path from typed text to draft to request body, so they also cover when saving
 * and closing are blocked.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { normalizeStrategyConfig, setConfigPath } from "../strategy-config.ts";
import { strategyPlainWords, strategyWarnings } from "./plain-words.ts";

// Each row is a partial config and its full sentence. `{}` shows the defaults: beat by 0.01, raise
// by 0.10, cap of 25%. The Profit optimiser row has a condition that its sentence leaves out, and
// its unset custom price shows as "$—". In the last row a null `max_change_pct` drops the cap
// sentence, and ".5" is shown as $0.50.
test.each([
  [
    {},
    "Buy Box (featured offer): beat by $0.01. While it holds the Buy Box it raises by $0.10 toward max. With no competition it goes to max. It never goes below min. Each change is at most 25%.",
  ],
  [
    {
      kind: "maven",
      maven: { aggressiveness: 35 },
      no_competition: { mode: "custom" },
      max_change_amount: "2",
      conditions: [{}],
    },
    "Profit optimiser: best expected profit per day, aggressiveness 35/100 (margin first). With no competition it uses $—. It never goes below min. Each change is at most 25% and $2.00.",
  ],
  [
    {
      target: "lowest",
      adjustment: { mode: "undercut_pct", value: "1.50" },
      buy_box: { pursue: { step_amount: ".5" }, maintain: { enabled: false } },
      competitors: { amazon: { mode: "stay_above_pct", pct: "2.50" } },
      below_min: "no_change",
      max_change_pct: null,
      conditions: [{}],
    },
    "Lowest price: beat by 1.50%. Without the Buy Box it moves toward the target in steps of $0.50. It stays 2.5% above Amazon retail. With no competition it goes to max. Below min it keeps the price. 1 condition can change this.",
  ],
])("describes a strategy in plain words (%#)", (config, words) => {
  // The rows omit most settings, so they are normalized first, as the editor does before it asks
  // for the words.
  expect(strategyPlainWords(normalizeStrategyConfig(config))).toBe(words);
});

// Null means a criterion is not set, while false is a real criterion, so only the null row is
// warned about. Equal bounds such as 3 and 3 can still match; 4 and 3 cannot.
test.each([
  [{ only_seller: null }, ["Condition 1 has no “when” criteria, so it would never apply."]],
  [{ only_seller: false }, []],
  [{ offer_count_gte: 3, offer_count_lte: 3 }, []],
  [
    { offer_count_gte: 4, offer_count_lte: 3 },
    ["Condition 1 needs at least 4 and at most 3 offers at once, which can't happen."],
  ],
  [
    { only_seller: true, offer_count_gte: 2 },
    ["Condition 1 needs you to be the only seller and at least 2 offers."],
  ],
])("checks a condition for contradictions: %j", (when, warnings) => {
  // The condition starts without a `then`, so `setConfigPath` creates it and sets the action to
  // "max".
  expect(strategyWarnings({ conditions: [setConfigPath({ name: "", when }, "then.action", "max")] })).toEqual(
    warnings,
  );
});

test("a strategy with a contradiction can't be saved, and saving keeps unknown settings", async () => {
  // A setting the defaults don't know, used to prove that a save carries it through.
  const config = { future: { on: true } };
  const page = await openPage("/repricer/strategies", {
    beforeRender: ({ callService }) =>
      callService("POST /repricer/strategies", { name: "Mine", channel: "amazon", config }),
  });
  await page.user.click(page.main.getByText("Mine"));
  const sheet = within(screen.getByRole("dialog"));
  // Closed steps don't render their fields, so both must be opened before the lookups below can
  // find anything.
  for (const step of ["2. Compete with", "5. Advanced"]) await page.user.click(sheet.getByText(step));
  // A comma and a line break both separate ids, which gives three entries in the saved list.
  await page.user.type(sheet.getByLabelText("Ignore these seller ids"), "A1, A2{Enter}A3");
  await page.user.type(sheet.getByLabelText("…or by %"), "2.50");
  await page.user.click(sheet.getByText("Add a condition"));
  await page.user.selectOptions(sheet.getByLabelText("You're the only seller"), "Any");
  await page.user.type(sheet.getByLabelText("Offers at least"), "x");
  // "x" is not a number, so it doesn't count as a criterion and the warning stays. `getByText`
  // throws when nothing matches, which makes this line a check.
  sheet.getByText(/has no “when” criteria/);
  await page.user.click(sheet.getByText("Save strategy"));
  // The open warning turns off `canSave`, so the click sends no request.
  expect(page.getRequests("PATCH /repricer/*")).toEqual([]);

  // An upper bound of 3 gives the condition a criterion, which clears the warning and lets the
  // next click save.
  await page.user.type(sheet.getByLabelText("Offers at most"), "3");
  await page.user.click(sheet.getByText("Save strategy"));
  await page.waitUntilSettled();
  // `toMatchObject` ignores fields that aren't listed, so the filled-in defaults don't have to be
  // repeated here. The empty description is sent as null.
  expect(page.getRequests("PATCH /repricer/*")[0]?.body).toMatchObject({
    description: null,
    config: {
      ...config,
      competitors: { ignore_seller_ids: ["A1", "A2", "A3"], fbm: { only_if_lower_by_pct: "2.50" } },
      conditions: [{ when: { offer_count_gte: null, offer_count_lte: 3 } }],
    },
  });
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("closing only asks if there are changes, and a failed save keeps the typed text", async () => {
  const page = await openPage("/repricer/strategies");
  await page.user.click(page.main.getByText("New strategy"));
  // The keyboard input below goes to whatever has focus, so it relies on the Name field being
  // focused on opening.
  expect(document.activeElement).toBe(screen.getByLabelText("Name"));
  await page.user.keyboard("Liquidation");
  await page.user.click(screen.getByText("Create strategy"));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["There is already a strategy named “Liquidation”."]);
  // The failed save left the draft different from its starting point, so Cancel asks first.
  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(screen.getByText("Keep editing"));
  // Clearing the name makes the draft equal to its starting point again, so Escape closes without
  // a question.
  await page.user.clear(screen.getByLabelText("Name"));
  await page.user.keyboard("{Escape}");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("says what happens to a strategy's listings before it is deleted", async () => {
  const page = await openPage("/repricer/strategies");
  await page.user.click(page.main.getByLabelText("More actions for Lowest FBA"));
  await page.user.click(await screen.findByText("Delete…"));
  screen.getByText(/listings use it: they keep their settings.*It is a preconfigured strategy/);
  await page.user.click(screen.getByText("Delete strategy"));
  await page.waitUntilSettled();
  expect(page.main.queryByText("Lowest FBA")).toBeNull();
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("a workspace that sells in euros sets price steps in euros", async () => {
  const page = await openPage("/repricer/strategies", { workspace: "europe" });
  await page.user.click(page.main.getByText("New strategy"));
  const sheet = within(screen.getByRole("dialog"));
  for (const step of ["2. Compete with", "3. Buy Box behaviour"]) {
    await page.user.click(sheet.getByText(step));
    // Checks the whole document after each step opens, so the header sentence and the fields
    // opened so far are covered.
    expect(document.body.textContent).not.toContain("$");
  }
  sheet.getByLabelText("Raise step €");
  sheet.getByText(/beat by €0\.01/);
});
