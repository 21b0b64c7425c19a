import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { chooseLayout } from "#ui/layout/store.ts";
import { renderFramePart } from "./frame-test-kit.tsx";
import { SignedInShell } from "./signed-in-shell.tsx";

const page = (
  <SignedInShell>
    <h1>Leads</h1>
  </SignedInShell>
);

test("no page is drawn before somebody is signed in", () => {
  renderFramePart(page, { signedIn: false });
  expect(screen.getByText("Checking your session…")).toBeTruthy();
  expect(screen.queryByText("Leads")).toBeNull();
});

test.each(["sleek", "aura"] as const)("the %s frame stands around the page", (layout) => {
  chooseLayout(layout);
  const { unmount } = renderFramePart(page, { path: "/leads" });
  expect(screen.getByRole("main").textContent).toBe("Leads");
  expect(document.title).toBe("Leads · Zanquill");
  expect(document.documentElement.style.getPropertyValue("--app-header-h")).toBe("0px");
  unmount();
  expect(document.documentElement.getAttribute("style") ?? "").toBe("");
});
