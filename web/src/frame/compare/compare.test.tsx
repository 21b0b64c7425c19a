/*
 * Tests the basket's rules and storage, then where the comparison is offered and how the tray
 * behaves. Tests that need a reload reset the module registry and import the basket again, so that
 * it reads sessionStorage as a new page would. The others share the basket imported at the top.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { chooseLayout } from "#ui/layout/store.ts";
import { renderFramePart } from "../frame-test-kit.tsx";
import { compareBasket } from "./compare-basket.ts";
import { CompareButton, CompareTray } from "./compare-tray.tsx";

const KEY = "zq.compare.v1";
// The basket is module state and would carry products from one test into the next.
beforeEach(() => compareBasket.clear());

test("the basket holds six different products and survives a reload", async () => {
  const asins = ["A1", "A2", "A3", "a1", "A5", "A6"];
  // "A7" is refused because six products are in, and "A1" is a duplicate as well. "a1" counts as a
  // different product, because the comparison is case-sensitive.
  expect([...asins, "A7", "A1"].map(compareBasket.add)).toEqual([...asins.map(() => true), false, false]);
  expect(JSON.parse(sessionStorage.getItem(KEY)!)).toEqual(asins);

  vi.resetModules();
  const { compareBasket: reloaded } = await import("./compare-basket.ts");
  reloaded.remove("A2");
  expect(JSON.parse(sessionStorage.getItem(KEY)!)).toEqual(asins.filter((it) => it !== "A2"));
});

// The first value isn't valid JSON; the second is, but isn't a list.
test.each(["{", "5"])("a stored %s is read as an empty basket", async (stored) => {
  sessionStorage.setItem(KEY, stored);
  vi.resetModules();
  const { compareBasket: reloaded } = await import("./compare-basket.ts");
  expect(reloaded.add("A1")).toBe(true);
  expect(sessionStorage.getItem(KEY)).toBe('["A1"]');
});

test.each([
  ["/research", "tray", "tray"],
  ["/research/B0TEST0001", "tray", "tray"],
  ["/keepa", "tray", "tray"],
  ["/research/compare", "nothing", "nothing"],
  ["/researcher", "sidebar", "floating"],
  ["/leads", "sidebar", "floating"],
])("on %s, the comparison is offered here: %s in sleek, %s in aura", (path, ...expected) => {
  compareBasket.add("A1");
  const shown = (["sleek", "aura"] as const).map((layout) => {
    chooseLayout(layout);
    const { unmount } = renderFramePart(
      <>
        <aside>{layout === "sleek" && <CompareButton />}</aside>
        <CompareTray />
      </>,
      { path },
    );
    const link = screen.queryByRole("link", { name: "Compare (1)" });
    const place = link?.closest("aside") ? "sidebar" : "floating";
    const found = screen.queryByRole("region", { name: "Compare tray" }) ? "tray" : link ? place : "nothing";
    // Removes this layout's output, so that the queries of the next round don't find it.
    unmount();
    return found;
  });
  expect(shown).toEqual(expected);
});

test("the tray asks for a second product, and then links to the comparison", () => {
  compareBasket.add("A1");
  const { router } = renderFramePart(<CompareTray />, { path: "/research" });
  fireEvent.click(screen.getByRole("link", { name: "Add one more to compare" }));
  expect(router.state.location.pathname).toBe("/research");

  // The store changes outside a React event, so act applies the new render before the queries run.
  // void drops the array that map returns.
  act(() => void ["A2", "A3"].map(compareBasket.add));
  const queued = within(screen.getByRole("list", { name: "Queued products" }));
  fireEvent.click(queued.getByRole("button", { name: "Remove A2 from compare" }));
  // getByRole throws when the button is missing, so this line checks that A3 is still queued.
  queued.getByRole("button", { name: "Remove A3 from compare" });
  fireEvent.click(screen.getByRole("link", { name: "Compare now" }));
  expect(router.state.location.pathname).toBe("/research/compare");
  expect(screen.queryByRole("region")).toBeNull();
});
