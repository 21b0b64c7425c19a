/*
 * Translates a key press on a table row into a result that says where the focus goes, what else
 * should happen and what becomes of the Shift anchor. It changes nothing itself, so the caller has
 * to apply the result. Rows are identified by their position on the page.
 */
import { clampIndex } from "./model.ts";

type KeyPress = Pick<KeyboardEvent, "key" | "shiftKey" | "altKey" | "ctrlKey" | "metaKey">;

export interface TableKeyState {
  focused: number;
  /** The number of rows on the page. */
  count: number;
  selectable: boolean;
  hasSelection: boolean;
  expandable: boolean;
  /** Whether the focused row is expanded. */
  expanded: boolean;
  /** The row where a selection with Shift starts. */
  anchor: number | null;
}

export type TableKeyEffect =
  | { type: "open" | "toggle" | "menu"; index: number }
  | { type: "range"; from: number; to: number }
  | { type: "expand"; index: number; open: boolean }
  | { type: "selectPage" | "clearSelection" | "leave" };

export interface TableKeyResult {
  handled: boolean;
  focus?: number;
  effect?: TableKeyEffect;
  /** Null clears the anchor. Undefined keeps it. */
  anchor?: number | null;
}

const IGNORED: TableKeyResult = { handled: false };
/**
 * In rows. It doesn't depend on how many rows are visible.
 */
const PAGE_STEP = 10;

/** Returns what a key press on a table row does. */
export function tableKeyAction(press: KeyPress, state: TableKeyState): TableKeyResult {
  const { focused, count, selectable, hasSelection, expandable, expanded, anchor } = state;
  // An empty page has no row to act on, and combinations with Alt are left to the browser.
  if (count === 0 || press.altKey) return IGNORED;
  const hasModifier = press.ctrlKey || press.metaKey;

  const moveTo = (position: number): TableKeyResult => ({
    handled: true,
    focus: clampIndex(position, count),
    anchor: null,
  });
  // Moves by one row. With Shift, it also selects from the anchor, or from the focused row if
  // there is none. With anchor 5 and focus 3, Shift+ArrowDown gives the range 5 to 4 and keeps 5
  // as the anchor, so the next step extends from the same row.
  const step = (by: 1 | -1): TableKeyResult => {
    const move = moveTo(focused + by);
    if (!press.shiftKey || !selectable) return move;
    const from = anchor ?? focused;
    return { ...move, anchor: from, effect: { type: "range", from, to: move.focus! } };
  };
  // Leaves `anchor` out if none is given, because an explicit null would clear it.
  const toResult = (effect: TableKeyEffect, newAnchor?: number | null): TableKeyResult =>
    newAnchor === undefined ? { handled: true, effect } : { handled: true, effect, anchor: newAnchor };

  switch (press.key) {
    case "ArrowDown":
      return hasModifier ? IGNORED : step(1);
    case "ArrowUp":
      return hasModifier ? IGNORED : step(-1);
    case "Home":
      return moveTo(0);
    case "End":
      return moveTo(count - 1);
    case "PageDown":
      return moveTo(focused + PAGE_STEP);
    case "PageUp":
      return moveTo(focused - PAGE_STEP);
    case "Enter":
      return hasModifier ? IGNORED : toResult({ type: "open", index: focused });
    case " ":
    case "Spacebar":
      // The toggled row becomes the anchor, so a following Shift+Arrow selects from there.
      return selectable ? toResult({ type: "toggle", index: focused }, focused) : IGNORED;
    case "a":
    case "A":
      return hasModifier && selectable ? toResult({ type: "selectPage" }) : IGNORED;
    case "Escape":
      // The first Escape clears the selection, and only the next one leaves the table.
      return hasSelection ? toResult({ type: "clearSelection" }, null) : toResult({ type: "leave" });
    case "ArrowRight":
      return !hasModifier && expandable && !expanded
        ? toResult({ type: "expand", index: focused, open: true })
        : IGNORED;
    case "ArrowLeft":
      return !hasModifier && expandable && expanded
        ? toResult({ type: "expand", index: focused, open: false })
        : IGNORED;
    case ".":
      return hasModifier ? IGNORED : toResult({ type: "menu", index: focused });
    default:
      return IGNORED;
  }
}
