import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { addOrRemoveKeys } from "#ui/add-or-remove-keys.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { type Boxes, groupAlikeBoxes } from "../box.ts";
import { type CellPosition, findCell, focusCell } from "./grid-cells.ts";
import { createGridRows } from "./grid-rows.ts";

const AUTO_GROUP_ABOVE = 8;
const NO_KEYS: ReadonlySet<string> = new Set();

export type GridView = ReturnType<typeof useGridView>;

/** Manages how the boxes are shown: grouping, selection and focus. None of this is saved. */
export function useGridView(boxes: Boxes) {
  const region = useRef<HTMLElement>(null);
  const [isGrouping, setGrouping] = useState(boxes.length > AUTO_GROUP_ABOVE);
  const [expanded, setExpanded] = useState(NO_KEYS);
  const [activeKeys, setActiveKeys] = useState(NO_KEYS);
  const [selection, setSelection] = useState(NO_KEYS);
  const [pendingFocus, setPendingFocus] = useState<CellPosition | null>(null);
  const deactivationTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const groups = useMemo(() => groupAlikeBoxes(boxes), [boxes]);
  const rows = useMemo(
    () => createGridRows(groups, { isEnabled: isGrouping, expanded, activeKeys }),
    [groups, isGrouping, expanded, activeKeys],
  );

  useLayoutEffect(() => {
    if (!pendingFocus) return;
    focusCell(findCell(region.current, pendingFocus));
    setPendingFocus(null);
  }, [pendingFocus]);

  /**
   * Returns the keys of all boxes in the same group. When a group is expanded, each of its boxes is marked, so that
   * they stay expanded even if an edit splits the group.
   */
  const getGroupKeys = useLatestCallback(
    (key: string) => groups.find((group) => group.keys.includes(key))?.keys ?? [],
  );
  const goToBox = useLatestCallback((key: string) => {
    const keys = getGroupKeys(key);
    if (keys.length > 1) setExpanded(new Set([...expanded, ...keys]));
    setActiveKeys(NO_KEYS);
    setPendingFocus({ key, column: "length" });
  });

  const controls = useMemo(
    () => ({
      goToBox,
      focus: setPendingFocus,
      activate(keys: readonly string[]) {
        clearTimeout(deactivationTimer.current);
        setActiveKeys((current) =>
          current.size === keys.length && keys.every((key) => current.has(key)) ? current : new Set(keys),
        );
      },
      /** Waits until the focus has moved. Otherwise, the newly focused row could be merged with another row first. */
      deactivate() {
        clearTimeout(deactivationTimer.current);
        deactivationTimer.current = setTimeout(() => setActiveKeys(NO_KEYS));
      },
      expand(groupKey: string, isOpen: boolean) {
        const keys = getGroupKeys(groupKey);
        setExpanded((current) => addOrRemoveKeys(current, keys, isOpen));
        setActiveKeys(NO_KEYS);
        setPendingFocus({ key: groupKey, column: "expand" });
      },
      select: (keys: readonly string[], isSelected: boolean) =>
        setSelection((current) => addOrRemoveKeys(current, keys, isSelected)),
    }),
    [goToBox, getGroupKeys],
  );

  /** The row that has the focus, or is about to get it. */
  const activeRow = rows.findIndex(({ key }) =>
    pendingFocus ? key === pendingFocus.key : activeKeys.has(key),
  );
  return { region, rows, isGrouping, setGrouping, selection, activeRow, controls };
}
