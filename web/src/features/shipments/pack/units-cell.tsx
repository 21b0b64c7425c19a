/*
 * Renders the inputs for how many units of a product go into a box, either as a grid cell per
 * product or as a popover that lists the products of one row. Both use the same input, which sends
 * typed and pasted numbers to the shared row actions and asks for new labels once the field loses
 * focus. The grid cell adds column pasting and a quick way to put the remaining units into a box.
 * That remainder is read from the store directly, not passed down as a prop.
 */
import { Plus } from "lucide-react";
import { type ComponentProps, memo, useId, useSyncExternalStore } from "react";
import { toast } from "sonner";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { formatInteger } from "#shared/format.ts";
import { Button, buttonVariants } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Popover, PopoverContent, PopoverTitle, PopoverTrigger } from "#ui/overlay/popover.tsx";
import { boxSummary, getSkuUnits, type ShipmentBox } from "../box.ts";
import { parsePastedUnits } from "../boxes/box-edits.ts";
import { getCellAttributes } from "./grid-cells.ts";
import { rowLabel } from "./grid-rows.ts";
import { getRemainingUnits } from "./packing-tally.ts";
import type { RowProps } from "./use-box-actions.ts";

interface UnitsProps extends RowProps {
  item: PlanItem;
  units: number;
}

/**
 * `disabled` already comes with the row props, so it is left out of the native input props to
 * avoid two competing declarations.
 */
interface UnitsInputProps extends UnitsProps, Omit<ComponentProps<"input">, "disabled"> {
  /** Whether a pasted column continues in the boxes below. */
  canPasteColumn?: boolean;
}

/**
 * Zero is shown as an empty field with the placeholder "0", so a new number can be typed without
 * deleting anything first. The remaining attributes are spread last and therefore win over the
 * defaults above them; a caller that passes its own `onBlur` or `onPaste` would replace the
 * handling here.
 */
const UnitsInput = ({ row, actions, item, units, canPasteColumn, ...attributes }: UnitsInputProps) => (
  <Input
    inputMode="numeric"
    autoComplete="off"
    placeholder="0"
    className={`h-7 w-16 px-2 text-right ${units > 0 ? "bg-accent/10 font-medium" : ""}`}
    value={units || ""}
    onChange={({ target }) => actions.setUnits(row, item, target.value)}
    onPaste={(event) => {
      const text = event.clipboardData.getData("text/plain");
      // Plain digits such as "12" are left to the browser, which inserts them at the cursor and
      // triggers `onChange`. Only other text, such as several lines from a spreadsheet, is handled
      // here.
      const hasOnlyDigits = /^\d*$/.test(text.trim());
      if (attributes.disabled || hasOnlyDigits) return;
      // The default is cancelled before parsing, so text that turns out to be unusable never
      // reaches the field.
      event.preventDefault();
      const pastedUnits = parsePastedUnits(text);
      // A single number goes the same way as typing, which is why it is turned back into a string.
      // Several numbers need `canPasteColumn`: "5", "7" and "9" on separate lines fill a column in
      // the grid but give an error in the popover. The fixed toast id keeps repeated errors from
      // piling up.
      if (pastedUnits?.length === 1) actions.setUnits(row, item, String(pastedUnits[0]));
      else if (pastedUnits && canPasteColumn) actions.paste(row, item, pastedUnits);
      else
        toast.error(
          canPasteColumn
            ? "Only whole numbers can be pasted here"
            : "Only one whole number can be pasted here",
          { id: "units-paste" },
        );
    }}
    onFocus={({ target }) => target.select()}
    // Ignore the blur event if the whole window loses focus, because the number may be half typed.
    onBlur={({ target }) => document.activeElement === target || actions.printNewLabels(item)}
    {...attributes}
  />
);

/**
 * The memo only helps while the props keep their identity; a new `row` or `actions` object on each
 * render would render every cell again.
 */
export const UnitsCell = memo(function UnitsCell(props: UnitsProps) {
  const { row, actions, item, disabled } = props;
  // A grouped row stands for several boxes, so the remainder can't be put into "the" box; filling
  // is limited to rows with a count of 1.
  const canFill = row.count === 1 && !disabled;
  return (
    <td>
      <div className="flex items-center gap-0.5">
        <UnitsInput
          {...props}
          {...getCellAttributes(row.key, `sku:${item.seller_sku}`)}
          canPasteColumn
          aria-label={`${item.seller_sku} in ${row.count > 1 ? "each of " : ""}${rowLabel(row)}`}
          onKeyDown={(event) => {
            // "=" is accepted as well, because it shares a key with "+" on common layouts and then
            // works without Shift. Combinations with Ctrl or Cmd pass through, as browsers use
            // them for zooming.
            if (!canFill || event.ctrlKey || event.metaKey || (event.key !== "+" && event.key !== "="))
              return;
            // Keeps the typed character out of the number field.
            event.preventDefault();
            actions.fill(row, item);
          }}
        />
        {canFill && <FillButton {...props} />}
      </div>
    </td>
  );
});

const FILL_BUTTON_CLASS = buttonVariants({ variant: "ghost", size: "icon-xs", className: "text-ink-3" });
const PLUS_ICON = <Plus aria-hidden="true" />;

/** Subscribes to the store itself, so that typing in one row doesn't rerender the others. */
function FillButton({ row, actions, item }: UnitsProps) {
  const { store } = actions;
  // The snapshot is a plain number, so the button renders again only if the clamped remainder
  // changes. With 100 planned and 88 packed it is 12; with 103 packed the difference of -3 becomes
  // 0.
  const remaining = useSyncExternalStore(store.subscribe, () =>
    Math.max(0, getRemainingUnits(store.get().boxes, item)),
  );
  // With nothing left the button is hidden by `visibility`, which keeps its space so that the cell
  // doesn't change width. It is skipped by Tab, since the "+" key in the field does the same.
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`Put the ${formatInteger(remaining)} left in ${rowLabel(row)}`}
      title={`Put the ${formatInteger(remaining)} left here`}
      className={FILL_BUTTON_CLASS}
      style={remaining === 0 ? { visibility: "hidden" } : undefined}
      onClick={() => {
        // Filling by key leaves the label call to the field's blur; a click can happen without any
        // units field being left afterwards, so it makes the call itself.
        actions.fill(row, item);
        actions.printNewLabels(item);
      }}
    >
      {PLUS_ICON}
    </button>
  );
}

/** Lists all products of a row if the window is too narrow for a column per product. */
export function BoxContentsPopover({
  box,
  items,
  ...rowProps
}: RowProps & { box: ShipmentBox; items: readonly PlanItem[] }) {
  const id = useId();
  const title = `Contents of ${rowLabel(rowProps.row)}`;
  // Products without units in this box return an empty array, which `flatMap` drops from the
  // summary.
  const contents = items.flatMap(({ seller_sku: sku }) =>
    getSkuUnits(box, sku) > 0 ? `${getSkuUnits(box, sku)} × ${sku}` : [],
  );
  const firstContents = contents.slice(0, 2).join(", ");
  const hiddenCount = contents.length - 2;
  // Five products give the first two and "+3", two products give just their names and counts, and
  // none gives an empty string that becomes "Empty".
  const text = hiddenCount > 0 ? `${firstContents} +${hiddenCount}` : firstContents || "Empty";
  // The list shows all products, not just the packed ones, so a missing product can be added here.
  // Each id joins the popover's own id and the item's, which keeps labels unique when several rows
  // show the same products.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button size="sm" aria-label={`${title}: ${text}`} className="font-normal">
          {text}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        aria-label={title}
        className="max-h-(--radix-popover-content-available-height) overflow-y-auto"
      >
        <PopoverTitle>{title}</PopoverTitle>
        {items.map((item) => (
          <div key={item.id} className="flex items-center justify-between gap-3">
            <Label htmlFor={id + item.id} title={item.title ?? item.seller_sku} className="wrap-anywhere">
              {item.seller_sku}
            </Label>
            <UnitsInput
              {...rowProps}
              id={id + item.id}
              item={item}
              units={getSkuUnits(box, item.seller_sku)}
            />
          </div>
        ))}
        <p className="text-ink-3 text-label">{boxSummary(box)}</p>
      </PopoverContent>
    </Popover>
  );
}
