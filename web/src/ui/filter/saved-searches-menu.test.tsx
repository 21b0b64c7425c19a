/*
 * Drives the saved-searches menu with keyboard and mouse events against a service that already
 * holds one search, and checks the callback, the toasts and the requests. `openMenu` stores PICKS
 * before rendering, opens the menu, and returns the page and the `onLoad` spy for the tests to
 * inspect. The stored filters ({ stage: "new" }) differ from the current ones ({ stage: "won" }),
 * so mixing up the two would fail a test.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { openComponent } from "#testing/open-page.tsx";
import { SavedSearchesMenu } from "./saved-searches-menu.tsx";

const PICKS = { kind: "leads", name: "Weekly picks", filters: { stage: "new" } };

async function openMenu() {
  const onLoad = vi.fn();
  const page = await openComponent(
    <SavedSearchesMenu kind="leads" current={{ stage: "won" }} onLoad={onLoad} />,
    {
      workspace: "setup",
      beforeRender: ({ callService }) => callService("POST /saved-searches", PICKS),
    },
  );
  // The count comes from the stored search, so finding this name also proves that the list has
  // loaded.
  fireEvent.keyDown(screen.getByRole("button", { name: "Saved (1)" }), { key: "Enter" });
  return { page, onLoad };
}

test("applies the filters of a saved search", async () => {
  const { onLoad } = await openMenu();
  fireEvent.click(screen.getByRole("menuitem", { name: "Weekly picks" }));
  expect(onLoad).toHaveBeenCalledWith({ stage: "new" }, expect.objectContaining(PICKS));
});

test.each([
  ["Weekly picks", "Updated “Weekly picks”"],
  ["Won", "Saved “Won”"],
])("after saving a search as %s, says whether it is new", async (name, message) => {
  const { page } = await openMenu();
  fireEvent.click(screen.getByText("Save current search…"));
  const field = screen.getByLabelText("Name this search");
  // The spaces around the name must be gone from both the toast and the request body.
  fireEvent.change(field, { target: { value: ` ${name} ` } });
  fireEvent.submit(field);
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual([message]);
  expect(page.getRequests("POST *")).toMatchObject([
    { body: { kind: "leads", name, filters: { stage: "won" } } },
  ]);
});

test("deletes the last search only once, even after two clicks, and keeps the menu open", async () => {
  const { page } = await openMenu();
  // Holding the response keeps the first deletion pending, so that the second click lands in the
  // middle of it.
  const deletion = page.holdResponse("DELETE *");
  const button = screen.getByRole("menuitem", { name: "Delete saved search Weekly picks" });
  fireEvent.click(button);
  await page.waitUntilSettled();
  fireEvent.click(button);
  await deletion.release();
  screen.getByText("Nothing saved yet. Set filters, then save.");
  expect(page.getToasts()).toEqual(["Deleted “Weekly picks”"]);
  expect(page.getRequests("DELETE *")).toHaveLength(1);
});
