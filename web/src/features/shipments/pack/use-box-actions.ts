import { useMemo } from "react";
import type { BoxSize, PlanItem } from "#core/api/records/shipments.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { type Boxes, type BoxSizeInput, newBoxKey, toSizeInput } from "../box.ts";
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
import { recordAutoPrinted } from "../labels/printed-labels.ts";
import { usePrintFnskuLabels } from "../labels/use-print-fnsku-labels.ts";
import { useLabelSettings } from "../preferences/use-shipment-settings.ts";
import type { GridRow } from "./grid-rows.ts";
import { getPackedUnits } from "./packing-tally.ts";
import type { GridView } from "./use-grid-view.ts";

type RowPosition = Pick<GridRow, "key" | "start" | "count">;
export type BoxActions = ReturnType<typeof useBoxActions>;

/** The props that all controls of a row share. */
export interface RowProps {
  row: RowPosition;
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
  const getSelection = useLatestCallback(() => selection);

  /** Prints labels for newly packed units, if the user has turned that on. */
  const printNewLabels = useLatestCallback((item: PlanItem) => {
    if (!settings?.auto_print || !item.fnsku) return;
    recordAutoPrinted(
      planId,
      item.seller_sku,
      getPackedUnits(store.get().boxes, item),
      item.quantity,
      (count) => print(fnskuLabelsFor(item, count)),
    );
  });

  return useMemo(() => {
    const getBoxes = () => store.get().boxes;
    const getRowKeys = ({ start, count }: RowPosition) =>
      getBoxes()
        .slice(start, start + count)
        .map(({ key }) => key);
    const editBoxes = (next: Boxes) => {
      if (next !== getBoxes()) store.edit(next);
    };

    return {
      store,
      printNewLabels,
      expand: controls.expand,
      deactivate: controls.deactivate,
      activate: (row: RowPosition) => controls.activate(getRowKeys(row)),
      select: (row: RowPosition, isSelected: boolean) => controls.select(getRowKeys(row), isSelected),
      /**
       * The number typed under "Add boxes like this" for each row. It's stored here because rows unmount when they
       * scroll out of view.
       */
      copyCounts: new Map<string, string>(),

      setField: (row: RowPosition, field: keyof BoxSizeInput, value: string) =>
        editBoxes(setBoxField(getBoxes(), getRowKeys(row), field, value)),
      setUnits(row: RowPosition, { seller_sku }: PlanItem, text: string) {
        const units = Number(text.replace(/\D/g, "").slice(0, 12));
        editBoxes(setUnitsOnBoxes(getBoxes(), getRowKeys(row), seller_sku, units));
      },
      fill: ({ key }: RowPosition, { seller_sku, quantity }: PlanItem) =>
        editBoxes(fillRemaining(getBoxes(), key, seller_sku, quantity)),
      paste: ({ key }: RowPosition, { seller_sku }: PlanItem, values: number[]) =>
        editBoxes(pasteColumn(getBoxes(), key, seller_sku, values)),

      /** Adds an empty box with the size of the last one, or with `defaultSize` if there is none. */
      addBox(column: string, defaultSize?: BoxSize | null) {
        const key = newBoxKey();
        editBoxes([...getBoxes(), { key, ...toSizeInput(getBoxes().at(-1) ?? defaultSize), contents: {} }]);
        controls.activate([key]);
        controls.focus({ key, column });
      },
      addCopies(row: RowPosition, count: number) {
        const { boxes: next, addedKeys } = addBoxesLike(getBoxes(), getRowKeys(row).at(-1)!, count);
        editBoxes(next);
        controls.activate([]);
        controls.focus({ key: addedKeys.at(-1)!, column: "length" });
      },
      applySize: ({ key }: RowPosition, target: "all" | "selected") =>
        editBoxes(applyBoxSize(getBoxes(), key, target === "selected" ? getSelection() : undefined)),
      remove({ start, count }: RowPosition) {
        editBoxes(getBoxes().toSpliced(start, count));
        const neighbor = getBoxes()[start] ?? getBoxes().at(-1);
        if (!neighbor) return;
        controls.activate([]);
        // Don't focus the neighbor's Remove button. The next Enter, for example from a scanner, would remove that box
        // too.
        controls.focus({ key: neighbor.key, column: "select" });
      },
    };
  }, [store, controls, printNewLabels, getSelection]);
}
