import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { SaveViewDialog } from "./save-view-dialog.tsx";

function open(onSubmit: () => unknown) {
  const onOpenChange = vi.fn();
  render(
    <SaveViewDialog
      open
      onOpenChange={onOpenChange}
      title="Save this view"
      nameLabel="Name"
      submit="Save view"
      maxNameLength={80}
      onSubmit={onSubmit}
    />,
  );
  const field = screen.getByLabelText<HTMLInputElement>("Name");
  const save = async (name: string) => {
    fireEvent.change(field, { target: { value: name } });
    await act(async () => fireEvent.submit(field));
  };
  return { onOpenChange, field, save };
}

test("a saved view has a trimmed name and closes the dialog", async () => {
  const onSubmit = vi.fn(async () => {});
  const { save, onOpenChange } = open(onSubmit);
  await save("   ");
  expect(onSubmit).not.toHaveBeenCalled();
  await save("  Low stock ");
  expect(onSubmit).toHaveBeenCalledWith("Low stock", { isDefault: false });
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test("a save that fails leaves the dialog open with the name", async () => {
  const { save, onOpenChange, field } = open(() => Promise.reject(new Error("Offline")));
  await save("Low stock");
  expect(onOpenChange).not.toHaveBeenCalled();
  expect(field.value).toBe("Low stock");
});
