/*
 * Renders the row of controls above the box grid: units, grouping, the source of box contents, box
 * search and the packing list. Which controls appear depends on the number of boxes and on
 * `canEdit`. Unit changes are written to the box store for all boxes at once, the content source
 * is saved on the plan, and grouping and search only drive the shared grid view.
 */
import { Printer, Search } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { toast } from "sonner";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { type Boxes, type BoxUnitField, getCommonUnit, toSizeInput } from "../box.ts";
import type { BoxAutosave } from "../boxes/box-autosave.ts";
import { setAllUnits } from "../boxes/box-edits.ts";
import { openPackingListWindow } from "../labels/packing-list.ts";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import { LabeledCheckbox } from "../parts/labeled-checkbox.tsx";
import { usePlanAutosave } from "../parts/use-plan-writes.ts";
import { useShipmentDefaults } from "../preferences/use-shipment-settings.ts";
import { BOX_CONTENT_SOURCES, BOX_UNITS, getShortChoices } from "../shipment-choices.ts";
import type { GridView } from "./use-grid-view.ts";

interface PackToolbarProps {
  plan: ShipmentPlan;
  store: BoxAutosave;
  boxes: Boxes;
  view: GridView;
  canEdit: boolean;
  disabled: boolean;
  showsUnitsPerBox: boolean;
  onShowUnitsPerBox(isShown: boolean): void;
}

const SELECT_CLASS = "field-sizing-content h-7 w-auto pr-8 pl-2.5";

/**
 * The two props about units per box stay together in the rest object, because the step owns that
 * state and the toolbar only shows it and reports changes.
 */
export function PackToolbar({
  plan,
  store,
  boxes,
  view,
  canEdit,
  disabled,
  ...unitsPerBoxProps
}: PackToolbarProps) {
  // These sizes only matter while there are no boxes; the unit selects then show the default units
  // instead of an empty value.
  const defaultSize = toSizeInput(useShipmentDefaults().data?.box);
  const [{ box_content_source }, update] = usePlanAutosave(plan);

  // Builds the select for one unit field. Without boxes it shows the default unit and is locked,
  // since there is nothing to change. With boxes it shows their common unit; if they differ, the
  // value becomes an empty string and the select falls back to "mixed". Choosing a unit then
  // applies it to every box, which also ends the mixed state.
  const renderUnitSelect = (label: string, field: BoxUnitField) => (
    <LabeledControl label={label}>
      {(id) => (
        <ChoiceSelect
          id={id}
          className={SELECT_CLASS}
          options={BOX_UNITS[field].map(({ value, long }) => ({ value, label: long }))}
          fallbackLabel="mixed"
          value={boxes.length === 0 ? defaultSize[field] : (getCommonUnit(boxes, field) ?? "")}
          disabled={disabled || boxes.length === 0}
          onChange={(unit) => store.edit(setAllUnits(boxes, field, unit))}
        />
      )}
    </LabeledControl>
  );

  // The unit selects disappear while units are set per box, because one select for all boxes would
  // compete with those. Grouping needs at least two boxes, the search at least four, and the
  // packing list one. "Box contents" ignores `disabled`, so it stays usable while case-pack boxes
  // are created. A falsy result from `openPackingListWindow` leads to the pop-up message.
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
      {!unitsPerBoxProps.showsUnitsPerBox && (
        <>
          {renderUnitSelect("Dimensions in", "dimension_unit")}
          {renderUnitSelect("Weight in", "weight_unit")}
        </>
      )}
      <LabeledCheckbox
        checked={unitsPerBoxProps.showsUnitsPerBox}
        onChange={unitsPerBoxProps.onShowUnitsPerBox}
      >
        Units per box (advanced)
      </LabeledCheckbox>
      {boxes.length > 1 && (
        <LabeledCheckbox checked={view.isGrouping} onChange={view.setGrouping}>
          Group identical boxes
        </LabeledCheckbox>
      )}
      {canEdit && (
        <LabeledControl label="Box contents">
          {(id) => (
            <ChoiceSelect
              id={id}
              className={SELECT_CLASS}
              options={getShortChoices(BOX_CONTENT_SOURCES)}
              value={box_content_source}
              onChange={(box_content_source) => update.run({ box_content_source })}
            />
          )}
        </LabeledControl>
      )}
      <div className="flex items-center gap-2 empty:hidden">
        {boxes.length > 3 && <FindBoxForm boxes={boxes} onFound={view.controls.goToBox} />}
        {boxes.length > 0 && (
          <Button
            size="sm"
            onClick={() =>
              openPackingListWindow(plan, boxes) || toast.error("Allow pop-ups to print the packing list")
            }
          >
            <Printer aria-hidden="true" />
            Print packing list
          </Button>
        )}
      </div>
    </div>
  );
}

/**
 * Passes the generated id to `children` as a function, so that the label and whatever control the
 * caller renders share it without the caller having to invent unique ids.
 */
function LabeledControl({ label, children }: { label: string; children(id: string): ReactNode }) {
  const id = useId();
  return (
    <div className="flex items-center gap-2">
      <Label htmlFor={id} className="font-normal">
        {label}
      </Label>
      {children(id)}
    </div>
  );
}

/**
 * Looks up a box by its position in the full list, counted from 1, and reports its key rather than
 * its number. The text is only evaluated on submit, so typing doesn't move the grid.
 */
function FindBoxForm({ boxes, onFound }: { boxes: Boxes; onFound(key: string): void }) {
  const [text, setText] = useState("");
  return (
    <form
      className="flex gap-1"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Everything except digits is dropped, so "Box 12" becomes 12 and reads index 11. Empty
        // text and "0" both give index -1, which holds no box, and so does a number above the box
        // count; these cases end in the message below.
        const box = boxes[Number(text.replace(/\D/g, "")) - 1];
        if (box) onFound(box.key);
        else
          toast.info(
            `There's no box ${text.trim() || "with that number"}: this shipment has ${boxes.length}.`,
          );
      }}
    >
      <Input
        aria-label="Find box number"
        placeholder="Box #"
        inputMode="numeric"
        autoComplete="off"
        className="h-7 w-18 px-2"
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      <Button type="submit" size="sm">
        <Search aria-hidden="true" />
        Find
      </Button>
    </form>
  );
}
