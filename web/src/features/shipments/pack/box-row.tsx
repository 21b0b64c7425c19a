/*
 * Renders one row of the packing grid, which stands for a single box or for several identical
 * ones. The first box supplies the values shown, while edits are sent to the shared actions
 * together with the whole row, so they reach each box of a group. Focus entering or leaving the
 * row activates or deactivates it, which keeps the focused row from being regrouped while the user
 * types. Key presses bubble up to the row, which either moves between cells or adds a box.
 * Products can also be dropped on it.
 */
import { ChevronRight } from "lucide-react";
import { type DragEvent, Fragment, type KeyboardEvent, memo, useMemo } from "react";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { capitalize, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Input } from "#ui/controls/input.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import {
  type BoxMeasure,
  type BoxUnitField,
  boxUnits,
  getSkuUnits,
  type ShipmentBox,
  SIDES,
  toDecimalPoint,
} from "../box.ts";
import { checkBox, isError } from "../box-checks.ts";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import { BOX_UNITS } from "../shipment-choices.ts";
import { BoxRowActions } from "./box-row-actions.tsx";
import { getCellAttributes, getCellPosition, moveBetweenCells } from "./grid-cells.ts";
import { type GridRow, rowLabel } from "./grid-rows.ts";
import { BoxContentsPopover, UnitsCell } from "./units-cell.tsx";
import type { BoxActions } from "./use-box-actions.ts";

/** The props that all rows share. */
export interface SharedRowProps {
  /**
   * In the wide layout each item gets its own cell. Otherwise they are all passed to one contents
   * popover.
   */
  items: readonly PlanItem[];
  actions: BoxActions;
  /**
   * If false, the cells with the checkbox and the row's buttons are left out entirely. The fields
   * don't look at this, but at disabled.
   */
  canEdit: boolean;
  /**
   * Keeps the fields and buttons in place but blocks them. It also stops Enter from adding a box.
   */
  disabled: boolean;
  /** Whether each product has its own column. */
  isWide: boolean;
  /** Whether each row shows its own unit, instead of the table's header. */
  showsUnit: Record<BoxUnitField, boolean>;
}

/**
 * Leaves out "key" because React keeps that prop to itself and doesn't pass it to the component.
 * The row's key is taken from box.key instead.
 */
interface BoxRowProps extends Omit<GridRow, "key"> {
  /**
   * Goes into data-row-index. The box numbers in the labels come from start, which counts boxes,
   * not rows.
   */
  index: number;
  /** The first box of the row. Any others are identical. */
  box: ShipmentBox;
  sharedProps: SharedRowProps;
  /**
   * Enter adds a box only in this row.
   */
  isLast: boolean;
  isSelected: boolean;
  otherSelectedCount: number;
  /** The product being dragged, if it can be dropped here. */
  draggedItem: PlanItem | null;
}

/** Returns the field's text. Replaces a decimal comma in the field too, without moving the cursor. */
function readMeasure(field: HTMLInputElement): string {
  // The cursor has to be read first, because assigning a new value moves it to the end of the
  // field.
  const { selectionStart: cursor, value } = field;
  if (value.includes(",")) {
    field.value = toDecimalPoint(value);
    field.setSelectionRange(cursor, cursor);
  }
  return field.value;
}

export const BoxRow = memo(function BoxRow({
  box,
  start,
  count,
  groupKey,
  sharedProps,
  draggedItem,
  ...state
}: BoxRowProps) {
  const { items, actions, canEdit, disabled } = sharedProps;
  // Keeps the same object until the key, start or count changes. A new object on each render would
  // defeat the memo of BoxRowActions, for example when only the selection changes.
  const row = useMemo(() => ({ key: box.key, start, count }), [box.key, start, count]);
  const label = rowLabel(row);
  const isGroup = count > 1;
  const rowProps = { row, actions, disabled };

  function onKeyDown(event: KeyboardEvent) {
    const field = event.target;
    // Buttons and unit selects handle their own keys, so only input fields go further.
    if (!(field instanceof HTMLInputElement)) return;
    const cell = getCellPosition(field);
    // React events bubble through the component tree, so keys typed in the row's popovers arrive
    // here too. The field for the number of copies has no cell attributes and is skipped;
    // otherwise Enter there could also add an empty box.
    if (!cell) return;
    // Enter in the last row adds a box and passes the current column along, so that typing can go
    // on in the same column. A group doesn't do this even if it is last, and in other rows Enter
    // has no effect here.
    if (event.key !== "Enter") moveBetweenCells(event, field);
    else if (state.isLast && !isGroup && !disabled) actions.addBox(cell.column);
  }

  function onDrop(event: DragEvent) {
    // draggedItem is null if the product can't be dropped on this row. The dragover handler makes
    // the same check, and the browser only allows a drop where dragover was prevented.
    if (!draggedItem) return;
    event.preventDefault();
    actions.fill(row, draggedItem);
    actions.printNewLabels(draggedItem);
  }

  // Builds a field for one side or the weight. The cell attributes make it reachable with the
  // arrow keys. The change handler sends the text as typed, apart from the decimal comma, so
  // half-finished input such as "8." isn't altered.
  const renderMeasure = (name: BoxMeasure, placeholder: string) => (
    <Input
      {...getCellAttributes(box.key, name)}
      aria-label={`${capitalize(name)} of ${label}`}
      placeholder={placeholder}
      inputMode="decimal"
      autoComplete="off"
      disabled={disabled}
      className="h-7 w-12 px-1.5 text-right"
      value={box[name]}
      onChange={({ target }) => actions.setField(row, name, readMeasure(target))}
    />
  );
  // Gives false if the table's header already shows the unit, and React renders nothing for false.
  const renderUnit = (field: BoxUnitField, name: string) =>
    sharedProps.showsUnit[field] && (
      <ChoiceSelect
        aria-label={`${name} unit of ${label}`}
        disabled={disabled}
        className="h-7 w-16 pr-7 pl-2"
        options={BOX_UNITS[field]}
        value={box[field]}
        onChange={(value) => actions.setField(row, field, value)}
      />
    );

  return (
    <tr
      data-row-index={state.index}
      aria-label={isGroup ? `Boxes ${start + 1} to ${start + count}` : `Box ${start + 1}`}
      onFocus={() => actions.activate(row)}
      // Ignore the blur event if the whole window loses focus. The field then remains the active element.
      onBlur={({ target }) => document.activeElement === target || actions.deactivate()}
      onKeyDown={onKeyDown}
      onDragOver={(event) => draggedItem && event.preventDefault()}
      onDrop={onDrop}
    >
      {canEdit && (
        <td data-pinned="select">
          <Checkbox
            {...getCellAttributes(box.key, "select")}
            aria-label={`Select ${label}`}
            checked={state.isSelected}
            onCheckedChange={(checked) => actions.select(row, checked === true)}
          />
        </td>
      )}
      <th scope="row" data-pinned="box" className="font-medium text-ink">
        <div className="flex items-center gap-0.5">
          {groupKey && (
            <Button
              {...getCellAttributes(box.key, "expand")}
              variant="ghost"
              size="icon-xs"
              className="-ml-1.5 aria-expanded:not-hover:bg-transparent"
              aria-label={isGroup ? `Show each of ${label}` : `Group boxes like ${label}`}
              aria-expanded={!isGroup}
              onClick={() => actions.expand(groupKey, isGroup)}
            >
              <ChevronRight aria-hidden="true" className={isGroup ? undefined : "rotate-90"} />
            </Button>
          )}
          {capitalize(label)}
        </div>
        {isGroup && (
          <div className="font-normal text-ink-3 text-meta">{count} alike · edits apply to each</div>
        )}
      </th>
      <td>
        <div className="flex items-center gap-1 text-ink-3">
          {SIDES.map((side, index) => (
            <Fragment key={side}>
              {index > 0 && "×"}
              {renderMeasure(side, side.charAt(0).toUpperCase())}
            </Fragment>
          ))}
          {renderUnit("dimension_unit", "Dimension")}
        </div>
      </td>
      <td>
        <div className="flex gap-1">
          {renderMeasure("weight", "0")}
          {renderUnit("weight_unit", "Weight")}
        </div>
      </td>
      <td className="text-right">
        {formatInteger(boxUnits(box))}
        {isGroup && <span className="sr-only"> in each</span>}
      </td>
      <td>
        <BoxStatus box={box} label={label} />
      </td>
      {sharedProps.isWide ? (
        items.map((item) => (
          <UnitsCell key={item.id} {...rowProps} item={item} units={getSkuUnits(box, item.seller_sku)} />
        ))
      ) : (
        <td>
          <BoxContentsPopover {...rowProps} box={box} items={items} />
        </td>
      )}
      {canEdit && (
        <td data-pinned="actions">
          <BoxRowActions {...rowProps} otherSelectedCount={state.otherSelectedCount} />
        </td>
      )}
    </tr>
  );
});

/** Lists a box's problems. Its width is fixed, so that the columns don't move while the user types. */
function BoxStatus({ box, label }: { box: ShipmentBox; label: string }) {
  // An empty list means the box is ready. Errors and mere notes share the list and differ in color
  // and in a prefix for screen readers. The message is also the React key, so two problems of one
  // box need different messages.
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
