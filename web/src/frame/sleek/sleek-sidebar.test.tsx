/*
 * Tests the sleek sidebar through the rendered page, with the window width choosing the mode: 1000
 * pixels gives the rail with a floating panel, 1400 the inline sidebar that can be collapsed. The
 * checks read the focus, the accessible names and local storage, not component state.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { setWindowWidth } from "#testing/window-width.ts";
import { renderFramePart } from "../frame-test-kit.tsx";
import { SleekSidebar } from "./sleek-sidebar.tsx";

/**
 * Vitest moves vi.mock above the imports, so the object its factory uses has to be hoisted too. It
 * is an object so that a test can change the count before rendering.
 */
const unread = vi.hoisted(() => ({ count: null as number | null }));
vi.mock("../notification-bell.tsx", () => ({ useUnreadNotificationCount: () => unread.count }));

beforeEach(() => {
  localStorage.clear();
  unread.count = null;
});

/**
 * The width is set before rendering, so that the first render already uses the right mode. The
 * paragraph stands for the page, as something to click beside the sidebar.
 */
function renderSidebar(path: string, width: number) {
  setWindowWidth(width);
  return renderFramePart(
    <>
      <SleekSidebar openShortcuts={() => {}} />
      <p>The page</p>
    </>,
    { path },
  );
}

const findFloatingPanel = () => screen.queryByLabelText("Navigation");
const getExpandButton = () => screen.getByLabelText("Expand the sidebar");
/**
 * Falls back to the text content for elements without an aria-label.
 */
const getFocusedName = () =>
  document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent;
/**
 * The sidebar moves the focus in an animation frame. A frame requested afterwards resolves after
 * that move.
 */
const nextFrame = () => new Promise(requestAnimationFrame);

test("in a narrow window, the sidebar opens over the page, takes the focus and returns it on Escape", async () => {
  renderSidebar("/leads", 1000);
  fireEvent.click(getExpandButton());
  await nextFrame();
  expect(getFocusedName()).toBe("Leads");
  fireEvent.keyDown(document.activeElement!, { key: "Escape" });
  expect(findFloatingPanel()).toBeNull();
  await nextFrame();
  expect(getFocusedName()).toBe("Expand the sidebar");
  // Opening the floating panel must not change the saved setting for wide windows.
  expect(localStorage.getItem("zq-sleek-panel-collapsed")).toBeNull();
});

test("the floating sidebar closes when the user clicks beside it or opens a page", async () => {
  const { router } = renderSidebar("/leads", 1000);
  fireEvent.click(getExpandButton());
  await nextFrame();
  expect(getFocusedName()).toBe("Leads");
  fireEvent.pointerDown(screen.getByText("The page"));
  expect(findFloatingPanel()).toBeNull();
  await nextFrame();
  // The focus stays away from the button here, because the user has clicked somewhere else. The
  // frame before this check gives a focus move the time to happen.
  expect(getFocusedName()).not.toBe("Expand the sidebar");

  fireEvent.click(getExpandButton());
  // Going back to /leads, where the panel was opened, checks that it was closed for good and
  // doesn't open again.
  for (const path of ["/keepa", "/leads"]) {
    await act(() => router.navigate(path));
    expect(findFloatingPanel()).toBeNull();
  }
});

test("the floating sidebar stays open while its account menu is used", async () => {
  renderSidebar("/leads", 1000);
  fireEvent.click(getExpandButton());
  // The rail has an account menu as well. The floating panel comes after it in the document, so
  // the last match belongs to the panel.
  const menuButtons = screen.getAllByText("Account and workspace menu:");
  fireEvent.keyDown(menuButtons.at(-1)!, { key: "Enter" });
  const entry = await screen.findByRole("menuitemradio", { name: "Compact" });
  // The panel listens for pointerdown, and the click chooses the entry, so both events are needed
  // to imitate a real click.
  fireEvent.pointerDown(entry);
  fireEvent.click(entry);
  expect(localStorage.getItem("zq-density")).toBe("compact");
  expect(findFloatingPanel()).not.toBeNull();
});

test("in a wide window, collapsing the sidebar is saved and the focus stays on the toggle", () => {
  renderSidebar("/leads", 1400);
  fireEvent.click(screen.getByLabelText("Collapse the sidebar"));
  expect(localStorage.getItem("zq-sleek-panel-collapsed")).toBe("true");
  // Collapsing replaces the button that was clicked, so the focus has to move to its counterpart
  // in the rail.
  expect(getFocusedName()).toBe("Expand the sidebar");
  fireEvent.click(getExpandButton());
  expect(localStorage.getItem("zq-sleek-panel-collapsed")).toBe("false");
});

test("groups can be closed, except the one with the current page", async () => {
  const { router } = renderSidebar("/leads", 1400);
  const getGroupButton = (name: string) => screen.getByRole("button", { name });
  const readClosedGroups = () => JSON.parse(localStorage.getItem("zq-sleek-nav-closed")!);

  fireEvent.click(getGroupButton("Research"));
  // Research contains the current page, Leads, so the click leaves it open.
  expect(getGroupButton("Research").getAttribute("aria-expanded")).toBe("true");
  await act(() => router.navigate("/settings"));
  fireEvent.click(getGroupButton("Research"));
  fireEvent.click(getGroupButton("Home"));
  // Research is in the list, so the click on /leads saved nothing. Otherwise the click on
  // /settings would have opened the group again.
  expect(readClosedGroups()).toEqual(["Research", "Home"]);
  expect(screen.queryByRole("link", { name: "Leads" })).toBeNull();

  await act(() => router.navigate("/leads"));
  expect(screen.getByRole("link", { name: "Leads" }).getAttribute("aria-current")).toBe("page");
  await act(() => router.navigate("/settings"));
  fireEvent.click(getGroupButton("Research"));
  // The visit to /leads showed the group without removing it from the saved list, so this click
  // opens it and leaves only Home closed.
  expect(readClosedGroups()).toEqual(["Home"]);
});

// The visible badge says 99+, while the accessible name keeps the full 150.
test("shortens a large number of unread notifications, except for screen readers", () => {
  unread.count = 150;
  renderSidebar("/", 1400);
  expect(screen.getByRole("link", { name: "Notifications, 150 unread" }).textContent).toContain("99+");
});
