/*
 * Checks that a key combination is written with symbols for Apple and with words elsewhere, and
 * which elements count as typing targets.
 */
import { expect, test } from "vitest";
import { formatKeyCombo, isTypingTarget } from "./keys.ts";

test.each([
  ["mod+k", "⌘K", "Ctrl+K"],
  ["shift + ↑", "⇧↑", "Shift+↑"],
  ["alt+PgUp", "⌥PgUp", "Alt+PgUp"],
  ["Esc", "Esc", "Esc"],
  ["?", "?", "?"],
])("%s is written %s or %s", (combo, apple, others) => {
  expect([formatKeyCombo(combo, true), formatKeyCombo(combo, false)]).toEqual([apple, others]);
});

test.each([
  ['<input type="search">', true],
  ['<input type="date">', true],
  ['<input type="checkbox">', false],
  ['<input type="range">', false],
  ["<select></select>", true],
  ["<button></button>", false],
  ['<div role="textbox"><b></b></div>', true],
])("typing into %s: %s", (html, expected) => {
  document.body.innerHTML = html;
  // The selector picks the innermost element. In the last row that is the `<b>`, so an element
  // inside a textbox has to count too.
  expect(isTypingTarget(document.querySelector("body :not(:has(*))"))).toBe(expected);
  expect(isTypingTarget(window)).toBe(false);
});
