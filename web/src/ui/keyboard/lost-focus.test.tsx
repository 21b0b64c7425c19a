/*
 * Checks where a keyboard user's focus lands once the control holding it is gone. Both sample
 * pages start recoverLostFocus when they mount; it records the position of each focused element
 * and acts only if the last input was a key press. The tests therefore focus a button, press Enter
 * so that its click handler removes it, and wait, because the focus moves only after a short
 * timer.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useEffect, useState } from "react";
import { expect, test } from "vitest";
import { Dialog, DialogContent, DialogTitle } from "../overlay/dialog.tsx";
import { recoverLostFocus, restoreFocusOnPage } from "./lost-focus.ts";

/**
 * With `asks`, a name button opens the dialog instead of removing the name at once. "Understood"
 * removes only itself, so a control can vanish while its dialog stays open.
 */
function Page({ asks = false }) {
  const [names, setNames] = useState(["A", "B", "C"]);
  const [isWarned, setWarned] = useState(true);
  const [nameToRemove, setNameToRemove] = useState<string>();
  function remove(name?: string) {
    setNames(names.filter((it) => it !== name));
    setNameToRemove(undefined);
  }
  useEffect(recoverLostFocus, []);
  return (
    <main id="main" tabIndex={-1}>
      <div>
        {names.map((name) => (
          <button key={name} type="button" onClick={() => (asks ? setNameToRemove : remove)(name)}>
            {name}
          </button>
        ))}
      </div>
      <Dialog open={nameToRemove !== undefined}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Remove it?</DialogTitle>
          {isWarned && (
            <button type="button" onClick={() => setWarned(false)}>
              Understood
            </button>
          )}
          <button type="button" onClick={() => remove(nameToRemove)}>
            Remove
          </button>
        </DialogContent>
      </Dialog>
    </main>
  );
}

/**
 * "Add" disappears together with its surrounding div, so the nearest ancestor left is `main`, with
 * "Clear all" before the gap and nothing after it.
 */
function PageWithForm() {
  const [isOpen, setOpen] = useState(true);
  useEffect(recoverLostFocus, []);
  return (
    <main tabIndex={-1}>
      <button type="button">Clear all</button>
      {isOpen && (
        <div>
          <button type="button" onClick={() => setOpen(false)}>
            Add
          </button>
        </div>
      )}
    </main>
  );
}

/**
 * Uses Enter rather than a click, since a pointerdown would mark the user as a mouse user and
 * switch the recovery off.
 */
async function press(name: string): Promise<void> {
  screen.getByRole("button", { name }).focus();
  await userEvent.keyboard("{Enter}");
}

test.each([
  ["the next one", "B", "C", false],
  ["the previous one, if it was the last", "C", "B", false],
  ["the next one, after a confirmation", "B", "C", true],
])("when a button disappears, moves the focus to %s", async (_, pressed, nextFocused, asks) => {
  render(<Page asks={asks} />);
  await press(pressed);
  if (asks) await press("Remove");
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("button", { name: nextFocused })));
});

test("when the last part of the page disappears, doesn't move the focus to a button above it", async () => {
  render(<PageWithForm />);
  await press("Add");
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("main")));
});

test("also moves the focus when a button in a dialog disappears", async () => {
  render(<Page asks />);
  await press("A");
  await press("Understood");
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("button", { name: "Remove" })));
});

test("doesn't move the focus elsewhere when the whole page was replaced", async () => {
  const createPage = (layout: string) => (
    <>
      <a href="#main">Skip to content</a>
      <Page key={layout} />
    </>
  );
  // The changed key makes React replace the whole Page, so every ancestor recorded for "B" is
  // disconnected.
  const { rerender } = render(createPage("sleek"));
  screen.getByText("B").focus();
  rerender(createPage("aura"));
  // Unmounting the old page reset the keyboard flag. Without a new key press, restoreFocusOnPage
  // would return null for that reason alone, and the test would prove nothing.
  await userEvent.keyboard("{Control}");
  expect(restoreFocusOnPage()).toBeNull();
});

test("holding down Enter doesn't press the next button too", async () => {
  render(<Page />);
  const user = userEvent.setup();
  await user.keyboard("{Tab}{Enter>}");
  await waitFor(() => expect(document.activeElement?.textContent).toBe("B"));
  // It must be cancelable: dispatchEvent returns false only if a handler could call
  // preventDefault.
  const repeatedKeyDown = new KeyboardEvent("keydown", { key: "Enter", repeat: true, cancelable: true });
  expect(document.activeElement!.dispatchEvent(repeatedKeyDown)).toBe(false);
});
