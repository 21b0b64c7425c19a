/*
 * Shows a collapsible group of filter fields, with the number of fields and of those set in its
 * heading. The controls are rendered only while the group is open, which either the user or the
 * parent can cause. Each field gets just its own values from the selection, and changes go back
 * through the set function.
 */
import { memo, useState } from "react";
import type { KeepaFinderField, KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { Badge } from "#ui/display/badge.tsx";
import { DisclosureChevron } from "../../explorer/disclosure-chevron.tsx";
import { FILTER_LABEL_CLASS } from "../../explorer/explorer-layout.tsx";
import { countSetFields } from "../sections.ts";
import type { SetFilter } from "../use-product-finder.ts";
import { FinderFieldControl, type FinderFieldControlProps } from "./field-control.tsx";

/**
 * Limits how many controls are rendered. The heading still counts all fields of the group.
 */
const MAX_FIELDS = 400;

/**
 * Hundreds of fields can be open. Each one only rerenders when its own values change, and is only laid out while in
 * view.
 */
const Field = memo((controlProps: FinderFieldControlProps) => {
  const { name, note, label } = controlProps.field;
  return (
    <div
      title={note ? `${name}: ${note}` : name}
      className="grid content-end gap-1.5 p-1.5 [contain-intrinsic-height:auto_3.5rem] [content-visibility:auto]"
    >
      <span className={FILTER_LABEL_CLASS}>{label}</span>
      <FinderFieldControl {...controlProps} />
    </div>
  );
});

interface FinderFieldGroupProps {
  group: string;
  fields: readonly KeepaFinderField[];
  sel: KeepaFinderSelection;
  /**
   * Has to stay the same function between renders. A new one would make every memoized field
   * rerender.
   */
  set: SetFilter;
  forceOpen: boolean;
}

export function FinderFieldGroup({ group, fields, sel, set, forceOpen }: FinderFieldGroupProps) {
  // Holds only the user's choice. A group that was forced open returns to it once forceOpen is
  // false again.
  const [isToggled, setToggled] = useState(false);
  const isOpen = isToggled || forceOpen;
  // Links the button to its panel. Runs of other characters become one hyphen, so "Product
  // details" gives "finder-group-product-details". Groups need names that still differ after this.
  const id = `finder-group-${group.replace(/\W+/g, "-").toLowerCase()}`;
  const activeCount = countSetFields(sel, fields);
  return (
    <div className="border-rule border-t">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setToggled(!isToggled)}
        className="flex h-10 w-full items-center gap-2 text-left font-medium text-control text-ink"
      >
        {group} <span className="font-normal text-ink-3 text-label">{fields.length}</span>{" "}
        {activeCount > 0 && <Badge>{activeCount} set</Badge>}
        <span className="flex-1" />
        <DisclosureChevron />
      </button>
      {isOpen && (
        <div id={id} className="-mx-1.5 grid grid-cols-[repeat(auto-fill,minmax(17rem,1fr))] gap-x-2 pb-3">
          {fields.slice(0, MAX_FIELDS).map((field) => (
            <Field
              key={field.name}
              field={field}
              value={sel[field.name]}
              low={sel[`${field.name}_gte`]}
              high={sel[`${field.name}_lte`]}
              set={set}
            />
          ))}
        </div>
      )}
    </div>
  );
}
