/*
 * Tests how `SaveViewDialog` submits and closes. `onOpenChange` is a mock that doesn't change
 * `open`, so a request to close shows up only as a call.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { SaveViewDialog } from "./save-view-dialog.tsx";

function renderDialog(onSubmit: () => unknown) {
  const onOpenChange = vi.fn();
  const createDialog = (isOpen: boolean) => (
    <SaveViewDialog
      open={isOpen}
      onOpenChange={onOpenChange}
      title="Save this view"
      nameLabel="Name"
      submitLabel="Save view"
      maxNameLength={80}
      onSubmit={onSubmit}
    />
  );
  const { rerender } = render(createDialog(true));
  // Closing unmounts the form and opening mounts a new one. After this, `field` still refers to
  // the old input.
  function reopen(): void {
    rerender(createDialog(false));
    rerender(createDialog(true));
  }
  const field = screen.getByLabelText<HTMLInputElement>("Name");
  const save = async (name: string) => {
    fireEvent.change(field, { target: { value: name } });
    // The submit event bubbles from the input to the form. The async `act` lets the handler's
    // promises settle before the test goes on.
    await act(async () => fireEvent.submit(field));
  };
  return { onOpenChange, field, save, reopen };
}

test("saves the view with a trimmed name and closes the dialog", async () => {
  const onSubmit = vi.fn(async () => {});
  const { save, onOpenChange } = renderDialog(onSubmit);
  await save("   ");
  expect(onSubmit).not.toHaveBeenCalled();
  await save("  Low stock ");
  expect(onSubmit).toHaveBeenCalledWith("Low stock", { isDefault: false });
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test("a late response doesn't close the dialog after it was opened again", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  const { save, reopen, onOpenChange } = renderDialog(() => promise);
  await save("Low stock");
  reopen();
  // The form that sent the request is gone by now, so its response must not reach `onOpenChange`.
  await act(async () => resolve());
  expect(onOpenChange).not.toHaveBeenCalled();
});

test("stays open with the typed name if saving fails", async () => {
  const { save, onOpenChange, field } = renderDialog(() => Promise.reject(new Error("Offline")));
  await save("Low stock");
  expect(onOpenChange).not.toHaveBeenCalled();
  expect(field.value).toBe("Low stock");
});
