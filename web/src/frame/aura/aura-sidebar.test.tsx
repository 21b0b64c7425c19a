/*
 * Tests the sidebar through what a user meets: which groups are open, where the arrow keys move
 * the focus, how the window's width and a saved choice decide the collapsed state, and which
 * initials a workspace gets. Choices and pins go into localStorage before rendering, because the
 * sidebar takes them from there. Storage is cleared before each test so that one test's choices
 * can't reach the next.
 */
import { act, fireEvent, renderHook, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { setWindowWidth } from "#testing/window-width.ts";
import { renderFramePart } from "../frame-test-kit.tsx";
import { AuraSidebar } from "./aura-sidebar.tsx";
import { workspaceInitials } from "./workspace-switcher.tsx";

beforeEach(() => localStorage.clear());

const renderSidebar = (path: string) => renderFramePart(<AuraSidebar openShortcuts={() => {}} />, { path });
const listOpenGroups = () =>
  screen
    .getAllByRole("button")
    .filter((button) => button.getAttribute("aria-expanded") === "true")
    .map(({ title }) => title);

// A saved choice beats the default in both directions: on /research, the saved false closes the
// current page's group, and the saved true opens Home.
test.each([
  ["/inventory/restock", {}, ["Inbox & saved", "Inventory & Fulfillment"]],
  ["/settings/account", {}, ["Inbox & saved", "Account"]],
  ["/research", { Research: false, Home: true }, ["Inbox & saved", "Home"]],
])("on %s, with the saved choices %j, the open groups are %j", (path, chosen, expected) => {
  localStorage.setItem("zq-aura-nav-open", JSON.stringify(chosen));
  renderSidebar(path);
  expect(listOpenGroups()).toEqual(expected);
});

test("the arrow keys move through the rows and their pin buttons, and wrap around", () => {
  localStorage.setItem("zq-pinned-pages", '["/ungating/batches", "/leads", "/keepa"]');
  renderSidebar("/settings");
  const press = (key: string) => {
    fireEvent.keyDown(document.activeElement!, { key });
    return document.activeElement!.getAttribute("aria-label") ?? document.activeElement!.textContent;
  };
  // getByRole fails on two matches, so this needs a path where Leads has a link in the Pinned
  // group but not in a second open group.
  const leads = screen.getByRole("link", { name: "Leads" });
  act(() => leads.focus());
  expect(press("ArrowRight")).toBe("Unpin Leads");
  expect(press("ArrowLeft")).toBe("Leads");
  press("ArrowRight");
  expect(press("ArrowDown")).toBe("Product Finder");
  expect(press("Home")).toBe("Zanquill home");
  expect(press("ArrowUp")).toBe("Keyboard shortcuts?");
  expect(press("ArrowDown")).toBe("Zanquill home");
  expect(document.querySelectorAll('[tabindex="0"]')).toHaveLength(1);

  fireEvent.click(screen.getByRole("button", { name: "Unpin Leads" }));
  fireEvent.click(screen.getByRole("button", { name: "Unpin Product Finder" }));
  // /ungating/batches was never unpinned, but it gives no row, so the group disappears with its
  // last visible page.
  expect(screen.queryByRole("button", { name: "Pinned" })).toBeNull();
});

test("the window's width decides whether the sidebar is collapsed, until the user chooses", async () => {
  // sidebar-state.ts creates its stored value when it loads, so a fresh import can't carry over an
  // earlier choice.
  vi.resetModules();
  const { useAuraSidebarCollapsed } = await import("./sidebar-state.ts");
  setWindowWidth(1400);
  const { result } = renderHook(useAuraSidebarCollapsed);
  const isCollapsedAt = (width: number) => {
    act(() => setWindowWidth(width));
    return result.current[0];
  };
  expect([isCollapsedAt(1200), isCollapsedAt(1400)]).toEqual([true, false]);
  act(() => result.current[1](false));
  // 1200 is still below the limit of 1279.98, but the saved false now wins over the width.
  expect(isCollapsedAt(1200)).toBe(false);
  expect(localStorage.getItem("zq-aura-sidebar-collapsed")).toBe("false");
});

// An email address splits into three parts here, and the first two give the initials.
test.each([
  ["harbor.lane", "HL"],
  ["  Northfield ", "N"],
  ["nora@example.com", "NE"],
  [undefined, "?"],
  ["--", "?"],
])("the initials of %s are %s", (name, initials) => {
  expect(workspaceInitials(name)).toBe(initials);
});
