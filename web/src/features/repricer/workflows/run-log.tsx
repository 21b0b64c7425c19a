/*
 * Lists the past runs of one workflow, with the start time, what triggered the run, its status,
 * and its counts and details. The runs come from a query by workflow id, and the text of the last
 * column is built in the workflow model.
 */
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { RepricerStatusBadge } from "../parts/badges.tsx";
import { useWorkflowRuns } from "../parts/queries.ts";
import { findEntry, type RepricerStatus } from "../parts/vocabulary.ts";
import { formatRunCounts, formatRunDetails } from "./workflow-model.ts";

const TRIGGERS = { new_listing: "New listing", manual: "Run now" };

/**
 * Other statuses aren't an error: they appear under their raw name in a neutral tone.
 */
const STATUSES: Record<string, RepricerStatus> = {
  succeeded: { label: "Succeeded", tone: "positive" },
  partial: { label: "Partly applied", tone: "warning" },
};

export function WorkflowRunLog({ id }: { id: string }) {
  const { data: runs, error, refetch } = useWorkflowRuns(id);
  // Checks for data before looking at the error, so runs that are already loaded stay visible if
  // an error is reported alongside them. Without data, an error offers a retry and anything else
  // counts as loading.
  if (!runs)
    return error ? (
      <ErrorState dataName="the run log" error={error} onRetry={refetch} />
    ) : (
      <TableSkeleton rows={3} />
    );
  // An empty list is a finished load, so it gets its own message instead of the skeleton.
  if (runs.length === 0) return <p className="text-copy text-ink-3">No runs yet.</p>;
  return (
    <ul
      aria-label="Run log"
      className="grid grid-cols-[auto_auto_auto_minmax(0,1fr)] gap-x-4 whitespace-normal text-copy"
    >
      {runs.map((run) => (
        <li
          key={run.id}
          className="col-span-full grid grid-cols-subgrid items-baseline border-rule py-2 not-first:border-t"
        >
          <RelativeTime timestamp={run.started_at} className="text-ink-2" />
          <span>{findEntry(TRIGGERS, run.trigger) ?? "Schedule"}</span>
          <RepricerStatusBadge
            {...(findEntry(STATUSES, run.status) ?? { label: run.status, tone: "neutral" })}
          />
          <span>
            {formatRunCounts(run)} · <MutedText>{formatRunDetails(run)}</MutedText>
          </span>
        </li>
      ))}
    </ul>
  );
}
