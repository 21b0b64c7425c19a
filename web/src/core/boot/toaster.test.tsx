import { act, render, screen, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { expect, test } from "vitest";
import { chooseWorkspace } from "#core/session/session-store.ts";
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
