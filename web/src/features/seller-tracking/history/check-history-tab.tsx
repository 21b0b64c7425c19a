import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontCheck } from "#core/api/records/seller-tracking.ts";
import { PlainUnknownValue } from "#ui/explain.tsx";
import { formatDateTime, formatInteger } from "#ui/format.ts";
import { LoadingBlock, TableSkeleton } from "#ui/loading.tsx";
import { Panel } from "#ui/panel.tsx";
import { EmptyState, ErrorState } from "#ui/states.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { StatusText, type Tone } from "#ui/tone.tsx";
import { CompareChecksPanel } from "./compare-checks-panel.tsx";
import { StorefrontSizeChart } from "./storefront-size-chart.tsx";

const CHECK_RESULT_LABELS = new Map<string, { tone: Tone; children: string }>([
  ["ok", { tone: "pass", children: "Complete" }],
  ["baseline", { tone: "pass", children: "Baseline" }],
  ["inconclusive", { tone: "warn", children: "Inconclusive" }],
]);

const TRIGGER_WORDS = new Map([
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

  if (!keepaOk)
    return (
      <EmptyState title="No checks yet">
        Storefront checks start once storefront changes are available to this workspace.
      </EmptyState>
    );
  if (!checks && error) return <ErrorState error={error} onRetry={refetch} thing="the check history" />;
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

const ChecksTable = ({ checks }: { checks: readonly StorefrontCheck[] }) => (
  <Panel flush title="Checks">
    <Table aria-label="Storefront checks" stickyHeader>
      <TableHeader>
        <TableRow>
          <TableHead>Checked</TableHead>
          <TableHead>Result</TableHead>
          <TableHead numeric>Products</TableHead>
          <TableHead numeric>New</TableHead>
          <TableHead numeric>Removed</TableHead>
          <TableHead numeric>Tokens</TableHead>
          <TableHead>Notes</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {checks.map((check) => (
          <TableRow key={check.id}>
            <TableCell className="whitespace-nowrap">
              {formatDateTime(check.observed_at)}{" "}
              <span className="block text-ink-3 text-meta">
                {TRIGGER_WORDS.get(check.trigger) ?? "Scheduled"}
              </span>
            </TableCell>
            <TableCell>
              <StatusText
                {...(CHECK_RESULT_LABELS.get(check.status) ?? { tone: "fail", children: "Error" })}
              />
            </TableCell>
            <TableCell numeric>
              {formatInteger(check.asin_count) ?? (
                <PlainUnknownValue why="This check read no complete list" />
              )}
            </TableCell>
            <TableCell numeric>{formatInteger(check.new_count)}</TableCell>
            <TableCell numeric>{formatInteger(check.removed_count)}</TableCell>
            <TableCell numeric>{formatInteger(check.tokens)}</TableCell>
            <TableCell className="whitespace-normal text-ink-2 text-label">
              {check.notes?.join(" ")}
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  </Panel>
);
