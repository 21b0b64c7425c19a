import { useMemo } from "react";
import type { BoxSize, PlanItem } from "#core/api/records/shipments.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { type Boxes, newBoxKey, type TypedBoxSize, typedSize } from "../box.ts";
import type { BoxAutosave } from "../boxes/box-autosave.ts";
import {
  addBoxesLike,
  applyBoxSize,
  fillRemaining,
  pasteColumn,
  setBoxField,
  setUnitsOnBoxes,
} from "../boxes/box-edits.ts";
import { fnskuLabelsFor } from "../labels/label-documents.ts";
import { recordAutoPrinted } from "../labels/printed-ledger.ts";
import { usePrintFnskuLabels } from "../labels/use-print-fnsku-labels.ts";
import { useLabelSettings } from "../preferences/use-shipment-settings.ts";
import type { GridRow } from "./grid-rows.ts";
import { packedOf } from "./packing-tally.ts";
import type { GridView } from "./use-grid-view.ts";

type RowPlace = Pick<GridRow, "key" | "start" | "count">;
export type BoxActions = ReturnType<typeof useBoxActions>;

/** What the controls of a row are given. */
export interface RowProps {
  row: RowPlace;
  actions: BoxActions;
  disabled: boolean;
}

/** All that the grid does to the boxes. It stays the same object, so a key redraws only the row it changes. */
export function useBoxActions(planId: string, store: BoxAutosave, { controls, selection }: GridView) {
  const settings = useLabelSettings().data;
  const print = usePrintFnskuLabels();
  const selected = useLatestCallback(() => selection);

  /** Prints the labels that packing has made due, for those who have that switched on. */
  const commit = useLatestCallback((item: PlanItem) => {
    if (!settings?.auto_print || !item.fnsku) return;
    recordAutoPrinted(planId, item.seller_sku, packedOf(store.get().boxes, item), item.quantity, (count) =>
      print(fnskuLabelsFor(item, count)),
    );
  });

  return useMemo(() => {
    const boxes = () => store.get().boxes;
    const keysOf = ({ start, count }: RowPlace) =>
      boxes()
        .slice(start, start + count)
        .map(({ key }) => key);
    const edit = (next: Boxes) => {
      if (next !== boxes()) store.edit(next);
    };

    return {
      store,
      commit,
      expand: controls.expand,
      release: controls.release,
      hold: (row: RowPlace) => controls.hold(keysOf(row)),
      select: (row: RowPlace, isSelected: boolean) => controls.select(keysOf(row), isSelected),
      /** What was typed under "Add boxes like this", by row: it outlasts a row's scrolling out of sight. */
      typedCopies: new Map<string, string>(),

      setField: (row: RowPlace, field: keyof TypedBoxSize, value: string) =>
        edit(setBoxField(boxes(), keysOf(row), field, value)),
      setUnits: (row: RowPlace, { seller_sku }: PlanItem, typed: string) =>
        edit(
          setUnitsOnBoxes(boxes(), keysOf(row), seller_sku, Number(typed.replace(/\D/g, "").slice(0, 12))),
        ),
      fill: ({ key }: RowPlace, { seller_sku, quantity }: PlanItem) =>
        edit(fillRemaining(boxes(), key, seller_sku, quantity)),
      paste: ({ key }: RowPlace, { seller_sku }: PlanItem, values: number[]) =>
        edit(pasteColumn(boxes(), key, seller_sku, values)),

      /** An empty box at the end, as large as the last one, or else as `usual`. */
      addBox(column: string, usual?: BoxSize | null) {
        const key = newBoxKey();
        edit([...boxes(), { key, ...typedSize(boxes().at(-1) ?? usual), contents: {} }]);
        controls.hold([key]);
        controls.focus({ key, column });
      },
      addLike(row: RowPlace, count: number) {
        const { boxes: next, added } = addBoxesLike(boxes(), keysOf(row).at(-1)!, count);
        edit(next);
        controls.hold([]);
        controls.focus({ key: added.at(-1)!, column: "length" });
      },
      applySize: ({ key }: RowPlace, to: "all" | "selected") =>
        edit(applyBoxSize(boxes(), key, to === "selected" ? selected() : undefined)),
      remove({ start, count }: RowPlace) {
        edit(boxes().toSpliced(start, count));
        const neighbour = boxes()[start] ?? boxes().at(-1);
        if (!neighbour) return;
        controls.hold([]);
        // Not to its "Remove": the next Enter, such as a scanner's, would take that box too.
        controls.focus({ key: neighbour.key, column: "select" });
      },
    };
  }, [store, controls, commit, selected]);
}
