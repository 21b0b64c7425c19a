import { useMemo, useRef, useState } from "react";
import { type TableDensity, useResolvedDensity } from "./density.ts";
import {
  type DataTableColumn,
  DEFAULT_PAGE_SIZE,
  defaultHiddenColumns,
  MAX_ROWS_ON_ONE_PAGE,
  nextSort,
  orderColumns,
  type PageSize,
  pageRange,
  sortRows,
  swapColumn,
  type TableSort,
} from "./model.ts";
import { readTablePrefs, writeTablePrefs } from "./preferences.ts";
import { useLastPageFallback } from "./use-last-page-fallback.ts";
import { type SelectionInputs, useRowState } from "./use-row-state.ts";

export interface TablePagination {
  page?: number;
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
  pagination?: "all" | TablePagination;
}

export type TableState<Row> = ReturnType<typeof useDataTable<Row>>;

/** Manages the state of a `DataTable`: columns, sort, density, paging and selection. */
export function useDataTable<Row>(inputs: TableStateInputs<Row>) {
  const { id, rows: sourceRows, rowKey, columns: declaredColumns } = inputs;
  const ids = declaredColumns.map((column) => column.id);
  const [savedPrefs] = useState(() => readTablePrefs(id, ids));

  // Columns
  const [localHidden, setLocalHidden] = useState(
    () => savedPrefs.hidden ?? defaultHiddenColumns(declaredColumns),
  );
  const [order, setOrder] = useState(savedPrefs.order);
  const { visibleColumns } = inputs;
  const hidden = useMemo(
    () =>
      visibleColumns
        ? declaredColumns.map((column) => column.id).filter((column) => !visibleColumns.includes(column))
        : localHidden,
    [declaredColumns, visibleColumns, localHidden],
  );
  const allColumns = useMemo(() => orderColumns(declaredColumns, order, []), [declaredColumns, order]);
  const columns = useMemo(
    () => orderColumns(declaredColumns, order, hidden),
    [declaredColumns, order, hidden],
  );

  function setHidden(next: string[]): void {
    if (!visibleColumns) setLocalHidden(next);
    writeTablePrefs(id, { hidden: next });
    inputs.onVisibleColumnsChange?.(ids.filter((column) => !next.includes(column)));
  }
  function changeOrder(next: string[] | undefined): void {
    setOrder(next);
    writeTablePrefs(id, { order: next });
  }

  // Sort
  const [localSort, setLocalSort] = useState(
    savedPrefs.sort === undefined ? (inputs.defaultSort ?? null) : savedPrefs.sort,
  );
  const sort = inputs.sort === undefined ? localSort : inputs.sort;
  const rows = useSortedRows(sourceRows, declaredColumns, inputs.manualSort ? null : sort);
  function setSort(next: TableSort | null): void {
    if (inputs.sort === undefined) setLocalSort(next);
    writeTablePrefs(id, { sort: next });
    inputs.onSortChange?.(next);
  }

  // Density
  const [localDensity, setLocalDensity] = useState(savedPrefs.density);
  const resolvedDensity = useResolvedDensity(inputs.dataTable ?? true);
  function setDensity(next: TableDensity): void {
    setLocalDensity(next);
    writeTablePrefs(id, { density: next });
  }

  // Paging
  const paging: TablePagination = typeof inputs.pagination === "object" ? inputs.pagination : {};
  const [localPage, setLocalPage] = useState(0);
  const [localPageSize, setLocalPageSize] = useState<PageSize>(() =>
    inputs.pagination === "all" ? "all" : (paging.pageSize ?? DEFAULT_PAGE_SIZE),
  );
  // Adopt a new `pageSize` from the parent, for example when the user opens a saved search.
  const [previousPageSize, setPreviousPageSize] = useState(paging.pageSize);
  if (paging.pageSize !== previousPageSize) {
    setPreviousPageSize(paging.pageSize);
    setLocalPageSize(paging.pageSize ?? localPageSize);
  }
  const serverPaging = paging.total !== undefined;
  const total = paging.total ?? rows.length;
  const isOnePage = !inputs.pagination;
  const hasTooManyRows = localPageSize === "all" && total > MAX_ROWS_ON_ONE_PAGE;
  const pageSize = isOnePage ? "all" : hasTooManyRows ? 100 : localPageSize;
  const requestedPage = paging.page ?? localPage;
  const page = pageRange(total, requestedPage, pageSize);
  const pageRows =
    serverPaging || pageSize === "all" ? rows : rows.slice(Math.max(0, page.from - 1), page.to);
  const rowState = useRowState(inputs, pageRows);

  function setPage(index: number): void {
    if (paging.page === undefined) setLocalPage(index);
    paging.onPage?.(index);
  }
  function setPageSize(size: PageSize): void {
    setLocalPageSize(size);
    paging.onPageSize?.(size);
    setPage(0);
  }
  const pastEnd = useLastPageFallback({
    page: requestedPage,
    pageSize,
    total,
    rowCount: serverPaging ? sourceRows.length : total,
    onPage: setPage,
  });

  return {
    columns,
    allColumns,
    hidden,
    toggleColumn: (columnId: string, visible: boolean) =>
      setHidden([...hidden.filter((other) => other !== columnId), ...(visible ? [] : [columnId])]),
    moveColumn: (columnId: string, step: 1 | -1) =>
      changeOrder(
        swapColumn(
          allColumns.map((other) => other.id),
          columnId,
          step,
        ),
      ),
    resetColumns() {
      changeOrder(undefined);
      setHidden(defaultHiddenColumns(declaredColumns));
    },

    sort,
    setSort,
    toggleSort: (columnId: string) => setSort(nextSort(sort, columnId, inputs.naturalOrder ?? false)),

    density: inputs.density ?? localDensity ?? resolvedDensity,
    setDensity,

    rows,
    page,
    setPage,
    setPageSize,
    serverPaging,
    pastEnd,

    ...rowState,
    selectAll: () => rowState.setSelected(new Set(rows.map(rowKey))),
  };
}

/** If only the columns array has changed, sorts the previously sorted rows again, because that is faster. */
function useSortedRows<Row>(
  sourceRows: readonly Row[],
  columns: readonly DataTableColumn<Row>[],
  sort: TableSort | null,
): Row[] {
  const lastSort = useRef({ given: sourceRows, sort, rows: sourceRows });
  return useMemo(() => {
    const previous = lastSort.current;
    const isSameInput =
      previous.given === sourceRows && previous.sort?.id === sort?.id && previous.sort?.dir === sort?.dir;
    const rows = sortRows(isSameInput ? previous.rows : sourceRows, columns, sort);
    lastSort.current = { given: sourceRows, sort, rows };
    return rows;
  }, [sourceRows, columns, sort]);
}
