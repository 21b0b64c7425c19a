/*
 * Checks the page catalog in two ways. The first test maps sample paths to a page, its area and
 * its data plane. The second compares the frame's links and titles with the page files on disk, so
 * neither can point to a page that doesn't exist.
 */
import { matchRoutes } from "react-router";
import { expect, test } from "vitest";
import { routePathFromFile } from "#boot/page-modules.ts";
import { currentCatalogPage, currentPageArea, planeOfPath, SEARCHABLE_PAGES } from "./catalog.ts";
import { ROUTE_TITLES } from "./page-titles.ts";

// `/research/` matches because it starts with the href plus a slash, while `/researcher` doesn't.
// `/settings/account` has a page but no area, because the area is looked up in `PAGE_AREAS` alone.
test.each([
  ["/", "Overview", "Home", undefined],
  ["/research/B0SB000001", "Product Research", "Research", "amazon"],
  ["/research/", "Product Research", "Research", "amazon"],
  ["/researcher", undefined, undefined, undefined],
  ["/inventory/restock", "Inventory", "Inventory & Fulfillment", "amazon"],
  ["/leads/42", "Leads", "Research", "both"],
  ["/settings/account", "Settings", undefined, undefined],
  ["/business", undefined, undefined, undefined],
])("%s belongs to the page %s in the area %s", (path, label, area, plane) => {
  expect(currentCatalogPage(path)?.label).toBe(label);
  expect(currentPageArea(path)?.label).toBe(area);
  expect(planeOfPath(path)).toBe(plane);
});

test("every link and title of the frame belongs to an existing page", () => {
  const places = [...SEARCHABLE_PAGES.map(({ href }) => href), ...Object.keys(ROUTE_TITLES)];
  // Only the keys are used. Without the `eager` option, the glob doesn't load the page modules.
  const pages = Object.keys(import.meta.glob("/web/src/app/**/page.tsx"));
  const routes = pages.map((file) => ({ path: routePathFromFile(file) }));
  // Comparing the unmatched places with an empty list makes a failure show the broken paths.
  expect(places.filter((place) => !matchRoutes(routes, place))).toEqual([]);
});
