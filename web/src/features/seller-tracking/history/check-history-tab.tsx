/*
 * Shows the history of a seller's storefront checks as a comparison panel, a size chart and a
 * table, all fed by one query. The tab first handles the cases with nothing to show, which are
 * unavailable checks, a failed load and an empty list, and shows skeletons while loading. The
 * table then turns each check's status and trigger into labels, with a fallback for values it
 * doesn't know.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontCheck } from "#core/api/records/seller-tracking.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { type PlainColumn, PlainTable } from "#ui/table/plain-table.tsx";
import { CompareChecksPanel } from "./compare-checks-panel.tsx";
import { StorefrontSizeChart } from "./storefront-size-chart.tsx";

/**
 * Props for StatusText by check status. A status missing from this map is shown as a failure
 * labelled "Error", so a new kind of successful check needs an entry here.
 */
const CHECK_RESULT_LABELS = new Map<string, { tone: Tone; children: string }>([
  ["ok", { tone: "pass", children: "Complete" }],
  ["baseline", { tone: "pass", children: "Baseline" }],
  ["inconclusive", { tone: "warn", children: "Inconclusive" }],
]);

/**
 * Any trigger missing from this map is shown as "Scheduled".
 */
const TRIGGER_LABELS = new Map([
  ["manual", "Manual"],
  ["import", "Imported snapshot"],
]);

export function CheckHistoryTab({ competitorId, keepaOk }: { competitorId: string; keepaOk: boolean }) {
  const {
    data: checks,
    error,
    refetch,
  } = useQuery({
    queryKey: qk.storefrontSnapshots(competitorId),
    queryFn: () => endpoints.storefrontSnapshots(competitorId),
    enabled: keepaOk,
  });

  // Hooks must run on every render, so this comes after useQuery. A disabled query without cached
  // data has neither checks nor an error, so without this return the skeletons would stay.
  if (!keepaOk)
    return (
      <EmptyState title="No checks yet">
        Storefront checks start once storefront changes are available to this workspace.
      </EmptyState>
    );
  // An error replaces the tab only if no checks are loaded. After a failed refresh, the earlier
  // checks stay visible.
  if (!checks && error) return <ErrorState error={error} onRetry={refetch} dataName="the check history" />;
  // checks is undefined while loading, so this matches only once an empty list has arrived.
  if (checks?.length === 0) {
    return (
      <EmptyState title="No storefront checks yet">
        The first check stores a baseline. Use Check storefront now, or wait for the next scheduled check.
      </EmptyState>
    );
  }
  return (
    <div className="grid gap-4">
      {checks ? (
        <>
          <CompareChecksPanel competitorId={competitorId} checks={checks} />
          <StorefrontSizeChart checks={checks} />
          <ChecksTable checks={checks} />
        </>
      ) : (
        <>
          <LoadingBlock className="h-56" />
          <TableSkeleton rows={4} />
        </>
      )}
    </div>
  );
}

const COLUMNS: PlainColumn<StorefrontCheck>[] = [
  {
    header: "Checked",
    cell: ({ observed_at, trigger }) => (
      <>
        {formatDateTime(observed_at)}{" "}
        <span className="block text-ink-3 text-meta">{TRIGGER_LABELS.get(trigger) ?? "Scheduled"}</span>
      </>
    ),
  },
  {
    header: "Result",
    cell: ({ status }) => (
      <StatusText {...(CHECK_RESULT_LABELS.get(status) ?? { tone: "fail", children: "Error" })} />
    ),
  },
  {
    header: "Products",
    numeric: true,
    // The explanation appears only if there is no count to format. The other number columns have
    // no such fallback and stay blank.
    cell: ({ asin_count }) =>
      formatInteger(asin_count) ?? <PlainUnknownValue why="This check couldn't read the full list" />,
  },
  { header: "New", numeric: true, cell: ({ new_count }) => formatInteger(new_count) },
  { header: "Removed", numeric: true, cell: ({ removed_count }) => formatInteger(removed_count) },
  { header: "Tokens", numeric: true, cell: ({ tokens }) => formatInteger(tokens) },
  {
    header: "Notes",
    cell: ({ notes }) => notes?.join(" "),
    className: "whitespace-normal text-ink-2 text-label",
  },
];

const ChecksTable = ({ checks }: { checks: readonly StorefrontCheck[] }) => (
  <Panel flush title="Checks">
    <PlainTable caption="Storefront checks" rows={checks} stickyHeader resizableColumns columns={COLUMNS} />
  </Panel>
);
