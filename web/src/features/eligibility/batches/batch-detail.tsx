/*
 * Shows one saved check: its title, its progress, its actions and the answer for each product.
 * `BatchDetail` loads the check by ID, then hands the counts to `BatchActions` and the items to
 * `BatchProducts`, while the run and the right to use it come from the parent. Continuing a check
 * goes through that shared `run`; exporting and deleting go through their own requests. The result
 * filter is local to the product list, so changing it affects neither the saved check nor the
 * export.
 */
import { Download, Play, Trash2 } from "lucide-react";
import { useState } from "react";
import type { EligibilityBatch, EligibilityBatchItem } from "#core/api/records/eligibility.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Eyebrow } from "#ui/page/surface.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { EligibilityFilterChips } from "../eligibility-filter-chips.tsx";
import { InventoryEligibilityCell } from "../inventory-eligibility-cell.tsx";
import type { BulkCheckRun } from "../use-bulk-eligibility-run.ts";
import { useOpenApprovalRecord } from "../use-open-approval-record.ts";
import { countByEligibility, type EligibilityFilter, eligibilityStateOf } from "../vocabulary.ts";
import { getBatchTitle, getSourceLabel } from "./batch-labels.ts";
import { useEligibilityBatch, useEligibilityBatchActions } from "./use-batches.ts";

/**
 * Comes from the page, because the run exists outside this panel and may belong to another check
 * than the one shown.
 */
interface BatchControls {
  canRun: boolean;
  run: BulkCheckRun;
  /**
   * Receives the ID of the deleted check, so that the parent can close the panel that shows it.
   */
  onRemoved: (id: string) => void;
}

export function BatchDetail({ id, ...controls }: BatchControls & { id: string }) {
  const { data: batch, error, refetch } = useEligibilityBatch(id);
  // The error replaces the content only while there is no data, so a failed refetch leaves loaded
  // results on screen.
  if (!batch)
    return error ? (
      <ErrorState dataName="this check" error={error} onRetry={refetch} canRetryNotFound />
    ) : (
      <TableSkeleton rows={6} />
    );
  return (
    <>
      <section aria-label="Check results" className="grid gap-4">
        <div>
          <h3 className="wrap-anywhere font-semibold text-ink text-title">{getBatchTitle(batch)}</h3>
          <p className="text-ink-3 text-label">
            {getSourceLabel(batch)} · started {formatDateTime(batch.created_at)}
            {batch.recheck && " · asked Amazon again"}
          </p>
        </div>
        <div className="grid gap-1">
          <Eyebrow>Checked with Amazon</Eyebrow>
          <Figure
            size="primary"
            value={formatInteger(batch.checked)}
            suffix={` of ${formatInteger(batch.total)} products`}
          />
        </div>
        <BatchActions batch={batch} {...controls} />
      </section>
      <BatchProducts items={batch.items} canTrack={controls.canRun} />
    </>
  );
}

/**
 * Without `canRun`, the user can still export. The continue button stays visible but disabled,
 * with the reason in its tooltip, while the delete button isn't rendered.
 */
function BatchActions({
  batch: { id, total, checked },
  canRun,
  run,
  onRemoved,
}: BatchControls & { batch: EligibilityBatch }) {
  const { exportCsv, remove } = useEligibilityBatchActions(onRemoved);
  // Formatted text, or null if nothing is left, so it also decides whether the continue button
  // appears and how prominent the export button is. A total of 60 with 25 checked gives "35"; 60
  // with 60 checked gives null.
  const remaining = total > checked ? formatInteger(total - checked) : null;
  // The missing role comes first, because waiting for a run to end wouldn't enable the button for
  // that user.
  function getResumeHint(): string {
    if (!canRun) return "Analysts and above can run checks";
    return run.isRunning(id) ? "This check is running" : `Checks the ${remaining} not checked yet`;
  }
  return (
    <div className="flex flex-wrap items-center gap-2">
      {remaining && (
        <Button
          variant="primary"
          size="sm"
          disabled={!canRun || run.busy || run.isRunning(id)}
          title={getResumeHint()}
          onClick={() => run.resume(id)}
        >
          <Play aria-hidden="true" />
          Continue checking ({remaining})
        </Button>
      )}
      <Button
        variant={remaining ? "ghost" : "secondary"}
        size="sm"
        disabled={exportCsv.pending}
        onClick={() => exportCsv.run(id)}
      >
        <Download aria-hidden="true" />
        Export CSV
      </Button>
      {canRun && (
        <ConfirmDialog
          trigger={
            <Button variant="ghost" size="sm">
              <Trash2 aria-hidden="true" />
              Delete
            </Button>
          }
          title="Delete this check from history?"
          description="Only the saved list goes. Amazon's answers stay on each product and in Inventory."
          // The dialog also closes after an error, because a toast shows the message.
          onConfirm={() => remove.runAsync(id).catch(() => {})}
        />
      )}
    </div>
  );
}

/**
 * Lists the answers that were stored with the check. `canTrack` is the same permission as the one
 * for running checks.
 */
function BatchProducts({ items, canTrack }: { items: EligibilityBatchItem[]; canTrack: boolean }) {
  // Starts at "all" again for each check, because the page uses the check's ID as the key of
  // `BatchDetail`.
  const [filter, setFilter] = useState<EligibilityFilter>("all");
  // All rows share this one action, so while a record is being opened, `pending` applies to each
  // of them.
  const openRecord = useOpenApprovalRecord(useAppNavigate());
  // Filters the loaded items without a new request. The chips count the full `items`, so their
  // numbers don't change with the filter, and choosing a result without products leads to the
  // empty state.
  const visibleItems = items.filter((item) => filter === "all" || eligibilityStateOf(item) === filter);
  return (
    <section aria-label="Products in this check" className="grid gap-2 border-rule border-t pt-4">
      <EligibilityFilterChips
        value={filter}
        onChange={setFilter}
        counts={countByEligibility(items, eligibilityStateOf)}
      />
      {visibleItems.length === 0 ? (
        <EmptyState title="Nothing with this result">Pick another result to see more products.</EmptyState>
      ) : (
        <Table aria-label="Products in this check">
          <TableHeader>
            <TableRow>
              <TableHead className="w-36">Product</TableHead>
              <TableHead>Result</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            <RowsInView as="tr" rows={visibleItems} rowKey={({ asin }) => asin}>
              {(item, rowProps) => (
                <TableRow {...rowProps} className="*:py-2 *:align-top">
                  <TableCell>
                    <span className="font-mono">{item.asin}</span>
                    {item.seller_sku && (
                      <span title={item.seller_sku} className="block max-w-36 truncate text-ink-3 text-label">
                        {item.seller_sku}
                      </span>
                    )}
                  </TableCell>
                  <TableCell>
                    {/* `fresh` hides the suggestion to check again, because these are the results of a past check. */}
                    <InventoryEligibilityCell
                      item={{ ...item, fresh: true }}
                      canTrack={canTrack}
                      tracking={openRecord.pending}
                      onTrack={openRecord.run}
                    />
                  </TableCell>
                </TableRow>
              )}
            </RowsInView>
          </TableBody>
        </Table>
      )}
    </section>
  );
}
