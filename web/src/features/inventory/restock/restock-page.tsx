import { Upload } from "lucide-react";
import { useMemo, useState } from "react";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { FiguresSkeleton, TableSkeleton } from "#ui/status/loading.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState, NoMatches } from "#ui/status/states.tsx";
import type { InventoryImportKind } from "../csv-templates.ts";
import { SEARCH_PLACEHOLDER } from "../data/inventory-texts.ts";
import {
  DEFAULT_INVENTORY_FILTERS,
  filterInventoryRows,
  type InventoryFilters,
  NO_ROWS,
  reorderSummary,
} from "../data/rows.ts";
import { useInventoryMutations, useInventoryOverview } from "../data/use-inventory.ts";
import { type InspectorTab, SkuInspector } from "../inspector/sku-inspector.tsx";
import { InventoryExportMenu } from "../parts/export-menu.tsx";
import { InventoryImportDialog } from "../parts/import-dialog.tsx";
import { InventoryFrameHeader } from "../parts/inventory-frame.tsx";
import { StockTable } from "../table/stock-table.tsx";
import { useStockTable } from "../table/use-stock-table.ts";
import { PlanSettingsDisclosure } from "./plan-settings-form.tsx";
import { RESTOCK_COLUMNS } from "./restock-columns.tsx";

export function RestockPage() {
  const { data: overview, error, refetch } = useInventoryOverview();
  const mutations = useInventoryMutations();
  const rows = overview?.rows ?? NO_ROWS;
  const hasRows = rows.length > 0;
  const table = useStockTable(rows);
  const [filters, setFilters] = useState<InventoryFilters>({
    ...DEFAULT_INVENTORY_FILTERS,
    status: "reorder",
  });
  const [tab, setTab] = useState<InspectorTab>("sourcing");
  const [importKind, setImportKind] = useState<InventoryImportKind | null>(null);
  const summary = useMemo(() => reorderSummary(rows), [rows]);
  const visibleRows = useMemo(
    () => filterInventoryRows(table.sortedRows, filters),
    [table.sortedRows, filters],
  );

  return (
    <InventoryFrameHeader
      title="Restock"
      about="What to buy again, how much, and whether it still pays at today's source price. Sales pace blends your last 3, 7, 30 and 90 days."
      overview={overview}
      mutations={mutations}
      pageActions={hasRows && <InventoryExportMenu mutations={mutations} />}
      metrics={hasRows && <RestockSummary {...summary} />}
    >
      {overview?.preferences && (
        <PlanSettingsDisclosure plan={overview.preferences} save={mutations.savePreferences} />
      )}
      {!overview ? (
        error ? (
          <ErrorState dataName="your restock plan" error={error} onRetry={refetch} />
        ) : (
          <>
            <FiguresSkeleton count={3} />
            <Skeleton className="h-11 rounded-card" />
            <Skeleton className="-mb-2 h-10.5 rounded-card" />
            <TableSkeleton rows={8} />
          </>
        )
      ) : hasRows ? (
        <section aria-label="Restock plan" className="grid gap-3">
          <FilterBar
            label="Restock filters"
            search={{
              label: "Search restock",
              placeholder: SEARCH_PLACEHOLDER,
              value: filters.search,
              onChange: (search) => setFilters({ ...filters, search }),
            }}
            actions={
              <Button variant="ghost" size="sm" onClick={() => setImportKind("restock")}>
                <Upload aria-hidden="true" />
                Import restock settings
              </Button>
            }
          >
            <Tabs
              mode="filter"
              value={filters.status}
              onValueChange={(value) =>
                setFilters({ ...filters, status: value === "all" ? "all" : "reorder" })
              }
            >
              <TabsList variant="segment" aria-label="Products shown">
                <TabsTrigger value="reorder" count={formatInteger(summary.skus)}>
                  Reorder now
                </TabsTrigger>
                <TabsTrigger value="all">All products</TabsTrigger>
              </TabsList>
            </Tabs>
          </FilterBar>
          {visibleRows.length === 0 ? (
            <NoMatches clearLabel="Show every product" onClear={() => setFilters(DEFAULT_INVENTORY_FILTERS)}>
              {filters.status === "reorder" && !filters.search
                ? "Nothing to reorder now."
                : "No SKUs match these filters."}
            </NoMatches>
          ) : (
            <StockTable
              rows={visibleRows}
              columns={RESTOCK_COLUMNS}
              caption="Restock plan by SKU. Choose a SKU to set its source and targets."
              state={table}
              onHide={mutations.hide.run}
            />
          )}
        </section>
      ) : (
        <EmptyState title="Nothing to restock yet">
          Restock suggestions need your inventory and sales. Sync from Amazon to bring them in.
        </EmptyState>
      )}
      <SkuInspector
        row={table.selectedRow}
        plan={overview?.preferences}
        mutations={mutations}
        tab={tab}
        onTabChange={setTab}
        onImportBuyCosts={() => setImportKind("lots")}
        onClose={() => table.selectSku(null)}
      />
      <InventoryImportDialog kind={importKind} onClose={() => setImportKind(null)} mutations={mutations} />
    </InventoryFrameHeader>
  );
}

const UNKNOWN_SPEND_REASON = "Spend is unknown until every SKU to reorder has a source cost or a buy cost.";

const RestockSummary = ({ skus, units, spend }: ReturnType<typeof reorderSummary>) => (
  <div role="group" aria-label="Restock summary" className="grid gap-1">
    <SummaryBand label="Restock summary figures">
      <HeroMetric
        label="To reorder now"
        value={formatCount(skus, "SKU")}
        tone={skus > 0 ? "caution" : "neutral"}
      />
      <Metric label="Units to reorder" value={formatInteger(units)} />
      <Metric
        label="Spend"
        prefix={spend === null ? undefined : "about "}
        value={<MoneyAmount v={spend} fallback={<UnknownValue why={UNKNOWN_SPEND_REASON} />} />}
      />
    </SummaryBand>
    <p className="text-ink-3 text-label">
      {skus === 0
        ? "Nothing is inside your alert window. Show every product to plan ahead."
        : spend === null
          ? UNKNOWN_SPEND_REASON
          : "At your source cost, or your last buy cost where no source is set."}
    </p>
  </div>
);
