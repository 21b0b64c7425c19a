/*
 * Puts together the restock page: a summary, the plan settings, a filtered table, the details of
 * the chosen SKU and the import dialog. The rows come from the overview query and pass through the
 * table state, which sorts them, before RestockPlan filters them. The page component holds the
 * filters, the inspector's tab and the kind of import, and its children report changes through
 * callbacks. The summary is computed from all rows, so searching or filtering doesn't change its
 * figures.
 */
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
import { QueryContent } from "#ui/status/query-content.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import type { InventoryImportKind } from "../csv-templates.ts";
import { SEARCH_PLACEHOLDER } from "../data/inventory-texts.ts";
import {
  DEFAULT_INVENTORY_FILTERS,
  filterInventoryRows,
  type InventoryFilters,
  NO_ROWS,
  reorderSummary,
} from "../data/rows.ts";
import {
  type InventoryMutations,
  useInventoryMutations,
  useInventoryOverview,
} from "../data/use-inventory.ts";
import { type InspectorTab, SkuInspector } from "../inspector/sku-inspector.tsx";
import { InventoryExportMenu } from "../parts/export-menu.tsx";
import { InventoryImportDialog } from "../parts/import-dialog.tsx";
import { InventoryFrameHeader } from "../parts/inventory-frame.tsx";
import { StockTable } from "../table/stock-table.tsx";
import { type StockTableState, useStockTable } from "../table/use-stock-table.ts";
import { PlanSettingsDisclosure } from "./plan-settings-form.tsx";
import { RESTOCK_COLUMNS } from "./restock-columns.tsx";

export function RestockPage() {
  const overviewQuery = useInventoryOverview();
  // Undefined while there is no data, so the reads below use optional chaining. The plan settings
  // stand outside the query's content and appear only once the preferences exist.
  const overview = overviewQuery.data;
  const mutations = useInventoryMutations();
  // A shared constant and not a new array, because a new one on each render would make the
  // memoized summary below recompute every time.
  const rows = overview?.rows ?? NO_ROWS;
  // Also decides whether the export menu and the summary appear, so neither is offered for an
  // empty inventory.
  const hasRows = rows.length > 0;
  // Holds the sorting and the selection. The table and the inspector use the same state, so
  // choosing a SKU in one opens it in the other, and closing the inspector selects null.
  const table = useStockTable(rows);
  // Starts from the common defaults but shows only the SKUs to reorder.
  const [filters, setFilters] = useState<InventoryFilters>({
    ...DEFAULT_INVENTORY_FILTERS,
    status: "reorder",
  });
  // Kept here and not in the inspector, so the chosen tab stays the same when the user goes on to
  // another SKU.
  const [tab, setTab] = useState<InspectorTab>("sourcing");
  // Null means that no import is in progress. One dialog serves both kinds: the filter bar sets
  // "restock" and the inspector sets "lots".
  const [importKind, setImportKind] = useState<InventoryImportKind | null>(null);
  const summary = useMemo(() => reorderSummary(rows), [rows]);

  return (
    <InventoryFrameHeader
      title="Restock"
      about="What to buy again, how much, and whether it still pays at today's source price. Sales pace blends your last 3, 7, 30 and 90 days."
      overview={overview}
      mutations={mutations}
      pageActions={hasRows && <InventoryExportMenu mutations={mutations} />}
      metrics={hasRows && <RestockSummary summary={summary} />}
    >
      {overview?.preferences && (
        <PlanSettingsDisclosure plan={overview.preferences} save={mutations.savePreferences} />
      )}
      <QueryContent query={overviewQuery} dataName="your restock plan" loading={<RestockSkeleton />}>
        {() =>
          hasRows ? (
            <RestockPlan
              table={table}
              filters={filters}
              onFiltersChange={setFilters}
              reorderCount={summary.skus}
              onImport={() => setImportKind("restock")}
              onHide={mutations.hide.run}
            />
          ) : (
            <EmptyState title="Nothing to restock yet">
              Restock suggestions need your inventory and sales. Sync from Amazon to bring them in.
            </EmptyState>
          )
        }
      </QueryContent>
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

/**
 * Stands in for the content while the query loads: figures, two bars and eight table rows.
 */
const RestockSkeleton = () => (
  <>
    <FiguresSkeleton count={3} />
    <Skeleton className="h-11 rounded-card" />
    <Skeleton className="-mb-2 h-10.5 rounded-card" />
    <TableSkeleton rows={8} />
  </>
);

interface RestockPlanProps {
  table: StockTableState;
  filters: InventoryFilters;
  onFiltersChange: (filters: InventoryFilters) => void;
  /**
   * Counted over all rows, so the number on the "Reorder now" tab stays the same while the user
   * searches.
   */
  reorderCount: number;
  onImport: () => void;
  onHide: InventoryMutations["hide"]["run"];
}

/**
 * Keeps no filter state of its own. Each change passes a complete new filter object to the page,
 * which hands it back as a prop.
 */
function RestockPlan({ table, filters, onFiltersChange, reorderCount, onImport, onHide }: RestockPlanProps) {
  // Works on the sorted rows, so a change of sorting reaches the result as well. The memo avoids
  // filtering again on renders that change neither the rows nor the filters, such as switching the
  // inspector's tab.
  const visibleRows = useMemo(
    () => filterInventoryRows(table.sortedRows, filters),
    [table.sortedRows, filters],
  );
  // The message for an empty result depends on the filters: "Nothing to reorder now." appears only
  // without a search text, because with one the search may be the cause. Clearing sets the common
  // defaults and not the page's starting filters, which would bring back the "reorder" status.
  return (
    <section aria-label="Restock plan" className="grid gap-3">
      <FilterBar
        label="Restock filters"
        search={{
          label: "Search restock",
          placeholder: SEARCH_PLACEHOLDER,
          value: filters.search,
          // Copies the other filters, so typing a search keeps the chosen tab.
          onChange: (search) => onFiltersChange({ ...filters, search }),
        }}
        actions={
          <Button variant="ghost" size="sm" onClick={onImport}>
            <Upload aria-hidden="true" />
            Import restock settings
          </Button>
        }
      >
        <Tabs
          mode="filter"
          value={filters.status}
          onValueChange={(value) =>
            onFiltersChange({ ...filters, status: value === "all" ? "all" : "reorder" })
          }
        >
          <TabsList variant="segment" aria-label="Products shown">
            <TabsTrigger value="reorder" count={formatInteger(reorderCount)}>
              Reorder now
            </TabsTrigger>
            <TabsTrigger value="all">All products</TabsTrigger>
          </TabsList>
        </Tabs>
      </FilterBar>
      {visibleRows.length === 0 ? (
        <NoMatches clearLabel="Show every product" onClear={() => onFiltersChange(DEFAULT_INVENTORY_FILTERS)}>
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
          onHide={onHide}
        />
      )}
    </section>
  );
}

/**
 * Used in two places, as the explanation of the unknown figure and as the line below the summary.
 */
const UNKNOWN_SPEND_REASON = "Spend is unknown until every SKU to reorder has a source cost or a buy cost.";

/**
 * The check for no SKUs comes first, so an empty reorder list gets its own message whatever the
 * spend is. With 3 SKUs and a null spend the reason is returned, and with 3 SKUs and a spend of 0
 * the last line is, since only null means unknown.
 */
function describeSummary({ skus, spend }: ReturnType<typeof reorderSummary>): string {
  if (skus === 0) return "Nothing is inside your alert window. Show every product to plan ahead.";
  if (spend === null) return UNKNOWN_SPEND_REASON;
  return "At your source cost, or your last buy cost where no source is set.";
}

/**
 * The prefix "about " is left out when the spend is null, so it doesn't stand before an unknown
 * value. With at least one SKU to reorder, the main figure changes to the caution tone.
 */
const RestockSummary = ({ summary }: { summary: ReturnType<typeof reorderSummary> }) => (
  <div role="group" aria-label="Restock summary" className="grid gap-1">
    <SummaryBand label="Restock summary figures">
      <HeroMetric
        label="To reorder now"
        value={formatCount(summary.skus, "SKU")}
        tone={summary.skus > 0 ? "caution" : "neutral"}
      />
      <Metric label="Units to reorder" value={formatInteger(summary.units)} />
      <Metric
        label="Spend"
        prefix={summary.spend === null ? undefined : "about "}
        value={<MoneyAmount v={summary.spend} fallback={<UnknownValue why={UNKNOWN_SPEND_REASON} />} />}
      />
    </SummaryBand>
    <p className="text-ink-3 text-label">{describeSummary(summary)}</p>
  </div>
);
