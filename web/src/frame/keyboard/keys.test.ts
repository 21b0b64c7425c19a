/*
 * Checks the labels for both kinds of platform. It passes isApple explicitly, so the results don't
 * depend on the machine that runs the tests.
 */
import { expect, test } from "vitest";
import { formatKeyCombo } from "./keys.ts";

test.each([
  ["mod+k", "⌘K", "Ctrl+K"],
  ["shift + ↑", "⇧↑", "Shift+↑"],
  ["alt+PgUp", "⌥PgUp", "Alt+PgUp"],
  ["Esc", "Esc", "Esc"],
  ["?", "?", "?"],
])("%s is shown as %s on Apple devices and as %s elsewhere", (combo, apple, others) => {
  expect([formatKeyCombo(combo, true), formatKeyCombo(combo, false)]).toEqual([apple, others]);
});
