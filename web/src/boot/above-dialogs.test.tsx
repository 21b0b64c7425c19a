/*
 * Opens a dialog with a toast and the update dialog above it, and checks that using those two
 * never asks the lower dialog to close.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import { toast } from "sonner";
import { expect, test, vi } from "vitest";
import type { UpdateState } from "#shared/ipc.ts";
import { Dialog, DialogContent, DialogTitle } from "#ui/overlay/dialog.tsx";
import { Toaster } from "./toaster.tsx";
import { UpdateRequiredDialog } from "./update-required-dialog.tsx";

const required = {
  status: "available",
  canDownload: true,
  currentVersion: "1.0.0",
  latestVersion: "2.0.0",
  policy: { required: true, force: false, minimumVersion: "2.0.0", updateMeetsMinimum: true },
} as UpdateState;

test("a dialog with a form stays open while the user clicks something above it", async () => {
  vi.stubGlobal("zanquill", {
    app: { info: async () => ({ downloadPageUrl: "https://zanquill.example" }) },
    updates: { onChange: () => {}, state: async () => required },
  });
  // The dialog's open state is fixed, so a wish to close it shows only as a call of this mock.
  const onOpenChange = vi.fn();
  render(
    <>
      <Dialog open onOpenChange={onOpenChange}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>New folder</DialogTitle>
        </DialogContent>
      </Dialog>
      <Toaster />
      <UpdateRequiredDialog />
    </>,
  );
  await act(async () => void toast("Couldn't save"));
  // Waits a moment, because dialogs have a short delay before they notice outside clicks, and another before they
  // close.
  const waitForDelay = () => act(() => new Promise((resolve) => setTimeout(resolve)));

  for (const above of ["Couldn't save", "Update required"]) {
    // Without this wait, the clicks could come before the dialogs listen, and the test would pass
    // without proving anything.
    await waitForDelay();
    fireEvent.pointerDown(screen.getByText(above));
    fireEvent.click(screen.getByText(above));
  }
  // Gives a delayed close the time to reach the mock before the check.
  await waitForDelay();
  // Escape may close only the topmost dialog.
  fireEvent.keyDown(screen.getByText("Later"), { key: "Escape" });
  expect(screen.queryByText("Update required")).toBeNull();
  expect(onOpenChange).not.toHaveBeenCalled();
});
