/*
 * Shows the history of bulk checks with the selected one beside it, and lets the user start a new
 * check from a list of ASINs. `BulkCheckHistoryPage` holds the loaded history and the single run,
 * and passes both down, so the toolbar, progress, dialog and details agree on what is running. The
 * selection lives in the URL, which makes a check linkable even if its row hasn't been loaded.
 * Deleting a check clears the selection and any finished progress that refers to it.
 */
import { ListPlus } from "lucide-react";
import { useState } from "react";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { hasRole } from "#core/session/roles.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel, PanelFooter } from "#ui/page/panel.tsx";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { SubNav, UNGATING_SUB_NAV } from "#ui/page/sub-nav.tsx";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSpacer } from "#ui/page/toolbar.tsx";
import { showErrorToast } from "#ui/status/failure-toasts.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { BulkCheckProgress } from "../bulk-check-progress.tsx";
import { CheckAsinListDialog } from "../check-asin-list-dialog.tsx";
import { type BulkCheckRun, useBulkEligibilityRun } from "../use-bulk-eligibility-run.ts";
import { BatchDetail } from "./batch-detail.tsx";
import { BatchesTable } from "./batches-table.tsx";
import { useEligibilityBatches } from "./use-batches.ts";

type BatchesQuery = ReturnType<typeof useEligibilityBatches>;

export function BulkCheckHistoryPage() {
  const canRun = hasRole(useAuth().me?.role, "analyst");
  const history = useEligibilityBatches();
  const run = useBulkEligibilityRun("history");
  const [isDialogOpen, setDialogOpen] = useState(false);
  return (
    <>
      <PageHeader
        title="Ungating"
        description="Bulk eligibility checks: Amazon's answer for each product, its reason and the way to apply."
        about="Every bulk check you ran, from Inventory or a pasted list of ASINs, with Amazon's answer for each product at the time. Choose a check to see its products beside the list."
        tabs={<SubNav label="Ungating views" items={UNGATING_SUB_NAV} />}
      />
      <div className="grid gap-3">
        <Toolbar label="Bulk checks">
          <ToolbarGroup label="Listed" className="px-3 text-control text-ink-2">
            {describeHistory(history)}
          </ToolbarGroup>
          <ToolbarSpacer />
          <ToolbarGroup label="Actions" className="ml-auto">
            <ToolbarButton
              variant="primary"
              disabled={!canRun || run.busy}
              onClick={() => setDialogOpen(true)}
            >
              <ListPlus aria-hidden="true" />
              Check a list of ASINs
            </ToolbarButton>
          </ToolbarGroup>
        </Toolbar>
        <BulkCheckProgress run={run} />
        <BatchHistory history={history} run={run} canRun={canRun} />
      </div>
      <CheckAsinListDialog open={isDialogOpen} onOpenChange={setDialogOpen} run={run} canRun={canRun} />
    </>
  );
}

/**
 * Empty until the first page has loaded, so that the toolbar doesn't claim there are no checks.
 * With 20 rows loaded of 45 and a retention of 100, it returns "Showing 20 of 45 checks · the
 * newest 100 are kept".
 */
function describeHistory({ data, total, retention }: BatchesQuery): string {
  if (!data) return "";
  if (data.length === 0) return "No checks yet";
  const retentionNote = retention ? ` · the newest ${formatInteger(retention)} are kept` : "";
  return `Showing ${formatInteger(data.length)} of ${formatCount(total, "check")}${retentionNote}`;
}

const URL_FORMAT: UrlFormat<{ batch: string | null }> = {
  // Treats an empty `batch` parameter like a missing one, so that no details are requested for an
  // empty ID.
  read: (query) => ({ batch: query.get("batch") || null }),
  write: (values) => values,
};

function BatchHistory({
  history,
  run,
  canRun,
}: {
  history: BatchesQuery;
  run: BulkCheckRun;
  canRun: boolean;
}) {
  const [{ batch: selectedId }, setUrlState] = useUrlState<{ batch: string | null }>(
    { batch: null },
    URL_FORMAT,
  );
  const selectBatch = (batch: string | null) => setUrlState({ batch });
  // Runs when the deletion has finished, and by then the user may have opened another check.
  // Comparing the IDs keeps that one open.
  const handleRemoved = useLatestCallback((id: string) => {
    if (id === selectedId) selectBatch(null);
    // Clears the progress message of the deleted check, but leaves a run alone while it's busy.
    if (id === run.state.batchId && !run.busy) run.reset();
  });

  const { data: batches, error, isFetchingNextPage } = history;
  // Once rows have loaded, an error no longer replaces them; `loadMore` reports its own failures
  // as a toast.
  if (!batches) {
    return error ? (
      <ErrorState dataName="your bulk checks" error={error} onRetry={history.refetch} />
    ) : (
      <TableSkeleton rows={5} />
    );
  }
  // Returns before the split view, so a `batch` in the URL opens nothing while the history is
  // empty.
  if (batches.length === 0) {
    return (
      <EmptyState title="No bulk checks yet">
        Select products in Inventory and choose{" "}
        <strong className="font-medium text-ink">Check selling eligibility</strong>, or check a pasted list of
        ASINs. Each check is saved here with Amazon's answers.
      </EmptyState>
    );
  }

  async function loadMore() {
    // `fetchNextPage` resolves even if the request fails, so the error has to be read from the
    // result and not caught.
    const result = await history.fetchNextPage();
    if (result.isFetchNextPageError) showErrorToast(result.error);
  }

  // Opening the selected row again closes it. The `key` on `BatchDetail` remounts it for each
  // check, so the result filter doesn't carry over to the next one.
  return (
    <SplitView
      storageKey="ungating-batches"
      defaultWidth={520}
      inspectorLabel="Check results"
      onClose={() => selectBatch(null)}
      {...getRowNavigation(
        batches.map(({ id }) => id),
        selectedId,
        selectBatch,
      )}
      list={
        <Panel as="div" className="@container overflow-clip">
          <BatchesTable
            batches={batches}
            selectedId={selectedId}
            onOpen={({ id }) => selectBatch(id === selectedId ? null : id)}
          />
          {history.hasNextPage && (
            <PanelFooter className="text-center">
              <Button size="sm" disabled={isFetchingNextPage} onClick={loadMore}>
                {isFetchingNextPage ? "Loading…" : "Load more"}
              </Button>
            </PanelFooter>
          )}
        </Panel>
      }
      inspector={
        selectedId && (
          <BatchDetail key={selectedId} id={selectedId} canRun={canRun} run={run} onRemoved={handleRemoved} />
        )
      }
    />
  );
}
