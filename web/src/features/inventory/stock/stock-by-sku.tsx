/*
 * Renders the stock-by-SKU section, from its filters and bulk actions to the table. The sorted
 * rows from the table state pass through the inventory filters and then the eligibility filter,
 * and the rows left over feed the table, "select all" and the recheck menu. The checked SKUs live
 * in the shared table state, so the bulk bar and the table's checkboxes act on one selection.
 * Eligibility is read once here and reaches the cells through a context.
 */
import { Eye, EyeOff } from "lucide-react";
import { type ReactNode, useMemo, useState } from "react";
import type { InventoryOverview, InventoryRow } from "#core/api/records/inventory.ts";
import { BulkCheckButton } from "#features/eligibility/bulk-check-button.tsx";
import { BulkCheckProgress } from "#features/eligibility/bulk-check-progress.tsx";
import { useBulkEligibilityRun } from "#features/eligibility/use-bulk-eligibility-run.ts";
import { countByEligibility, type EligibilityFilter } from "#features/eligibility/vocabulary.ts";
import { Button } from "#ui/controls/button.tsx";
import { NoMatches } from "#ui/status/states.tsx";
import { BulkActionBar, ListToolbar } from "#ui/table/bulk-action-bar.tsx";
import {
  DEFAULT_INVENTORY_FILTERS,
  filterInventoryRows,
  type InventoryFilters,
  inventoryStatusCounts,
  matchesStatusFilter,
} from "../data/rows.ts";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { getSku, StockTable } from "../table/stock-table.tsx";
import type { StockTableState } from "../table/use-stock-table.ts";
import { EligibilityFilterMenu, RecheckEligibilityMenu } from "./eligibility-menus.tsx";
import { InventoryFilterBar } from "./filter-bar.tsx";
import { stockTableColumns } from "./stock-columns.tsx";
import { type RowEligibility, RowEligibilityContext, useRowEligibility } from "./use-row-eligibility.ts";

/**
 * `overview` supplies the rows and totals before filtering, while `table` supplies the same
 * screen's sorted rows and its selection.
 */
interface StockBySkuProps {
  overview: InventoryOverview;
  table: StockTableState;
  filters: InventoryFilters;
  onFiltersChange: (filters: InventoryFilters) => void;
  mutations: InventoryMutations;
  hint: ReactNode;
}

/** Applies the filters. The counts next to each filter ignore that filter. */
function useFilteredStock(
  sortedRows: readonly InventoryRow[],
  filters: InventoryFilters,
  getEligibilityState: RowEligibility["getEligibilityState"],
) {
  // Kept here, whereas the parent owns the other filters, so resetting everything takes two
  // updates.
  const [eligibilityFilter, setEligibilityFilter] = useState<EligibilityFilter>("all");
  // Status is first widened to "all" and then applied in a second step, which gives both results
  // from one pass over the other filters. If 10 rows match the search and channel and 3 of them
  // have the chosen status, the counts cover 10 rows and `filteredRows` holds 3.
  const { filteredRows, statusCounts } = useMemo(() => {
    const rowsOfAnyStatus = filterInventoryRows(sortedRows, { ...filters, status: "all" });
    return {
      filteredRows: rowsOfAnyStatus.filter((row) => matchesStatusFilter(row, filters.status)),
      statusCounts: inventoryStatusCounts(rowsOfAnyStatus),
    };
  }, [sortedRows, filters]);
  // Counted before the eligibility filter is applied, or choosing one state would empty the counts
  // of the others.
  const eligibilityCounts = useMemo(
    () => countByEligibility(filteredRows, getEligibilityState),
    [filteredRows, getEligibilityState],
  );
  const visibleRows = useMemo(() => {
    // Rows with nothing to check have the state null. They stay visible under "all" but match no
    // named state, so choosing one removes bundles and rows without an ASIN.
    if (eligibilityFilter === "all") return filteredRows;
    return filteredRows.filter((row) => getEligibilityState(row) === eligibilityFilter);
  }, [filteredRows, eligibilityFilter, getEligibilityState]);
  return { visibleRows, statusCounts, eligibilityCounts, eligibilityFilter, setEligibilityFilter };
}

export function StockBySku({
  overview,
  table,
  filters,
  onFiltersChange,
  mutations: { hide },
  hint,
}: StockBySkuProps) {
  const { sortedRows, checkedSkus, setCheckedSkus } = table;
  // The filter, its counts and the cells share this one result, so they agree on the state of a
  // row.
  const eligibility = useRowEligibility();
  const { getEligibilityState, canCheck } = eligibility;
  // The recheck menu, the bulk button and the progress display share this run, so progress appears
  // whichever control started it.
  const bulkCheck = useBulkEligibilityRun("inventory");
  const { visibleRows, statusCounts, eligibilityCounts, eligibilityFilter, setEligibilityFilter } =
    useFilteredStock(sortedRows, filters, getEligibilityState);
  // Looked up in the overview's rows and not in the visible ones, so a checked SKU stays part of
  // the bulk actions when a filter hides it. A checked SKU that is no longer in the overview is
  // left out, and missing rows give an empty list.
  const checkedRows = useMemo(
    () => overview.rows?.filter((row) => checkedSkus.has(row.seller_sku)) ?? [],
    [overview.rows, checkedSkus],
  );

  const hasChecked = checkedRows.length > 0;
  // `showHidden` doesn't count as a filter here, so it alone doesn't make the empty state offer a
  // way to clear.
  const isFiltered =
    filters.search !== "" || [filters.status, filters.channel, eligibilityFilter].some((it) => it !== "all");
  /** Only unchecks the rows that were sent, so that rows selected during a slow request stay selected. */
  const uncheckAll = () =>
    setCheckedSkus((current) => new Set([...current].filter((sku) => !checkedSkus.has(sku))));
  // Unchecking waits for success, so a failed request leaves the selection in place for another
  // try. If A and B were sent and C was checked meanwhile, only C stays checked.
  const setHidden = (hidden: boolean) =>
    hide.run({ skus: checkedRows.map(getSku), hidden }, { onSuccess: uncheckAll });

  function clearFilters() {
    // Keeps the user's choice about hidden SKUs, because clearing resets only what `isFiltered`
    // looks at.
    onFiltersChange({ ...DEFAULT_INVENTORY_FILTERS, showHidden: filters.showHidden });
    setEligibilityFilter("all");
  }

  // The bulk bar and the progress sit outside the check for visible rows, because they depend on
  // the selection and the run. They therefore stay on screen when the filters match nothing and
  // the table gives way to the message.
  return (
    <section aria-label="Stock by SKU" className="grid grid-cols-1 gap-3">
      <ListToolbar covered={hasChecked}>
        <InventoryFilterBar
          filters={filters}
          onChange={onFiltersChange}
          counts={statusCounts}
          hiddenCount={overview.kpis?.hidden_skus ?? 0}
        >
          <EligibilityFilterMenu
            value={eligibilityFilter}
            onChange={setEligibilityFilter}
            counts={eligibilityCounts}
          />
          <RecheckEligibilityMenu rows={visibleRows} run={bulkCheck} canRun={canCheck} />
        </InventoryFilterBar>
      </ListToolbar>
      {hasChecked && (
        <BulkActionBar
          label="Selected SKUs"
          noun="SKU"
          count={checkedRows.length}
          total={visibleRows.length}
          onSelectAll={() => setCheckedSkus(new Set(visibleRows.map(getSku)))}
          onClear={uncheckAll}
        >
          <Button size="sm" disabled={hide.pending} onClick={() => setHidden(true)}>
            <EyeOff aria-hidden="true" />
            Hide
          </Button>
          {checkedRows.some(({ hidden }) => hidden) && (
            <Button size="sm" disabled={hide.pending} onClick={() => setHidden(false)}>
              <Eye aria-hidden="true" />
              Show again
            </Button>
          )}
          <BulkCheckButton
            rows={checkedRows}
            run={bulkCheck}
            canRun={canCheck}
            recheck
            size="sm"
            label="Recheck eligibility"
          />
        </BulkActionBar>
      )}
      {hint}
      <BulkCheckProgress run={bulkCheck} />
      {visibleRows.length === 0 ? (
        <NoMatches onClear={isFiltered ? clearFilters : undefined}>No SKUs match these filters.</NoMatches>
      ) : (
        <RowEligibilityContext value={eligibility}>
          <StockTable
            rows={visibleRows}
            columns={stockTableColumns}
            caption="Inventory by SKU. Choose a SKU to see its detail."
            state={table}
            onHide={hide.run}
          />
        </RowEligibilityContext>
      )}
    </section>
  );
}
