/*
 * Checks the recent and pinned pages through real hooks, a memory router and `localStorage`. The
 * storage is cleared before each test but kept between two `visit` calls in the same test.
 */
import { act, render, renderHook } from "@testing-library/react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { beforeEach, expect, test } from "vitest";
import { readPinnedPages, readRecentPages, usePinnedPages, useRecordRecentPages } from "./recent-pages.ts";

beforeEach(() => localStorage.clear());

function Recorder() {
  useRecordRecentPages();
  return null;
}

/**
 * Opens the first path as the initial entry and navigates to the others one by one. `act` lets the
 * recording effect run before the next step.
 */
async function visit(...paths: string[]) {
  const router = createMemoryRouter([{ path: "*", element: <Recorder /> }], { initialEntries: [paths[0]!] });
  render(<RouterProvider router={router} />);
  for (const path of paths.slice(1)) await act(() => router.navigate(path));
}

// `/business` isn't in the catalog, so it isn't recorded. The second visit adds five pages to the
// two stored ones, which pushes out the oldest, `/keepa`. Sub-pages are stored as their catalog
// page, such as `/inventory`.
test("lists the last six pages without duplicates, newest first", async () => {
  await visit("/leads", "/keepa", "/business", "/leads");
  expect(readRecentPages()).toEqual(["/leads", "/keepa"]);
  await visit("/research/B0SB000001", "/inventory/restock", "/sellers", "/brands", "/alerts");
  expect(readRecentPages()).toEqual(["/alerts", "/brands", "/sellers", "/inventory", "/research", "/leads"]);
});

// None of these values yields an array, so the list reads as empty, and the next visit replaces
// the stored text.
test.each(["{broken", '"/leads"', "null"])("ignores a stored %s", async (text) => {
  localStorage.setItem("zq-recent-pages", text);
  expect(readRecentPages()).toEqual([]);
  await visit("/leads");
  expect(readRecentPages()).toEqual(["/leads"]);
});

// Only the type of an entry is checked, so `/gone` stays. Toggling `/alerts` appends it, and
// toggling the stored `/leads` removes it. Each toggle has its own `act`, because the function
// works on the list of its render.
test("keeps the order of pinned pages, and drops invalid entries", () => {
  localStorage.setItem("zq-pinned-pages", '["/leads", 3, "/gone", {}]');
  const { result } = renderHook(usePinnedPages);
  act(() => result.current[1]("/alerts"));
  act(() => result.current[1]("/leads"));
  expect(result.current[0]).toEqual(["/gone", "/alerts"]);
  expect(readPinnedPages()).toEqual(["/gone", "/alerts"]);
});
