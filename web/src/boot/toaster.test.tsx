/*
 * Checks how toasts behave on screen: they go when the workspace changes, equal errors collapse
 * into one, and they move up only when they would cover the focused field. The tests render
 * Toaster, raise toasts through sonner inside act and then wait for their text. The placement test
 * replaces the measured sizes with fixed ones, and restores them when it finishes.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { expect, onTestFinished, test, vi } from "vitest";
import { persistErrorToasts } from "#core/page/toasts.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { Toaster } from "./toaster.tsx";

test("messages disappear when the user switches to another workspace", async () => {
  render(<Toaster />);
  act(() => void toast.error("Couldn't save"));
  await screen.findByText("Couldn't save");
  act(() => chooseWorkspace("another"));
  await waitFor(() => expect(screen.queryByText("Couldn't save")).toBeNull());
  act(() => void toast("Saved to Q4 candidates"));
  await screen.findByText("Saved to Q4 candidates");
});

test("errors stay on screen, but the same error is only shown once", async () => {
  persistErrorToasts();
  render(<Toaster />);
  // Two of the three errors are equal in title and description, so two remain. An equal title
  // alone doesn't make a duplicate.
  for (const description of ["Line 2", "Line 2", "Line 3"])
    act(() => void toast.error("Nothing was imported", { description }));
  await screen.findByText("Line 3");
  expect(screen.getAllByText("Nothing was imported")).toHaveLength(2);
});

test.each([
  ["in their corner", 200, 60, "110px"],
  ["above them", 200, 200, "0px"],
  ["beside them", 700, 60, "0px"],
])("messages move only if they would cover the focused field: %s", async (_, beside, below, clear) => {
  // With 200 and 60, the field lies 60 to 90px above the window's bottom and within the corner's
  // width. A 50px toast would lie 24 to 74px above the bottom, so the two overlap and 110px must
  // be kept clear.
  const field = new DOMRect(innerWidth - beside - 100, innerHeight - below - 30, 100, 30);
  const corner = new DOMRect(innerWidth - 380, innerHeight - 24, 356, 0);
  const spies = [
    vi.spyOn(HTMLElement.prototype, "offsetHeight", "get").mockReturnValue(50),
    vi.spyOn(HTMLInputElement.prototype, "getBoundingClientRect").mockReturnValue(field),
    vi.spyOn(HTMLOListElement.prototype, "getBoundingClientRect").mockReturnValue(corner),
  ];
  onTestFinished(() => spies.forEach((spy) => void spy.mockRestore()));
  render(
    <>
      <input aria-label="Cost" />
      <Toaster />
    </>,
  );
  screen.getByLabelText("Cost").focus();
  act(() => void toast(`Saved ${beside} ${below}`));
  await screen.findByText(`Saved ${beside} ${below}`);
  const holder = document.querySelector<HTMLElement>("[style*='--foot-clear']");
  expect(holder?.style.getPropertyValue("--foot-clear")).toBe(clear);
});
