/*
 * Checks the account menu through its rendered items: which workspace entries it offers, how it
 * treats a missing name, and what happens when the demo workspace fails to open. Each test opens
 * the menu through openMenu and overrides only the account fields it cares about.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { afterEach, expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import { AccountMenu } from "./account-menu.tsx";
import { renderFramePart } from "./frame-test-kit.tsx";

// Removes the spies on endpoints and toast, so the rejected call of one case can't leak into the
// next.
afterEach(() => vi.restoreAllMocks());

const HOME = { id: "w1", name: "Harbor Lane", is_demo: false };
const DEMO = { id: "w2", name: "Demo Workspace", is_demo: true };

/**
 * Opens the menu from the keyboard. The role query throws unless exactly one button is rendered,
 * so a test must unmount one menu before it opens another.
 */
function openMenu(me: Partial<MeRecord> = {}) {
  const rendered = renderFramePart(<AccountMenu />, { me });
  fireEvent.keyDown(screen.getByRole("button"), { key: "Enter" });
  return rendered;
}

test("lists the workspaces if there are several, and offers a demo workspace if there is none", () => {
  const { unmount } = openMenu({ demo_workspaces_available: true });
  expect(screen.queryByText("Switch workspace")).toBeNull();
  expect(screen.getByText("Open Demo Workspace")).toBeTruthy();
  unmount();

  const { auth } = openMenu({ demo_workspaces_available: true, organizations: [HOME, DEMO] });
  expect(screen.queryByText("Open Demo Workspace")).toBeNull();
  // The accessible name joins the workspace name and the "Sample data" label.
  fireEvent.click(screen.getByRole("menuitemradio", { name: "Demo Workspace Sample data" }));
  expect(auth.setOrganization).toHaveBeenCalledWith("w2");
});

test("an email address doesn't count as a display name", () => {
  openMenu({ display_name: "nora@example.com" });
  // A single match shows that the address isn't repeated as both the name and the email line.
  expect(screen.getAllByText("nora@example.com")).toHaveLength(1);
  expect(screen.getByRole("menuitem", { name: "Add your name" }).getAttribute("href")).toBe(
    "/settings/account#profile",
  );
});

// The message of an ApiError is shown as it is. Any other error gets a general text, so "x is
// undefined" never reaches the user.
test.each([
  [new ApiError("server", 500, "No room left"), "No room left"],
  [new TypeError("x is undefined"), "Couldn't open the Demo Workspace"],
])("shows an error if the demo workspace can't be opened: %s", async (failure, message) => {
  vi.spyOn(endpoints, "openDemoWorkspace").mockRejectedValue(failure);
  const error = vi.spyOn(toast, "error");
  const { auth } = openMenu({ demo_workspaces_available: true });
  // The async act lets the rejected promise settle before the checks run.
  await act(async () => fireEvent.click(screen.getByText("Open Demo Workspace")));
  await waitFor(() => expect(error).toHaveBeenCalledExactlyOnceWith(message, expect.anything()));
  expect(auth.setOrganization).not.toHaveBeenCalled();
});
