/*
 * Opens the watchlist popover and checks how its dialog prefills, keeps and submits input. The
 * tests act through the page as a user would, but create lists and entries with `callService`, so
 * that the dialog finds them when it loads.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { Watchlist } from "#core/api/records/sourcing.ts";
import { listUnsavedWork } from "#core/session/leaving.ts";
import { openComponent } from "#testing/open-page.tsx";
import { AddToWatchlistPopover } from "./add-to-watchlist.tsx";

test("prefills the team's target if the product is already in the list, or else the given cost", async () => {
  const asin = "B0SB000001";
  const page = await openComponent(<AddToWatchlistPopover asin={asin} cost="13.99" source="manual" />);
  const other = await page.callService<Watchlist>("POST /watchlists", { name: "Other" });
  await page.callService(`POST /watchlists/${other.id}/items`, { asin, target_buy_cost: "12.10" });
  await page.user.click(screen.getByRole("button", { name: "Add to watchlist" }));
  await page.waitUntilSettled();
  // Reads the field anew at each call, because its value has to follow the selected list.
  const getTarget = () => screen.getByLabelText<HTMLInputElement>(/^Target buy cost/).value;
  const lists = screen.getByLabelText<HTMLSelectElement>("Watchlist");
  // The preselected list doesn't contain the product, so returning to it must bring back the
  // `cost` of 13.99 in place of the other list's 12.10.
  const first = lists.value;
  await page.user.selectOptions(lists, other.id);
  expect(getTarget()).toBe("12.10");
  screen.getByText(/^Already in this list, with a target of \$12\.10/);
  await page.user.selectOptions(lists, first);
  expect(getTarget()).toBe("13.99");
});

test("warns about unsaved input until the dialog is closed with Cancel, and restores it when the dialog reopens", async () => {
  const page = await openComponent(<AddToWatchlistPopover asin="B0SB000001" source="manual" />);
  await page.press("Add to watchlist");
  const getNoteField = () => screen.getByLabelText<HTMLInputElement>(/^Note/);
  await page.user.type(getNoteField(), "For Q4");
  expect(listUnsavedWork()).toEqual(["this watchlist"]);
  await page.press("Cancel");
  // Cancel closes the dialog without unmounting it, so the warning ends although the note is still
  // there.
  expect(listUnsavedWork()).toEqual([]);
  await page.press("Add to watchlist");
  expect(getNoteField().value).toBe("For Q4");
});

test("says why the service refused the name of a new list", async () => {
  const page = await openComponent(<AddToWatchlistPopover asin="B0SB000001" source="manual" />);
  // Takes the name that the dialog uses if the name field stays empty, so that the submit below
  // causes a conflict.
  await page.callService("POST /watchlists", { name: "My watchlist" });
  await page.press("Add to watchlist");
  await page.user.selectOptions(screen.getByLabelText("Watchlist"), "+ New watchlist");
  await page.user.click(screen.getByRole("button", { name: "Add to watchlist" }));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(['There\'s already a watchlist named "My watchlist".']);
});
