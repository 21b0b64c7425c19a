/*
 * Lists the runs of the seller activity check and keeps the list current by refetching it every
 * minute. The query result goes through QueryContent, which receives the loading skeleton and
 * calls the render function with the runs; that function picks the table or an empty state. Rows
 * appear in the order the endpoint returns them, as nothing here sorts.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferWatchRun } from "#core/api/records/alerts.ts";
import { sum } from "#shared/arithmetic.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { formatCount, formatInteger, humanizeLabel } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { OFFER_WATCH_RUN_BADGES } from "../vocabulary.ts";
import { describeRunChanges } from "./offer-texts.ts";
import { SECOND_LINE_STYLE } from "./parts.tsx";

/**
 * An empty list is a successful answer, so it gets its own explanation of when checks run instead
 * of a table with no rows.
 */
export function OfferWatchRunsTable() {
  const query = useQuery({
    queryKey: qk.competitorChecks,
    // The arrow function keeps React Query's context object, which it passes to queryFn, from
    // reaching the endpoint as an argument.
    queryFn: () => endpoints.competitorChecks(),
    refetchInterval: MINUTE_MS,
  });
  return (
    <QueryContent query={query} dataName="the check runs" loading={<TableSkeleton rows={4} />}>
      {(runs) =>
        runs.length > 0 ? (
          <RunsPanel runs={runs} />
        ) : (
          <EmptyState title="No checks yet">
            Checks run on the 6-hourly schedule once your seller activity alert has a seller, or when you
            choose Check again now on Amazon.
          </EmptyState>
        )
      }
    </QueryContent>
  );
}

/**
 * Each run becomes one row. Any trigger other than "manual" reads as "Scheduled". Notes are keyed
 * by their own text, so the notes within one run need to be distinct. The three outcome counts
 * share a cell in the order of its heading: 12 complete, 3 partial and 0 failed read "12 / 3 / 0".
 * The calls cell adds up the values of api_calls and keeps the breakdown as JSON in its tooltip,
 * so counts of 4 and 2 show 6.
 */
const RunsPanel = ({ runs }: { runs: OfferWatchRun[] }) => (
  <Panel
    title="Check runs"
    headingAs="h3"
    actions={<span className="text-ink-3 text-label sleek:hidden">{formatCount(runs.length, "run")}</span>}
    footer="Partial = more than 20 new offers, so Amazon returned only the lowest 20; a seller missing from a partial list is never treated as removed."
    flush
  >
    <Table aria-label="Check runs">
      <TableHeader>
        <TableRow className="*:whitespace-normal">
          <TableHead className="pl-panel">Started</TableHead>
          <TableHead>Run</TableHead>
          <TableHead>Result</TableHead>
          <TableHead numeric>Products checked</TableHead>
          <TableHead numeric>Complete / partial / failed</TableHead>
          <TableHead numeric>Amazon calls</TableHead>
          <TableHead>Changes</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {runs.map((run) => (
          <TableRow key={run.id}>
            <TableCell className="pl-panel">
              <RelativeTime timestamp={run.started_at} />
            </TableCell>
            <TableCell>{run.trigger === "manual" ? "Check now" : "Scheduled"}</TableCell>
            <TableCell className="whitespace-normal">
              <Badge variant={OFFER_WATCH_RUN_BADGES[run.status]}>{humanizeLabel(run.status)}</Badge>
              {run.notes.map((note) => (
                <span key={note} className={`${SECOND_LINE_STYLE} min-w-32`}>
                  {note}
                </span>
              ))}
            </TableCell>
            <TableCell numeric>{formatInteger(run.asins_checked)}</TableCell>
            <TableCell numeric>
              {[run.complete, run.partial, run.errors].map(formatInteger).join(" / ")}
            </TableCell>
            <TableCell numeric title={JSON.stringify(run.api_calls)}>
              {formatInteger(sum(Object.values(run.api_calls)))}
            </TableCell>
            <TableCell className="w-2/5 whitespace-normal text-ink-2">{describeRunChanges(run)}</TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  </Panel>
);
