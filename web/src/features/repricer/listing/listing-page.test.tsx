/*
 * Opens the listing page in a running app with a test service, acts on it as a user would, then
 * checks the requests sent, the toasts shown and the values left in the fields. Tests usually
 * start from `openListing`, which finds a suitable listing and returns the page together with a
 * `press` helper that clicks and waits. Where timing matters, a PATCH response is held, further
 * actions are taken while it is pending, and the outcome is read after its release. Settings that
 * must hold at the first render, such as automatic repricing, are written in `beforeRender`.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { RepricerDashboard, RepricerListingSettings } from "#core/api/records/repricer.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";

/**
 * A page must be open before its service can be called, so this starts on the workflows page, asks
 * the dashboard for enabled Amazon listings that win the Buy Box, and goes to the first whose mode
 * isn't manual. A manual listing would show the fixed price summary, which has no Price field to
 * type in.
 */
async function openListing(tab: string, pageOptions?: PageOptions) {
  const page = await openPage("/repricer/workflows", pageOptions);
  const { items } = await page.callService<RepricerDashboard>(
    "GET /repricer/dashboard?channel=amazon&enabled=true&buy_box=winning",
  );
  await page.go(`/repricer/listings/${items.find((it) => it.mode !== "manual")?.settings_id}`);
  // `getByText` throws when the text is absent or matches more than one element, so a press also
  // asserts that exactly one such element is on the page.
  const pressText = async (text: string) => {
    await page.user.click(page.main.getByText(text));
    await page.waitUntilSettled();
  };
  await pressText(tab);
  return { page, press: pressText };
}

test("a fixed price can be submitted from the activity log, and a double click sends it once", async () => {
  const { page, press } = await openListing("Settings");
  await page.user.type(page.main.getByLabelText("Price"), "321{Enter}");
  await page.waitUntilSettled();
  // A bare `getByText` is the assertion here: it throws if the fixed price isn't shown.
  page.main.getByText(/Fixed at \$321.00 until you resume/);
  await press("Price history");

  // Both clicks land before the page settles, so the second comes while the first submission may
  // still be running. Only one decision request may result.
  await page.user.dblClick(page.main.getByText("Submit price"));
  await page.waitUntilSettled();
  expect(page.getRequests("POST /repricer/decisions/*")).toHaveLength(1);
  expect(page.getToasts().at(-1)).toBe("Sent $321.00. When it shows isn't guaranteed.");
  expect(page.main.queryByText("Submit price")).toBeNull();
});

test("asks before setting a fixed price that is far too low", async () => {
  const { page } = await openListing("Settings");
  await page.user.type(page.main.getByLabelText("Price"), "0.50{Enter}");
  await page.waitUntilSettled();
  // The amount is typed and entered, yet nothing is posted until the question is answered. The
  // confirm button is searched on the whole screen, not just in the main area.
  expect(page.getRequests("POST */manual-price")).toEqual([]);
  await page.user.click(screen.getByRole("button", { name: "Set $0.50" }));
  await page.waitUntilSettled();
  page.main.getByText(/Fixed at \$0.50 until you resume/);
});

test("asks before setting a fixed price below the min of a profit target", async () => {
  const { page, press } = await openListing("Competition");
  const target = { min_kind: "profit", min_value: 5, max_kind: "none", max_value: null };
  // This PATCH bypasses the page's own forms. It clears the manual min and sets a profit target,
  // and the answer carries the min that the service computed from it.
  const { computed_limits } = await page.callService<RepricerListingSettings>(`PATCH ${page.getAddress()}`, {
    min_price: null,
    limit_rule: { ...target, reduced_kind: "breakeven" },
  });
  await press("Replay");
  await press("Settings");
  const min = computed_limits?.min_price;
  // One cent under the computed min is the smallest amount that must trigger the question: a min
  // of 12.40 gives 12.39. `toFixed(2)` removes the floating-point residue of the subtraction.
  await page.user.type(page.main.getByLabelText("Price"), `${(Number(min) - 0.01).toFixed(2)}{Enter}`);
  await page.waitUntilSettled();
  screen.getByText(`The min is $${min}. It applies to the strategy, not to a fixed price.`);
  expect(page.getRequests("POST */manual-price")).toEqual([]);
});

// Each row holds the state of automatic repricing, the text shown before a price is set, and the
// start of the toast afterwards.
test.each([
  ["off", /submit the old price too/, /^Fixed price set. Submit it/],
  ["on", /sends it within five minutes/, /^Fixed price set. It will be sent/],
])("with automatic repricing %s, the page says how a fixed price is sent", async (state, before, fixed) => {
  const { page } = await openListing("Settings", {
    beforeRender: ({ callService }) => callService("PUT /repricer/automation", { enabled: state === "on" }),
  });
  page.main.getByText(before);
  await page.user.type(page.main.getByLabelText("Price"), "321{Enter}");
  await page.waitUntilSettled();
  // Comparing the whole list also proves that no second toast appeared.
  expect(page.getToasts()).toEqual([expect.stringMatching(fixed)]);
});

test("while automatic repricing is on, limits and strategies say that prices will change", async () => {
  const { page, press } = await openListing("Settings", {
    beforeRender: ({ callService }) => callService("PUT /repricer/automation", { enabled: true }),
  });
  const sent = "Automatic repricing is on: enabled listings get new prices from their strategy.";
  await page.user.type(page.main.getByLabelText("FBA fee"), "4.5");
  await press("Save limits and costs");
  expect(page.getToasts()).toEqual([`Limits and costs saved. ${sent}`]);
  await page.go("/repricer/strategies");
  // The same sentence must appear in three places: the toast after saving limits, the text about
  // the default strategy, and the dialog of a single strategy.
  expect(page.main.getByText(/^The default strategy goes to/).textContent).toContain(sent);
  await press("Win the Buy Box");
  expect(screen.getByRole("dialog").textContent).toContain(sent);
});

test("says that a fixed price, and the price after it, haven't been sent yet", async () => {
  const { page, press } = await openListing("Settings");
  await page.user.type(page.main.getByLabelText("Price"), "321{Enter}");
  await page.waitUntilSettled();
  page.main.getByText(/It hasn't been sent yet/);
  await press("Replay & submit");
  // The pattern is anchored at both ends, so it matches only once the sentence about the price not
  // having been sent is gone from the paragraph.
  page.main.getByText(/^Fixed at \$321.00 until you resume. It never goes below MAP.$/);
  await press("Resume automatic pricing");
  expect(page.getToasts()).toContain(
    "Back to automatic pricing. Choose Replay & submit to send the new price.",
  );
});

// Each row names the field that holds unsaved text, the button that must then refuse, and the
// words by which the toast refers to the edit.
test.each([
  ["Price", "Replay & submit", "the fixed price"],
  ["FBA fee", "Submit price", "this listing's limits and costs"],
])("unsaved text under “%s” keeps “%s” from sending a price", async (label, buttonText, unsavedName) => {
  const { page, press } = await openListing("Settings");
  // Submit price needs a decision to send, so the second row first sets a fixed price. The first
  // row leaves Price unset, because that is the field it tests.
  if (buttonText === "Submit price") await page.user.type(page.main.getByLabelText("Price"), "321{Enter}");
  await page.waitUntilSettled();
  await page.user.type(page.main.getByLabelText(label), "4.5");
  await press("Price history");
  await press(buttonText);
  expect(page.getRequests("POST */submit")).toEqual([]);
  expect(page.getToasts().at(-1)).toContain(`unsaved changes to ${unsavedName}, so nothing was sent`);

  await press("Settings");
  // Emptying the field removes the unsaved edit. The same button then sends exactly once, which
  // shows that the typed text was what held it back.
  await page.user.clear(page.main.getByLabelText(label));
  await press("Price history");
  await press(buttonText);
  expect(page.getRequests("POST */submit")).toHaveLength(1);
});

test("unsaved text keeps a price from being sent while another setting is being saved", async () => {
  const { page, press } = await openListing("Settings");
  const toggle = page.holdResponse("PATCH /repricer/listings/*");
  await page.user.click(page.main.getByRole("switch", { name: "Repricing" }));
  await page.user.type(page.main.getByLabelText("Price"), "4.5");
  await press("Replay & submit");
  // The check comes after the release, so a submission that had merely been queued behind the
  // toggle would be caught too.
  await toggle.release();
  expect(page.getRequests("POST */submit")).toEqual([]);
});

test("saving the limits doesn't save a typed profit target, and says so", async () => {
  const { page, press } = await openListing("Settings");
  const target = page.main.getByLabelText<HTMLInputElement>("Target");
  // Read before typing, because the save is expected to put the field back to this value while the
  // typed FBA fee stays.
  const stored = target.value;
  await page.user.type(target, "5");
  await page.user.type(page.main.getByLabelText("FBA fee"), "4.5");
  await press("Save limits and costs");
  expect([target.value, page.main.getByLabelText<HTMLInputElement>("FBA fee").value]).toEqual([
    stored,
    "4.5",
  ]);
  expect(page.getToasts().at(-1)).toContain("The profit target hasn't changed");
});

test("shows and keeps the strategy chosen last, even if saving the first choice is slow", async () => {
  const { page } = await openListing("Settings");
  const select = page.main.getByLabelText<HTMLSelectElement>("Strategy");
  // Returning an empty array from `flatMap` drops an entry, so this leaves out the blank option
  // and the strategy already selected.
  const others = [...select.options].flatMap(({ value }) => (value && value !== select.value ? value : []));
  // The sequence is A, B, A. Ending on the first choice shows that the last A is still sent as a
  // change of its own, although an earlier request already carried it.
  const chosenStrategies = [others[0]!, others[1]!, others[0]!];
  const heldResponse = page.holdResponse("PATCH /repricer/listings/*");
  for (const strategy of chosenStrategies) {
    await page.user.selectOptions(select, strategy);
    await page.waitUntilSettled();
    expect(select.value).toBe(strategy);
  }
  await page.user.click(page.main.getByRole("switch", { name: "Repricing" }));
  await page.waitUntilSettled();
  const getRequestBodies = () => page.getRequests("PATCH /repricer/listings/*").map(({ body }) => body);
  // With the first response held, later choices wait. The select already shows the newest one, but
  // just one request has left.
  expect(getRequestBodies()).toEqual([{ strategy_id: chosenStrategies[0] }]);

  await heldResponse.release();
  // After the release, the waiting changes go out one by one in the order they were made: A, B, A,
  // then the switch. None is merged or skipped.
  expect(getRequestBodies()).toEqual([
    ...chosenStrategies.map((strategy_id) => ({ strategy_id })),
    { enabled: false },
  ]);
  expect(select.value).toBe(chosenStrategies[2]);
});

test("a throttled command shows one toast, and its error stays on the page", async () => {
  const { page, press } = await openListing("Competition");
  page.control.flip({ amazon: "throttled" });
  await press("Refresh competitors");
  // The toast list must hold one entry, with the same text as the alert that remains on the page.
  expect(page.getToasts()).toEqual([page.main.getByRole("alert").textContent]);
});

test("a profit target is calculated from the typed costs, and then replaces the manual limits", async () => {
  const { page, press } = await openListing("Settings");
  await page.user.clear(page.main.getByLabelText("Value"));
  await page.user.type(page.main.getByLabelText("Value"), "0.5");
  await page.user.type(page.main.getByLabelText("Buy cost (per unit)"), "7.5");
  await page.user.clear(page.main.getByLabelText(/^MAP/));
  await page.user.type(page.main.getByLabelText(/^MAP/), "3");
  await press("Calculate");
  page.main.getByText(/This target puts the min/);
  expect(page.main.getAllByText("$7.50")).toHaveLength(2);
  // This first result offers no button to apply it. `queryByText` gives null for absent text,
  // where `getByText` would throw.
  expect(page.main.queryByText(/Use the profit target/)).toBeNull();

  await page.user.selectOptions(page.main.getByLabelText("Max from"), "No automatic max");
  await press("Calculate");
  const applyButtonText = "Use the profit target (clears manual min/max)";
  // Editing an input after calculating makes the result stale, so the apply button is disabled
  // until Calculate runs again.
  await page.user.type(page.main.getByLabelText("Target"), "1");
  expect(page.main.getByRole("button", { name: applyButtonText })).toMatchObject({ disabled: true });
  await press("Calculate");
  const missingLimitsText = /isn't repriced until it has both/;
  // The warning about missing limits describes the stored listing, so it must not appear for a
  // target that is only calculated. It shows up once the target has been applied.
  expect(page.main.queryByText(missingLimitsText)).toBeNull();
  await press(applyButtonText);
  page.main.getByText(missingLimitsText);
  // Applying the target clears both manual limits and also saves the typed buy cost, in one
  // request.
  expect(page.getRequests("PATCH /repricer/listings/*")[0]?.body).toMatchObject({
    min_price: null,
    max_price: null,
    limit_rule: { max_kind: "none", max_value: null },
    buy_cost_override: "7.5",
  });
  const fieldValues = ["Min price", /^MAP/, "Buy cost (per unit)"].map(
    (label) => page.main.getByLabelText<HTMLInputElement>(label).value,
  );
  // The manual min is empty after the save. The buy cost comes back as 7.50 from the typed 7.5,
  // while MAP still reads 3.
  expect(fieldValues).toEqual(["", "3", "7.50"]);
  const [min, max] = page.main.getAllByLabelText<HTMLInputElement>(/^M(in|ax) price/);
  // The min now comes from the target, and its placeholder says so. The target has no automatic
  // max, so that placeholder stays empty.
  expect([min!.placeholder, max!.placeholder]).toEqual(["From the profit target", ""]);
});

test("an amount that the service refuses stays in its field", async () => {
  const { page, press } = await openListing("Settings");
  await page.user.type(page.main.getByLabelText("FBA fee"), "abc");
  await press("Save limits and costs");
  expect(page.getToasts()).toEqual(["FBA fee: Enter a number."]);
  // The refused text must remain for correction instead of being reset to the stored value.
  expect(page.main.getByLabelText<HTMLInputElement>("FBA fee").value).toBe("abc");
});

test("a listing that sells in euros shows euros everywhere, including in texts from the service", async () => {
  const page = await openPage("/repricer/workflows", { workspace: "europe" });
  await page.callService("POST /repricer/listings/sync");
  const [listing] = (await page.callService<RepricerDashboard>("GET /repricer/dashboard")).items;
  await page.go(`/repricer/listings/${listing?.settings_id}`);
  // Finding euro amounts first keeps the next check meaningful: a page without amounts would also
  // contain no dollars.
  expect(page.main.queryAllByText(/€\d/)).not.toEqual([]);
  expect(page.main.queryAllByText(/\$\d/)).toEqual([]);

  await page.user.click(page.main.getByText("Settings"));
  await page.user.type(page.main.getByLabelText("Buy cost (per unit)"), "7.5");
  await page.press("Calculate");
  page.main.getByText(/^VAT isn't deducted/);
  await page.user.type(page.main.getByLabelText("Price"), "321{Enter}");
  await page.waitUntilSettled();
  await page.user.click(page.main.getByText("Price history"));
  page.main.getByText(/The price is fixed at €321.00/);
});

test("keeps typed limits and notes while another change is saved", async () => {
  const { page, press } = await openListing("Settings");
  const getField = (label: string) => page.main.getByLabelText<HTMLInputElement>(label);
  await page.user.clear(getField("Notes"));
  await page.user.type(getField("FBA fee"), "4.5");
  await page.user.type(getField("Notes"), "Ask");
  const saved = page.holdResponse("PATCH /repricer/listings/*");
  await press("Save note");
  // The request already carries "Ask" when " Ann" is typed. Its answer must not overwrite the
  // longer text, nor the unsaved FBA fee in the other form.
  await page.user.type(getField("Notes"), " Ann");
  await saved.release();
  expect([getField("FBA fee").value, getField("Notes").value]).toEqual(["4.5", "Ask Ann"]);
});

test("keeps typed settings when the user looks at another tab", async () => {
  const { page, press } = await openListing("Settings");
  // The fields are looked up again at each call, since leaving the tab may replace the elements
  // found earlier.
  const getFields = () =>
    [/^Notes/, /^MAP/].map((name) => page.main.getByRole<HTMLInputElement>("textbox", { name }));
  for (const field of getFields()) {
    await page.user.clear(field);
    await page.user.type(field, "12");
  }
  await press("Competition");
  await press("Settings");
  expect(getFields().map(({ value }) => value)).toEqual(["12", "12"]);
});

// The flag decides whether the save of the limits fails. Both rows press the same buttons in the
// same order.
test.each([
  ["is sent after the limits that are being saved", false],
  ["isn't sent if the limits couldn't be saved, and the page says so", true],
])("a price %s", async (_, shouldFail) => {
  const { page } = await openListing("Settings");
  await page.user.clear(page.main.getByLabelText("Min price"));
  await page.user.type(page.main.getByLabelText("Min price"), "42.50");
  if (shouldFail)
    page.control.fault({ path: "/repricer/listings/*", method: "PATCH", status: 500, times: 1 });
  // Holding the save keeps it pending while Replay & submit is pressed, so the replay has
  // something to wait for.
  const save = page.holdResponse("PATCH /repricer/listings/*");
  await page.press("Save limits and costs");
  await page.press("Replay & submit");
  expect(page.getRequests("POST */replay/submit")).toEqual([]);
  await save.release();
  // The replay goes out only after the save has succeeded. After a failure it is dropped, because
  // it would have used limits the user had just tried to change.
  expect(page.getRequests("POST */replay/submit")).toHaveLength(shouldFail ? 0 : 1);
  if (shouldFail)
    expect(page.getToasts()).toContainEqual(expect.stringMatching(/^An earlier change here couldn't be/));
});
