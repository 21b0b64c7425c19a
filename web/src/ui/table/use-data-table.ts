/*
 * Combines a table's saved settings, the props from the page and the user's changes into the state
 * that the table renders. Rows pass through in a fixed order: they are sorted first, then cut to
 * the open page, and only that page goes to the row state for focus and selection. Saved settings
 * are read on the first render and serve as starting values, while changes to columns, sort and
 * density are written back under the table's `id`. For sort and visible columns, a value from the
 * page wins over the local one, and the setters then leave local state alone.
 */
import { useMemo, useRef, useState } from "react";
import { type TableDensity, useResolvedDensity } from "./density.ts";
import {
  type DataTableColumn,
  DEFAULT_PAGE_SIZE,
  defaultHiddenColumns,
  MAX_ROWS_ON_ONE_PAGE,
  nextSort,
  orderColumns,
  PAGE_SIZES,
  type PageSize,
  pageRange,
  sortRows,
  swapColumn,
  type TableSort,
} from "./model.ts";
import { readTablePrefs, type TablePrefs, writeTablePrefs } from "./preferences.ts";
import { useLastPageFallback } from "./use-last-page-fallback.ts";
import { type SelectionInputs, useRowState } from "./use-row-state.ts";

export interface TablePagination {
  page?: number;
  /**
   * Unlike `page`, this doesn't lock the value. It sets the size at the start and whenever it
   * changes, but a size that the user picks applies even if the parent keeps passing the old one.
   */
  pageSize?: PageSize;
  /** The number of rows on all pages. If given, the server does the paging, and `rows` is a single page. */
  total?: number;
  onPage?: (index: number) => void;
  onPageSize?: (size: PageSize) => void;
}

/**
 * The options of a `DataTable`. If the page passes a value such as `sort`, the page controls it, and the table only
 * reports changes.
 */
export interface TableStateInputs<Row> extends SelectionInputs<Row> {
  /** The key for the table's saved settings. */
  id: string;
  columns: readonly DataTableColumn<Row>[];
  sort?: TableSort | null;
  onSortChange?: (sort: TableSort | null) => void;
  defaultSort?: TableSort;
  /** Whether the rows' original order is meaningful. If so, a third click on a header restores it. */
  naturalOrder?: boolean;
  /** Whether the page sorts the rows, usually by asking the service. Otherwise, the table does. */
  manualSort?: boolean;
  visibleColumns?: readonly string[];
  onVisibleColumnsChange?: (ids: string[]) => void;
  density?: TableDensity;
  /** Pass false to use the default row height of plain tables. */
  dataTable?: boolean;
  /**
   * If left out, all rows are shown without a limit. "all" also starts with every row, but is
   * split into pages above `MAX_ROWS_ON_ONE_PAGE`.
   */
  pagination?: "all" | TablePagination;
}

export type TableState<Row> = ReturnType<typeof useDataTable<Row>>;

/** Manages the state of a `DataTable`: columns, sort, density, paging and selection. */
export function useDataTable<Row>(inputs: TableStateInputs<Row>) {
  const [savedPrefs] = useState(() => readTablePrefs(inputs.id, getIds(inputs.columns)));
  const columnState = useColumns(inputs, savedPrefs);
  const sortState = useSort(inputs, savedPrefs);
  const densityState = useDensity(inputs, savedPrefs);
  const pagingState = usePaging(inputs.pagination, sortState.rows);
  const rowState = useRowState(inputs, pagingState.pageRows);

  return {
    ...columnState,
    ...sortState,
    ...densityState,
    ...pagingState,
    ...rowState,
    // Covers the rows of all pages, not just the open one. With server paging, `rows` holds a
    // single page, so only that page is selected.
    selectAll: () => rowState.setSelected(new Set(sortState.rows.map(inputs.rowKey))),
  };
}

const getIds = (columns: readonly { id: string }[]) => columns.map(({ id }) => id);

function useColumns<Row>(inputs: TableStateInputs<Row>, savedPrefs: TablePrefs) {
  const { id: tableId, columns: declaredColumns, visibleColumns } = inputs;
  const [localHidden, setLocalHidden] = useState(
    () => savedPrefs.hidden ?? defaultHiddenColumns(declaredColumns),
  );
  const [order, setOrder] = useState(savedPrefs.order);
  // Turns the page's list of visible columns into a list of hidden ones. With columns a, b and c,
  // of which a and c are visible, the result is b.
  const hidden = useMemo(
    () =>
      visibleColumns ? getIds(declaredColumns).filter((id) => !visibleColumns.includes(id)) : localHidden,
    [declaredColumns, visibleColumns, localHidden],
  );
  // The empty list means that nothing is hidden here, because the view menu also has to offer the
  // hidden columns.
  const allColumns = useMemo(() => orderColumns(declaredColumns, order, []), [declaredColumns, order]);
  const columns = useMemo(
    () => orderColumns(declaredColumns, order, hidden),
    [declaredColumns, order, hidden],
  );

  // Saves the hidden ids but reports the visible ones, in declared order. If the page controls the
  // columns, the change only shows once it passes a new `visibleColumns`.
  function changeHidden(next: string[]): void {
    if (!visibleColumns) setLocalHidden(next);
    writeTablePrefs(tableId, { hidden: next });
    inputs.onVisibleColumnsChange?.(getIds(declaredColumns).filter((id) => !next.includes(id)));
  }
  function changeOrder(next: string[] | undefined): void {
    setOrder(next);
    writeTablePrefs(tableId, { order: next });
  }

  return {
    columns,
    allColumns,
    hidden,
    toggleColumn(id: string, visible: boolean) {
      // Removing the id first keeps it from being listed twice if an already hidden column is
      // hidden again.
      const otherIds = hidden.filter((other) => other !== id);
      changeHidden(visible ? otherIds : [...otherIds, id]);
    },
    moveColumn: (id: string, step: 1 | -1) => changeOrder(swapColumn(getIds(allColumns), id, step)),
    resetColumns() {
      changeOrder(undefined);
      changeHidden(defaultHiddenColumns(declaredColumns));
    },
  };
}

function useSort<Row>(inputs: TableStateInputs<Row>, savedPrefs: TablePrefs) {
  // Undefined means that no sort was saved, so the default applies. A saved null means that the
  // user turned sorting off, and it must win over `defaultSort`.
  const [localSort, setLocalSort] = useState(
    savedPrefs.sort === undefined ? (inputs.defaultSort ?? null) : savedPrefs.sort,
  );
  // Compares with undefined instead of using `??`, because null from the page is a controlled
  // value that means "not sorted".
  const sort = inputs.sort === undefined ? localSort : inputs.sort;
  // With `manualSort`, the chosen sort isn't applied here, but it is still returned below for the
  // headers to show.
  const rows = useSortedRows(inputs.rows, inputs.columns, inputs.manualSort ? null : sort);

  function setSort(next: TableSort | null): void {
    if (inputs.sort === undefined) setLocalSort(next);
    writeTablePrefs(inputs.id, { sort: next });
    inputs.onSortChange?.(next);
  }

  return {
    rows,
    sort,
    setSort,
    toggleSort: (columnId: string) => setSort(nextSort(sort, columnId, inputs.naturalOrder ?? false)),
  };
}

function useDensity<Row>(inputs: TableStateInputs<Row>, savedPrefs: TablePrefs) {
  const [localDensity, setLocalDensity] = useState(savedPrefs.density);
  const resolvedDensity = useResolvedDensity(inputs.dataTable ?? true);
  // The page's value comes first, then the user's choice, then the resolved default.
  return {
    density: inputs.density ?? localDensity ?? resolvedDensity,
    setDensity(next: TableDensity) {
      setLocalDensity(next);
      writeTablePrefs(inputs.id, { density: next });
    },
  };
}

function usePaging<Row>(pagination: TableStateInputs<Row>["pagination"], rows: Row[]) {
  const paging: TablePagination = typeof pagination === "object" ? pagination : {};
  const [localPage, setLocalPage] = useState(0);
  const [localPageSize, setLocalPageSize] = useState<PageSize>(() =>
    pagination === "all" ? "all" : (paging.pageSize ?? DEFAULT_PAGE_SIZE),
  );
  // Adopt a new `pageSize` from the parent, for example when the user opens a saved search.
  const [previousPageSize, setPreviousPageSize] = useState(paging.pageSize);
  // Setting state during rendering makes React render again at once, before the old size reaches
  // the screen. The previous value must be updated too, or this condition would stay true and
  // loop. If the parent stops passing a size, the current one is kept.
  if (paging.pageSize !== previousPageSize) {
    setPreviousPageSize(paging.pageSize);
    setLocalPageSize(paging.pageSize ?? localPageSize);
  }

  const serverPaging = paging.total !== undefined;
  const total = paging.total ?? rows.length;
  let pageSize = localPageSize;
  if (!pagination) pageSize = "all";
  else if (pageSize === "all" && total > MAX_ROWS_ON_ONE_PAGE) pageSize = Math.max(...PAGE_SIZES);
  const requestedPage = paging.page ?? localPage;
  const page = pageRange(total, requestedPage, pageSize);
  // `from` counts from 1 and `to` is inclusive, so rows 51 to 100 become `slice(50, 100)`.
  // `Math.max` covers a `from` of 0, because a start of -1 would count from the end of the array.
  const pageRows =
    serverPaging || pageSize === "all" ? rows : rows.slice(Math.max(0, page.from - 1), page.to);

  function setPage(index: number): void {
    if (paging.page === undefined) setLocalPage(index);
    paging.onPage?.(index);
  }
  function setPageSize(size: PageSize): void {
    setLocalPageSize(size);
    paging.onPageSize?.(size);
    // Goes back to the first page, because the old index would point to different rows with the
    // new size, or past the end.
    setPage(0);
  }
  const pastEnd = useLastPageFallback({
    page: requestedPage,
    pageSize,
    total,
    rowCount: rows.length,
    onPage: setPage,
  });

  return { page, pageRows, setPage, setPageSize, serverPaging, pastEnd };
}

/** If only the columns array has changed, sorts the previously sorted rows again, because that is faster. */
function useSortedRows<Row>(
  sourceRows: readonly Row[],
  columns: readonly DataTableColumn<Row>[],
  sort: TableSort | null,
): Row[] {
  const lastSort = useRef({ sourceRows, sort, rows: sourceRows });
  return useMemo(() => {
    const previous = lastSort.current;
    // Compares the sort by its fields, so that a new object with the same column and direction
    // still counts as unchanged.
    const isSameInput =
      previous.sourceRows === sourceRows &&
      previous.sort?.id === sort?.id &&
      previous.sort?.dir === sort?.dir;
    // Rows that are already nearly in order take fewer comparisons. It is still a complete sort,
    // so changed values from new columns are taken into account.
    const rows = sortRows(isSameInput ? previous.rows : sourceRows, columns, sort);
    lastSort.current = { sourceRows, sort, rows };
    return rows;
  }, [sourceRows, columns, sort]);
}
