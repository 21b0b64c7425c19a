/*
 * Runs the early function and then the real store on the same stored values, and expects the same
 * classes and attributes from both.
 */
import { expect, test, vi } from "vitest";
import { CLASSIC_PALETTE, DEFAULT_PALETTE, PALETTE_ORDER } from "../palette/scheme-ids.ts";
import { preloadAppearance } from "./preload-appearance.ts";

const root = document.documentElement;
const getMarks = () => [root.className, root.dataset.ui, root.dataset.scheme];

test.each<Record<string, string>>([
  {},
  { "zq-theme": "light", "zq-ui-layout": '{"layout":"aura","changedAt":5}', "zq-color-scheme": "classic" },
  { "zq-theme": "system", "zq-ui-layout": '{"layout":"sleek"}' },
  { "zq-theme": "blue", "zq-ui-layout": "aura", "zq-color-scheme": "unknown" },
])("marks the document just as the application does later, with %o", async (storage) => {
  localStorage.clear();
  for (const [key, value] of Object.entries(storage)) localStorage.setItem(key, value);
  root.className = "";
  // The early function leaves this attribute alone if the stored scheme is missing or unknown, so
  // it has to start with the default.
  root.dataset.scheme = DEFAULT_PALETTE;
  preloadAppearance(PALETTE_ORDER, [DEFAULT_PALETTE, CLASSIC_PALETTE]);
  const preloadedMarks = getMarks();
  // The store reads storage while its module loads, so each case needs a fresh copy.
  vi.resetModules();
  (await import("./store.ts")).initializeAppearance();
  expect(preloadedMarks).toEqual(getMarks());
});
