/** Shared by both tabs: a page of rows, with the details of the selected row next to it. */

import type { UseQueryResult } from "@tanstack/react-query";
import { type ReactNode, useCallback, useMemo, useState } from "react";
import type { ListPage } from "#core/api/records/common.ts";
import { type ClosingPart, mayClose } from "#core/session/leaving.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { InClosingPart } from "#ui/hooks/use-leave-guard.ts";
import type { ListAnswer } from "#ui/hooks/use-list.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { rowSteps, SplitView } from "#ui/page/split-view.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowAttributes } from "#ui/table/data-table-row.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { Pager, rangeText } from "#ui/table/pager.tsx";
import { useExistingPage } from "#ui/table/use-existing-page.ts";

const LISTINGS_PAGE_SIZE = 50;

export const pageQuery = (page: number) => ({ limit: LISTINGS_PAGE_SIZE, offset: page * LISTINGS_PAGE_SIZE });

export interface Choosing {
  details: ClosingPart;
  chosenId: string | null;
  onChoose: (id: string | null) => void;
}

interface RowsOptions<Row> extends Choosing {
  list: ListAnswer<{ offset?: number }, ListPage<Row>>;
  page: number;
  onPage: (page: number) => void;
}

interface ChosenRows<Row> extends RowsOptions<Row> {
  rows: Row[];
  shown: Row | undefined;
  loading: boolean;
  /** Whether there is nothing to show: no rows, and no selected row. */
  isEmpty: boolean;
}

/** If the selected row isn't on this page, `useRow` fetches it separately. */
export function useChosenRows<Row extends { id: string }>(
  options: RowsOptions<Row>,
  useRow: (id: string | null) => UseQueryResult<Row>,
): ChosenRows<Row> {
  const { list, page, onPage, chosenId } = options;
  const { items: rows = [], total = 0 } = list.answer ?? {};
  const isPastEnd = useExistingPage({
    page,
    pageSize: LISTINGS_PAGE_SIZE,
    total,
    count: list.updating ? 1 : rows.length,
    onPage,
  });
  const onThisPage = rows.find(({ id }) => id === chosenId);
  const alone = useRow(list.answer && !onThisPage ? chosenId : null);

  // After a write, the selected row may no longer be on this page. Keep showing it while it is fetched separately,
  // so that text typed in its details isn't lost.
  const [last, setLast] = useState<Row>();
  const shown =
    onThisPage ?? (alone.isFetching && last?.id === chosenId ? last : alone.isError ? undefined : alone.data);
  if (shown !== last) setLast(shown);

  const loading = list.loading || isPastEnd || (list.updating && rows.length === 0 && total > 0);
  return { ...options, rows, shown, loading, isEmpty: rows.length === 0 && !shown };
}

export interface TableLook<Row> {
  caption: string;
  columns: DataTableColumn<Row>[];
}

interface RowsViewProps<Row> {
  /** The key for saving the table's preferences and the panel's width. */
  id: string;
  noun: string;
  table: TableLook<Row>;
  state: ChosenRows<Row>;
  detail: ReactNode;
  detailLabel: string;
  caption?: ReactNode;
}

/** Open details also show the issues and the actions, so a narrow table can hide these columns. */
const besideDetails = <Row,>(columns: DataTableColumn<Row>[]) =>
  columns.map(
    (column): DataTableColumn<Row> =>
      column.id === "issues" || column.id === "actions" ? { ...column, priority: "medium" } : column,
  );

const KEYS = byLayout({ spaceChooses: false }, { spaceChooses: true });

export function RowsWithDetail<Row extends { id: string }>({
  id,
  noun,
  table,
  state,
  detail,
  detailLabel,
  caption,
}: RowsViewProps<Row>) {
  const { rows, shown, list, chosenId } = state;
  /** Selects a row. If text typed in the details would be lost, asks the user first. */
  const onChoose = async (id: string | null) =>
    id !== chosenId && (await mayClose(state.details)) && state.onChoose(id);
  const { offset = 0 } = list.shown;
  const total = list.answer?.total ?? 0;
  const hasDetails = Boolean(shown);
  const columns = useMemo(
    () => (hasDetails ? besideDetails(table.columns) : table.columns),
    [hasDetails, table.columns],
  );
  const choose = useLatestCallback(onChoose);
  const rowProps = useCallback(
    (row: Row): RowAttributes => ({
      "aria-current": row.id === chosenId || undefined,
      onKeyDown(event) {
        if (!KEYS.spaceChooses || event.key !== " " || event.target !== event.currentTarget) return;
        event.preventDefault();
        choose(row.id);
      },
    }),
    [chosenId, choose],
  );
  return (
    <SplitView
      storageKey={id}
      defaultWidth={460}
      inspector={detail && <InClosingPart value={state.details}>{detail}</InClosingPart>}
      inspectorLabel={detailLabel}
      caption={caption}
      onClose={() => onChoose(null)}
      {...rowSteps(
        rows.map((row) => row.id),
        chosenId,
        onChoose,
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
            onRowOpen={(row) => onChoose(row.id)}
            onRowFocus={(row) => shown && onChoose(row.id)}
          />
          {total > LISTINGS_PAGE_SIZE && (
            <Pager
              page={state.page}
              hasNext={(state.page + 1) * LISTINGS_PAGE_SIZE < total}
              onPage={state.onPage}
            >
              {rangeText(offset, LISTINGS_PAGE_SIZE, total)}
            </Pager>
          )}
        </div>
      }
    />
  );
}

/** The button that selects a row. It passes the click on to the row. */
export const RowName = ({ children, title }: { children: ReactNode; title?: string }) => (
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
