import { ChevronRight } from "lucide-react";
import { type DragEvent, Fragment, type KeyboardEvent, memo, useMemo } from "react";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { capitalize, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Input } from "#ui/controls/input.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { type BoxMeasure, type BoxUnit, boxUnits, type ShipmentBox, SIDES, unitsIn } from "../box.ts";
import { checkBox, isError } from "../box-checks.ts";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import { BOX_UNITS } from "../shipment-choices.ts";
import { BoxRowActions } from "./box-row-actions.tsx";
import { cellMarks, moveBetweenCells, placeOf } from "./grid-cells.ts";
import { type GridRow, rowLabel } from "./grid-rows.ts";
import { BoxContentsPopover, UnitsCell } from "./units-cell.tsx";
import type { BoxActions } from "./use-box-actions.ts";

/** The props that all rows share. */
export interface GridShape {
  items: readonly PlanItem[];
  actions: BoxActions;
  canEdit: boolean;
  disabled: boolean;
  /** Whether each product has its own column. */
  isWide: boolean;
  /** Whether the boxes have different units. If so, each row shows its own. */
  ownUnits: Record<BoxUnit, boolean>;
}

interface BoxRowProps extends Omit<GridRow, "key"> {
  index: number;
  /** The first box of the row. Any others are identical. */
  box: ShipmentBox;
  shape: GridShape;
  isLast: boolean;
  isSelected: boolean;
  othersSelected: number;
  /** The product being dragged, if it can be dropped here. */
  dragged: PlanItem | null;
}

export const BoxRow = memo(function BoxRow({
  box,
  start,
  count,
  runKey,
  shape,
  dragged,
  ...state
}: BoxRowProps) {
  const { items, actions, canEdit, disabled } = shape;
  const row = useMemo(() => ({ key: box.key, start, count }), [box.key, start, count]);
  const label = rowLabel(row);
  const isRun = count > 1;
  const each = { row, actions, disabled };

  function onKeyDown(event: KeyboardEvent) {
    const field = event.target;
    if (!(field instanceof HTMLInputElement)) return;
    const place = placeOf(field);
    if (!place) return;
    if (event.key !== "Enter") moveBetweenCells(event, field);
    else if (state.isLast && !isRun && !disabled) actions.addBox(place.column);
  }

  function onDrop(event: DragEvent) {
    if (!dragged) return;
    event.preventDefault();
    actions.fill(row, dragged);
    actions.commit(dragged);
  }

  const measure = (name: BoxMeasure, placeholder: string) => (
    <Input
      {...cellMarks(box.key, name)}
      aria-label={`${capitalize(name)} of ${label}`}
      placeholder={placeholder}
      inputMode="decimal"
      autoComplete="off"
      disabled={disabled}
      className="h-7 w-12 px-1.5 text-right"
      value={box[name]}
      onChange={({ target }) => actions.setField(row, name, target.value)}
    />
  );
  const unit = (field: BoxUnit, name: string) =>
    shape.ownUnits[field] && (
      <ChoiceSelect
        aria-label={`${name} unit of ${label}`}
        disabled={disabled}
        className="h-7 w-16 pr-7 pl-2"
        options={BOX_UNITS[field]}
        value={box[field]}
        onChange={(chosen) => actions.setField(row, field, chosen)}
      />
    );

  return (
    <tr
      data-row-index={state.index}
      aria-label={isRun ? `Boxes ${start + 1} to ${start + count}` : `Box ${start + 1}`}
      onFocus={() => actions.hold(row)}
      // Ignore the blur event if the whole window loses focus. The field then remains the active element.
      onBlur={({ target }) => document.activeElement === target || actions.release()}
      onKeyDown={onKeyDown}
      onDragOver={(event) => dragged && event.preventDefault()}
      onDrop={onDrop}
    >
      {canEdit && (
        <td data-pinned="select">
          <Checkbox
            {...cellMarks(box.key, "select")}
            aria-label={`Select ${label}`}
            checked={state.isSelected}
            onCheckedChange={(checked) => actions.select(row, checked === true)}
          />
        </td>
      )}
      <th scope="row" data-pinned="box" className="font-medium text-ink">
        <div className="flex items-center gap-0.5">
          {runKey && (
            <Button
              {...cellMarks(box.key, "expand")}
              variant="ghost"
              size="icon-xs"
              className="-ml-1.5 aria-expanded:not-hover:bg-transparent"
              aria-label={isRun ? `Show each of ${label}` : `Group boxes like ${label}`}
              aria-expanded={!isRun}
              onClick={() => actions.expand(runKey, isRun)}
            >
              <ChevronRight aria-hidden="true" className={isRun ? undefined : "rotate-90"} />
            </Button>
          )}
          {capitalize(label)}
        </div>
        {isRun && <div className="font-normal text-ink-3 text-meta">{count} alike · edits apply to each</div>}
      </th>
      <td>
        <div className="flex items-center gap-1 text-ink-3">
          {SIDES.map((side, index) => (
            <Fragment key={side}>
              {index > 0 && "×"}
              {measure(side, side.charAt(0).toUpperCase())}
            </Fragment>
          ))}
          {unit("dimension_unit", "Dimension")}
        </div>
      </td>
      <td>
        <div className="flex gap-1">
          {measure("weight", "0")}
          {unit("weight_unit", "Weight")}
        </div>
      </td>
      <td className="text-right">
        {formatInteger(boxUnits(box))}
        {isRun && <span className="sr-only"> in each</span>}
      </td>
      <td>
        <BoxStatus box={box} label={label} />
      </td>
      {shape.isWide ? (
        items.map((item) => (
          <UnitsCell key={item.id} {...each} item={item} units={unitsIn(box, item.seller_sku)} />
        ))
      ) : (
        <td>
          <BoxContentsPopover {...each} box={box} items={items} />
        </td>
      )}
      {canEdit && (
        <td data-pinned="actions">
          <BoxRowActions {...each} othersSelected={state.othersSelected} />
        </td>
      )}
    </tr>
  );
});

/** Lists a box's problems. Its width is fixed, so that the columns don't move while the user types. */
function BoxStatus({ box, label }: { box: ShipmentBox; label: string }) {
  const problems = checkBox(box);
  return (
    <div className="w-22 whitespace-normal text-label leading-tight">
      {problems.length === 0 ? (
        <StatusText tone="pass">Ready</StatusText>
      ) : (
        <ul aria-label={`Problems of ${label}`} className="grid gap-0.5">
          {problems.map((problem) => (
            <li key={problem.message} className={isError(problem) ? "text-negative" : "text-warning"}>
              <span className="sr-only">{isError(problem) ? "Problem: " : "Note: "}</span>
              {problem.message}
            </li>
          ))}
        </ul>
      )}
      {problems.some(isError) && <span className="sr-only">Needs fixing</span>}
    </div>
  );
}
