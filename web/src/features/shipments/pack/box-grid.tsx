/*
 * Renders the packing grid, with a row for each box or run of equal handling and, on wide screens,
 * a column for each product. The view supplies the rows, the selection and the active row. Each
 * row points into the flat box list with a start and a count, so the boxes themselves are stored
 * once. Dragging a product header sets the dragged item here, and the rows receive it as a prop.
 * Large grids render only part of their rows.
 */
import "./box-grid.css";
import { useMemo, useState } from "react";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { formatInteger } from "#shared/format.ts";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { type Boxes, type BoxUnitField, getCommonUnit, MEASURES } from "../box.ts";
import { BoxRow, type SharedRowProps } from "./box-row.tsx";
import { getRemainingUnits } from "./packing-tally.ts";
import type { BoxActions } from "./use-box-actions.ts";
import type { GridView } from "./use-grid-view.ts";

/** Grids with more fields than this only render the visible rows. */
const MAX_RENDERED_FIELDS = 900;

interface BoxGridProps {
  /**
   * The row positions in view are indexes into this array, so both must come from the same state
   * of the plan.
   */
  boxes: Boxes;
  items: readonly PlanItem[];
  view: GridView;
  actions: BoxActions;
  /**
   * Decides whether the select and action columns exist at all. The disabled flag below keeps them
   * in place, but stops dragging and is handed on to the rows.
   */
  canEdit: boolean;
  disabled: boolean;
  showsUnitsPerBox: boolean;
}

export function BoxGrid({ boxes, items, view, actions, canEdit, disabled, showsUnitsPerBox }: BoxGridProps) {
  const { rows, selection, activeRow } = view;
  // Narrow screens get a single Contents column instead of one column per product. The product
  // headers go with it, and so does dragging.
  const isWide = useMediaQuery("(min-width: 900px)");
  // Set when a header drag starts and reset to null when it ends, wherever the item was dropped.
  const [draggedItem, setDraggedItem] = useState<PlanItem | null>(null);

  // If boxes have different units, each row shows its own and the header shows none.
  const getHeaderUnit = (field: BoxUnitField) =>
    !showsUnitsPerBox && getCommonUnit(boxes, field)?.toLowerCase();
  // Falsy both when units are shown per box and when the boxes have no common unit. In either case
  // the header leaves out the brackets.
  const dimensionUnit = getHeaderUnit("dimension_unit");
  const weightUnit = getHeaderUnit("weight_unit");
  // Memoized so that the rows keep getting the same object when only the dragged item changes. A
  // row shows a unit exactly when the header doesn't, so each unit appears in one of the two
  // places.
  const sharedProps = useMemo(
    (): SharedRowProps => ({
      items,
      actions,
      canEdit,
      disabled,
      isWide,
      showsUnit: { dimension_unit: !dimensionUnit, weight_unit: !weightUnit },
    }),
    [items, actions, canEdit, disabled, isWide, dimensionUnit, weightUnit],
  );
  // Counts by box key, not by row, because one row can stand for several boxes.
  const countSelected = (candidates: Boxes) => candidates.filter(({ key }) => selection.has(key)).length;
  const selectedCount = countSelected(boxes);

  // The row limit shrinks as products are added: if the measures and products add up to 30 fields
  // per row, 900 fields allow 30 rows.
  return (
    <section
      ref={view.region}
      aria-label="Packing grid"
      // Without any fields, the region itself must be focusable, so that the keyboard can scroll it.
      tabIndex={canEdit ? undefined : 0}
      data-editable={canEdit || undefined}
      data-grouping={view.isGrouping || undefined}
      data-dragging={draggedItem ? "" : undefined}
      className="box-grid relative isolate rounded-card border border-line text-copy tabular-nums"
    >
      <table>
        <caption className="sr-only">Boxes and the units of each product in them</caption>
        <thead className="text-ink-3 text-label *:*:font-medium">
          <tr>
            {canEdit && (
              <th scope="col" data-pinned="select">
                <span className="sr-only">Select</span>
              </th>
            )}
            <th scope="col" data-pinned="box">
              Box
            </th>
            <th scope="col">Size L × W × H{dimensionUnit && ` (${dimensionUnit})`}</th>
            <th scope="col">Weight{weightUnit && ` (${weightUnit})`}</th>
            <th scope="col" className="text-right">
              Units
            </th>
            <th scope="col">Status</th>
            {isWide ? (
              items.map((item) => (
                <ProductHeader
                  key={item.id}
                  item={item}
                  remaining={getRemainingUnits(boxes, item)}
                  onDrag={disabled ? null : setDraggedItem}
                />
              ))
            ) : (
              <th scope="col">Contents</th>
            )}
            {canEdit && (
              <th scope="col" data-pinned="actions">
                <span className="sr-only">Box actions</span>
              </th>
            )}
          </tr>
        </thead>
        <tbody>
          <RowsInView
            as="tr"
            rows={rows}
            rowKey={({ key }) => key}
            maxRows={MAX_RENDERED_FIELDS / (MEASURES.length + items.length)}
            // Always render the rows next to the focused one, so that the arrow keys can reach them before the list has
            // scrolled.
            alwaysRender={activeRow < 0 ? undefined : [activeRow - 1, activeRow, activeRow + 1]}
          >
            {({ key: _, ...row }, { "data-row-index": index }) => {
              // A row with start 2 and count 3 covers the boxes at 2, 3 and 4. If two of them are
              // selected and five boxes are selected overall, the row isn't marked as selected,
              // and it is told that 3 others are.
              const selectedInRow = countSelected(boxes.slice(row.start, row.start + row.count));
              // The first box stands for the whole row. The dragged item goes only to rows with a
              // single box, so a row of several boxes never sees a drag. The index counts through
              // all rows, even when only some are rendered, which is what the check for the last
              // row relies on.
              return (
                <BoxRow
                  {...row}
                  index={index}
                  box={boxes[row.start]!}
                  sharedProps={sharedProps}
                  isLast={index === rows.length - 1}
                  isSelected={selectedInRow === row.count}
                  otherSelectedCount={selectedCount - selectedInRow}
                  draggedItem={row.count === 1 ? draggedItem : null}
                />
              );
            }}
          </RowsInView>
        </tbody>
      </table>
    </section>
  );
}

interface ProductHeaderProps {
  item: PlanItem;
  remaining: number;
  /** Null if dragging is disabled. */
  onDrag: ((item: PlanItem | null) => void) | null;
}

/**
 * Remaining is the planned quantity minus what is packed, so it turns negative when too much is
 * packed. With 100 planned, 30 remaining reads "30 of 100 left", 0 reads "All packed" and -5 reads
 * "5 over".
 */
function getPackingStatus(remaining: number, planned: number) {
  if (remaining === 0) return { color: "text-positive", text: "All packed" };
  if (remaining < 0) return { color: "text-negative", text: `${formatInteger(-remaining)} over` };
  return { color: "text-warning", text: `${formatInteger(remaining)} of ${formatInteger(planned)} left` };
}

/**
 * A null onDrag turns off dragging, the grab cursor and the drag hint in the title together. The
 * title falls back to the SKU if the product has no title.
 */
function ProductHeader({ item, remaining, onDrag }: ProductHeaderProps) {
  const status = getPackingStatus(remaining, item.quantity);
  return (
    <th
      scope="col"
      title={`${item.title ?? item.seller_sku}${onDrag ? ": drag onto a box to put what's left there" : ""}`}
      draggable={onDrag !== null}
      className={onDrag ? "cursor-grab" : undefined}
      onDragStart={({ dataTransfer }) => {
        // The drag data holds just the SKU as plain text. The grid's own rows get the full item
        // through onDrag.
        dataTransfer.setData("text/plain", item.seller_sku);
        onDrag?.(item);
      }}
      onDragEnd={() => onDrag?.(null)}
    >
      <span className="wrap-anywhere block w-max min-w-26 max-w-48 whitespace-normal text-ink">
        {item.seller_sku}
      </span>
      <span className={`block font-normal ${status.color}`}>{status.text}</span>
    </th>
  );
}
