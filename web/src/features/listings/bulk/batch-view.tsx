import type { ListingBatch } from "#core/api/records/listings.ts";
import {
  countOf,
  formatDateTime,
  formatInteger,
  formatRelativeTime,
  plural,
  unreadColumnsText,
} from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { TimedText } from "#ui/display/relative-time.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { StatusText, TONE_TEXT_CLASS, type Tone } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DEMO_WORKSPACE_NOTICE, useIsDemoWorkspace, useListingPermissions } from "../data/permissions.ts";
import { useListingBatch } from "../data/queries.ts";
import { NotReported } from "../parts/badges.tsx";
import { ListingErrorAlert, ListingRoleNotice, Note, Working } from "../parts/notices.tsx";
import { BatchRowsTable } from "./batch-rows-table.tsx";
import type { BulkUpload } from "./use-bulk-upload.ts";

const readyRowCount = ({ rows }: ListingBatch) =>
  rows.filter(({ errors, result }) => errors.length === 0 && !result).length;

const failedRowCount = ({ rows }: ListingBatch) =>
  rows.filter(
    ({ errors, result }) =>
      errors.length === 0 && (result?.status === "failed" || result?.status === "not_sent"),
  ).length;

const runsText = ({ runs, last_run_at }: ListingBatch) =>
  `${countOf(runs, "time")}, last ${formatRelativeTime(last_run_at) ?? "at an unknown time"}`;

interface BatchWords {
  loading?: string;
  title: (batch: ListingBatch) => string;
  about: (batch: ListingBatch) => string;
  number: (count: number) => string | null;
  counts: string;
  needsAdmin: string;
  rule: string;
  /** Whether to hide everything that doesn't apply, such as disabled buttons. */
  isBrief: boolean;
}

const WORDS = byLayout<BatchWords>(
  {
    title: ({ filename }) => filename || "Upload",
    about: (batch) =>
      `Uploaded ${formatDateTime(batch.created_at)} · ${batch.runs > 0 ? `sent ${runsText(batch)}` : "not sent yet"}`,
    number: formatInteger,
    counts: "Batch counts",
    needsAdmin: "Sending a batch to Amazon needs an admin or owner.",
    rule: "Each valid row is sent to Amazon as one listing update, in order. If Amazon throttles a request, the run stops, marks the rest not sent and retries nothing. Use Retry failed rows when you're ready.",
    isBrief: false,
  },
  {
    loading: "Preview",
    title: ({ filename }) => `Preview: ${filename || "Untitled upload"}`,
    about: (batch) =>
      `${formatInteger(batch.row_count)} rows, ${formatInteger(batch.valid_count)} valid. ${batch.runs > 0 ? `Sent ${runsText(batch)}.` : "Not sent yet."}`,
    number: String,
    counts: "Row counts",
    needsAdmin: "Submitting rows to Amazon needs an admin or owner.",
    rule: "Rows with errors are never sent. Zanquill doesn't retry a throttled or failed row: use Retry failed rows when you're ready, which sends only those rows again.",
    isBrief: true,
  },
);

export function BatchView({ bulk }: { bulk: BulkUpload }) {
  const { canSubmit } = useListingPermissions();
  const { data: batch, error, refetch } = useListingBatch(bulk.openId);
  if (!batch && error)
    return (
      <ErrorState
        error={error}
        thing="this upload"
        object="upload"
        back={{ href: "/listings/bulk", label: "All uploads" }}
        onRetry={refetch}
      />
    );
  if (!batch) {
    const skeleton = <TableSkeleton rows={6} />;
    return WORDS.loading ? <Panel title={WORDS.loading}>{skeleton}</Panel> : skeleton;
  }

  return (
    <>
      <Panel
        title={WORDS.title(batch)}
        description={<TimedText of={() => WORDS.about(batch)} />}
        actions={canSubmit && <RunButtons batch={batch} bulk={bulk} />}
        bodyClassName="grid gap-3"
      >
        <BatchCounts batch={batch} />
        {batch.ignored?.[0] && (
          <p className="text-label">
            <StatusText tone="warn">{unreadColumnsText(batch.ignored)}</StatusText>
          </p>
        )}
        {!canSubmit && <ListingRoleNotice>{WORDS.needsAdmin}</ListingRoleNotice>}
        {(canSubmit || !WORDS.isBrief) && <Note>{WORDS.rule}</Note>}
        {bulk.sending && <Working>Sending rows to Amazon. This can take a while for a large file.</Working>}
        {!WORDS.isBrief && <ListingErrorAlert error={bulk.runError} />}
        {batch.rows.length === 0 && <EmptyState title="This upload has no rows" />}
      </Panel>
      {batch.rows.length > 0 && <BatchRowsTable key={batch.id} rows={batch.rows} />}
    </>
  );
}

function RunButtons({ batch, bulk: { sending, send } }: { batch: ListingBatch; bulk: BulkUpload }) {
  const isDemo = useIsDemoWorkspace();
  const ready = readyRowCount(batch);
  const failed = failedRowCount(batch);
  return (
    <>
      {failed > 0 && (
        <Button disabled={Boolean(sending)} loading={sending === "retry"} onClick={() => send("retry")}>
          Retry failed rows ({WORDS.number(failed)})
        </Button>
      )}
      {(ready > 0 || !WORDS.isBrief) && (
        <Button
          variant="primary"
          disabled={Boolean(sending) || ready === 0 || isDemo}
          loading={sending === "submit"}
          title={isDemo ? DEMO_WORKSPACE_NOTICE : undefined}
          onClick={() => send("submit")}
        >
          Submit {WORDS.number(ready)} valid {plural(ready, "row")}
        </Button>
      )}
    </>
  );
}

type Count = [label: string, count: number | undefined, tone?: Tone];

function BatchCounts({ batch: { counts, rows, valid_count } }: { batch: ListingBatch }) {
  const ifAny = (cell: Count) => (cell[1] ? [cell] : []);
  const cells: Count[] = [
    ["Rows", rows.length],
    ["Valid", counts.valid ?? valid_count, "pass"],
    ["With errors", counts.invalid ?? rows.length - valid_count, "fail"],
    ["Processing", counts.processing],
    ...ifAny(["Completed", counts.completed, "pass"]),
    ...ifAny(["Outcome unknown: check it", counts.unknown, "warn"]),
    ["Needs attention", counts.needs_attention, "warn"],
    ["Failed", counts.failed, "fail"],
    ["Not sent", counts.not_sent],
  ];
  return (
    <StatGrid cols={4} aria-label={WORDS.counts} className="@xl:flex @xl:flex-wrap @xl:gap-x-8">
      {cells.map(([label, count, tone]) => (
        <StatCell key={label} label={label}>
          <span className={count && tone ? TONE_TEXT_CLASS[tone] : undefined}>
            {formatInteger(count) ?? <NotReported why="Not reported for this upload" />}
          </span>
        </StatCell>
      ))}
    </StatGrid>
  );
}
