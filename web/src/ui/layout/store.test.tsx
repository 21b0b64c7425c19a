/*
 * Tests the appearance store through its hooks and through the marks it leaves on the document
 * element. Each test opens a "window" by filling local storage and importing a fresh copy of the
 * store, because the store reads its stored values on import. The document element is shared by
 * all of these copies.
 */
import { act, renderHook } from "@testing-library/react";
import { beforeEach, describe, expect, test, vi } from "vitest";

const root = document.documentElement;

/** Opens a window with this content in local storage. */
async function openWindow(storage: Record<string, string> = {}) {
  for (const [key, value] of Object.entries(storage)) localStorage.setItem(key, value);
  vi.resetModules();
  const store = await import("./store.ts");
  store.initializeAppearance();
  return store;
}

const writeInOtherWindow = (key: string, value: string | null) => {
  if (value === null) localStorage.removeItem(key);
  else localStorage.setItem(key, value);
  // Browsers send this event only to other windows, so the test has to dispatch it by hand after
  // the write.
  window.dispatchEvent(new StorageEvent("storage", { key }));
};

beforeEach(() => localStorage.clear());

describe("the stored layout", () => {
  // Invalid JSON gives null at once, while a missing record or an unknown layout falls back to the
  // older key. In a usable record, a time that isn't a number becomes 0, and only a literal true
  // counts as synced.
  test.each([
    ["nothing", {}, null],
    ["invalid JSON", { "zq-ui-layout": "aura" }, null],
    ["a record", { "zq-ui-layout": '{"layout":"aura","changedAt":5,"synced":true}' }, ["aura", 5, true]],
    [
      "unusable fields",
      { "zq-ui-layout": '{"layout":"aura","changedAt":"5","synced":1}' },
      ["aura", 0, false],
    ],
    ["a choice from an older release", { "zq-ui-style": "tide" }, ["sleek", 0, true]],
    [
      "an unknown layout, and a choice from an older release",
      { "zq-ui-layout": '{"layout":"classic"}', "zq-ui-style": "" },
      ["sleek", 0, true],
    ],
    ["an unknown layout", { "zq-ui-layout": '{"layout":"classic"}' }, null],
  ])("%s", async (_, storage, expected) => {
    const record = (await openWindow(storage)).readLayoutRecord();
    expect(record && [record.layout, record.changedAt, record.synced]).toEqual(expected);
  });
});

test("each layout has its own theme", async () => {
  const { chooseLayout, useThemeSetting } = await openWindow();
  const { result } = renderHook(useThemeSetting);
  expect([root.dataset.ui, root.className]).toEqual(["tide", "dark"]);
  act(() => chooseLayout("aura"));
  expect([root.dataset.ui, root.className, result.current.theme]).toEqual(["aura", "light", "light"]);
  // From here each layout gets the opposite of its initial theme: "dark" for aura, then "light"
  // for sleek. Going back to each one must restore that choice.
  act(() => result.current.setTheme("dark"));
  act(() => chooseLayout("sleek"));
  act(() => result.current.setTheme("light"));
  act(() => chooseLayout("aura"));
  expect(root.className).toBe("dark");
  act(() => chooseLayout("sleek"));
  expect(root.className).toBe("light");
});

test("follows a choice in another window, but doesn't treat it as this window's own", async () => {
  const { chooseLayout, isOwnLayoutWrite, useLayout } = await openWindow();
  // The rendered hook is needed here, because the store listens for storage events only while it
  // has a subscriber.
  const { result } = renderHook(useLayout);
  act(() => chooseLayout("aura"));
  expect(isOwnLayoutWrite(result.current.record)).toBe(true);
  act(() => writeInOtherWindow("zq-ui-layout", '{"layout":"sleek","changedAt":9,"synced":false}'));
  expect(root.dataset.ui).toBe("tide");
  expect(result.current).toEqual({
    layout: "sleek",
    record: { layout: "sleek", changedAt: 9, synced: false },
  });
  // Ownership is a matter of object identity. A record parsed from storage is a new object, so it
  // can't be the one that `chooseLayout` kept.
  expect(isOwnLayoutWrite(result.current.record)).toBe(false);
});

test("stores nothing for the default color scheme, and sets no attribute for the classic one", async () => {
  const { useColorScheme } = await openWindow({ "zq-color-scheme": "plum" });
  const { result } = renderHook(useColorScheme);
  expect([result.current[0], root.dataset.scheme]).toEqual(["plum", "plum"]);
  act(() => result.current[1]("classic"));
  expect(root.dataset.scheme).toBeUndefined();
  // This name is normalized to "mono", the default scheme, so the key is removed rather than
  // written.
  act(() => result.current[1]("Graphite"));
  expect([root.dataset.scheme, localStorage.getItem("zq-color-scheme")]).toEqual(["mono", null]);
});

test("applies a choice even if the storage is full", async () => {
  const { chooseLayout } = await openWindow();
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  chooseLayout("aura");
  // Restored before the assertion, so that a failure there doesn't leave the mock in place.
  vi.restoreAllMocks();
  expect(root.dataset.ui).toBe("aura");
});
