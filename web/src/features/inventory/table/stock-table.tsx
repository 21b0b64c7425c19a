/*
 * Renders the stock table with its checkboxes, sortable headers, details toggle and row actions.
 * Sort, selection and the open SKU live in the state passed in, so the table only reads and
 * updates them. `StockTable` works out what concerns the whole list and passes each row its own
 * flags, and `StockRow` steadies the callback before the memoized content renders. Stable props
 * are what let unchanged rows skip rendering.
 */
import { memo } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { joinWithDots } from "#shared/format.ts";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { type TableDensity, useResolvedDensity } from "#ui/table/density.ts";
import { RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { Table, TableCaption, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { toggleSort } from "../data/rows.ts";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { ProductCell } from "./cells.tsx";
import type { StockColumn } from "./columns.tsx";
import { createStockRowActions } from "./row-menu.tsx";
import type { StockTableState } from "./use-stock-table.ts";

/**
 * The same value is the row key, the selection key and what bulk actions send, so it has to be
 * unique per row.
 */
export const getSku = (row: { seller_sku: string }) => row.seller_sku;

/** This width has to match the `left-10` of the product column. */
const CHECKBOX_COLUMN_CLASS = "w-10 min-w-10 pr-0 pl-4";
/**
 * `w-full` with `max-w-0` lets the column take the leftover width without a long title stretching
 * it, and the minimum width stops it from collapsing.
 */
const PRODUCT_COLUMN_CLASS = "left-10 w-full min-w-56 max-w-0 @max-4xl/table:in-data-snug:min-w-40";

interface StockTableProps {
  /** Already filtered and sorted. */
  rows: readonly InventoryRow[];
  /**
   * Also decides which values fold into the product cell. Pass a constant array, because a new one
   * on each render would rerender all rows.
   */
  columns: readonly StockColumn[];
  caption: string;
  state: StockTableState;
  onHide: InventoryMutations["hide"]["run"];
}

export function StockTable({ rows, columns, caption, state, onHide }: StockTableProps) {
  const { sort, setSort, selectedSku, selectSku, checkedSkus, setCheckedSkus } = state;
  const density = useResolvedDensity(true);
  // Counts only the rows shown. The size of `checkedSkus` would include SKUs that a filter has
  // taken out of view.
  const checkedCount = rows.filter((row) => checkedSkus.has(row.seller_sku)).length;
  // Without the length check an empty table would compare 0 with 0 and show its header checkbox as
  // checked.
  const isAllChecked = rows.length > 0 && checkedCount === rows.length;
  // Choosing the SKU that is already open closes its details. The callback depends on
  // `selectedSku`, and the hook keeps its identity stable so that opening one row doesn't rerender
  // the others.
  const toggleDetails = useLatestCallback(({ seller_sku }: InventoryRow) =>
    selectSku(seller_sku === selectedSku ? null : seller_sku),
  );
  // Only the column being sorted gets a direction, and the others get null. The product column
  // sorts by `title`, although it has no entry in `columns`.
  const getSortProps = (key: keyof InventoryRow) => ({
    sort: sort.key === key ? sort.dir : null,
    onSort: () => setSort(toggleSort(sort, key)),
  });

  // The row count includes the header. With 2 of 5 rows checked, the header checkbox is
  // indeterminate and a click checks all 5; another click clears them. Either way the whole set is
  // replaced, so SKUs checked earlier but now filtered out are dropped from it.
  return (
    <Panel as="div">
      <Table
        aria-label={caption}
        aria-rowcount={rows.length + 1}
        density={density}
        stickyHeader
        resizableColumns={false}
      >
        <TableCaption className="sr-only">{caption}</TableCaption>
        <TableHeader>
          <TableRow>
            <TableHead sticky className={`${CHECKBOX_COLUMN_CLASS} rounded-tl-panel`}>
              <Checkbox
                aria-label="Select all shown"
                checked={isAllChecked || (checkedCount > 0 && "indeterminate")}
                onCheckedChange={() => setCheckedSkus(new Set(isAllChecked ? [] : rows.map(getSku)))}
              />
            </TableHead>
            <TableHead sticky className={PRODUCT_COLUMN_CLASS} {...getSortProps("title")}>
              Product
            </TableHead>
            {columns.map(({ key, label, info, numeric, compact, sortable = true }) => (
              <TableHead
                key={key}
                hint={info}
                numeric={numeric}
                priority={compact && "low"}
                data-folded={compact && ""}
                {...(sortable && getSortProps(key))}
              >
                {label}
              </TableHead>
            ))}
            <TableHead sticky="end" className="rounded-tr-panel">
              <span className="sr-only">Actions</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableRows
          rows={rows}
          rowKey={getSku}
          selection="multi"
          selected={checkedSkus}
          onSelectionChange={setCheckedSkus}
          onRowOpen={toggleDetails}
        >
          {(row, rowProps, onCheck) => (
            <StockRow
              {...rowProps}
              row={row}
              columns={columns}
              density={density}
              isChecked={checkedSkus.has(row.seller_sku)}
              isSelected={row.seller_sku === selectedSku}
              onCheck={onCheck}
              onToggleDetails={toggleDetails}
              onOpen={selectSku}
              onHide={onHide}
            />
          )}
        </TableRows>
      </Table>
    </Panel>
  );
}

/**
 * The inherited row element props end up on the table row itself, after the props named here have
 * been taken out.
 */
interface StockRowProps extends RowElementProps, Pick<StockTableProps, "columns" | "onHide"> {
  row: InventoryRow;
  density: TableDensity;
  /**
   * Passed as a plain flag and not as the set of checked SKUs, so that checking one row changes
   * the props of that row only.
   */
  isChecked: boolean;
  isSelected: boolean;
  /**
   * Receives the click itself because the Shift key matters to the selection.
   */
  onCheck: (click: { shiftKey: boolean }) => void;
  onToggleDetails: (row: InventoryRow) => void;
  /**
   * Takes a SKU and opens it, for the "Show details" menu entry. `onToggleDetails` closes a row
   * that is already open.
   */
  onOpen: (sku: string) => void;
}

/** Keeps `onCheck` stable, so that a row only rerenders when its own data changes. */
const StockRow = ({ onCheck, ...props }: StockRowProps) => (
  <StockRowContent {...props} onCheck={useLatestCallback(onCheck)} />
);

/**
 * `memo` compares props by reference, so a single callback recreated on each render would defeat
 * it for all rows.
 */
const StockRowContent = memo((props: StockRowProps) => {
  const {
    row,
    columns,
    density,
    isChecked,
    isSelected,
    onCheck,
    onToggleDetails,
    onOpen,
    onHide,
    ...rowProps
  } = props;
  const formatMoney = useMoneyFormatter();
  // Columns without `compact` contribute undefined. A row with 12 available and 3 inbound
  // contributes "12 available" and "3 inbound", among others.
  const foldedText = joinWithDots(
    ...columns.map(({ compact: getCompactText }) => getCompactText?.(row, formatMoney)),
  );
  // ARIA row numbers start at 1 and the header takes the first, so the row with index 0 becomes 2.
  // With 5 rows the last one is 6, which matches the table's row count. The button stretched over
  // the product cell gives keyboard users the details toggle, and the content comes after it with
  // `relative` so that it is painted on top.
  return (
    <RowActions actions={createStockRowActions(row, onOpen, onHide)}>
      <TableRow
        {...rowProps}
        aria-rowindex={rowProps["data-row-index"] + 2}
        aria-current={isSelected || undefined}
        className={row.hidden ? "cursor-pointer opacity-60" : "cursor-pointer"}
      >
        <TableCell sticky className={CHECKBOX_COLUMN_CLASS} data-row-controls>
          <Checkbox
            data-by-key
            aria-label={`Select ${row.seller_sku}`}
            checked={isChecked}
            onClick={onCheck}
          />
        </TableCell>
        <TableCell sticky className={PRODUCT_COLUMN_CLASS}>
          <button
            type="button"
            data-by-key
            aria-label={`Show details for ${row.seller_sku}`}
            aria-pressed={isSelected}
            className="absolute inset-1 rounded-tag"
            onClick={() => onToggleDetails(row)}
          />
          <div className="relative flex items-center gap-2.5">
            <ProductCell row={row} foldedText={foldedText} density={density} />
          </div>
        </TableCell>
        {columns.map(({ key, numeric, compact, render }) => (
          <TableCell key={key} numeric={numeric} priority={compact && "low"}>
            {render(row)}
          </TableCell>
        ))}
        <TableCell sticky="end" data-actions className="py-0 pl-0" data-row-controls>
          <RowButtons />
        </TableCell>
      </TableRow>
    </RowActions>
  );
});
