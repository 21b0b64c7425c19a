/*
 * Tests where the focus goes when dialogs and menus close or replace each other, and how
 * confirmations behave while their action runs, fails or finishes late. Small components with
 * their own state play the page, with a focusable main region as the last place for the focus to
 * go. Focus moves with a delay, so most checks of it wait, while clicks through `fireEvent` take
 * effect at once.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { ConfirmDialog } from "./confirm-dialog.tsx";
import { Dialog, DialogContent, DialogTitle } from "./dialog.tsx";
import { DiscardDialog } from "./discard-dialog.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "./dropdown-menu.tsx";

const getButton = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });
/**
 * Sends the key to the focused element, as a browser does. The test must therefore wait until the
 * focus is inside the dialog.
 */
const pressEscape = () => fireEvent.keyDown(document.activeElement!, { key: "Escape" });
/**
 * Takes a function, so that each retry looks the element up again after a new render.
 */
const waitForFocus = (element: () => Element | null) =>
  waitFor(() => expect(document.activeElement).toBe(element()));

function Page({ takesFocus = false, opener = true }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <main id="main" tabIndex={-1}>
      {opener && (
        <button type="button" onClick={() => setOpen(true)}>
          Open
        </button>
      )}
      <button type="button" onClick={() => setOpen(true)}>
        Other
      </button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Title</DialogTitle>
          {/* biome-ignore lint/a11y/noAutofocus: what the test is about */}
          <button type="button" autoFocus={takesFocus}>
            Inside
          </button>
        </DialogContent>
      </Dialog>
    </main>
  );
}

test.each([false, true])(
  "returns the focus to the opener (with autofocus in the dialog: %s)",
  async (takesFocus) => {
    render(<Page takesFocus={takesFocus} />);
    // `fireEvent.click` doesn't move the focus as a real click does, so the test sets it first.
    act(() => getButton("Open").focus());
    fireEvent.click(getButton("Open"));
    await waitForFocus(() => getButton("Inside"));
    pressEscape();
    await waitForFocus(() => getButton("Open"));
  },
);

test.each([
  ["the opener is gone", true],
  ["nothing had the focus", false],
])("moves the focus to the main region if %s", async (_, hadFocus) => {
  const { rerender } = render(<Page />);
  if (hadFocus) act(() => getButton("Open").focus());
  fireEvent.click(getButton("Open"));
  await waitForFocus(() => getButton("Inside"));
  // Removes the opener while the dialog is open. The page keeps its state on a rerender, so the
  // dialog stays open.
  if (hadFocus) rerender(<Page opener={false} />);
  pressEscape();
  await waitForFocus(() => document.getElementById("main"));
});

/**
 * One state value decides which dialog is shown, so choosing "second" closes the first dialog and
 * opens the next in the same update. That overlap is what could steal the focus.
 */
function Succession() {
  const [shown, setShown] = useState<"first" | "second">();
  const next = () => setShown("second");
  return (
    <main id="main" tabIndex={-1}>
      <DropdownMenu>
        <DropdownMenuTrigger>menu</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={next}>Next</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <button type="button" onClick={() => setShown("first")}>
        dialog
      </button>
      <Dialog open={shown === "first"}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle onClick={next}>Next</DialogTitle>
        </DialogContent>
      </Dialog>
      <Dialog open={shown === "second"} onOpenChange={() => setShown(undefined)}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Second</DialogTitle>
          <input />
        </DialogContent>
      </Dialog>
    </main>
  );
}

test.each(["menu", "dialog"])(
  "a %s that closes when a dialog opens doesn't interrupt typing there",
  async (first) => {
    render(<Succession />);
    await userEvent.click(getButton(first));
    // A synchronous click leaves no pause, so the typing starts before the closed menu or dialog
    // can return the focus.
    fireEvent.click(screen.getByText("Next"));
    const field = screen.getByRole<HTMLInputElement>("textbox");
    fireEvent.change(field, { target: { value: "a" } });
    // Puts the caret after the "a". The next key goes to whatever has the focus, so "ab" proves
    // that the field kept both the focus and the caret.
    field.setSelectionRange(1, 1);
    // Wait, because a closed menu or dialog returns the focus a moment later.
    await act(() => new Promise((done) => setTimeout(done)));
    await userEvent.keyboard("b");
    expect(field.value).toBe("ab");
    pressEscape();
    // The menu's button is still on the page, but the first dialog has gone with everything in it,
    // so the main region is expected instead.
    await waitForFocus(() => (first === "menu" ? getButton(first) : document.getElementById("main")));
  },
);

/**
 * A menu item inside a dialog opens a confirmation. With `stays` false, answering it removes the
 * menu in the same update that removes the confirmation, so the button that led there can't take
 * the focus back.
 */
function Nested({ stays }: { stays: boolean }) {
  const [step, setStep] = useState<"asking" | "answered">();
  return (
    <main id="main" tabIndex={-1}>
      <Dialog open>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Sellers</DialogTitle>
          <input />
          {(stays || step !== "answered") && (
            <DropdownMenu>
              <DropdownMenuTrigger>menu</DropdownMenuTrigger>
              <DropdownMenuContent>
                <DropdownMenuItem onSelect={() => setStep("asking")}>Remove</DropdownMenuItem>
              </DropdownMenuContent>
            </DropdownMenu>
          )}
          {step === "asking" && (
            <ConfirmDialog
              title="Sure?"
              description=""
              onConfirm={() => {}}
              onClose={() => setStep("answered")}
            />
          )}
        </DialogContent>
      </Dialog>
    </main>
  );
}

test.each([
  ["the menu's button", true],
  ["the dialog, if that button is gone", false],
])("after a confirmation opened from a menu in a dialog, the focus returns to %s", async (_, stays) => {
  render(<Nested stays={stays} />);
  await userEvent.click(getButton("menu"));
  await userEvent.click(screen.getByText("Remove"));
  // "Delete" is the default label of the confirm button, as the component above doesn't set one.
  await userEvent.click(getButton("Delete"));
  await waitForFocus(() => (stays ? getButton("menu") : screen.getByRole("dialog", { name: "Sellers" })));
});

test("runs a destructive action only once, and only after the user has typed the text", async () => {
  // Replaced when `onConfirm` runs. Until the test calls it, the action stays pending.
  let finish = () => {};
  const onConfirm = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)));
  render(
    <ConfirmDialog
      trigger={<button type="button">Open</button>}
      title="Delete the list?"
      description="It goes away."
      confirmText="DELETE"
      onConfirm={onConfirm}
    />,
  );
  // A function, because the dialog mounts a new field each time it opens.
  const field = () => screen.getByLabelText<HTMLInputElement>("Type DELETE to confirm");
  const type = (value: string) => fireEvent.change(field(), { target: { value } });

  fireEvent.click(getButton("Open"));
  // The text must match exactly: empty text, other capitals and a trailing space all keep the
  // button disabled.
  for (const wrong of ["", "delete", "DELETE "]) {
    type(wrong);
    expect(getButton("Delete").disabled).toBe(true);
  }
  type("DELETE");
  fireEvent.click(getButton("Cancel"));
  fireEvent.click(getButton("Open"));
  // Closing unmounts the content, so a text typed earlier can't enable the button the next time.
  expect(field().value).toBe("");

  type("DELETE");
  fireEvent.click(getButton("Delete"));
  // The first click has already disabled the button, so this one must not start the action again.
  fireEvent.click(getButton("Delete"));
  expect(onConfirm).toHaveBeenCalledOnce();
  // The dialog closes only after the promise resolves. The async `act` lets the code after the
  // `await` run before the check.
  await act(async () => finish());
  expect(screen.queryByRole("dialog")).toBeNull();
});

/**
 * The first two questions share one dialog without a trigger, which is unmounted between them. The
 * third has a trigger and stays mounted, so it covers reopening the same dialog.
 */
function Questions({ onConfirm }: { onConfirm: () => unknown }) {
  const [openDialog, setOpenDialog] = useState<string>();
  return (
    <>
      <button type="button" onClick={() => setOpenDialog("first")}>
        first
      </button>
      <button type="button" onClick={() => setOpenDialog("second")}>
        second
      </button>
      {openDialog && (
        <ConfirmDialog
          title={`Delete the ${openDialog}?`}
          description=""
          onConfirm={onConfirm}
          onClose={() => setOpenDialog(undefined)}
        />
      )}
      <ConfirmDialog trigger={<button type="button">third</button>} {...THIRD} onConfirm={onConfirm} />
    </>
  );
}
const THIRD = { title: "Delete the third?", description: "" };

// Covers a newer question in another dialog and the same dialog opened again.
test.each([
  ["first", "second"],
  ["third", "third"],
])("a late response in the %s dialog doesn't close a newer one", async (firstButton, secondButton) => {
  const { promise, resolve } = Promise.withResolvers<void>();
  render(<Questions onConfirm={() => promise} />);
  fireEvent.click(getButton(firstButton));
  fireEvent.click(getButton("Delete"));
  // Cancelling works while the action is pending. It unmounts the content that waits for the
  // promise, but the promise itself goes on.
  fireEvent.click(getButton("Cancel"));
  fireEvent.click(getButton(secondButton));
  // The old content must notice that it is gone. If it still reported that it was done, it would
  // close the question that is open now.
  await act(async () => resolve());
  // `getByText` throws if the text is missing, so this line is the check.
  screen.getByText(`Delete the ${secondButton}?`);
});

test("stays open for another try if the action fails", async () => {
  const onConfirm = vi.fn().mockRejectedValue(new Error("offline"));
  render(
    <ConfirmDialog
      trigger={<button type="button">Open</button>}
      title="Sure?"
      description=""
      onConfirm={onConfirm}
    />,
  );
  fireEvent.click(getButton("Open"));
  // The async `act` waits until the rejection has been handled and the busy state is cleared.
  await act(async () => fireEvent.click(getButton("Delete")));
  // Finding the button shows that the dialog is still open, and its being enabled shows that the
  // user can try again.
  expect(getButton("Delete").disabled).toBe(false);
});

test("closing the confirmation dialog keeps the unsaved changes", async () => {
  const onConfirm = vi.fn();
  const onCancel = vi.fn();
  const texts = { title: "Discard this rule?", description: "Not saved.", confirmLabel: "Discard" };
  render(<DiscardDialog open {...texts} onConfirm={onConfirm} onCancel={onCancel} />);
  // The focus starts on the button that keeps the changes, so pressing Enter right away doesn't
  // discard them.
  await waitForFocus(() => getButton("Keep editing"));
  pressEscape();
  // Escape must count as cancelling, and exactly once, even though the dialog could report both a
  // close and a cancel.
  expect(onCancel).toHaveBeenCalledOnce();
  expect(onConfirm).not.toHaveBeenCalled();
});
