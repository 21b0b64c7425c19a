/** Shared by both tabs: a page of rows, with the details of the selected row next to it. */

import type { UseQueryResult } from "@tanstack/react-query";
import { type ReactNode, useCallback, useMemo, useState } from "react";
import type { ListPage } from "#core/api/records/common.ts";
import { type ClosingPart, confirmClose } from "#core/session/leaving.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { ClosingPartContext } from "#ui/hooks/use-leave-guard.ts";
import type { ListQuery } from "#ui/hooks/use-list.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowAttributes } from "#ui/table/data-table-row.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { formatPageRange, Pager } from "#ui/table/pager.tsx";
import { useLastPageFallback } from "#ui/table/use-last-page-fallback.ts";

const LISTINGS_PAGE_SIZE = 50;

export const getPageQuery = (page: number) => ({
  limit: LISTINGS_PAGE_SIZE,
  offset: page * LISTINGS_PAGE_SIZE,
});

export interface SelectionProps {
  details: ClosingPart;
  selectedId: string | null;
  onSelect: (id: string | null) => void;
}

interface RowsOptions<Row> extends SelectionProps {
  list: ListQuery<{ offset?: number }, ListPage<Row>>;
  page: number;
  onPage: (page: number) => void;
}

interface RowsState<Row> extends RowsOptions<Row> {
  rows: Row[];
  selectedRow: Row | undefined;
  isLoading: boolean;
  /** Whether there is nothing to show: no rows, and no selected row. */
  isEmpty: boolean;
}

/** If the selected row isn't on this page, `useRow` fetches it separately. */
export function useSelectableRows<Row extends { id: string }>(
  options: RowsOptions<Row>,
  useRow: (id: string | null) => UseQueryResult<Row>,
): RowsState<Row> {
  const { list, page, onPage, selectedId } = options;
  const { items: rows = [], total = 0 } = list.data ?? {};
  const isPastEnd = useLastPageFallback({
    page,
    pageSize: LISTINGS_PAGE_SIZE,
    // While another page loads, the total and the rows are outdated, so stay on the requested page.
    total: list.updating ? 0 : total,
    rowCount: rows.length,
    onPage,
  });
  const rowOnPage = rows.find(({ id }) => id === selectedId);
  const rowQuery = useRow(list.data && !rowOnPage ? selectedId : null);

  const [previousRow, setPreviousRow] = useState<Row>();
  function getSelectedRow(): Row | undefined {
    if (rowOnPage) return rowOnPage;
    // After a write, the selected row may no longer be on this page. Keep showing it while it is fetched separately,
    // so that text typed in its details isn't lost.
    if (rowQuery.isFetching && previousRow?.id === selectedId) return previousRow;
    return rowQuery.isError ? undefined : rowQuery.data;
  }
  const selectedRow = getSelectedRow();
  if (selectedRow !== previousRow) setPreviousRow(selectedRow);

  const isLoading = list.loading || isPastEnd || (list.updating && rows.length === 0 && total > 0);
  return { ...options, rows, selectedRow, isLoading, isEmpty: rows.length === 0 && !selectedRow };
}

interface RowsContentProps<Row> {
  state: RowsState<Row>;
  /** A name for the rows in the error message, such as "your listings". */
  dataName: string;
  skeletonRows: number;
  /** Shown if there are no rows. */
  empty: ReactNode;
  children: ReactNode;
}

/** Shows the rows once they have loaded. Until then, shows a skeleton, or an error with a retry button. */
export function RowsContent<Row>({ state, dataName, skeletonRows, empty, children }: RowsContentProps<Row>) {
  const { list } = state;
  if (state.isLoading) return <TableSkeleton rows={skeletonRows} />;
  if (list.error) return <ErrorState error={list.error} dataName={dataName} onRetry={list.retry} />;
  return state.isEmpty ? empty : children;
}

export interface TableDefinition<Row> {
  caption: string;
  columns: DataTableColumn<Row>[];
}

interface RowsWithDetailProps<Row> {
  /** The key for saving the table's preferences and the panel's width. */
  id: string;
  noun: string;
  table: TableDefinition<Row>;
  state: RowsState<Row>;
  detail: ReactNode;
  detailLabel: string;
  caption?: ReactNode;
}

/** Open details also show the issues and the actions, so a narrow table can hide these columns. */
const makeColumnsHideable = <Row,>(columns: DataTableColumn<Row>[]) =>
  columns.map(
    (column): DataTableColumn<Row> =>
      column.id === "issues" || column.id === "actions" ? { ...column, priority: "medium" } : column,
  );

const KEYBOARD_OPTIONS = byLayout({ spaceSelectsRow: false }, { spaceSelectsRow: true });

export function RowsWithDetail<Row extends { id: string }>({
  id,
  noun,
  table,
  state,
  detail,
  detailLabel,
  caption,
}: RowsWithDetailProps<Row>) {
  const { rows, selectedRow, list, selectedId } = state;
  /** Selects a row. If text typed in the details would be lost, asks the user first. */
  const selectRow = async (id: string | null) =>
    id !== selectedId && (await confirmClose(state.details)) && state.onSelect(id);
  const { offset = 0 } = list.shownFilters;
  const total = list.data?.total ?? 0;
  const hasDetails = Boolean(selectedRow);
  const columns = useMemo(
    () => (hasDetails ? makeColumnsHideable(table.columns) : table.columns),
    [hasDetails, table.columns],
  );
  const selectLatestRow = useLatestCallback(selectRow);
  const rowProps = useCallback(
    (row: Row): RowAttributes => ({
      "aria-current": row.id === selectedId || undefined,
      onKeyDown(event) {
        if (!KEYBOARD_OPTIONS.spaceSelectsRow || event.key !== " " || event.target !== event.currentTarget)
          return;
        event.preventDefault();
        selectLatestRow(row.id);
      },
    }),
    [selectedId, selectLatestRow],
  );
  return (
    <SplitView
      storageKey={id}
      defaultWidth={460}
      inspector={detail && <ClosingPartContext value={state.details}>{detail}</ClosingPartContext>}
      inspectorLabel={detailLabel}
      caption={caption}
      onClose={() => selectRow(null)}
      {...getRowNavigation(
        rows.map((row) => row.id),
        selectedId,
        selectRow,
      )}
      list={
        <div data-scroll-anchor="" className="grid gap-3">
          <DataTable
            id={id}
            noun={noun}
            caption={table.caption}
            columns={columns}
            rows={rows}
            rowKey={(row) => row.id}
            refetching={list.updating}
            rowProps={rowProps}
            onRowOpen={(row) => selectRow(row.id)}
            onRowFocus={(row) => hasDetails && selectRow(row.id)}
          />
          {total > LISTINGS_PAGE_SIZE && (
            <Pager
              page={state.page}
              hasNext={(state.page + 1) * LISTINGS_PAGE_SIZE < total}
              onPage={state.onPage}
            >
              {formatPageRange(offset, LISTINGS_PAGE_SIZE, total)}
            </Pager>
          )}
        </div>
      }
    />
  );
}

/** The button that selects a row. It passes the click on to the row. */
export const SelectRowButton = ({ children, title }: { children: ReactNode; title?: string }) => (
  <button
    type="button"
    data-by-key=""
    title={title}
    onClick={({ currentTarget }) => currentTarget.closest("tr")?.click()}
    className="block max-w-full truncate rounded-tag text-left font-medium text-ink"
  >
    {children}
  </button>
);

export const DetailSection = ({
  title,
  aside,
  children,
}: {
  title: ReactNode;
  aside?: ReactNode;
  children: ReactNode;
}) => (
  <section className="grid gap-2.5 border-rule border-t pt-4">
    <div className="flex items-baseline justify-between gap-3">
      <h3 className="font-semibold text-ink">{title}</h3>
      {aside && <span className="text-ink-3 text-label">{aside}</span>}
    </div>
    {children}
  </section>
);
