/*
 * Drives the watchlists page the way a user would and checks the visible text, the recorded
 * requests and the toasts. The last cases call watchItemAlertStatus directly, without a page.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { watchItemAlertStatus } from "./watch-items.ts";

// One continuous session: each step relies on the list, the focus and the field contents left by
// the step before.
test("creates a first list, adds and removes a product, and deletes the list", async () => {
  const page = await openPage("/watchlists", { workspace: "bare" });
  const { user } = page;
  await user.click(screen.getByText("Create your first watchlist"));
  // The click moves focus to the name field, so plain keyboard input lands there. The spaces
  // around the name must be gone in the toasts below.
  await user.keyboard(" Toys {Enter}");
  // Nine characters and a negative cost, so both errors must appear together.
  await user.type(await screen.findByLabelText("ASIN"), "b0sb00000{Tab}-1{Enter}");
  expect((await screen.findAllByRole("alert")).map((it) => it.textContent)).toEqual([
    "ASIN must be 10 letters or digits",
    "Enter a cost of 0 or more",
  ]);

  // The added "1" completes the nine characters still in the field, and the 0 takes the place of
  // -1.
  await user.type(screen.getByLabelText("ASIN"), "1{Tab}0{Enter}");
  await screen.findByText("$0.00");
  // As the first recorded request, this also shows that the invalid attempt sent nothing. A cost
  // of 0 must not turn into null.
  expect(page.getRequests("POST /watchlists/*/items")[0]?.body).toEqual({
    asin: "B0SB000001",
    target_buy_cost: 0,
    note: null,
    source: "manual",
  });
  screen.getByTitle("Nothing stored for this product yet");
  await user.click(screen.getByLabelText("Remove B0SB000001 from Toys"));
  await screen.findByText(/^Nothing in this list yet/);
  await user.click(screen.getByLabelText("Delete watchlist Toys"));
  await user.click(screen.getByRole("button", { name: "Delete" }));
  await screen.findByText("No Amazon research watchlists yet");
  expect(page.getToasts()).toEqual(["Created “Toys”", "Watching B0SB000001", "Deleted “Toys”"]);
});

test("groups lists with the same name from both planes", async () => {
  const page = await openPage("/watchlists", {
    beforeRender: ({ control }) => control.flip({ lists: "combined" }),
  });
  // The 13 is the sum over both planes, 9 and 4, which the two panels then show separately.
  await page.user.click(screen.getByRole("button", { name: "Q4 candidates 13" }));
  await page.waitUntilSettled();
  expect(screen.getAllByText(/^\d products/).map((line) => line.textContent?.[0])).toEqual(["9", "4"]);
});

test("shows the new price after going back from a product that was analyzed when it opened", async () => {
  const page = await openPage("/watchlists");
  const [, row] = screen.getAllByRole("row");
  within(row!).getByText(/^From your lead/);
  await page.user.click(within(row!).getAllByRole("link")[0]!);
  await page.waitUntilSettled();
  history.back();
  await screen.findByText(/^From your Amazon analysis, just now/);
});

test.each([
  [[true, false, true], "2 rules on"],
  [[false], "1 paused"],
  [[], "None"],
])("describes the rules %j as %s", (states, text) => {
  // The map key is uppercase and the lookup below is lowercase, so each case also covers the case
  // conversion.
  const rules = new Map([["B0SB000001", states.map((enabled) => ({ enabled }))]]);
  expect(watchItemAlertStatus(rules, "b0sb000001").text).toBe(text);
});
