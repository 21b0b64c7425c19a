/*
 * Renders the controls at the end of a grid row, which add copies of its boxes, apply its size and
 * weight to other boxes, or remove it. Each change goes through the actions object that the row
 * passes in; the component's own state only says which popover is open. The typed number of copies
 * lives in actions.copyCounts under the row's key, so the field can show it again when the popover
 * is reopened.
 */
import { CopyPlus, Ruler, Trash2 } from "lucide-react";
import { memo, useId, useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/overlay/popover.tsx";
import { parseCount } from "../parts/parse-count.ts";
import { rowLabel } from "./grid-rows.ts";
import type { RowProps } from "./use-box-actions.ts";

export const BoxRowActions = memo(function BoxRowActions({
  row,
  actions,
  disabled,
  otherSelectedCount,
}: RowProps & { otherSelectedCount: number }) {
  const id = useId();
  // One value serves both popovers, so opening one closes the other and they can't be open
  // together.
  const [openPopover, setOpenPopover] = useState<"copies" | "size" | null>(null);
  const label = rowLabel(row);
  const iconButtonProps = { variant: "ghost", size: "icon-xs", disabled } as const;
  const sizeLabel = `Use the size and weight of ${label} for other boxes`;

  // Hands the row to the shared actions and closes the popover. The "selected" target can't be
  // clicked while otherSelectedCount is 0, because its button is then disabled.
  function applySize(target: "all" | "selected") {
    actions.applySize(row, target);
    setOpenPopover(null);
  }

  return (
    <div className="flex justify-end">
      <Popover
        open={openPopover === "copies"}
        onOpenChange={(isOpen) => setOpenPopover(isOpen ? "copies" : null)}
      >
        <PopoverTrigger asChild>
          <Button {...iconButtonProps} aria-label={`Add boxes like ${label}`} title="Add boxes like this">
            <CopyPlus aria-hidden="true" />
          </Button>
        </PopoverTrigger>
        <PopoverContent
          aria-label={`Add boxes like ${label}`}
          align="end"
          className="w-64"
          // Keep the focus on the last box that was added.
          onCloseAutoFocus={(event) => document.activeElement !== document.body && event.preventDefault()}
        >
          <form
            className="flex items-end gap-2"
            onSubmit={(event) => {
              // Without this, the browser would submit the form itself and reload the page.
              event.preventDefault();
              // The field is uncontrolled, so its text is read from copyCounts instead of React
              // state. If nothing has been typed for this row, the map has no entry and the count
              // falls back to "1", which is also what the field shows.
              const count = parseCount(actions.copyCounts.get(row.key) ?? "1");
              // Text that doesn't give a count above zero adds nothing, but the popover still
              // closes.
              if (count) actions.addCopies(row, count);
              setOpenPopover(null);
            }}
          >
            <FormField label={`Boxes like ${label} to add`} htmlFor={id} className="flex-1">
              <Input
                id={id}
                inputMode="numeric"
                autoComplete="off"
                defaultValue={actions.copyCounts.get(row.key) ?? "1"}
                onChange={({ target }) => actions.copyCounts.set(row.key, target.value)}
              />
            </FormField>
            <Button type="submit" variant="primary" className="h-field">
              Add
            </Button>
          </form>
        </PopoverContent>
      </Popover>
      <Popover
        open={openPopover === "size"}
        onOpenChange={(isOpen) => setOpenPopover(isOpen ? "size" : null)}
      >
        <PopoverTrigger asChild>
          <Button {...iconButtonProps} aria-label={sizeLabel} title={sizeLabel}>
            <Ruler aria-hidden="true" />
          </Button>
        </PopoverTrigger>
        <PopoverContent aria-label={sizeLabel} align="end" className="w-56 gap-1.5">
          <Button onClick={() => applySize("all")}>Apply to all boxes</Button>
          <Button disabled={otherSelectedCount === 0} onClick={() => applySize("selected")}>
            Apply to the {otherSelectedCount || ""} selected
          </Button>
        </PopoverContent>
      </Popover>
      <Button
        {...iconButtonProps}
        aria-label={`Remove ${label}`}
        title="Remove"
        onClick={() => actions.remove(row)}
      >
        <Trash2 aria-hidden="true" />
      </Button>
    </div>
  );
});
