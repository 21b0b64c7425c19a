/*
 * Types into a CommitInput as a user would, and checks which texts reach `onCommit`, what the
 * field shows afterwards, and whether the work still counts as unsaved. The promise from
 * `onCommit` stands for the save: depending on the test it resolves, rejects, never settles, or is
 * resolved by hand. The `value` prop never changes here, so successful saves are checked by the
 * calls and not by a new stored value.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { listUnsavedWork } from "#core/session/leaving.ts";
import { openComponent } from "#testing/open-page.tsx";
import { Dialog, DialogContent, DialogTitle } from "../overlay/dialog.tsx";
import { CommitInput } from "./commit-input.tsx";

const getField = () => screen.getByRole<HTMLInputElement>("textbox");

test("Escape restores the saved value, and only a second Escape closes the dialog", async () => {
  const onCommit = vi.fn(async () => {});
  const onOpenChange = vi.fn();
  await openComponent(
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogTitle>Tags</DialogTitle>
        <CommitInput value="Reorder" onCommit={onCommit} />
      </DialogContent>
    </Dialog>,
  );
  // Control+A selects the text and W replaces it. Escape then drops that draft, and the dialog
  // must not react to the same key press.
  await userEvent.type(getField(), "{Control>}a{/Control}W{Escape}");
  expect([getField().value, onOpenChange.mock.calls]).toEqual(["Reorder", []]);
  await userEvent.keyboard("{Escape}");
  expect(onOpenChange).toHaveBeenCalledWith(false);
  // Leaving the field would commit a draft, but after Escape there is none.
  await userEvent.tab();
  expect(onCommit).not.toHaveBeenCalled();
});

test("typing replaces a number, but continues it after a look at another window", async () => {
  const onCommit = vi.fn(async () => {});
  await openComponent(<CommitInput inputMode="decimal" value="25" onCommit={onCommit} />);
  // Because `inputMode` is set, the focus selects "25", so typing gives "12" and not "2512".
  act(() => getField().focus());
  await userEvent.keyboard("12");
  // This event leaves `document.activeElement` on the field, as when the window loses the focus.
  // The blur commits "12", and the next focus selects nothing, so ".50" continues it to "12.50".
  fireEvent.blur(getField());
  fireEvent.focus(getField());
  await userEvent.keyboard(".50{Enter}");
  expect(onCommit.mock.calls).toEqual([["12"], ["12.50"]]);
});

test("saves the typed text when the field disappears or the window closes", async () => {
  // The save never ends, so the field keeps the sent "Q4 toys", and the "!" is added to that.
  const onCommit = vi.fn(() => new Promise(() => {}));
  const page = await openComponent(<CommitInput value="Q4" onCommit={onCommit} />);
  await userEvent.type(getField(), " toys");
  window.dispatchEvent(new Event("pagehide"));
  await userEvent.type(getField(), "!");
  page.close();
  expect(onCommit.mock.calls).toEqual([["Q4 toys"], ["Q4 toys!"]]);
});

test("lets the user leave as soon as the text is saved, but not if newer text is still being saved", async () => {
  const saves = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  // The mock records a call before it runs this function, so the first call gets index 0 and the
  // second gets 1.
  const onCommit = vi.fn(() => saves[onCommit.mock.calls.length - 1]!.promise);
  await openComponent(<CommitInput aria-label="Name" value="Q4" onCommit={onCommit} />);
  await userEvent.type(getField(), " toys{Enter}");
  await userEvent.type(getField(), "!{Enter}");
  const unsaved = [];
  // The older save ends first. "Name" must still be listed then, because "Q4 toys!" is on its way.
  for (const { promise, resolve } of saves) {
    resolve();
    await promise;
    unsaved.push(listUnsavedWork());
  }
  expect(unsaved).toEqual([["Name"], []]);
});

test("keeps text that couldn't be saved, and Enter sends it again", async () => {
  const onCommit = vi.fn<() => Promise<unknown>>().mockRejectedValueOnce(new Error("no"));
  onCommit.mockResolvedValue(undefined);
  const page = await openComponent(<CommitInput value="Q4" onCommit={onCommit} />);
  await userEvent.type(getField(), " toys{Enter}");
  await page.waitUntilSettled();
  expect([getField().value, getField().getAttribute("aria-invalid")]).toEqual(["Q4 toys", "true"]);
  await userEvent.type(getField(), "{Enter}");
  expect(onCommit.mock.calls).toEqual([["Q4 toys"], ["Q4 toys"]]);
});

// The message of a 409 is about the text, so the user sees it as it is. A 503 says nothing about
// the text, so "Down" gives way to the field's own advice.
test.each([
  [
    "why the service rejected the text",
    new ApiError("conflict", 409, "This name is taken."),
    "This name is taken.",
  ],
  [
    "how to retry after an outage",
    new ApiError("server", 503, "Down"),
    "Not saved. Press Enter to try again.",
  ],
])("says %s", async (_, failure, text) => {
  const page = await openComponent(<CommitInput value="Q4" onCommit={() => Promise.reject(failure)} />);
  await userEvent.type(getField(), " toys{Enter}");
  await page.waitUntilSettled();
  screen.getByText(text);
});
