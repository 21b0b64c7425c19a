/*
 * Types into RenameInput as a user would and compares the exact list of names it sends. The cases
 * cover names that change from outside, taking back an unconfirmed renaming, Escape inside a
 * dialog, and text that is still unsent when the field or page goes away.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { Dialog, DialogContent, DialogTitle } from "../overlay/dialog.tsx";
import { RenameInput } from "./rename-input.tsx";

test("a name that was saved here doesn't undo a later renaming elsewhere", async () => {
  const onRename = vi.fn();
  const field = (name: string) => <RenameInput name={name} onRename={onRename} />;
  const { rerender } = render(field("Q4"));
  await userEvent.type(screen.getByRole("textbox"), " toys{Enter}");
  // Once the saved name arrives, the field drops its typed text and follows the prop again.
  // Otherwise, leaving it would send "Q4 toys" over "Theirs".
  rerender(field("Q4 toys"));
  rerender(field("Theirs"));
  await userEvent.tab();
  expect(onRename.mock.calls).toEqual([["Q4 toys"]]);
});

test("a renaming is taken back before the new name has come", async () => {
  const onRename = vi.fn();
  render(<RenameInput name="Q4" onRename={onRename} />);
  // The name prop stays "Q4" throughout. The second Enter must still send "Q4", because "Q4!" was
  // the last name sent.
  await userEvent.type(screen.getByRole("textbox"), "!{Enter}{Backspace}{Enter}");
  await userEvent.tab();
  expect(onRename.mock.calls).toEqual([["Q4!"], ["Q4"]]);
});

test("Escape drops a half typed name, and only the next one closes the dialog around it", async () => {
  const onRename = vi.fn();
  const onOpenChange = vi.fn();
  render(
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogTitle>Tags</DialogTitle>
        <RenameInput name="Reorder" onRename={onRename} />
      </DialogContent>
    </Dialog>,
  );
  const field = screen.getByRole<HTMLInputElement>("textbox");
  await userEvent.type(field, "{Control>}a{/Control}W{Escape}");
  // The first Escape restores the name and doesn't reach the dialog.
  expect([field.value, onOpenChange.mock.calls]).toEqual(["Reorder", []]);
  await userEvent.keyboard("{Escape}");
  expect(onOpenChange).toHaveBeenCalledWith(false);
  // The dialog is still there, because its open prop is fixed. Leaving the field must not send the
  // dropped "W".
  await userEvent.tab();
  expect(onRename).not.toHaveBeenCalled();
});

test("a name is sent too when its field goes or the window closes with the focus in it", async () => {
  const onRename = vi.fn();
  const { unmount } = render(<RenameInput name="Q4" onRename={onRename} />);
  await userEvent.type(screen.getByRole("textbox"), " toys");
  // Sends the text without Enter or blur. Unmounting then sends again only because "!" made the
  // text differ from the last one sent.
  window.dispatchEvent(new Event("pagehide"));
  await userEvent.type(screen.getByRole("textbox"), "!");
  unmount();
  expect(onRename.mock.calls).toEqual([["Q4 toys"], ["Q4 toys!"]]);
});
