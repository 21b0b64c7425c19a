import { memo } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { dotted } from "#shared/format.ts";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { type TableDensity, useResolvedDensity } from "#ui/table/density.ts";
import { RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import type { RowMarks } from "#ui/table/rows-in-view.tsx";
import { Table, TableCaption, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { toggleSort } from "../data/rows.ts";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { ProductCell } from "./cells.tsx";
import type { StockColumn } from "./columns.tsx";
import { stockRowMenu } from "./row-menu.tsx";
import type { StockTableState } from "./use-stock-table.ts";

export const skuOf = (row: { seller_sku: string }) => row.seller_sku;

/** This width has to match the `left-10` of the product column. */
const CHECK_COLUMN = "w-10 min-w-10 pr-0 pl-4";
const PRODUCT_COLUMN = "left-10 w-full min-w-56 max-w-0 @max-4xl/table:in-data-snug:min-w-40";

interface StockTableProps {
  /** Already filtered and sorted. */
  rows: readonly InventoryRow[];
  columns: readonly StockColumn[];
  caption: string;
  state: StockTableState;
  onHide: InventoryMutations["hide"]["run"];
}

export function StockTable({ rows, columns, caption, state, onHide }: StockTableProps) {
  const { sort, setSort, selected, select, checked, setChecked } = state;
  const density = useResolvedDensity(true);
  const checkedCount = rows.filter((row) => checked.has(row.seller_sku)).length;
  const isAllChecked = rows.length > 0 && checkedCount === rows.length;
  const choose = useLatestCallback(({ seller_sku }: InventoryRow) =>
    select(seller_sku === selected ? null : seller_sku),
  );
  const sorting = (key: keyof InventoryRow) => ({
    sort: sort.key === key ? sort.dir : null,
    onSort: () => setSort(toggleSort(sort, key)),
  });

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
            <TableHead sticky className={`${CHECK_COLUMN} rounded-tl-panel`}>
              <Checkbox
                aria-label="Select all shown"
                checked={isAllChecked || (checkedCount > 0 && "indeterminate")}
                onCheckedChange={() => setChecked(new Set(isAllChecked ? [] : rows.map(skuOf)))}
              />
            </TableHead>
            <TableHead sticky className={PRODUCT_COLUMN} {...sorting("title")}>
              Product
            </TableHead>
            {columns.map(({ key, label, info, numeric, compact, sortable = true }) => (
              <TableHead
                key={key}
                hint={info}
                numeric={numeric}
                priority={compact && "low"}
                data-folded={compact && ""}
                {...(sortable && sorting(key))}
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
          rowKey={skuOf}
          selection="multi"
          selected={checked}
          onSelectionChange={setChecked}
          onRowOpen={choose}
        >
          {(row, marks, onCheck) => (
            <StockRow
              {...marks}
              row={row}
              columns={columns}
              density={density}
              isChecked={checked.has(row.seller_sku)}
              isSelected={row.seller_sku === selected}
              onCheck={onCheck}
              onChoose={choose}
              onOpen={select}
              onHide={onHide}
            />
          )}
        </TableRows>
      </Table>
    </Panel>
  );
}

interface StockRowProps extends RowMarks, Pick<StockTableProps, "columns" | "onHide"> {
  row: InventoryRow;
  density: TableDensity;
  isChecked: boolean;
  isSelected: boolean;
  onCheck: (click: { shiftKey: boolean }) => void;
  onChoose: (row: InventoryRow) => void;
  onOpen: (sku: string) => void;
}

/** Keeps `onCheck` stable, so that a row only rerenders when its own data changes. */
const StockRow = ({ onCheck, ...props }: StockRowProps) => (
  <DrawnRow {...props} onCheck={useLatestCallback(onCheck)} />
);

const DrawnRow = memo((props: StockRowProps) => {
  const { row, columns, density, isChecked, isSelected, onCheck, onChoose, onOpen, onHide, ...marks } = props;
  const money = useMoneyFormatter();
  const folded = dotted(...columns.map(({ compact }) => compact?.(row, money)));
  return (
    <RowActions actions={stockRowMenu(row, onOpen, onHide)}>
      <TableRow
        {...marks}
        aria-rowindex={marks["data-row-index"] + 2}
        aria-current={isSelected || undefined}
        className={row.hidden ? "cursor-pointer opacity-60" : "cursor-pointer"}
      >
        <TableCell sticky className={CHECK_COLUMN} data-row-controls>
          <Checkbox
            data-by-key
            aria-label={`Select ${row.seller_sku}`}
            checked={isChecked}
            onClick={onCheck}
          />
        </TableCell>
        <TableCell sticky className={PRODUCT_COLUMN}>
          <button
            type="button"
            data-by-key
            aria-label={`Show details for ${row.seller_sku}`}
            aria-pressed={isSelected}
            className="absolute inset-1 rounded-tag"
            onClick={() => onChoose(row)}
          />
          <div className="relative flex items-center gap-2.5">
            <ProductCell row={row} folded={folded} density={density} />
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
