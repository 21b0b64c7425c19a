/*
 * Connects the shared data table to the repricer's state. Filters, sort, page and columns belong
 * to `table`, while the selection and the chosen bulk action live here. A bulk edit goes from the
 * action picker through the low price check to `bulkEdit`, whose result then shows in a toast and
 * the bulk note, and whose error shows in an alert. The selection holds whole rows rather than
 * ids, so that the price check and the note also cover listings on other pages.
 */
import { useState } from "react";
import { toast } from "sonner";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerBulkRequest, RepricerListingRow } from "#core/api/records/repricer.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { useLowPriceConfirm } from "#features/listings/use-low-price-confirm.tsx";
import { formatInteger } from "#shared/format.ts";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import { RepricerErrorAlert } from "../parts/notices.tsx";
import { useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { getListingPath } from "../parts/vocabulary.ts";
import { type BulkAction, RepricerBulkActionPicker, RepricerBulkNote } from "./bulk-edit.tsx";
import { RepricerFirstRun } from "./first-run.tsx";
import { LISTING_COLUMNS } from "./listing-columns.tsx";
import { ListingsToolbar } from "./listings-toolbar.tsx";
import {
  DEFAULT_REPRICER_FILTERS,
  DEFAULT_REPRICER_SORT,
  hasActiveRepricerFilters,
  REPRICER_COLUMNS,
  REPRICER_PAGE_SIZE,
} from "./table-model.ts";
import type { RepricerTable } from "./use-repricer-table.ts";

export function RepricerListingsTable({ table }: { table: RepricerTable }) {
  const { list, sort } = table;
  const { data } = list;
  const total = data?.total ?? 0;
  const { canWrite } = useRepricerRole();
  const navigate = useAppNavigate();
  const rows = data?.items ?? [];
  /** The selected listings, including those on other pages. */
  const [storedSelection, setStoredSelection] = useState<readonly RepricerListingRow[]>([]);
  // Swaps each stored row for its copy on the current page, if there is one, so that prices and
  // states are up to date after a refetch. Rows on other pages keep the values they had when they
  // were stored.
  const selectedRows = storedSelection.map(
    (row) => rows.find(({ settings_id }) => settings_id === row.settings_id) ?? row,
  );
  const selectedIds = new Set(selectedRows.map(({ settings_id }) => settings_id));
  // Held here and not in the picker, because the bulk note needs the action as well.
  const [action, setAction] = useState<BulkAction>("assign_strategy");
  const bulkEdit = useRepricerWrite({
    send: repricerApi.bulk,
    // A partial failure isn't shown as a success: 48 changed and 2 refused gives "Updated 48; 2
    // not changed (see the list)."
    onSuccess: ({ ok, failed }) =>
      failed === 0
        ? toast.success(`Updated ${ok} listings.`)
        : toast(`Updated ${ok}; ${failed} not changed (see the list).`),
    errorMessage: "Bulk edit failed",
  });
  // The service and the table name sorts differently: the sort key "title" belongs to the column
  // "product". If a saved view has a sort key that no column uses, this is undefined and no column
  // is marked as sorted.
  const sortedColumn = REPRICER_COLUMNS.find(({ sortKey }) => sortKey === sort.key);

  const lowPriceConfirm = useLowPriceConfirm("highest price among the selected listings", useCurrency());
  // Every bulk edit passes through here, and the request is sent only from the callback given to
  // `confirm`. A listing whose price is null counts as 0, so it can't raise the highest price.
  function applyBulkEdit(request: RepricerBulkRequest) {
    const highestPrice = Math.max(...selectedRows.map(({ current_price }) => Number(current_price)));
    lowPriceConfirm.confirm(request.max_price, highestPrice, () => bulkEdit.run(request));
  }

  return (
    <>
      {lowPriceConfirm.dialog}
      <DataTable
        id="repricer.listings"
        caption="Your repricer listings. Choose a product for its details."
        noun="listing"
        columns={LISTING_COLUMNS}
        visibleColumns={table.columns}
        onVisibleColumnsChange={table.setColumns}
        rows={rows}
        rowKey={(row) => row.settings_id}
        rowLabel={(row) => row.sku}
        onRowOpen={(row) => navigate(getListingPath(row.settings_id))}
        manualSort
        sort={sortedColumn ? { id: sortedColumn.key, dir: sort.dir } : null}
        onSortChange={(next) => {
          // Translates the column back to the service's sort key. If the user removes the sort, or
          // the column has no sort key, the list returns to SKU in ascending order.
          const key = REPRICER_COLUMNS.find((column) => column.key === next?.id)?.sortKey;
          table.setSort(next && key ? { key, dir: next.dir } : DEFAULT_REPRICER_SORT);
        }}
        pagination={{ page: table.page, pageSize: REPRICER_PAGE_SIZE, total, onPage: table.setPage }}
        selection={canWrite ? "multi" : "none"}
        selected={selectedIds}
        onSelectionChange={(ids, rowsOnPage) => {
          // Keeps the rows of other pages whose ids are still selected; those of this page come
          // from `rowsOnPage`. `includes` compares objects, which works only because
          // `selectedRows` holds the current page's own row objects. With the stored copies, a
          // refetched row would be added twice.
          const rowsOnOtherPages = selectedRows.filter(
            (row) => !rows.includes(row) && ids.has(row.settings_id),
          );
          setStoredSelection([...rowsOnOtherPages, ...rowsOnPage]);
          // Remove the last bulk edit's result along with the selection, but keep its error on screen.
          if (ids.size === 0 && !bulkEdit.error) bulkEdit.reset();
        }}
        bulkLabel="Bulk edit"
        bulkActions={() => (
          <RepricerBulkActionPicker
            ids={selectedIds}
            action={action}
            onAction={setAction}
            pending={bulkEdit.pendingInputs.some((request) => request.action === action)}
            onApply={applyBulkEdit}
          />
        )}
        bulkNote={<RepricerBulkNote action={action} rows={selectedRows} result={bulkEdit.data} />}
        toolbar={<ListingsToolbar table={table} />}
        note={data?.truncated && "Showing the first 5,000 listings of the workspace."}
        loading={list.loading}
        refetching={list.fetching}
        error={list.error}
        onRetry={list.retry}
        // After the user clears the filters, the old result stays on screen briefly. If that result is empty, don't say
        // yet that there are no listings.
        filtered={hasActiveRepricerFilters(table.filters) || Boolean(data?.counts.all)}
        onClearFilters={() => table.setFilters(DEFAULT_REPRICER_FILTERS)}
        empty={{ firstRun: <RepricerFirstRun /> }}
      />
      {Boolean(data?.items.length) && total <= REPRICER_PAGE_SIZE && (
        <p className="text-ink-3 text-label">
          {formatInteger(total)} {total === 1 ? "listing matches" : "listings match"}
        </p>
      )}
      <RepricerErrorAlert error={bulkEdit.error} />
    </>
  );
}
