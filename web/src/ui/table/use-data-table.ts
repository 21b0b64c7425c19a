import { useMemo, useRef, useState } from "react";
import { type TableDensity, useResolvedDensity } from "./density.ts";
import {
  type DataTableColumn,
  DEFAULT_PAGE_SIZE,
  defaultHiddenColumns,
  MOST_ROWS_ON_ONE_PAGE,
  nextSort,
  orderColumns,
  type PageSize,
  pageRange,
  sortRows,
  swapColumn,
  type TableSort,
} from "./model.ts";
import { readTablePrefs, writeTablePrefs } from "./preferences.ts";
import { useExistingPage } from "./use-existing-page.ts";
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
  const { id, rows: given, rowKey, columns: declared } = inputs;
  const ids = declared.map((column) => column.id);
  const [stored] = useState(() => readTablePrefs(id, ids));

  // Columns
  const [heldHidden, setHeldHidden] = useState(() => stored.hidden ?? defaultHiddenColumns(declared));
  const [order, setOrder] = useState(stored.order);
  const { visibleColumns } = inputs;
  const hidden = useMemo(
    () =>
      visibleColumns
        ? declared.map((column) => column.id).filter((column) => !visibleColumns.includes(column))
        : heldHidden,
    [declared, visibleColumns, heldHidden],
  );
  const allColumns = useMemo(() => orderColumns(declared, order, []), [declared, order]);
  const columns = useMemo(() => orderColumns(declared, order, hidden), [declared, order, hidden]);

  function setHidden(next: string[]): void {
    if (!visibleColumns) setHeldHidden(next);
    writeTablePrefs(id, { hidden: next });
    inputs.onVisibleColumnsChange?.(ids.filter((column) => !next.includes(column)));
  }
  function changeOrder(next: string[] | undefined): void {
    setOrder(next);
    writeTablePrefs(id, { order: next });
  }

  // Sort
  const [heldSort, setHeldSort] = useState(
    stored.sort === undefined ? (inputs.defaultSort ?? null) : stored.sort,
  );
  const sort = inputs.sort === undefined ? heldSort : inputs.sort;
  const rows = useSortedRows(given, declared, inputs.manualSort ? null : sort);
  function setSort(next: TableSort | null): void {
    if (inputs.sort === undefined) setHeldSort(next);
    writeTablePrefs(id, { sort: next });
    inputs.onSortChange?.(next);
  }

  // Density
  const [ownDensity, setOwnDensity] = useState(stored.density);
  const resolvedDensity = useResolvedDensity(inputs.dataTable ?? true);
  function setDensity(next: TableDensity): void {
    setOwnDensity(next);
    writeTablePrefs(id, { density: next });
  }

  // Paging
  const paging: TablePagination = typeof inputs.pagination === "object" ? inputs.pagination : {};
  const [heldPage, setHeldPage] = useState(0);
  const [heldSize, setHeldSize] = useState<PageSize>(() =>
    inputs.pagination === "all" ? "all" : (paging.pageSize ?? DEFAULT_PAGE_SIZE),
  );
  // Adopt a new `pageSize` from the parent, for example when the user opens a saved search.
  const [givenSize, setGivenSize] = useState(paging.pageSize);
  if (paging.pageSize !== givenSize) {
    setGivenSize(paging.pageSize);
    setHeldSize(paging.pageSize ?? heldSize);
  }
  const serverPaging = paging.total !== undefined;
  const total = paging.total ?? rows.length;
  const isOnePage = !inputs.pagination;
  const tooManyForAll = heldSize === "all" && total > MOST_ROWS_ON_ONE_PAGE;
  const pageSize = isOnePage ? "all" : tooManyForAll ? 100 : heldSize;
  const askedPage = paging.page ?? heldPage;
  const page = pageRange(total, askedPage, pageSize);
  const pageRows =
    serverPaging || pageSize === "all" ? rows : rows.slice(Math.max(0, page.from - 1), page.to);
  const rowState = useRowState(inputs, pageRows);

  function setPage(index: number): void {
    if (paging.page === undefined) setHeldPage(index);
    paging.onPage?.(index);
  }
  function setPageSize(size: PageSize): void {
    setHeldSize(size);
    paging.onPageSize?.(size);
    setPage(0);
  }
  const pastEnd = useExistingPage({
    page: askedPage,
    pageSize,
    total,
    count: serverPaging ? given.length : total,
    onPage: setPage,
  });

  return {
    columns,
    allColumns,
    hidden,
    toggleColumn: (column: string, visible: boolean) =>
      setHidden([...hidden.filter((other) => other !== column), ...(visible ? [] : [column])]),
    moveColumn: (column: string, step: 1 | -1) =>
      changeOrder(
        swapColumn(
          allColumns.map((other) => other.id),
          column,
          step,
        ),
      ),
    resetColumns() {
      changeOrder(undefined);
      setHidden(defaultHiddenColumns(declared));
    },

    sort,
    setSort,
    toggleSort: (column: string) => setSort(nextSort(sort, column, inputs.naturalOrder ?? false)),

    density: inputs.density ?? ownDensity ?? resolvedDensity,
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
  given: readonly Row[],
  columns: readonly DataTableColumn<Row>[],
  sort: TableSort | null,
): Row[] {
  const last = useRef({ given, sort, rows: given });
  return useMemo(() => {
    const before = last.current;
    const isSame = before.given === given && before.sort?.id === sort?.id && before.sort?.dir === sort?.dir;
    const rows = sortRows(isSame ? before.rows : given, columns, sort);
    last.current = { given, sort, rows };
    return rows;
  }, [given, columns, sort]);
}
