/*
 * Checks the signed-in shell in both layouts: what it holds back before sign-in, what it sets on
 * the document and when its navigation drawer closes.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { setWindowWidth } from "#testing/window-width.ts";
import { chooseLayout } from "#ui/layout/store.ts";
import { renderFramePart } from "./frame-test-kit.tsx";
import { SignedInShell } from "./signed-in-shell.tsx";

const page = (
  <SignedInShell>
    <h1>Leads</h1>
  </SignedInShell>
);

test("shows no page until the user is signed in", () => {
  renderFramePart(page, { signedIn: false });
  expect(screen.getByText("Checking your session…")).toBeTruthy();
  expect(screen.queryByText("Leads")).toBeNull();
});

test.each(["sleek", "aura"] as const)("shows the page in the %s frame", (layout) => {
  chooseLayout(layout);
  const { unmount } = renderFramePart(page, { path: "/leads" });
  expect(screen.getByRole("main").textContent).toBe("Leads");
  expect(document.title).toBe("Leads · Zanquill");
  expect(document.documentElement.style.getPropertyValue("--app-header-h")).toBe("0px");
  unmount();
  // The frame's style properties must leave the root element together with the frame.
  expect(document.documentElement.getAttribute("style") ?? "").toBe("");
});

test.each(["sleek", "aura"] as const)(
  "in %s, the drawer closes when the window is wide enough for the sidebar",
  (layout) => {
    chooseLayout(layout);
    setWindowWidth(600);
    renderFramePart(page, { path: "/leads" });
    fireEvent.click(screen.getByRole("button", { name: "Open navigation" }));
    screen.getByRole("dialog", { name: "Navigation" });
    // Widening closes the drawer, and going back to 600 must not bring it back, so its open state
    // has to be reset rather than the drawer just hidden.
    for (const width of [1100, 600]) {
      act(() => setWindowWidth(width));
      expect(screen.queryByRole("dialog")).toBeNull();
    }
  },
);
