import "./box-grid.css";
import { useMemo, useState } from "react";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { formatInteger } from "#shared/format.ts";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { type Boxes, type BoxUnit, sharedUnit } from "../box.ts";
import { BoxRow, type GridShape } from "./box-row.tsx";
import { leftOf } from "./packing-tally.ts";
import type { BoxActions } from "./use-box-actions.ts";
import type { GridView } from "./use-grid-view.ts";

/** Grids with more fields than this only render the visible rows. */
const MOST_FIELDS_DRAWN = 900;

interface BoxGridProps {
  boxes: Boxes;
  items: readonly PlanItem[];
  view: GridView;
  actions: BoxActions;
  canEdit: boolean;
  disabled: boolean;
  showsUnitsPerBox: boolean;
}

export function BoxGrid({ boxes, items, view, actions, canEdit, disabled, showsUnitsPerBox }: BoxGridProps) {
  const { rows, selection, activeRow } = view;
  const isWide = useMediaQuery("(min-width: 900px)");
  const [dragged, setDragged] = useState<PlanItem | null>(null);

  // If boxes have different units, each row shows its own and the header shows none.
  const unitOfHead = (field: BoxUnit) => !showsUnitsPerBox && sharedUnit(boxes, field)?.toLowerCase();
  const dimensionUnit = unitOfHead("dimension_unit");
  const weightUnit = unitOfHead("weight_unit");
  const shape = useMemo(
    (): GridShape => ({
      items,
      actions,
      canEdit,
      disabled,
      isWide,
      ownUnits: { dimension_unit: !dimensionUnit, weight_unit: !weightUnit },
    }),
    [items, actions, canEdit, disabled, isWide, dimensionUnit, weightUnit],
  );
  const countSelected = (among: Boxes) => among.filter(({ key }) => selection.has(key)).length;
  const selected = countSelected(boxes);

  return (
    <section
      ref={view.region}
      aria-label="Packing grid"
      // Without any fields, the region itself must be focusable, so that the keyboard can scroll it.
      tabIndex={canEdit ? undefined : 0}
      data-editable={canEdit || undefined}
      data-grouping={view.isGrouping || undefined}
      data-dragging={dragged ? "" : undefined}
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
                <ProductHead
                  key={item.id}
                  item={item}
                  left={leftOf(boxes, item)}
                  onDrag={disabled ? null : setDragged}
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
            most={MOST_FIELDS_DRAWN / (items.length + 4)}
            // Always render the rows next to the focused one, so that the arrow keys can reach them before the list has
            // scrolled.
            keep={activeRow < 0 ? undefined : [activeRow - 1, activeRow, activeRow + 1]}
          >
            {({ key: _, ...row }, { "data-row-index": index }) => {
              const own = countSelected(boxes.slice(row.start, row.start + row.count));
              return (
                <BoxRow
                  {...row}
                  index={index}
                  box={boxes[row.start]!}
                  shape={shape}
                  isLast={index === rows.length - 1}
                  isSelected={own === row.count}
                  othersSelected={selected - own}
                  dragged={row.count === 1 ? dragged : null}
                />
              );
            }}
          </RowsInView>
        </tbody>
      </table>
    </section>
  );
}

interface ProductHeadProps {
  item: PlanItem;
  left: number;
  /** Null if dragging is disabled. */
  onDrag: ((item: PlanItem | null) => void) | null;
}

function ProductHead({ item, left, onDrag }: ProductHeadProps) {
  const [tone, tally] =
    left === 0
      ? ["text-positive", "All packed"]
      : left < 0
        ? ["text-negative", `${formatInteger(-left)} over`]
        : ["text-warning", `${formatInteger(left)} of ${formatInteger(item.quantity)} left`];
  return (
    <th
      scope="col"
      title={`${item.title ?? item.seller_sku}${onDrag ? ": drag onto a box to put what's left there" : ""}`}
      draggable={onDrag !== null}
      className={onDrag ? "cursor-grab" : undefined}
      onDragStart={({ dataTransfer }) => {
        dataTransfer.setData("text/plain", item.seller_sku);
        onDrag?.(item);
      }}
      onDragEnd={() => onDrag?.(null)}
    >
      <span className="wrap-anywhere block w-max min-w-26 max-w-48 whitespace-normal text-ink">
        {item.seller_sku}
      </span>
      <span className={`block font-normal ${tone}`}>{tally}</span>
    </th>
  );
}
