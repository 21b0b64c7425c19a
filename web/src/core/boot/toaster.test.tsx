/*
 * Renders the toaster and sends it messages through sonner. Choosing another workspace must clear
 * the old workspace's messages without blocking later ones, and repeated errors must not stack up.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { expect, test } from "vitest";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { persistErrorToasts } from "#core/session/toasts.ts";
import { Toaster } from "./toaster.tsx";

test("messages go with the workspace that they are about", async () => {
  render(<Toaster />);
  act(() => void toast.error("Couldn't save"));
  await screen.findByText("Couldn't save");
  act(() => chooseWorkspace("another"));
  await waitFor(() => expect(screen.queryByText("Couldn't save")).toBeNull());
  act(() => void toast("Saved to Q4 candidates"));
  await screen.findByText("Saved to Q4 candidates");
});

test("errors stay, so the same words don't pile up", async () => {
  persistErrorToasts();
  render(<Toaster />);
  for (const description of ["Line 2", "Line 2", "Line 3"])
    act(() => void toast.error("Nothing was imported", { description }));
  await screen.findByText("Line 3");
  expect(screen.getAllByText("Nothing was imported")).toHaveLength(2);
});
