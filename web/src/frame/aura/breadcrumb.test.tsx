/*
 * Tests which labels the breadcrumb shows for a path, and when it offers a menu.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { renderFramePart } from "../frame-test-kit.tsx";
import { Breadcrumb } from "./breadcrumb.tsx";

// The labels touch in textContent because the arrow between them is an icon: "Home" and "Overview"
// give "HomeOverview". The third value is the menu button's name, or null if there must be no
// button.
test.each([
  ["/", "HomeOverview", null],
  [
    "/inventory/restock",
    "Inventory & FulfillmentInventory",
    "Inventory: other Inventory & Fulfillment pages",
  ],
  ["/notifications", "Notifications", null],
  ["/nowhere", "Zanquill", null],
])("on %s, the breadcrumb reads %s", (path, text, menu) => {
  renderFramePart(<Breadcrumb />, { path });
  expect(screen.getByRole("navigation").textContent).toBe(text);
  expect(screen.queryByRole("button")?.getAttribute("aria-label") ?? null).toBe(menu);
});

test("the menu lists the pages of the area", () => {
  renderFramePart(<Breadcrumb />, { path: "/reports" });
  fireEvent.keyDown(screen.getByRole("button"), { key: "Enter" });
  const entries = screen.getAllByRole("menuitem");
  expect(entries.map((entry) => entry.getAttribute("href"))).toEqual(["/profit-analytics", "/reports"]);
  // The path is /reports, so the second entry must carry the mark.
  expect(entries[1]!.getAttribute("aria-current")).toBe("page");
});
