/*
 * Defines the columns of the bundle table. Most cells read the bundle record directly, while
 * "Limited by" works out the scarcest part with `limitingPart`. The sort values follow what the
 * cells show, including null where a cell has no figure. Editing and deleting are handed to the
 * caller's callbacks.
 */
import { Pencil, Trash2 } from "lucide-react";
import type { Bundle } from "#core/api/records/inventory.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { UnknownCell } from "#ui/table/table.tsx";
import { NotApplicable, SUBTEXT_CLASS } from "../table/cells.tsx";
import { limitingPart } from "./bundle-rules.ts";

/**
 * Taken from the Bundle record, so it follows any change to the components' type.
 */
type Part = Bundle["components"][number];

/**
 * Ten units of TRADE-SHOW-SAMPLES read "10× TRADE-SHOW-SAMPLES".
 */
const formatPart = ({ quantity, seller_sku }: Part) => `${quantity}× ${seller_sku}`;
const unknownStockCell = <UnknownCell reason="A part's stock is unknown" />;

/** Narrow tables hide the "Limited by" column first, then the parts. */
const HIDDEN_IF_NARROW = "@max-[64rem]/table:hidden";

/**
 * `isDeleting` isn't tied to one bundle, so it disables the delete button in every row. The value
 * is fixed in the returned columns, so the caller has to build them again when it changes.
 */
export const bundleColumns = (
  onEdit: (bundle: Bundle) => void,
  onDelete: (id: string) => void,
  isDeleting: boolean,
): DataTableColumn<Bundle>[] => [
  {
    id: "bundle",
    header: "Bundle",
    minWidth: 220,
    className: "w-2/5 max-w-0",
    sortable: true,
    // Sorts by the text shown first in the cell, the title or else the SKU, without regard to
    // case.
    sortValue: ({ title, bundle_sku }) => (title ?? bundle_sku).toLowerCase(),
    cell: ({ title, bundle_sku, listed }) => (
      <>
        <span className="font-medium">
          <OneLineTitle>{title ?? bundle_sku}</OneLineTitle>
        </span>
        <span className={`${SUBTEXT_CLASS} truncate`}>
          {bundle_sku}
          {!listed && " · not listed on Amazon yet"}
        </span>
      </>
    ),
  },
  {
    id: "parts",
    header: "Parts",
    minWidth: 220,
    priority: "medium",
    className: "w-1/3 max-w-0 truncate text-ink-2",
    cell: ({ components }) => components.map(formatPart).join(", "),
    // The cell is cut to one line, so the tooltip lists the parts one below the other and adds
    // their titles where known.
    title: ({ components }) =>
      components.map((part) => formatPart(part) + (part.title ? ` (${part.title})` : "")).join("\n"),
  },
  {
    id: "cost",
    header: <span>Cost</span>,
    label: "Cost (sum of the parts' latest landed cost × quantity)",
    numeric: true,
    sortable: true,
    // Converted so that amounts compare by size and not as text; an unknown cost gives null.
    sortValue: ({ unit_cost }) => toNumberOrNull(unit_cost),
    cell: ({ unit_cost }) => (
      <MoneyAmount v={unit_cost} fallback={<UnknownCell reason="A part has no buy cost" />} />
    ),
  },
  {
    id: "buildable",
    header: <span>Can build</span>,
    label: "Can build from the parts you have available",
    numeric: true,
    sortable: true,
    sortValue: ({ buildable_units }) => buildable_units,
    // Zero is tested first because it needs its own color: nothing can be built. An unknown count
    // falls through to the shared unknown cell.
    cell: ({ buildable_units: units }) =>
      units === 0 ? <span className="text-negative">0</span> : (formatInteger(units) ?? unknownStockCell),
  },
  {
    id: "limit",
    header: "Limited by",
    priority: "medium",
    className: HIDDEN_IF_NARROW,
    headerClassName: HIDDEN_IF_NARROW,
    cell({ components }) {
      // Null means that some part's stock is unknown, or that the bundle has no parts. Naming a
      // part while another one's stock is unknown could point to the wrong one.
      const part = limitingPart(components);
      return part ? (
        <span title={part.seller_sku} className="block max-w-name truncate font-mono text-ink-2">
          {part.seller_sku}
        </span>
      ) : (
        unknownStockCell
      );
    },
  },
  {
    id: "amazon",
    header: "At Amazon",
    numeric: true,
    sortable: true,
    // An unlisted bundle sorts as null whatever its count, in line with the "not applicable" cell.
    // A listed bundle with an unknown count also sorts as null but shows the unknown cell.
    sortValue: ({ listed, available_at_amazon }) => (listed ? available_at_amazon : null),
    cell: ({ listed, available_at_amazon }) =>
      listed ? (
        (formatInteger(available_at_amazon) ?? <UnknownCell />)
      ) : (
        <NotApplicable title="Not listed on Amazon yet" />
      ),
  },
  {
    id: "actions",
    header: "Actions",
    actions: true,
    sticky: "end",
    width: 80,
    // Editing passes the whole bundle, which the editor needs for its starting values, while
    // deleting needs just the id. The trash button opens the dialog, and `onDelete` runs from its
    // confirmation.
    cell: (bundle) => (
      <span className="flex justify-end gap-1">
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={`Edit ${bundle.bundle_sku}`}
          onClick={() => onEdit(bundle)}
        >
          <Pencil aria-hidden="true" />
        </Button>
        <ConfirmDialog
          title={`Delete the bundle ${bundle.bundle_sku}?`}
          description="Its parts are not affected."
          onConfirm={() => onDelete(bundle.id)}
          trigger={
            <Button
              variant="ghost"
              size="icon-xs"
              aria-label={`Delete ${bundle.bundle_sku}`}
              disabled={isDeleting}
            >
              <Trash2 aria-hidden="true" />
            </Button>
          }
        />
      </span>
    ),
  },
];
