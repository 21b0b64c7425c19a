import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { setWindowWidth } from "#testing/window-width.ts";
import { renderFramePart } from "../frame-test-kit.tsx";
import { SleekSidebar } from "./sleek-sidebar.tsx";

const unread = vi.hoisted(() => ({ count: null as number | null }));
vi.mock("../notification-bell.tsx", () => ({ useUnreadNotificationCount: () => unread.count }));

beforeEach(() => {
  localStorage.clear();
  unread.count = null;
});

function draw(path: string, width: number) {
  setWindowWidth(width);
  return renderFramePart(
    <>
      <SleekSidebar openShortcuts={() => {}} />
      <p>The page</p>
    </>,
    { path },
  );
}

const floating = () => screen.queryByLabelText("Navigation");
const expandButton = () => screen.getByLabelText("Expand the sidebar");
const focused = () =>
  document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent;
const nextFrame = () => new Promise(requestAnimationFrame);

test("in a narrow window, the sidebar opens over the page, takes the focus and returns it on Escape", async () => {
  draw("/leads", 1000);
  fireEvent.click(expandButton());
  await nextFrame();
  expect(focused()).toBe("Leads");
  fireEvent.keyDown(document.activeElement!, { key: "Escape" });
  expect(floating()).toBeNull();
  await nextFrame();
  expect(focused()).toBe("Expand the sidebar");
  expect(localStorage.getItem("zq-sleek-panel-collapsed")).toBeNull();
});

test("the floating sidebar closes when the user clicks beside it or opens a page", async () => {
  const { router } = draw("/leads", 1000);
  fireEvent.click(expandButton());
  await nextFrame();
  expect(focused()).toBe("Leads");
  fireEvent.pointerDown(screen.getByText("The page"));
  expect(floating()).toBeNull();
  await nextFrame();
  expect(focused()).not.toBe("Expand the sidebar");

  fireEvent.click(expandButton());
  for (const path of ["/keepa", "/leads"]) {
    await act(() => router.navigate(path));
    expect(floating()).toBeNull();
  }
});

test("the floating sidebar stays open while its account menu is used", async () => {
  draw("/leads", 1000);
  fireEvent.click(expandButton());
  const menuButtons = screen.getAllByText("Account and workspace menu:");
  fireEvent.keyDown(menuButtons.at(-1)!, { key: "Enter" });
  const entry = await screen.findByRole("menuitemradio", { name: "Compact" });
  fireEvent.pointerDown(entry);
  fireEvent.click(entry);
  expect(localStorage.getItem("zq-density")).toBe("compact");
  expect(floating()).not.toBeNull();
});

test("in a wide window, collapsing the sidebar is saved and the focus stays on the toggle", () => {
  draw("/leads", 1400);
  fireEvent.click(screen.getByLabelText("Collapse the sidebar"));
  expect(localStorage.getItem("zq-sleek-panel-collapsed")).toBe("true");
  expect(focused()).toBe("Expand the sidebar");
  fireEvent.click(expandButton());
  expect(localStorage.getItem("zq-sleek-panel-collapsed")).toBe("false");
});

test("groups can be closed, except the one with the current page", async () => {
  const { router } = draw("/leads", 1400);
  const group = (name: string) => screen.getByRole("button", { name });
  const stored = () => JSON.parse(localStorage.getItem("zq-sleek-nav-closed")!);

  fireEvent.click(group("Research"));
  expect(group("Research").getAttribute("aria-expanded")).toBe("true");
  await act(() => router.navigate("/settings"));
  fireEvent.click(group("Research"));
  fireEvent.click(group("Home"));
  expect(stored()).toEqual(["Research", "Home"]);
  expect(screen.queryByRole("link", { name: "Leads" })).toBeNull();

  await act(() => router.navigate("/leads"));
  expect(screen.getByRole("link", { name: "Leads" }).getAttribute("aria-current")).toBe("page");
  await act(() => router.navigate("/settings"));
  fireEvent.click(group("Research"));
  expect(stored()).toEqual(["Home"]);
});

test("shortens a large number of unread notifications, except for screen readers", () => {
  unread.count = 150;
  draw("/", 1400);
  expect(screen.getByRole("link", { name: "Notifications, 150 unread" }).textContent).toContain("99+");
});
