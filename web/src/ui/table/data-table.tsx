/*
 * Renders a list as a table together with its toolbar, bulk action bar, refresh indicator, footer,
 * pager and a live region for the selection. `DataTableView` calls `useDataTable` once and hands
 * the result down to the parts, together with the original props. `getContent` then reduces the
 * loading, error and row state to one of four kinds of content. That kind decides what the body
 * shows, and whether the sort direction, footer and pager appear. Selection and expansion are
 * looked up by row key, while focus goes by the row's position on the page.
 */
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
  /**
   * Also the React key of the footer row, so no two totals rows may share a label.
   */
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
  /**
   * Names the table for screen readers. The caption element stays visually hidden unless
   * `showCaption` is set.
   */
  caption?: string;
  showCaption?: boolean;
  selectPageLabel?: string;
  /** Called by the checkbox in the header. By default, the checkbox selects or clears only the rows on this page. */
  onSelectPage?: (on: boolean) => void;
  /**
   * Shows placeholder rows even if `rows` has data, and hides the pager and the refresh indicator.
   */
  loading?: boolean;
  /** Whether newer data is loading while the current rows stay visible. */
  refetching?: boolean;
  /**
   * Any truthy value replaces the rows with an error message, unless the table counts as loading.
   */
  error?: unknown;
  /** Names the data in the error message, such as "your leads". */
  dataName?: string;
  onRetry?: () => void;
  /** Whether filters are active. If so, an empty table says that nothing matches. */
  filtered?: boolean;
  onClearFilters?: () => void;
  /**
   * `noMatches` replaces the default text for an empty filtered table, including its "Clear
   * filters" button. `firstRun` applies only without filters, and takes the place of the toolbar,
   * the card and the whole table.
   */
  empty?: { noMatches?: ReactNode; firstRun?: ReactNode };
  toolbar?: ReactNode;
  note?: ReactNode;
  footer?: ReactNode;
  totals?: TableTotalsRow[];
  /**
   * Receives the selected rows that are present in `rows`. The count in the bar comes from the
   * selected keys instead.
   */
  bulkActions?: (rows: Row[]) => ReactNode;
  bulkLabel?: string;
  bulkNote?: ReactNode;
  /**
   * The table sits in a card unless this is "none", so leaving it out means "panel".
   */
  frame?: "panel" | "none";
  className?: string;
}

/**
 * The table for lists, with sorting, selection, paging and adjustable columns. Use `PlainTable` for a few
 * rows that are only read. Each `id` has its own saved settings, selection and page.
 */
export const DataTable = <Row,>(props: DataTableProps<Row>) => <DataTableView key={props.id} {...props} />;

/**
 * Kept apart from `DataTable` so that the `key` there can remount it. A new `id` then discards all
 * hook state below, instead of carrying it over to another list.
 */
function DataTableView<Row>(props: DataTableProps<Row>) {
  const { id, noun = "row", caption } = props;
  const table = useDataTable(props);
  const { pageRows, selected } = table;
  const focus = useRowFocus(table, props);
  // Kept as one comma-separated string, because React compares state by value for strings.
  // Reporting the same columns again therefore causes no further update, which a new array would.
  const [overflowingColumnIds, setOverflowingColumnIds] = useState("");
  const view = useTableView(table, overflowingColumnIds.split(","));

  const content = getContent(props, table);
  // Holds the node itself or something falsy, so it works both as a condition and as the content
  // below. With filters active it stays falsy, because the user still needs the toolbar and table
  // to change them.
  const firstRun = content === "empty" && !props.filtered && props.empty?.firstRun;
  const hasBulkBar = table.multi && props.bulkActions !== undefined && selected.size > 0;
  const isPanel = props.frame !== "none" && !firstRun;
  const parts = { ...props, table, noun };
  // Turns a final "y" after a consonant into "ie" before adding the "s": "company" becomes
  // "companies", while "day" becomes "days" and "lead" becomes "leads".
  const pluralNoun = `${noun.replace(/(?<=[^aeiou])y$/, "ie")}s`;

  // The bulk action bar disappears once nothing is selected, and the button that was just pressed
  // goes with it. Moving focus to the current row keeps keyboard users in the table, and
  // `shouldScroll: false` keeps the page where it is.
  function clearSelection() {
    table.clearSelection();
    focus.focusRow(table.focusedIndex, { shouldScroll: false });
  }

  return (
    <TableViewContext value={view}>
      <div
        data-slot="data-table"
        data-table-id={id}
        data-density={table.density}
        data-scroll-anchor=""
        className={mergeClasses("grid min-w-0 grid-cols-1 gap-3", props.className)}
      >
        {!firstRun && <ListToolbar covered={hasBulkBar}>{props.toolbar}</ListToolbar>}
        {hasBulkBar && <SelectionBar {...parts} onClear={clearSelection} />}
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
          {props.refetching && !props.loading && (
            <div role="progressbar" aria-label={`Refreshing ${pluralNoun}`} data-slot="table-refreshing" />
          )}
          {firstRun || (
            <Table
              aria-label={caption}
              density={table.density}
              stickyHeader
              onColumnsHidden={setOverflowingColumnIds}
              aria-busy={content === "loading" || undefined}
              aria-rowcount={pageRows.length > MAX_RENDERED_ROWS ? pageRows.length + 1 : undefined}
            >
              {caption && (
                <TableCaption className={props.showCaption ? undefined : "sr-only"}>{caption}</TableCaption>
              )}
              <DataTableHead {...parts} showsSort={content !== "loading"} />
              <TableBody {...focus.bodyProps}>
                <BodyContent {...parts} content={content} />
              </TableBody>
              {(content === "rows" || content === "error") && <DataTableFooter {...parts} />}
            </Table>
          )}
        </div>

        {content !== "loading" && <DataTablePager {...parts} />}
        <SelectionAnnouncement size={selected.size} noun={noun} />
      </div>
    </TableViewContext>
  );
}

type Content = "loading" | "error" | "empty" | "rows";

/**
 * Picks the content in order of precedence: loading wins over an error, and an error wins over
 * rows that are already there.
 */
function getContent<Row>(
  { loading, refetching, error }: DataTableProps<Row>,
  { pageRows, page, pastEnd }: TableState<Row>,
): Content {
  const isEmpty = pageRows.length === 0;
  // An empty page doesn't prove that the list is empty. If the page lies past the end, or a
  // refetch is running for a list with a total above 0, placeholders show instead of a brief "No
  // leads yet."
  const expectsRows = pastEnd || (refetching && page.total > 0);
  if (loading || (isEmpty && expectsRows)) return "loading";
  if (error) return "error";
  return isEmpty ? "empty" : "rows";
}

/**
 * Builds the column list for the view options from all columns, including hidden ones, so that
 * these can be switched on again.
 */
function useTableView<Row>(table: TableState<Row>, overflowingColumnIds: string[]): TableView {
  const { density, setDensity, toggleColumn, moveColumn, resetColumns } = table;
  const columns = table.allColumns.map((column, position) => {
    // Depends on the position, because the first column can only be hidden if it says so itself. A
    // column that can't be hidden counts as visible even if its id was saved as hidden, which is
    // the rule that `orderColumns` follows too. `visible` reflects the user's choice, while `fits`
    // reflects what the table reported about its width.
    const hideable = isColumnHideable(column, position);
    return {
      id: column.id,
      label: columnLabel(column),
      hideable,
      visible: !hideable || !table.hidden.includes(column.id),
      fits: !overflowingColumnIds.includes(column.id),
    };
  });
  return { density, columns, setDensity, toggleColumn, moveColumn, resetColumns };
}

/**
 * The props that the parts share. `noun` is required here, because `DataTableView` has already
 * filled in the default.
 */
interface PartProps<Row> extends DataTableProps<Row> {
  table: TableState<Row>;
  noun: string;
}

function SelectionBar<Row>({ table, noun, onClear, ...props }: PartProps<Row> & { onClear: () => void }) {
  // Filtering `rows` gives the actions their rows in list order, not in the order in which the
  // user selected them.
  const selectedRows = props.rows.filter((row) => table.selected.has(props.rowKey(row)));
  return (
    <BulkActionBar
      label={props.bulkLabel}
      count={table.selected.size}
      noun={noun}
      total={table.serverPaging ? undefined : table.rows.length}
      onSelectAll={table.serverPaging ? undefined : table.selectAll}
      onClear={onClear}
      note={props.bulkNote}
    >
      {props.bulkActions?.(selectedRows)}
    </BulkActionBar>
  );
}

/**
 * The default for `onSelectPage` reads `table`, so `table` has to stay ahead of it in this
 * pattern. The header checkbox is mixed if only some rows on the page are selected, and any new
 * value other than `true` clears the page.
 */
function DataTableHead<Row>({
  table,
  noun,
  showsSort,
  expandable,
  selectPageLabel,
  onSelectPage = table.selectPage,
}: PartProps<Row> & { showsSort: boolean }) {
  // Leads from the header to the enclosing table element, whose column widths are reset below.
  const headerRef = useRef<HTMLTableSectionElement>(null);
  // Joined into a string so that the effect compares ids by value. A new array with the same
  // columns keeps the user's widths, while adding, hiding or reordering a column resets them. The
  // layout effect runs before the browser paints, so the old widths don't flash up with the new
  // columns.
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
              disabled={table.pageRows.length === 0}
              aria-label={selectPageLabel ?? `Select every ${noun} on this page`}
              onCheckedChange={(checked) => onSelectPage(checked === true)}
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

/**
 * Must match the extra header cells in `DataTableHead`, one for details and one for the checkbox.
 * Otherwise, placeholders and totals would end up under the wrong columns.
 */
const countLeadingCells = <Row,>({ table, expandable }: PartProps<Row>) =>
  (expandable ? 1 : 0) + (table.multi ? 1 : 0);

function BodyContent<Row>({ content, ...props }: PartProps<Row> & { content: Content }) {
  const { columns } = props.table;
  const leadingCount = countLeadingCells(props);
  // Makes a message span the full table. With 5 columns, a details button and a checkbox, that is
  // 7 cells.
  const colSpan = columns.length + leadingCount;
  switch (content) {
    case "loading":
      return <PlaceholderRows columns={columns} leadingCount={leadingCount} />;
    case "error":
      return (
        <MessageRow span={colSpan}>
          <ErrorState
            dataName={props.dataName ?? `the ${props.noun}s`}
            error={props.error}
            onRetry={props.onRetry}
          />
        </MessageRow>
      );
    case "empty":
      return (
        <MessageRow span={colSpan} centered>
          <EmptyMessage {...props} />
        </MessageRow>
      );
    case "rows":
      return <DataRows {...props} />;
  }
}

/**
 * Without filters, this text only appears if there is no `firstRun` content, because that replaces
 * the table altogether.
 */
function EmptyMessage<Row>({ noun, filtered, empty, onClearFilters }: PartProps<Row>) {
  if (!filtered) return <>No {noun}s yet.</>;
  return (
    empty?.noMatches ?? (
      <>
        No {noun}s match these filters.{" "}
        {onClearFilters && (
          <Button type="button" variant="link" onClick={() => onClearFilters()}>
            Clear filters
          </Button>
        )}
      </>
    )
  );
}

function DataRows<Row>({ table, ...props }: PartProps<Row>) {
  const toggle = useLatestCallback(table.clickCheckbox);
  // Passes on only the key, so further arguments from a row don't reach `toggleExpanded`.
  const expand = useLatestCallback((key: string) => table.toggleExpanded(key));

  return (
    <RowsInView as="tr" rows={table.pageRows} rowKey={props.rowKey} alwaysRender={table.focusedIndex}>
      {(row, { "data-row-index": index }) => {
        // Relies on `pageKeys` running parallel to `pageRows`, so that the key at an index belongs
        // to the row at that index. Selection and expansion are both looked up by this key.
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

/**
 * The position is good enough as a key here, because the cells are identical and hold no state.
 */
const EmptyCells = ({ count }: { count: number }) =>
  [...Array(count).keys()].map((cell) => <TableCell key={cell} />);

interface ColumnsProps<Row> {
  columns: readonly DataTableColumn<Row>[];
  /** The number of cells before the columns, for the details button and the checkbox. */
  leadingCount: number;
}

/**
 * Shows eight rows of grey bars. They are hidden from screen readers, which get `aria-busy` on the
 * table instead. In a column with a set width, the bar takes 60% of it but at least 24 pixels: a
 * width of 100 gives 60, and a width of 30 gives 24 rather than 18.
 */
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
  /**
   * Has to include the cells before the columns, or the message would stop short of the table's
   * edge.
   */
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

/**
 * Renders nothing without totals or a custom footer, so no empty footer is left behind. `footer`
 * goes next to the totals rows, so it has to consist of table rows too.
 */
function DataTableFooter<Row>({ totals = [], footer, ...props }: PartProps<Row>) {
  if (totals.length === 0 && !footer) return null;
  return (
    <TableFooter>
      {totals.map((row) => (
        <TotalsRow
          key={row.label}
          row={row}
          columns={props.table.columns}
          leadingCount={countLeadingCells(props)}
        />
      ))}
      {footer}
    </TableFooter>
  );
}

function TotalsRow<Row>({ row, columns, leadingCount }: ColumnsProps<Row> & { row: TableTotalsRow }) {
  // The label takes the first column without a total. With the columns name, price and stock, and
  // totals for the last two, it appears under name. Only `undefined` counts as missing: a null
  // total leaves its cell empty and doesn't attract the label. If each column has a total, the
  // label isn't shown.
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

function DataTablePager<Row>({ table, noun, pagination }: PartProps<Row>) {
  const { page, serverPaging } = table;
  if (!pagination || page.total === 0) return null;
  // The pager is left out only if no choice of page size could make a difference. 20 rows at size
  // 50 need no pager, but 40 rows do, because size 25 would split them into two pages. With "all",
  // it stays so that the user can switch back.
  const fitsSmallestPage = page.total <= Math.min(...PAGE_SIZES);
  if (page.pages === 1 && page.pageSize !== "all" && fitsSmallestPage) return null;
  // With server paging, the page has to load rows for the new size, so the size menu needs an
  // `onPageSize` handler. `pagination` set to just `true` isn't enough then.
  const canSize = !serverPaging || (typeof pagination === "object" && pagination.onPageSize !== undefined);
  return (
    <TablePagination
      info={page}
      noun={noun}
      canSize={canSize}
      onPage={table.setPage}
      onSize={table.setPageSize}
    />
  );
}

/**
 * The region is present from the start and begins without text, so a selection that exists on the
 * first render isn't announced. Only later changes in size are.
 */
function SelectionAnnouncement({ size, noun }: { size: number; noun: string }) {
  const [announcement, setAnnouncement] = useState({ size, text: "" });
  // Updates state during rendering, so React renders again with the new text before it shows
  // anything. The comparison is what ends this: without it, the component would render forever.
  if (announcement.size !== size) setAnnouncement({ size, text: selectionAnnouncement(size, noun) });
  return (
    <div aria-live="polite" className="sr-only">
      {announcement.text}
    </div>
  );
}
