/*
 * Loads the inventory overview and arranges the page around it: summary, stock table, a drawer for
 * the selected SKU and the import dialog. State that several parts share lives in InventoryPage,
 * so a press in the summary changes the same filters that the table uses. One set of mutations is
 * created here and handed down. The URL can preselect a SKU and a tab, but is read for the initial
 * state only.
 */
import { usePrefetchQuery } from "@tanstack/react-query";
import { Upload } from "lucide-react";
import { useState } from "react";
import { useDataMode } from "#core/api/data-mode.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { inventoryEligibilityQuery } from "#features/eligibility/use-inventory-eligibility.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { FiguresSkeleton, TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { BUY_COST_NOTE } from "../data/inventory-texts.ts";
import { DEFAULT_INVENTORY_FILTERS, NO_ROWS } from "../data/rows.ts";
import {
  type InventoryMutations,
  useInventoryMutations,
  useInventoryOverview,
} from "../data/use-inventory.ts";
import { type InspectorTab, SkuInspector } from "../inspector/sku-inspector.tsx";
import { InventoryExportMenu } from "../parts/export-menu.tsx";
import { InventoryImportDialog } from "../parts/import-dialog.tsx";
import { CALLOUT_ROW_CLASS, InventoryFrameHeader, SyncButton } from "../parts/inventory-frame.tsx";
import { NumbersExplainer } from "../parts/numbers-explainer.tsx";
import { useStockTable } from "../table/use-stock-table.ts";
import { InventorySummary, SMALL_FIGURES_CLASS } from "./inventory-summary.tsx";
import { StockBySku } from "./stock-by-sku.tsx";
import { describeInventory, getInventoryNotes } from "./stock-texts.ts";

/**
 * The drawer and the import dialog sit outside QueryContent, so they stay mounted while the
 * overview is loading, fails to load or turns out to be empty.
 */
export function InventoryPage() {
  const overviewQuery = useInventoryOverview();
  const overview = overviewQuery.data;
  // Start loading this now. The table needs it, but isn't rendered until the overview has loaded.
  usePrefetchQuery(inventoryEligibilityQuery);
  const mutations = useInventoryMutations();
  // A shared constant keeps the same identity between renders. A new empty array each time would
  // look like changed data to whatever is memoized on rows.
  const rows = overview?.rows ?? NO_ROWS;
  // This is also false while the overview is loading, which hides the actions and figures. It only
  // means an empty inventory inside QueryContent, where the data has arrived.
  const hasRows = rows.length > 0;

  // The URL only sets the initial state.
  const searchParams = useSearchParams();
  // Without a sku in the URL this passes null, so nothing is selected at first.
  const table = useStockTable(rows, searchParams.get("sku"));
  // Only "costs" is recognized. Any other value, or none, opens the overview tab, so
  // "?tab=sourcing" does too.
  const [tab, setTab] = useState<InspectorTab>(searchParams.get("tab") === "costs" ? "costs" : "overview");
  // A link with "?tab=costs" but no SKU has no drawer to open, so a hint explains where buy costs
  // are entered. With "?sku=A&tab=costs" the drawer opens and the hint isn't needed. As initial
  // state, this must come after the table and tab above, and later tab changes don't bring the
  // hint back.
  const [isHintVisible, setHintVisible] = useState(tab === "costs" && !table.selectedSku);
  const [filters, setFilters] = useState(DEFAULT_INVENTORY_FILTERS);
  const [isImporting, setImporting] = useState(false);
  // The page action, the hint and the drawer all open the same dialog through this.
  const openImport = () => setImporting(true);

  return (
    <InventoryFrameHeader
      title="Inventory"
      about={describeInventory(overview)}
      overview={overview}
      mutations={mutations}
      pageActions={
        hasRows && (
          <>
            <Button variant="ghost" onClick={openImport}>
              <Upload aria-hidden="true" />
              Import buy costs
            </Button>
            <InventoryExportMenu mutations={mutations} includeHidden={filters.showHidden} />
          </>
        )
      }
      metrics={
        hasRows &&
        overview?.kpis && (
          <InventorySummary
            kpis={overview.kpis}
            rows={rows}
            status={filters.status}
            onStatusChange={(status) => setFilters({ ...filters, status })}
          />
        )
      }
      explainer={hasRows && overview?.kpis && <NumbersExplainer notes={getInventoryNotes(overview)} />}
    >
      <QueryContent query={overviewQuery} dataName="your inventory" loading={<InventorySkeleton />}>
        {(loadedOverview) =>
          hasRows ? (
            <StockBySku
              overview={loadedOverview}
              table={table}
              filters={filters}
              onFiltersChange={setFilters}
              mutations={mutations}
              hint={
                isHintVisible && (
                  <BuyCostsHint onImport={openImport} onDismiss={() => setHintVisible(false)} />
                )
              }
            />
          ) : (
            <NoInventory sync={mutations.sync} />
          )
        }
      </QueryContent>
      <SkuInspector
        row={table.selectedRow}
        plan={overview?.preferences}
        mutations={mutations}
        tab={tab}
        onTabChange={setTab}
        onImportBuyCosts={openImport}
        onClose={() => table.selectSku(null)}
      />
      <InventoryImportDialog
        kind={isImporting ? "lots" : null}
        onClose={() => setImporting(false)}
        mutations={mutations}
      />
    </InventoryFrameHeader>
  );
}

/**
 * Uses the summary's own size class, so the placeholder figures shrink at the same window widths
 * as the real ones.
 */
const InventorySkeleton = () => (
  <>
    <FiguresSkeleton className={SMALL_FIGURES_CLASS} />
    <Skeleton className="-mb-2 h-20 rounded-card @max-4xl/main:h-29" />
    <TableSkeleton rows={8} />
  </>
);

/**
 * Shown only after the overview has loaded without rows, never in place of a loading or error
 * state.
 */
function NoInventory({ sync }: Pick<InventoryMutations, "sync">) {
  // Decides which of the two buttons stands out. During setup it is "Connect Amazon", because a
  // sync needs a connection first. Otherwise it is the sync button.
  const needsAmazon = useDataMode() === "setup";
  return (
    <EmptyState
      title="No inventory to show yet"
      actions={
        <>
          <SyncButton sync={sync} size="sm" variant={needsAmazon ? "quiet" : "primary"} />
          <Button asChild size="sm" variant={needsAmazon ? "primary" : "quiet"}>
            <Link href="/integrations">Connect Amazon</Link>
          </Button>
        </>
      }
    >
      Your stock comes from your Amazon account: FBA quantities and your FBM listings. Connect the account,
      then sync. {BUY_COST_NOTE}
    </EmptyState>
  );
}

/**
 * Dismissing only changes state in InventoryPage and isn't stored, so opening the same link again
 * shows the hint once more.
 */
const BuyCostsHint = ({ onImport, onDismiss }: { onImport: () => void; onDismiss: () => void }) => (
  <Callout role="note" variant="amazon" className={CALLOUT_ROW_CLASS}>
    <p>
      Add buy costs per SKU: choose a product, then its Buy costs tab. Or import a CSV of all your purchases
      at once.
    </p>
    <div className="flex gap-1">
      <Button size="sm" onClick={onImport}>
        Import buy costs
      </Button>
      <Button size="sm" variant="ghost" onClick={onDismiss}>
        Dismiss
      </Button>
    </div>
  </Callout>
);
