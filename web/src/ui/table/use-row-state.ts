/*
 * Holds the selection, focus and expansion state of a table whose current page is `pageRows`. Rows
 * are selected and expanded by key but focused by their index on the page. Selection changes go
 * through `setSelected`, which updates the local set or leaves that to the caller, and then
 * reports the change.
 */
import { useId, useRef, useState } from "react";
import { addOrRemoveKeys } from "../add-or-remove-keys.ts";
import { clampIndex, selectRange } from "./model.ts";

export interface SelectionInputs<Row> {
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  selection?: "multi" | "none";
  selected?: ReadonlySet<string>;
  onSelectionChange?: (keys: ReadonlySet<string>, rows: Row[]) => void;
}

export type RowState<Row> = ReturnType<typeof useRowState<Row>>;

/** Tracks which rows are selected, expanded and focused. */
export function useRowState<Row>(inputs: SelectionInputs<Row>, pageRows: readonly Row[]) {
  const { rows: allRows, rowKey } = inputs;
  const pageKeys = pageRows.map(rowKey);

  // Selection
  const [localSelected, setLocalSelected] = useState<ReadonlySet<string>>(new Set<string>());
  // If the caller passes `selected`, it owns the selection, and the local set is neither read nor
  // written.
  const selected = inputs.selected ?? localSelected;
  const selectedCount = pageKeys.filter((key) => selected.has(key)).length;
  // Without the length check, an empty page would count as fully selected, because 0 equals 0.
  const pageSelected = pageKeys.length > 0 && selectedCount === pageKeys.length;

  function setSelected(keys: ReadonlySet<string>): void {
    if (!inputs.selected) setLocalSelected(keys);
    if (!inputs.onSelectionChange) return;
    const rowByKey = new Map(allRows.map((row) => [rowKey(row), row]));
    // Keys without a row in `rows` are left out here, but the callback still gets them in `keys`.
    const selectedRows = [...keys].filter((key) => rowByKey.has(key)).map((key) => rowByKey.get(key)!);
    inputs.onSelectionChange(keys, selectedRows);
  }

  const toggleRow = (key: string) => setSelected(addOrRemoveKeys(selected, [key], !selected.has(key)));
  const selectRangeOnPage = (from: number, to: number) =>
    setSelected(selectRange(selected, pageKeys, from, to));

  // Focus and details
  const [lastFocused, setFocused] = useState(0);
  // `lastFocused` can point past the end once the page has fewer rows, so read this index instead.
  const focusedIndex = clampIndex(lastFocused, pageRows.length);
  const focusedId = useId();
  // Clicks and key presses share this start of a range. It is a ref because changing it needs no
  // render.
  const anchor = useRef<number | null>(null);
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set<string>());

  return {
    pageRows,
    pageKeys,

    multi: inputs.selection === "multi",
    selected,
    setSelected,
    toggleRow,
    selectRangeOnPage,
    /** If Shift is held, selects all rows since the last checkbox that was clicked. */
    clickCheckbox(index: number, withShift: boolean) {
      if (withShift && anchor.current !== null) selectRangeOnPage(anchor.current, index);
      else toggleRow(pageKeys[index]!);
      // The anchor moves after a range too: clicking 2, then Shift-clicking 5 and 8, passes 2 to
      // 5, then 5 to 8.
      anchor.current = index;
    },
    selectPage: (isSelected: boolean) => setSelected(addOrRemoveKeys(selected, pageKeys, isSelected)),
    // This also drops keys from other pages, unlike `selectPage(false)`, which passes only this
    // page's keys.
    clearSelection: () => setSelected(new Set()),
    pageSelected,
    pageSomeSelected: selectedCount > 0 && !pageSelected,

    focusedIndex,
    /** Returns the element id for the row at this position, if it is focused. */
    getFocusedId: (index: number) => (index === focusedIndex ? focusedId : undefined),
    setFocused,
    getAnchor: () => anchor.current,
    setAnchor(position: number | null) {
      anchor.current = position;
    },

    expanded,
    toggleExpanded: (key: string, open = !expanded.has(key)) =>
      setExpanded(addOrRemoveKeys(expanded, [key], open)),
  };
}
