import { type FocusEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { findControls, skipOnTab } from "../keyboard/tab-stops.ts";
import { type TableKeyEffect, tableKeyAction } from "./keyboard.ts";
import type { RowState } from "./use-row-state.ts";

/** Matches the controls in a row. Clicking one of them doesn't open the row. */
export const ROW_INTERACTIVE_SELECTOR =
  "a,button,input,select,textarea,label,[role=checkbox],[role=switch],[role=menuitem],[role=combobox],[data-row-controls]";

/**
 * Matches controls that Tab skips. `data-by-key` marks controls that can also be used with Enter or from the row's
 * menu.
 */
const SKIPPED_BY_TAB = '[data-by-key],[data-row-menu],[data-row-index][tabindex="-1"]';

export interface RowHandlers<Row> {
  expandable?: (row: Row) => unknown;
  onRowOpen?: (row: Row) => void;
  /** Called when the user moves to another row with the keyboard. */
  onRowFocus?: (row: Row) => void;
}

/** The attributes that a row needs for keyboard navigation and for showing its state. */
export const getRowProps = (row: {
  id: string;
  index: number;
  /** The row's element id while it is focused. */
  focusedId: string | undefined;
  selectable: boolean;
  selected: boolean;
}) => ({
  "data-row-index": row.index,
  "data-row-key": row.id,
  "data-state": row.selected ? "selected" : undefined,
  "aria-selected": row.selectable ? row.selected : undefined,
  tabIndex: row.focusedId ? 0 : -1,
  // Name the row, or screen readers would say nothing when the focus moves to it.
  ...(row.focusedId && { id: row.focusedId, "aria-labelledby": row.focusedId }),
});

/**
 * Returns the row that contains an element. Returns null for elements that a row renders elsewhere, such as
 * its menu.
 */
function findRow(body: Element, target: EventTarget): HTMLElement | null {
  let element = target as Element | null;
  while (element && element.parentElement !== body) element = element.parentElement;
  return element instanceof HTMLElement && element.dataset.rowIndex !== undefined ? element : null;
}

/** Handles key presses and clicks on rows, and moves the focus between them. */
export function useRowFocus<Row>(
  table: RowState<Row>,
  { expandable, onRowOpen, onRowFocus }: RowHandlers<Row>,
) {
  const body = useRef<HTMLTableSectionElement>(null);
  const hasFocus = useRef(false);
  // Tab goes to the focused row, then to the controls in it that can't be reached otherwise, and then out of the table.
  useEffect(
    () =>
      skipOnTab(() =>
        (body.current ? findControls(body.current) : []).filter((it) => it.closest(SKIPPED_BY_TAB)),
      ),
    [],
  );

  function focusRow(index: number, { shouldScroll = true } = {}): void {
    const row = body.current?.querySelector<HTMLElement>(`:scope > [data-row-index="${index}"]`);
    row?.focus({ preventScroll: true });
    if (shouldScroll) row?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }

  // If the focused row is removed, focus the row that takes its place.
  useEffect(() => {
    if (hasFocus.current && document.activeElement === document.body)
      focusRow(table.focusedIndex, { shouldScroll: false });
  });

  function applyEffect(effect: TableKeyEffect, row: HTMLElement): void {
    switch (effect.type) {
      case "open":
        onRowOpen?.(table.pageRows[effect.index]!);
        break;
      case "toggle":
        table.toggleRow(table.pageKeys[effect.index]!);
        break;
      case "range":
        table.selectRangeOnPage(effect.from, effect.to);
        break;
      case "selectPage":
        table.selectPage(true);
        break;
      case "clearSelection":
        table.clearSelection();
        break;
      case "leave":
        row.blur();
        break;
      case "expand":
        table.toggleExpanded(table.pageKeys[effect.index]!, effect.open);
        break;
      case "menu": {
        const trigger = row.querySelector<HTMLElement>("[data-row-menu]");
        trigger?.focus();
        // The button opens the menu when the user presses Enter.
        trigger?.dispatchEvent(
          new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
        );
      }
    }
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const row = findRow(event.currentTarget, event.target);
    if (!row || row !== event.target) return;
    const index = Number(row.dataset.rowIndex);
    const result = tableKeyAction(event, {
      focused: index,
      count: table.pageRows.length,
      selectable: table.multi,
      hasSelection: table.selected.size > 0,
      expandable: expandable !== undefined,
      expanded: table.expanded.has(table.pageKeys[index]!),
      anchor: table.getAnchor(),
    });
    if (!result.handled) return;
    // Don't mark an Escape that leaves the table as handled, because it also closes the details panel beside the table.
    if (result.effect?.type !== "leave") event.preventDefault();
    if (result.anchor !== undefined) table.setAnchor(result.anchor);
    if (result.focus !== undefined && result.focus !== index) {
      // Render the row first, because in a long list it may not be rendered yet.
      const next = result.focus;
      flushSync(() => table.setFocused(next));
      focusRow(next);
      onRowFocus?.(table.pageRows[next]!);
    }
    if (result.effect) applyEffect(result.effect, row);
  }

  function onClick({ currentTarget, target }: MouseEvent<HTMLElement>): void {
    const row = findRow(currentTarget, target);
    if (!row) return;
    const index = Number(row.dataset.rowIndex);
    table.setFocused(index);
    const control = (target as Element).closest(ROW_INTERACTIVE_SELECTOR);
    if (!control || !row.contains(control)) onRowOpen?.(table.pageRows[index]!);
  }

  function onFocus({ currentTarget, target }: FocusEvent<HTMLElement>): void {
    const row = findRow(currentTarget, target);
    // Also treat the table as focused while the focus is in a row's menu, because a menu action may remove the row.
    hasFocus.current = row !== null || target.closest("[data-slot=context-menu-content]") !== null;
    if (row) table.setFocused(Number(row.dataset.rowIndex));
  }

  return {
    focusRow,
    bodyProps: {
      ref: body,
      onKeyDown,
      onClick,
      onFocus,
      onBlur: () => {
        hasFocus.current = false;
      },
    },
  };
}
