/*
 * Tests `tableKeyAction` as a pure function, with one table of keys that it handles and one of
 * keys that it leaves to the browser. Each case changes only the parts of `STATE` that matter to
 * it.
 */
import { expect, test } from "vitest";
import { type TableKeyResult, type TableKeyState, tableKeyAction } from "./keyboard.ts";

/**
 * The anchor differs from the focused row, so the results show which of the two a range starts
 * from. With 8 rows, the last index is 7.
 */
const STATE: TableKeyState = {
  focused: 3,
  count: 8,
  selectable: true,
  hasSelection: false,
  expandable: true,
  expanded: false,
  anchor: 5,
};

/** Converts text such as "Shift+ArrowDown" to a key press. */
function toKeyPress(keys: string) {
  // Reversed because the key comes last: "Shift+ArrowDown" gives the key "ArrowDown" and the
  // modifier "Shift".
  const [key, ...modifiers] = keys.split("+").reverse();
  const hasModifier = (name: string) => modifiers.includes(name);
  return {
    key: key!,
    shiftKey: hasModifier("Shift"),
    altKey: hasModifier("Alt"),
    ctrlKey: hasModifier("Ctrl"),
    metaKey: hasModifier("Cmd"),
  };
}

// The anchor matters in each result: null means that the key clears it, and a missing anchor means
// that it is kept. PageDown from row 3 aims for 13 and stops at 7.
test.each<[string, Partial<TableKeyState>, Omit<TableKeyResult, "handled">]>([
  ["ArrowDown", {}, { focus: 4, anchor: null }],
  ["ArrowDown", { focused: 7 }, { focus: 7, anchor: null }],
  ["ArrowUp", { focused: 0 }, { focus: 0, anchor: null }],
  ["PageDown", {}, { focus: 7, anchor: null }],
  ["Shift+End", {}, { focus: 7, anchor: null }],
  ["Ctrl+Home", {}, { focus: 0, anchor: null }],
  ["Shift+ArrowDown", {}, { focus: 4, anchor: 5, effect: { type: "range", from: 5, to: 4 } }],
  ["Shift+ArrowDown", { anchor: null }, { focus: 4, anchor: 3, effect: { type: "range", from: 3, to: 4 } }],
  ["Shift+ArrowDown", { selectable: false }, { focus: 4, anchor: null }],
  ["Enter", {}, { effect: { type: "open", index: 3 } }],
  [" ", {}, { effect: { type: "toggle", index: 3 }, anchor: 3 }],
  ["Cmd+a", {}, { effect: { type: "selectPage" } }],
  ["Escape", { hasSelection: true }, { effect: { type: "clearSelection" }, anchor: null }],
  ["Escape", {}, { effect: { type: "leave" } }],
  ["ArrowRight", {}, { effect: { type: "expand", index: 3, open: true } }],
  ["ArrowLeft", { expanded: true }, { effect: { type: "expand", index: 3, open: false } }],
  [".", {}, { effect: { type: "menu", index: 3 } }],
])("handles %s with %o", (keys, state, expected) => {
  expect(tableKeyAction(toKeyPress(keys), { ...STATE, ...state })).toEqual({ handled: true, ...expected });
});

// These cases expect nothing besides `handled`, so an ignored key can't move the focus or change
// the anchor.
test.each<[string, Partial<TableKeyState>]>([
  ["ArrowDown", { count: 0 }],
  ["Alt+ArrowDown", {}],
  ["Ctrl+ArrowDown", {}],
  ["Cmd+ArrowLeft", { expanded: true }],
  ["Ctrl+Enter", {}],
  ["Ctrl+.", {}],
  ["a", {}],
  ["Ctrl+a", { selectable: false }],
  [" ", { selectable: false }],
  ["ArrowRight", { expanded: true }],
  ["ArrowLeft", {}],
  ["x", {}],
])("leaves %s with %o to the browser", (keys, state) => {
  expect(tableKeyAction(toKeyPress(keys), { ...STATE, ...state })).toEqual({ handled: false });
});
