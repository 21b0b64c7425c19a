/*
 * Checks, on small HTML snippets, which elements count as typing targets and which search field
 * "/" would pick.
 */
import { expect, test } from "vitest";
import { findSearchField, isTypingTarget } from "./page-keys.ts";

test.each([
  ['<input type="search">', true],
  ['<input type="date">', true],
  ['<input type="checkbox">', false],
  ['<input type="range">', false],
  ["<select></select>", true],
  ["<button></button>", false],
  ['<div role="textbox"><b></b></div>', true],
])("users can type into %s: %s", (html, expected) => {
  document.body.innerHTML = html;
  // Selects the first element without children. For the textbox row that is the inner `<b>`, so
  // the role must be found on an ancestor.
  expect(isTypingTarget(document.querySelector("body :not(:has(*))"))).toBe(expected);
  expect(isTypingTarget(window)).toBe(false);
});

// An undefined id means that no field qualifies: hidden, behind a dialog, or without the mark.
test.each([
  ["<input data-search-shortcut id=page>", "page"],
  ['<input data-search-shortcut id=page><input data-search-shortcut="filter" id=list>', "list"],
  ['<div aria-hidden="true"><input data-search-shortcut="filter"></div>', undefined],
  ['<input data-search-shortcut="filter"><div role="dialog"></div>', undefined],
  ['<input data-search-shortcut><div role="dialog"><input data-search-shortcut id=inside></div>', "inside"],
  ["<input type=search>", undefined],
])('with %s on screen, "/" focuses %s', (html, id) => {
  document.body.innerHTML = html;
  expect(findSearchField()?.id).toBe(id);
});
