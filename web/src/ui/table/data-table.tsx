import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { Button } from "../controls/button.tsx";
import { Checkbox } from "../controls/checkbox.tsx";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { mergeClasses } from "../merge-classes.ts";
import { CARD_STYLE } from "../page/surface.tsx";
import { Skeleton } from "../status/skeleton.tsx";
import { ErrorState } from "../status/states.tsx";
import { BulkActionBar, ListToolbar } from "./bulk-action-bar.tsx";
import { resetColumnWidths } from "./column-widths.ts";
import { DataTableRow, getAlignClass, getCellProps, type RowOptions } from "./data-table-row.tsx";
import {
  columnAlign,
  columnLabel,
  type DataTableColumn,
  isColumnHideable,
  PAGE_SIZES,
  selectionAnnouncement,
} from "./model.ts";
import { MAX_RENDERED_ROWS, RowsInView } from "./rows-in-view.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from "./table.tsx";
import { TablePagination } from "./table-pagination.tsx";
import { type TableView, TableViewContext } from "./table-view-options.tsx";
import { type TableState, type TableStateInputs, useDataTable } from "./use-data-table.ts";
import { type RowHandlers, useRowFocus } from "./use-row-focus.ts";

export interface TableTotalsRow {
  label: string;
  /** The totals by column id. */
  values: Record<string, ReactNode>;
}

export interface DataTableProps<Row>
  extends TableStateInputs<Row>,
    RowOptions<Row>,
    Omit<RowHandlers<Row>, "expandable"> {
  /** The word for one row, such as "lead". An "s" is added for the plural. */
  noun?: string;
  caption?: string;
  showCaption?: boolean;
  selectPageLabel?: string;
  /** Called by the checkbox in the header. By default, the checkbox selects or clears only the rows on this page. */
  onSelectPage?: (on: boolean) => void;
  loading?: boolean;
  /** Whether newer data is loading while the current rows stay visible. */
  refetching?: boolean;
  error?: unknown;
  /** Names the data in the error message, such as "your leads". */
  dataName?: string;
  onRetry?: () => void;
  /** Whether filters are active. If so, an empty table says that nothing matches. */
  filtered?: boolean;
  onClearFilters?: () => void;
  empty?: { noMatches?: ReactNode; firstRun?: ReactNode };
  toolbar?: ReactNode;
  note?: ReactNode;
  footer?: ReactNode;
  totals?: TableTotalsRow[];
  bulkActions?: (rows: Row[]) => ReactNode;
  bulkLabel?: string;
  bulkNote?: ReactNode;
  frame?: "panel" | "none";
  className?: string;
}

/**
 * The table for lists, with sorting, selection, paging and adjustable columns. Use `PlainTable` for a few
 * rows that are only read. Each `id` has its own saved settings, selection and page.
 */
export const DataTable = <Row,>(props: DataTableProps<Row>) => <DataTableView key={props.id} {...props} />;

function DataTableView<Row>(props: DataTableProps<Row>) {
  const { id, noun = "row", caption, filtered = false, refetching = false, empty, totals = [] } = props;
  const table = useDataTable(props);
  const { pageRows, page, selected, density, columns } = table;
  const focus = useRowFocus(table, props);
  const [overflowingIds, setOverflowingIds] = useState("");
  const view = useTableView(table, overflowingIds.split(","));

  const hasNoRows = pageRows.length === 0;
  const loading = props.loading || (hasNoRows && (table.pastEnd || (refetching && page.total > 0)));
  const state = loading ? "loading" : props.error ? "error" : hasNoRows ? "empty" : "rows";
  const firstRun = state === "empty" && !filtered && empty?.firstRun;
  const hasBulkBar = table.multi && props.bulkActions !== undefined && selected.size > 0;
  const hasFooter = (totals.length > 0 || props.footer) && state !== "loading" && state !== "empty";
  const hasPager =
    props.pagination &&
    !loading &&
    page.total > 0 &&
    (page.pages > 1 || page.pageSize === "all" || page.total > Math.min(...PAGE_SIZES));
  const isPanel = props.frame !== "none" && !firstRun;
  const leadingCount = (props.expandable ? 1 : 0) + (table.multi ? 1 : 0);
  const colSpan = columns.length + leadingCount;

  return (
    <TableViewContext value={view}>
      <div
        data-slot="data-table"
        data-table-id={id}
        data-density={density}
        data-scroll-anchor=""
        className={mergeClasses("grid min-w-0 grid-cols-1 gap-3", props.className)}
      >
        {!firstRun && <ListToolbar covered={hasBulkBar}>{props.toolbar}</ListToolbar>}
        {hasBulkBar && (
          <BulkActionBar
            label={props.bulkLabel}
            count={selected.size}
            noun={noun}
            total={table.serverPaging ? undefined : table.rows.length}
            onSelectAll={table.serverPaging ? undefined : table.selectAll}
            onClear={() => {
              table.clearSelection();
              focus.focusRow(table.focusedIndex, false);
            }}
            note={props.bulkNote}
          >
            {props.bulkActions?.(props.rows.filter((row) => selected.has(props.rowKey(row))))}
          </BulkActionBar>
        )}
        {props.note && <div className="text-ink-3 text-label">{props.note}</div>}

        <div
          data-slot="data-table-frame"
          data-frame={isPanel ? "panel" : "none"}
          className={mergeClasses(
            "relative",
            isPanel && CARD_STYLE,
            // Use a border, because the table would cover an inset line, and an overlay would slow down scrolling.
            isPanel &&
              "inset-ring-0 overflow-clip border border-edge in-[:is([data-slot=panel],[data-slot=surface])]:border-0",
          )}
        >
          {refetching && !props.loading && (
            <div
              role="progressbar"
              aria-label={`Refreshing ${noun.replace(/(?<=[^aeiou])y$/, "ie")}s`}
              data-slot="table-refreshing"
            />
          )}
          {firstRun || (
            <Table
              aria-label={caption}
              density={density}
              stickyHeader
              onColumnsHidden={setOverflowingIds}
              aria-busy={loading || undefined}
              aria-rowcount={pageRows.length > MAX_RENDERED_ROWS ? pageRows.length + 1 : undefined}
            >
              {caption && (
                <TableCaption className={props.showCaption ? undefined : "sr-only"}>{caption}</TableCaption>
              )}
              <DataTableHead table={table} {...props} noun={noun} showsSort={!loading} isEmpty={hasNoRows} />
              <TableBody {...focus.bodyProps}>
                {state === "loading" && <PlaceholderRows columns={columns} leadingCount={leadingCount} />}
                {state === "error" && (
                  <MessageRow span={colSpan}>
                    <ErrorState
                      dataName={props.dataName ?? `the ${noun}s`}
                      error={props.error}
                      onRetry={props.onRetry}
                    />
                  </MessageRow>
                )}
                {state === "empty" && (
                  <MessageRow span={colSpan} centered>
                    {filtered ? (
                      (empty?.noMatches ?? (
                        <>
                          No {noun}s match these filters.{" "}
                          {props.onClearFilters && (
                            <Button type="button" variant="link" onClick={() => props.onClearFilters?.()}>
                              Clear filters
                            </Button>
                          )}
                        </>
                      ))
                    ) : (
                      <>No {noun}s yet.</>
                    )}
                  </MessageRow>
                )}
                {state === "rows" && <DataRows table={table} {...props} />}
              </TableBody>
              {hasFooter && (
                <TableFooter>
                  {totals.map((row) => (
                    <TotalsRow key={row.label} row={row} columns={columns} leadingCount={leadingCount} />
                  ))}
                  {props.footer}
                </TableFooter>
              )}
            </Table>
          )}
        </div>

        {hasPager && (
          <TablePagination
            info={page}
            noun={noun}
            canSize={
              !table.serverPaging ||
              (typeof props.pagination === "object" && props.pagination.onPageSize !== undefined)
            }
            onPage={table.setPage}
            onSize={table.setPageSize}
          />
        )}
        <SelectionAnnouncement size={selected.size} noun={noun} />
      </div>
    </TableViewContext>
  );
}

function useTableView<Row>(table: TableState<Row>, overflowingIds: string[]): TableView {
  const { density, setDensity, toggleColumn, moveColumn, resetColumns } = table;
  const columns = table.allColumns.map((column, position) => {
    const hideable = isColumnHideable(column, position);
    return {
      id: column.id,
      label: columnLabel(column),
      hideable,
      visible: !hideable || !table.hidden.includes(column.id),
      fits: !overflowingIds.includes(column.id),
    };
  });
  return { density, columns, setDensity, toggleColumn, moveColumn, resetColumns };
}

interface DataTableHeadProps<Row> extends DataTableProps<Row> {
  table: TableState<Row>;
  noun: string;
  showsSort: boolean;
  isEmpty: boolean;
}

function DataTableHead<Row>({
  table,
  noun,
  showsSort,
  isEmpty,
  expandable,
  selectPageLabel,
  onSelectPage,
}: DataTableHeadProps<Row>) {
  const headerRef = useRef<HTMLTableSectionElement>(null);
  const columnIds = table.columns.map(({ id }) => id).join();
  // Reset the column widths that the user set by dragging, because they leave no space for a new column.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the columns change
  useLayoutEffect(() => resetColumnWidths(headerRef.current?.closest("table") ?? null), [columnIds]);

  return (
    <TableHeader ref={headerRef}>
      <TableRow>
        {expandable && (
          <TableHead resizable={false} className="w-0 pr-0">
            <span className="sr-only">Details</span>
          </TableHead>
        )}
        {table.multi && (
          <TableHead resizable={false} className="w-0">
            <Checkbox
              checked={table.pageSelected || (table.pageSomeSelected && "indeterminate")}
              disabled={isEmpty}
              aria-label={selectPageLabel ?? `Select every ${noun} on this page`}
              onCheckedChange={(checked) => (onSelectPage ?? table.selectPage)(checked === true)}
            />
          </TableHead>
        )}
        {table.columns.map((column) => (
          <TableHead
            key={column.id}
            data-column={column.id}
            {...getCellProps(column)}
            numeric={columnAlign(column) === "end"}
            title={typeof column.header === "string" ? column.header : columnLabel(column)}
            sort={showsSort && table.sort?.id === column.id ? table.sort.dir : null}
            resizable={column.resizable}
            onSort={column.sortable ? () => table.toggleSort(column.id) : undefined}
            className={mergeClasses(getAlignClass(column), column.headerClassName)}
          >
            {column.actions ? <span className="sr-only">{columnLabel(column)}</span> : column.header}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
  );
}

function DataRows<Row>({ table, ...props }: DataTableProps<Row> & { table: TableState<Row> }) {
  const toggle = useLatestCallback(table.clickCheckbox);
  const expand = useLatestCallback((key: string) => table.toggleExpanded(key));

  return (
    <RowsInView as="tr" rows={table.pageRows} rowKey={props.rowKey} alwaysRender={table.focusedIndex}>
      {(row, { "data-row-index": index }) => {
        const key = table.pageKeys[index]!;
        return (
          <DataTableRow
            row={row}
            id={key}
            index={index}
            columns={table.columns}
            selectable={table.multi}
            selected={table.multi && table.selected.has(key)}
            expanded={table.expanded.has(key)}
            focusedId={table.getFocusedId(index)}
            isNumbered={table.pageRows.length > MAX_RENDERED_ROWS}
            canOpen={props.onRowOpen !== undefined}
            label={props.rowLabel?.(row) ?? key}
            expandable={props.expandable}
            rowProps={props.rowProps}
            className={props.rowClassName?.(row)}
            rowActions={props.rowActions}
            rowWrapper={props.rowWrapper}
            onToggle={toggle}
            onExpand={expand}
          />
        );
      }}
    </RowsInView>
  );
}

const EmptyCells = ({ count }: { count: number }) =>
  [...Array(count).keys()].map((cell) => <TableCell key={cell} />);

interface ColumnsProps<Row> {
  columns: readonly DataTableColumn<Row>[];
  /** The number of cells before the columns, for the details button and the checkbox. */
  leadingCount: number;
}

const PlaceholderRows = <Row,>({ columns, leadingCount }: ColumnsProps<Row>) =>
  [...Array(8).keys()].map((row) => (
    <TableRow key={row} data-slot="data-table-placeholder" aria-hidden="true">
      <EmptyCells count={leadingCount} />
      {columns.map((column) => (
        // Use the same classes as the real cells, so that the columns don't move when the data arrives.
        <TableCell key={column.id} {...getCellProps(column)} className={column.className}>
          <Skeleton
            className={mergeClasses("h-3", column.numeric ? "ml-auto w-12" : "w-3/4")}
            style={column.width === undefined ? undefined : { width: Math.max(24, 0.6 * column.width) }}
          />
        </TableCell>
      ))}
    </TableRow>
  ));

const MessageRow = ({
  span,
  centered,
  children,
}: {
  span: number;
  centered?: boolean;
  children: ReactNode;
}) => (
  <tr>
    <TableCell
      colSpan={span}
      className={mergeClasses(
        "whitespace-normal px-panel text-copy text-ink-2",
        centered ? "h-40 text-center" : "py-panel",
      )}
    >
      {/* Keeps the message as wide as the visible part of a table that scrolls sideways. */}
      <div className="sticky left-panel max-w-[calc(100cqw-2*var(--pad-panel))]">{children}</div>
    </TableCell>
  </tr>
);

function TotalsRow<Row>({ row, columns, leadingCount }: ColumnsProps<Row> & { row: TableTotalsRow }) {
  const labelColumn = columns.find(({ id }) => row.values[id] === undefined);
  return (
    <tr>
      <EmptyCells count={leadingCount} />
      {columns.map((column) => (
        <TableCell key={column.id} {...getCellProps(column)} className={getAlignClass(column)}>
          {column === labelColumn ? <span className="text-ink-3">{row.label}</span> : row.values[column.id]}
        </TableCell>
      ))}
    </tr>
  );
}

function SelectionAnnouncement({ size, noun }: { size: number; noun: string }) {
  const [announcement, setAnnouncement] = useState({ size, text: "" });
  if (announcement.size !== size) setAnnouncement({ size, text: selectionAnnouncement(size, noun) });
  return (
    <div aria-live="polite" className="sr-only">
      {announcement.text}
    </div>
  );
}
