import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { withKeys } from "#ui/with-keys.ts";
import { type Boxes, groupAlikeBoxes } from "../box.ts";
import { type CellPlace, findCell, focusCell } from "./grid-cells.ts";
import { gridRows } from "./grid-rows.ts";

const AUTO_GROUP_ABOVE = 8;
const NONE: ReadonlySet<string> = new Set();

export type GridView = ReturnType<typeof useGridView>;

/** Manages how the boxes are shown: grouping, selection and focus. None of this is saved. */
export function useGridView(boxes: Boxes) {
  const region = useRef<HTMLElement>(null);
  const [isGrouping, setGrouping] = useState(boxes.length > AUTO_GROUP_ABOVE);
  const [expanded, setExpanded] = useState(NONE);
  const [held, setHeld] = useState(NONE);
  const [selection, setSelection] = useState(NONE);
  const [pendingFocus, setPendingFocus] = useState<CellPlace | null>(null);
  const releasing = useRef<ReturnType<typeof setTimeout>>(undefined);

  const runs = useMemo(() => groupAlikeBoxes(boxes), [boxes]);
  const rows = useMemo(
    () => gridRows(runs, { isOn: isGrouping, expanded, held }),
    [runs, isGrouping, expanded, held],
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
  const keysBeside = useLatestCallback(
    (key: string) => runs.find((run) => run.keys.includes(key))?.keys ?? [],
  );
  const goToBox = useLatestCallback((key: string) => {
    const keys = keysBeside(key);
    if (keys.length > 1) setExpanded(withKeys(expanded, keys, true));
    setHeld(NONE);
    setPendingFocus({ key, column: "length" });
  });

  const controls = useMemo(
    () => ({
      goToBox,
      focus: setPendingFocus,
      hold(keys: readonly string[]) {
        clearTimeout(releasing.current);
        setHeld((now) =>
          now.size === keys.length && keys.every((key) => now.has(key)) ? now : new Set(keys),
        );
      },
      /** Waits until the focus has moved. Otherwise, the newly focused row could be merged with another row first. */
      release() {
        clearTimeout(releasing.current);
        releasing.current = setTimeout(() => setHeld(NONE));
      },
      expand(runKey: string, isOpen: boolean) {
        const keys = keysBeside(runKey);
        setExpanded((now) => withKeys(now, keys, isOpen));
        setHeld(NONE);
        setPendingFocus({ key: runKey, column: "expand" });
      },
      select: (keys: readonly string[], isSelected: boolean) =>
        setSelection((now) => withKeys(now, keys, isSelected)),
    }),
    [goToBox, keysBeside],
  );

  /** The row that has the focus, or is about to get it. */
  const activeRow = rows.findIndex(({ key }) => (pendingFocus ? key === pendingFocus.key : held.has(key)));
  return { region, rows, isGrouping, setGrouping, selection, activeRow, controls };
}
