/*
 * Drives the settings page as a user would and checks what it shows, what it sends and what is
 * stored afterwards. Each test opens its own page, edits fields found by their labels and, where
 * saving matters, reads the result from the recorded requests or back from the service. A held
 * response or a fault has to be in place before the action that sends the request. Typing adds to
 * the loaded text, so a 5 typed after the default profit of 3 gives 35.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

const SAVE = "PUT /settings/sourcing";
const PROFIT = "Minimum profit ($)";
const getField = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
/**
 * Looks for a label first and falls back to visible text, so one helper covers labelled controls
 * and plain buttons. getByText throws if neither exists, which makes a missing button fail the
 * test at once.
 */
async function press(page: OpenPage, text: string) {
  await page.user.click(screen.queryByLabelText(text) ?? screen.getByText(text));
  await page.waitUntilSettled();
}

test("saving creates a personal copy and keeps input typed during the save, and a reset asks first and discards both", async () => {
  const page = await openPage("/settings", { role: "analyst" });
  expect(screen.queryByText("Workspace defaults")).toBeNull();
  await page.user.type(getField(PROFIT), "5 ");
  // Held before the press, so that the 9 below is typed while the save is still in flight.
  const save = page.holdResponse(SAVE);
  await press(page, "Save changes");
  await page.user.type(getField("Max offers"), "9");
  await save.release();
  // The saved field shows the trimmed value, "35" instead of "35 ", while the 9 typed in the
  // meantime isn't overwritten by the response.
  expect([getField(PROFIT).value, getField("Max offers").value]).toEqual(["35", "9"]);
  screen.getByText("You have unsaved changes.");

  await press(page, "Discard");
  await press(page, "Reset to workspace defaults");
  screen.getByText(/^This replaces all of your own settings under Targets & costs and Google Sheets export/);
  // Declining leaves the settings as they are, so the next lines can make a new unsaved change and
  // then confirm the reset.
  await press(page, "Keep editing");
  await page.user.type(getField("Max offers"), "9");
  await press(page, "Reset to workspace defaults");
  await press(page, "Reset");
  // Both the saved 35 and the unsaved 9 are gone; the values are the workspace's again.
  expect([getField(PROFIT).value, getField("Max offers").value]).toEqual(["3", ""]);
  screen.getByText("You're on the workspace defaults. Saving makes your own copy.");
});

test("a save keeps settings that were changed elsewhere since the page opened", async () => {
  const page = await openPage("/settings", { workspace: "europe" });
  // A function rather than a value, because the settings are read once before the outside change
  // and again after the page has saved.
  const fetchSettings = () => page.callService<SourcingSettings>("GET /settings/sourcing");
  // Changes the ROI behind the page's back. The open form still holds the old value, and saving
  // the whole form as loaded would undo the 77.
  await page.callService(`${SAVE}?scope=workspace`, { ...(await fetchSettings()), min_roi_pct: "77" });
  await page.user.type(getField(PROFIT), "5");
  await press(page, "Save changes");
  const { min_profit, min_roi_pct } = await fetchSettings();
  // Number makes the comparison work whether a value arrives as text or as a number.
  expect([min_profit, min_roi_pct].map(Number)).toEqual([35, 77]);
});

test("a solo owner's template is saved to the workspace defaults", async () => {
  const page = await openPage("/settings", { workspace: "europe" });
  screen.getByText("Amazon Europe");
  await press(page, "Apply Wholesale");
  screen.getByText(/^Wholesale applied to the form/);
  await press(page, "Save changes");
  // The list must match in length, so exactly one save was sent. The body is compared only in
  // part: the template's id and the minimum profit of 2 that it filled in.
  expect(page.getRequests(SAVE)).toMatchObject([
    { query: { scope: "workspace" }, body: { settings_template: "wholesale", min_profit: "2" } },
  ]);
  expect(page.getToasts()).toEqual(["Settings saved. New analyses use them right away."]);
  expect(screen.queryByText(/applied to the form/)).toBeNull();
});

test("asks about unsaved changes before switching to the other scope or another page", async () => {
  const page = await openPage("/settings");
  await page.user.type(getField(PROFIT), "5");
  await page.go("/saved");
  await press(page, "Keep editing");
  // The address hasn't changed, so the navigation waited for the answer and was cancelled by it.
  expect(page.getAddress()).toBe("/settings");
  await press(page, "Workspace defaults");
  await press(page, "Discard and switch");
  // The typed 5 didn't carry over into the other scope.
  expect(getField(PROFIT).value).toBe("3");
  await press(page, "My settings");
  // Going back shows no pending change either, so the discard also cleared the edit in the first
  // scope.
  screen.getByText("All changes saved.");
});

// The number is the expected count of toasts. A refused min_profit gives none, a refused
// default_fulfillment gives one, and in both cases the message of the service must be visible.
test.each([
  ["min_profit", 0],
  ["default_fulfillment", 1],
])("shows the error if the service refuses %s", async (name, toasts) => {
  const page = await openPage("/settings");
  // Only PUT requests fail, in the form of a validation error whose loc names the refused field.
  page.control.fault({
    path: "/settings/sourcing",
    method: "PUT",
    status: 422,
    body: { detail: [{ loc: ["body", name], msg: "Not this" }] },
  });
  await page.user.type(getField(PROFIT), "5");
  await press(page, "Save changes");
  expect(page.getToasts()).toHaveLength(toasts);
  expect(screen.getAllByText(/Not this/)).not.toHaveLength(0);
});

test("a viewer can't change anything", async () => {
  await openPage("/settings/sheets", { role: "viewer" });
  screen.getByText(/^Viewers can read these settings/);
  // The selector matches only enabled inputs and buttons inside the form, so null means that none
  // of them can be used.
  expect(document.querySelector("form#sheets :is(input, button):enabled")).toBeNull();
});

test("pressing Enter in a sheet's fields saves that sheet, never the settings", async () => {
  const page = await openPage("/settings/sheets");
  await press(page, "Add a formula column");
  // The text is added to the current name "Buy list" and trimmed, which gives the "Buy list 2"
  // expected below.
  await page.user.type(getField("Sheet name"), " 2 {Enter}");
  await page.waitUntilSettled();
  // An empty name isn't saved.
  await page.user.clear(getField("Sheet name"));
  await press(page, "Configure new Google Sheet");
  await page.user.keyboard("Q4 buys{Enter}");
  await page.waitUntilSettled();
  // A single PATCH proves that Enter saved the name and that clearing the field afterwards sent
  // nothing.
  expect(page.getRequests("PATCH /sheets/*").map(({ body }) => body)).toEqual([{ name: "Buy list 2" }]);
  expect(page.getToasts()).toEqual(["Q4 buys is ready"]);
  // The new formula column still has a blank header. Submitting the settings form would have shown
  // this message, so its absence proves that Enter didn't submit it.
  expect(screen.queryByText("Give the column a header")).toBeNull();

  await page.user.type(getField("Formula 1 header"), "Picture");
  await page.user.type(getField("Formula 1"), "image (A1){Enter}");
  await screen.findByText("No sheet references or fetching functions");
  // The refused formula would block the save further down, so it has to go first.
  await press(page, "Remove formula 1");
  await press(page, "Edit columns");
  await press(page, "Move ASIN up");
  await press(page, "Remove Amazon link");
  await press(page, "Done");
  await press(page, "Save changes");
  const { sheets_columns } = await page.callService<SourcingSettings>("GET /settings/sourcing");
  // The list began with image, asin, the Amazon link and title. Moving ASIN up and removing the
  // link leaves asin, image, title.
  expect(sheets_columns?.slice(0, 3)).toEqual(["asin", "image", "title"]);
  screen.getByText(/^32 of 33 columns: ASIN, .*Supplier, \+26 more$/);
});

test("updates formulas when the columns that they refer to move or are removed", async () => {
  const page = await openPage("/settings/sheets");
  await press(page, "Add a formula column");
  await page.user.type(getField("Formula 1 header"), "Room");
  // Set through a change event because user.type reads braces as key names, so {row} wouldn't
  // arrive as text.
  fireEvent.change(getField("Formula 1"), { target: { value: "=B{row}-$D{row}*AH{row}+C{row}" } });
  await press(page, "Edit columns");
  await press(page, "Move ASIN up");
  await press(page, "Remove Amazon link");
  await press(page, "Done");
  // ASIN moves from B to A, the removed link in C becomes #REF!, and the columns behind it shift
  // left by one: D to C and AH to AG. The $ sign and the {row} marks stay.
  expect(getField("Formula 1").value).toBe("=A{row}-$C{row}*AG{row}+#REF!");
  await press(page, "Save changes");
  // The "!" in #REF! matches the pattern for sheet references, so the broken formula can't be
  // saved unnoticed.
  await screen.findByText("No sheet references or fetching functions");
});

test("shows defaults for missing settings", async () => {
  const body = { min_profit: 4, storage_months: null, ip_risk: { window_days: 45, cache_hours: "soon" } };
  await openPage("/settings", {
    // A fault with status 200 replaces the body of the answer. It is set before rendering so that
    // the page's first load already receives it.
    beforeRender: ({ control }) => control.fault({ path: "/settings/sourcing", status: 200, body }),
  });
  const labels = [PROFIT, "Storage time (months)", "History window", "Reuse a check for (hours)"];
  // The valid profit of 4 is kept. The null storage time becomes 1, the unknown window of 45 days
  // becomes 90, and "soon" becomes 24 hours.
  expect(labels.map((label) => getField(label).value)).toEqual(["4", "1", "90", "24"]);
});

test("if a save gets no response, restoring the old value still counts as an unsaved change", async () => {
  const page = await openPage("/settings");
  const old = getField(PROFIT).value;
  const save = page.holdResponse(SAVE);
  await page.user.type(getField(PROFIT), "0");
  await press(page, "Save changes");
  // Without a response the page can't know whether the 0 was stored. The old value may therefore
  // differ from the stored one, and it must stay possible to save it again.
  await save.lose();
  await page.user.type(getField(PROFIT), "{Backspace}");
  expect(getField(PROFIT).value).toBe(old);
  screen.getByText("You have unsaved changes.");
});

test("keeps both formula columns if two people add them at the same time", async () => {
  const page = await openPage("/settings/sheets");
  await page.press(/^Add a formula column/);
  fireEvent.change(screen.getByLabelText("Formula 1 header"), { target: { value: "Mine" } });
  fireEvent.change(screen.getByLabelText("Formula 1"), { target: { value: "=L{row}" } });
  const theirs = { header: "Theirs", template: "=K{row}" };
  const stored = await page.callService<SourcingSettings>("GET /settings/sourcing");
  // Stores the other person's column after this page has loaded, so the page's copy of the list is
  // out of date when it saves.
  await page.callService("PUT /settings/sourcing", { ...stored, sheets_formulas: [theirs] });
  await page.press(/^Save/);
  const { sheets_formulas } = await page.callService<SourcingSettings>("GET /settings/sourcing");
  // The column from the service comes first and the one added here is appended. Sending the page's
  // own list alone would have dropped "Theirs".
  expect(sheets_formulas).toEqual([theirs, { header: "Mine", template: "=L{row}" }]);
});
