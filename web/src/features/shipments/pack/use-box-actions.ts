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

/** The props that all controls of a row share. */
export interface RowProps {
  row: RowPlace;
  actions: BoxActions;
  disabled: boolean;
}

/**
 * Returns everything the grid can do with the boxes. The object stays the same, so typing only rerenders the edited
 * row.
 */
export function useBoxActions(planId: string, store: BoxAutosave, { controls, selection }: GridView) {
  const settings = useLabelSettings().data;
  const print = usePrintFnskuLabels();
  const selected = useLatestCallback(() => selection);

  /** Prints labels for newly packed units, if the user has turned that on. */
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
      /**
       * The number typed under "Add boxes like this" for each row. It's stored here because rows unmount when they
       * scroll out of view.
       */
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

      /** Adds an empty box with the size of the last one, or the `usual` size if there is none. */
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
        const neighbor = boxes()[start] ?? boxes().at(-1);
        if (!neighbor) return;
        controls.hold([]);
        // Don't focus the neighbor's Remove button. The next Enter, for example from a scanner, would remove that box
        // too.
        controls.focus({ key: neighbor.key, column: "select" });
      },
    };
  }, [store, controls, commit, selected]);
}
