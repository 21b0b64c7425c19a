/*
 * Shows the tokens used in a chosen period as a table, grouped the way the user picks. The period
 * is part of the query key, so changing it loads another record, while the group only picks
 * another list from the loaded one. People's names come from a query of their own, and the table
 * doesn't wait for them.
 */
import { useQuery } from "@tanstack/react-query";
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { Callout, CalloutAction } from "#ui/status/callout.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { SettingsSection } from "../settings-section.tsx";
import {
  KEEPA_USAGE_GROUPS,
  KEEPA_USAGE_PERIODS,
  type KeepaUsageGroup,
  type KeepaUsageRow,
  keepaUsageRows,
} from "./keepa-tokens.ts";

/**
 * The filter's values are strings, so `onChange` below converts them back with `Number`. One day
 * is labelled "Today", but its title is "Last 1 day".
 */
const PERIOD_OPTIONS = KEEPA_USAGE_PERIODS.map((days) => ({
  value: String(days),
  label: days === 1 ? "Today" : `${days} days`,
  title: `Last ${formatCount(days, "day")}`,
}));

export function UsageSection() {
  // Has to be one of `KEEPA_USAGE_PERIODS`, or no option in the filter would match it.
  const [days, setDays] = useState(7);
  const [group, setGroup] = useState<KeepaUsageGroup>("by_endpoint");
  const usage = useQuery({ queryKey: keepaKeys.usage(days), queryFn: () => keepaApi.usage(days) });
  // The names are a nicety, so a failure isn't retried or reported. Until they are there,
  // `keepaUsageRows` calls people "Member".
  const userNames = useQuery({
    queryKey: ["keepa", "usage-users"],
    queryFn: keepaApi.usageUsers,
    retry: false,
  });
  // In lower case, because it is used inside the error text and the table's caption.
  const period = `last ${formatCount(days, "day")}`;
  // Only used without data. Here and in the section's body, loaded data comes before an error, so
  // a failed refetch keeps the last figures on screen.
  const missingTotalText = usage.isError ? "Unavailable" : "…";
  const totalText = usage.data ? `${formatInteger(usage.data.total_tokens)} tokens` : missingTotalText;

  return (
    <SettingsSection
      id="kt-usage"
      title={
        <>
          Usage <span className="ml-1 font-normal text-ink-3">{totalText}</span>
        </>
      }
      description="Tokens Keepa charged this workspace, by what spent them."
      actions={
        <SegmentedFilter
          label="Period"
          items={PERIOD_OPTIONS}
          value={String(days)}
          onChange={(value) => setDays(Number(value))}
        />
      }
      bodyClassName="grid gap-3"
    >
      <SegmentedFilter label="Group by" items={KEEPA_USAGE_GROUPS} value={group} onChange={setGroup} />
      {usage.data ? (
        <UsageTable rows={keepaUsageRows(usage.data, group, userNames.data)} group={group} period={period} />
      ) : usage.isError ? (
        <Callout variant="down">
          Usage for the {period} couldn't be loaded.
          <CalloutAction>
            <Button size="sm" variant="secondary" disabled={usage.isFetching} onClick={() => usage.refetch()}>
              <RefreshCw aria-hidden="true" />
              Retry
            </Button>
          </CalloutAction>
        </Callout>
      ) : (
        <TableSkeleton rows={4} />
      )}
    </SettingsSection>
  );
}

/**
 * The rows arrive labelled and sorted from `keepaUsageRows`, and the table keeps their order.
 */
interface UsageTableProps {
  rows: KeepaUsageRow[];
  group: KeepaUsageGroup;
  period: string;
}

function UsageTable({ rows, group, period }: UsageTableProps) {
  // `KeepaUsageGroup` is derived from the values in this list, so the search always finds an
  // entry.
  const heading = KEEPA_USAGE_GROUPS.find(({ value }) => value === group)!.label;
  if (rows.length === 0)
    return (
      <EmptyState title="No Keepa calls in this period">
        Product Finder, Keepa product analysis, seller and brand research and Seller Tracking spend tokens;
        their calls show here.
      </EmptyState>
    );
  // For `by_user` and 7 days the caption is "Keepa tokens by person, last 7 days". The page's test
  // finds the table by this text, so change both together.
  return (
    <PlainTable
      caption={`Keepa tokens by ${heading.toLowerCase()}, ${period}`}
      density="compact"
      rows={rows}
      columns={[
        { header: heading, cell: ({ label }) => label, className: "capitalize" },
        {
          header: "Share of tokens",
          hideHeader: true,
          headerClassName: "w-2/5",
          // Shares below 1 are drawn as 1% to keep the bar visible: 0.2 and 0 both get that width.
          // A null share, from a period with a total of 0, gets no bar.
          cell: ({ share }) =>
            share !== null && (
              <div className="h-1.5 rounded-pill bg-accent" style={{ width: `${Math.max(1, share)}%` }} />
            ),
        },
        { header: "Tokens", numeric: true, cell: ({ tokens }) => formatInteger(tokens) },
        { header: "Calls", numeric: true, cell: ({ calls }) => formatInteger(calls) },
      ]}
    />
  );
}
