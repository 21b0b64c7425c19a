import { Eye, EyeOff } from "lucide-react";
import { type ReactNode, useMemo, useState } from "react";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { BulkCheckButton } from "#features/eligibility/bulk-check-button.tsx";
import { BulkCheckProgress } from "#features/eligibility/bulk-check-progress.tsx";
import { useBulkEligibilityRun } from "#features/eligibility/use-bulk-eligibility-run.ts";
import { countByEligibility, type EligibilityFilter } from "#features/eligibility/vocabulary.ts";
import { Button } from "#ui/controls/button.tsx";
import { NoMatches } from "#ui/status/states.tsx";
import { BulkActionBar, ListToolbar } from "#ui/table/bulk-action-bar.tsx";
import { withKeys } from "#ui/with-keys.ts";
import {
  DEFAULT_INVENTORY_FILTERS,
  filterInventoryRows,
  type InventoryFilters,
  inventoryStatusCounts,
} from "../data/rows.ts";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { StockTable, skuOf } from "../table/stock-table.tsx";
import type { StockTableState } from "../table/use-stock-table.ts";
import { EligibilityFilterMenu, RecheckEligibilityMenu } from "./eligibility-menus.tsx";
import { InventoryFilterBar } from "./filter-bar.tsx";
import { stockTableColumns } from "./stock-columns.tsx";
import { RowEligibilityContext, useRowEligibility } from "./use-row-eligibility.ts";

interface StockBySkuProps {
  overview: InventoryOverview;
  table: StockTableState;
  filters: InventoryFilters;
  onFiltersChange: (filters: InventoryFilters) => void;
  mutations: InventoryMutations;
  hint: ReactNode;
}

export function StockBySku({
  overview,
  table,
  filters,
  onFiltersChange,
  mutations: { hide },
  hint,
}: StockBySkuProps) {
  const { sorted, checked, setChecked } = table;
  const eligibility = useRowEligibility();
  const { stateOf, canCheck } = eligibility;
  const run = useBulkEligibilityRun("inventory");
  const [wanted, setWanted] = useState<EligibilityFilter>("all");

  const { filtered, statusCounts } = useMemo(() => {
    const ofAnyStatus = filterInventoryRows(sorted, { ...filters, status: "all" });
    return {
      filtered: filterInventoryRows(ofAnyStatus, { ...filters, search: "" }),
      statusCounts: inventoryStatusCounts(ofAnyStatus),
    };
  }, [sorted, filters]);
  const eligibilityCounts = useMemo(() => countByEligibility(filtered, stateOf), [filtered, stateOf]);
  const shown = useMemo(
    () => (wanted === "all" ? filtered : filtered.filter((row) => stateOf(row) === wanted)),
    [filtered, wanted, stateOf],
  );
  const checkedRows = useMemo(
    () => overview.rows?.filter((row) => checked.has(row.seller_sku)) ?? [],
    [overview.rows, checked],
  );

  const hasChecked = checkedRows.length > 0;
  const isNarrowed =
    filters.search !== "" || [filters.status, filters.channel, wanted].some((it) => it !== "all");
  /** Only unchecks the rows that were sent, so that rows selected during a slow request stay selected. */
  const uncheckAll = () => setChecked((now) => withKeys(now, [...checked], false));
  const setHidden = (hidden: boolean) =>
    hide.run({ skus: checkedRows.map(skuOf), hidden }, { onSuccess: uncheckAll });

  function clearFilters() {
    onFiltersChange({ ...DEFAULT_INVENTORY_FILTERS, showHidden: filters.showHidden });
    setWanted("all");
  }

  return (
    <section aria-label="Stock by SKU" className="grid grid-cols-1 gap-3">
      <ListToolbar covered={hasChecked}>
        <InventoryFilterBar
          filters={filters}
          onChange={onFiltersChange}
          counts={statusCounts}
          hiddenCount={overview.kpis?.hidden_skus ?? 0}
        >
          <EligibilityFilterMenu value={wanted} onChange={setWanted} counts={eligibilityCounts} />
          <RecheckEligibilityMenu rows={shown} run={run} canRun={canCheck} />
        </InventoryFilterBar>
      </ListToolbar>
      {hasChecked && (
        <BulkActionBar
          label="Selected SKUs"
          noun="SKU"
          count={checkedRows.length}
          total={shown.length}
          onSelectAll={() => setChecked(new Set(shown.map(skuOf)))}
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
            run={run}
            canRun={canCheck}
            recheck
            size="sm"
            label="Recheck eligibility"
          />
        </BulkActionBar>
      )}
      {hint}
      <BulkCheckProgress run={run} />
      {shown.length === 0 ? (
        <NoMatches onClear={isNarrowed ? clearFilters : undefined}>No SKUs match these filters.</NoMatches>
      ) : (
        <RowEligibilityContext value={eligibility}>
          <StockTable
            rows={shown}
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
