/*
 * Renders the gate with a partial user record and checks when the chooser appears and what it
 * stores.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { MeRecord } from "#core/api/records/account.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import { LayoutChooserGate } from "./layout-chooser.tsx";
import { readLayoutRecord } from "./store.ts";

const createHome = (me: Partial<MeRecord>) => (
  <AuthContext value={{ me } as AuthContextValue}>
    <LayoutChooserGate />
  </AuthContext>
);

// Selecting a radio button stores nothing; only Continue does. The stored choice is unsynced, so
// the decision turns from "choose" into "push" and the gate renders nothing.
test("asks a new user once", () => {
  const { container } = render(createHome({ ui_layout: null }));
  fireEvent.click(screen.getByRole("radio", { name: /Aura/ }));
  expect(readLayoutRecord()).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Continue with Aura" }));
  expect(readLayoutRecord()).toMatchObject({ layout: "aura", synced: false });
  expect(container.innerHTML).toBe("");
});

// Here `ui_layout` is undefined instead of null, so there is no decision at all.
test("doesn't ask if the service doesn't store layouts", () => {
  const { container } = render(createHome({}));
  expect(container.innerHTML).toBe("");
});
