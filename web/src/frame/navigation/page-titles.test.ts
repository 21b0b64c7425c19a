/*
 * Checks the titles that are derived from paths, and the group and page name that the top bar
 * shows for them.
 */
import { expect, test } from "vitest";
import { breadcrumbOf } from "../sleek/nav-groups.ts";
import { pageTitleOf } from "./page-titles.ts";

// `50%` can't be decoded, so it stays as it is. The path ending in `labels/x` is one segment too
// long for the shipment pattern, and its parent has no title either. `by-age` takes only the last
// part of its parent's title, `Inventory`.
test.each([
  ["/research/b0abc12345", "B0ABC12345 · Product Research"],
  ["/research/compare", "Compare products · Product Research"],
  ["/brands/Acme%20Co", "Acme Co · Brands"],
  ["/brands/50%", "50% · Brands"],
  ["/shipments/42/labels", "Shipment · Shipments"],
  ["/shipments/42/labels/x", undefined],
  ["/settings/", "Targets & costs · Settings"],
  ["/settings/team-roles", "Team roles · Settings"],
  ["/inventory/aging/by-age", "By age · Inventory"],
  ["/nowhere", undefined],
])("the title of %s is %s", (path, title) => {
  expect(pageTitleOf(path)).toBe(title);
});

// An unknown path has no group and shows the app's name as the page.
test.each([
  ["/", "Home", "Overview"],
  ["/inventory/restock", "Inventory & Fulfillment", "Restock"],
  ["/notifications", "Workspace", "Notifications"],
  ["/settings/", "Account", "Targets & costs"],
  ["/nowhere", undefined, "Zanquill"],
])("on %s, the top bar shows %s and %s", (path, group, page) => {
  expect(breadcrumbOf(path)).toEqual({ group, page });
});
