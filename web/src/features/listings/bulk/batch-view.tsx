/*
 * Shows one bulk upload: its title and history, the counts, the buttons that send it to Amazon,
 * and its rows. `BatchView` loads the batch by the ID that `bulk` has open, while `bulk` also
 * carries the running action, the last error and the `send` function. The button counts are worked
 * out from the rows themselves, and the figures in the grid come mainly from the counts in the
 * batch. `TEXTS` holds what differs between the two layouts, including whether unavailable
 * controls are hidden or shown disabled.
 */
import type { ListingBatch } from "#core/api/records/listings.ts";
import {
  describeUnreadColumns,
  formatCount,
  formatDateTime,
  formatInteger,
  formatRelativeTime,
  pluralize,
} from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { StatusText, TONE_TEXT_CLASS, type Tone } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DEMO_WORKSPACE_NOTICE, useIsDemoWorkspace, useListingPermissions } from "../data/permissions.ts";
import { useListingBatch } from "../data/queries.ts";
import { NotReported } from "../parts/badges.tsx";
import { ListingErrorAlert, ListingRoleNotice, Note, ProgressMessage } from "../parts/notices.tsx";
import { BatchRowsTable } from "./batch-rows-table.tsx";
import type { BulkUpload } from "./use-bulk-upload.ts";

/**
 * Rows that "submit" is offered for: valid and without a result. A row that was sent and failed
 * has a result, so it counts as failed and no longer as ready.
 */
const readyRowCount = ({ rows }: ListingBatch) =>
  rows.filter(({ errors, result }) => errors.length === 0 && !result).length;

/**
 * Rows that "retry" is offered for. With one unsent valid row, one row with errors and one
 * throttled row marked "not_sent", the ready count is 1 and the failed count is 1. Rows with an
 * unknown outcome aren't counted, so they alone don't bring up the retry button.
 */
const failedRowCount = ({ rows }: ListingBatch) =>
  rows.filter(
    ({ errors, result }) =>
      errors.length === 0 && (result?.status === "failed" || result?.status === "not_sent"),
  ).length;

/**
 * Only meant for batches with at least one run: both callers check `runs` first and use their own
 * wording for an unsent batch.
 */
const formatRuns = ({ runs, last_run_at }: ListingBatch) =>
  `${formatCount(runs, "time")}, last ${formatRelativeTime(last_run_at) ?? "at an unknown time"}`;

interface BatchTexts {
  /**
   * If set, the loading skeleton is put in a panel with this title. Otherwise, the skeleton stands
   * alone.
   */
  loadingTitle?: string;
  getTitle: (batch: ListingBatch) => string;
  getDescription: (batch: ListingBatch) => string;
  /**
   * The layouts write large numbers differently: `formatInteger` turns 1250 into "1,250", while
   * `String` leaves it as "1250".
   */
  formatNumber: (count: number) => string | null;
  countsLabel: string;
  adminNotice: string;
  sendingNote: string;
  /** Whether to hide everything that doesn't apply, such as disabled buttons. */
  hidesUnavailable: boolean;
}

const TEXTS = byLayout<BatchTexts>(
  {
    getTitle: ({ filename }) => filename || "Upload",
    getDescription: (batch) =>
      `Uploaded ${formatDateTime(batch.created_at)} · ${batch.runs > 0 ? `sent ${formatRuns(batch)}` : "not sent yet"}`,
    formatNumber: formatInteger,
    countsLabel: "Batch counts",
    adminNotice: "Sending a batch to Amazon needs an admin or owner.",
    sendingNote:
      "Each valid row is sent to Amazon as one listing update, in order. If Amazon throttles a request, the run stops, marks the rest not sent and retries nothing. Use Retry failed rows when you're ready.",
    hidesUnavailable: false,
  },
  {
    loadingTitle: "Preview",
    getTitle: ({ filename }) => `Preview: ${filename || "Untitled upload"}`,
    getDescription: (batch) =>
      `${formatInteger(batch.row_count)} rows, ${formatInteger(batch.valid_count)} valid. ${batch.runs > 0 ? `Sent ${formatRuns(batch)}.` : "Not sent yet."}`,
    formatNumber: String,
    countsLabel: "Row counts",
    adminNotice: "Submitting rows to Amazon needs an admin or owner.",
    sendingNote:
      "Rows with errors are never sent. Zanquill doesn't retry a throttled or failed row: use Retry failed rows when you're ready, which sends only those rows again.",
    hidesUnavailable: true,
  },
);

export function BatchView({ bulk }: { bulk: BulkUpload }) {
  const { canSubmit } = useListingPermissions();
  const { data: batch, error, refetch } = useListingBatch(bulk.openId);
  // The error page is only for when there's nothing to show. If a later refetch fails, the batch
  // that was already loaded stays on screen.
  if (!batch && error)
    return (
      <ErrorState
        error={error}
        dataName="this upload"
        recordType="upload"
        back={{ href: "/listings/bulk", label: "All uploads" }}
        onRetry={refetch}
      />
    );
  if (!batch) {
    // Shared by both layouts, so only the frame around it differs while the batch loads.
    const skeleton = <TableSkeleton rows={6} />;
    return TEXTS.loadingTitle ? <Panel title={TEXTS.loadingTitle}>{skeleton}</Panel> : skeleton;
  }

  // The description contains a relative time, so it's passed as a function that can be called
  // again as time goes by. The table's key is the batch ID, so opening another upload starts with
  // a new table instead of keeping the state of the previous one.
  return (
    <>
      <Panel
        title={TEXTS.getTitle(batch)}
        description={<TimeDependentText getText={() => TEXTS.getDescription(batch)} />}
        actions={canSubmit && <RunButtons batch={batch} bulk={bulk} />}
        bodyClassName="grid gap-3"
      >
        <BatchCounts batch={batch} />
        {batch.ignored && batch.ignored.length > 0 && (
          <p className="text-label">
            <StatusText tone="warn">{describeUnreadColumns(batch.ignored)}</StatusText>
          </p>
        )}
        {!canSubmit && <ListingRoleNotice>{TEXTS.adminNotice}</ListingRoleNotice>}
        {(canSubmit || !TEXTS.hidesUnavailable) && <Note>{TEXTS.sendingNote}</Note>}
        {bulk.pendingAction && (
          <ProgressMessage>Sending rows to Amazon. This can take a while for a large file.</ProgressMessage>
        )}
        {!TEXTS.hidesUnavailable && <ListingErrorAlert error={bulk.runError} />}
        {batch.rows.length === 0 && <EmptyState title="This upload has no rows" />}
      </Panel>
      {batch.rows.length > 0 && <BatchRowsTable key={batch.id} rows={batch.rows} />}
    </>
  );
}

/**
 * While either action runs, both buttons are disabled, so a submit and a retry can't be started
 * side by side from here. Only the button of the running action shows the loading state.
 */
function RunButtons({ batch, bulk: { pendingAction, send } }: { batch: ListingBatch; bulk: BulkUpload }) {
  const isDemo = useIsDemoWorkspace();
  // With no ready rows, the submit button is either disabled or left out, depending on the layout.
  // The retry button only exists if there are failed rows.
  const readyCount = readyRowCount(batch);
  const failedCount = failedRowCount(batch);
  return (
    <>
      {failedCount > 0 && (
        <Button
          disabled={Boolean(pendingAction)}
          loading={pendingAction === "retry"}
          onClick={() => send("retry")}
        >
          Retry failed rows ({TEXTS.formatNumber(failedCount)})
        </Button>
      )}
      {(readyCount > 0 || !TEXTS.hidesUnavailable) && (
        <Button
          variant="primary"
          disabled={Boolean(pendingAction) || readyCount === 0 || isDemo}
          loading={pendingAction === "submit"}
          title={isDemo ? DEMO_WORKSPACE_NOTICE : undefined}
          onClick={() => send("submit")}
        >
          Submit {TEXTS.formatNumber(readyCount)} valid {pluralize(readyCount, "row")}
        </Button>
      )}
    </>
  );
}

interface CountCell {
  label: string;
  /**
   * Undefined means that the upload has no such count. It's shown as not reported, which is
   * different from zero.
   */
  count: number | undefined;
  tone?: Tone;
  /**
   * For outcomes that are only worth a cell when they occur.
   */
  isHiddenIfZero?: boolean;
}

function BatchCounts({ batch: { counts, rows, valid_count } }: { batch: ListingBatch }) {
  // The service's own counts win, even if they're zero, because `??` only replaces missing ones.
  // Without them, 5 rows with a `valid_count` of 3 give 3 valid and 2 with errors. The later
  // figures have no such fallback, as the batch's totals say nothing about them.
  const cells: CountCell[] = [
    { label: "Rows", count: rows.length },
    { label: "Valid", count: counts.valid ?? valid_count, tone: "pass" },
    { label: "With errors", count: counts.invalid ?? rows.length - valid_count, tone: "fail" },
    { label: "Processing", count: counts.processing },
    { label: "Completed", count: counts.completed, tone: "pass", isHiddenIfZero: true },
    { label: "Outcome unknown: check it", count: counts.unknown, tone: "warn", isHiddenIfZero: true },
    { label: "Needs attention", count: counts.needs_attention, tone: "warn" },
    { label: "Failed", count: counts.failed, tone: "fail" },
    { label: "Not sent", count: counts.not_sent },
  ];
  // A flagged cell disappears if its count is zero or missing. The others stay in either case, so
  // the grid keeps its basic shape.
  const visibleCells = cells.filter(({ count, isHiddenIfZero }) => count || !isHiddenIfZero);
  // The tone only applies to counts above zero, so "Failed" with 0 isn't colored like a problem.
  return (
    <StatGrid cols={4} aria-label={TEXTS.countsLabel} className="@xl:flex @xl:flex-wrap @xl:gap-x-8">
      {visibleCells.map(({ label, count, tone }) => (
        <StatCell key={label} label={label}>
          <span className={count && tone ? TONE_TEXT_CLASS[tone] : undefined}>
            {formatInteger(count) ?? <NotReported why="Not reported for this upload" />}
          </span>
        </StatCell>
      ))}
    </StatGrid>
  );
}
