/*
 * Shows a table with one row for each tracked seller, telling how its storefront checks stand. The
 * sellers and the time they were fetched come from one hook, and that time goes to both the status
 * and the next-check column, so the two judge a seller from the same moment. The status cell sorts
 * each seller into a kind, and a fixed table turns the kind into a tone and a label.
 */
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Age, RelativeTime, TimeDependentText } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { nextCheckText, storefrontCheckStatus } from "../parts/check-state.ts";
import { formatTokensPerDay } from "../parts/seller-facts.ts";
import { SellerNameCell, type SellerProps, StorefrontSize } from "../parts/seller-parts.tsx";
import { useTrackedSellersByName } from "../use-tracked-sellers.ts";

/**
 * Used by both the view and its status cell, so the reason reaches every row unchanged.
 */
interface CheckStatusProps {
  /** Why none of the workspace's checks can run. */
  blockedReason?: string | null;
}

export function CheckStatusView({ blockedReason }: CheckStatusProps) {
  const { data: sellers, dataUpdatedAt: fetchedAt, error, refetch } = useTrackedSellersByName();
  // An error takes over only when there is nothing to show. If a refetch fails, the table loaded
  // earlier stays.
  if (!sellers && error)
    return <ErrorState error={error} onRetry={refetch} dataName="your tracked sellers" />;
  // Neither data nor an error yet, so the first load is still running. The length test below
  // relies on this return.
  if (!sellers) return <TableSkeleton rows={5} />;
  if (sellers.length === 0)
    return (
      <EmptyState title="No tracked sellers yet">
        Track a seller to see its last check and when the next one is due.
      </EmptyState>
    );

  // The last-checked column prefers the latest success, falls back to the latest check and then to
  // "Never", so a seller with no successful check can still show when one was tried. The
  // next-check text is passed as a function, which lets it be worked out again as time passes.
  // Each row links to that seller's history tab.
  return (
    <Panel flush title="Check status per seller">
      <Table aria-label="Check status per seller" stickyHeader>
        <TableHeader>
          <TableRow>
            <TableHead>Seller</TableHead>
            <TableHead>Status</TableHead>
            <TableHead>Last checked</TableHead>
            <TableHead>Next check</TableHead>
            <TableHead numeric>Products</TableHead>
            <TableHead numeric priority="medium">
              Tokens/day
            </TableHead>
            <TableHead resizable={false}>
              <span className="sr-only">History</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          <RowsInView as="tr" rows={sellers} rowKey={({ id }) => id}>
            {(seller, rowProps) => (
              <TableRow {...rowProps}>
                <TableCell>
                  <SellerNameCell seller={seller} />
                </TableCell>
                <TableCell>
                  <CheckStatusCell seller={seller} fetchedAt={fetchedAt} blockedReason={blockedReason} />
                </TableCell>
                <TableCell className="text-ink-2 in-data-snug:whitespace-normal">
                  <RelativeTime
                    timestamp={seller.sf_last_success_at ?? seller.sf_last_check_at}
                    fallback="Never"
                  />
                </TableCell>
                <TableCell className="text-ink-2">
                  <TimeDependentText getText={() => nextCheckText(seller, fetchedAt)} />
                </TableCell>
                <TableCell numeric>
                  <StorefrontSize seller={seller} />
                </TableCell>
                <TableCell numeric priority="medium">
                  {formatTokensPerDay(seller) ?? <MutedText>None</MutedText>}
                </TableCell>
                <TableCell className="text-right">
                  <LinkButton
                    href={trackedSellerLink(seller.id, "history")}
                    variant="plain"
                    size="sm"
                    className="-mx-2"
                  >
                    Full history
                  </LinkButton>
                </TableCell>
              </TableRow>
            )}
          </RowsInView>
        </TableBody>
      </Table>
    </Panel>
  );
}

/**
 * Has no entry for the "off" kind, which the cell handles before looking here. A new kind needs an
 * entry or its own early return. The const assertion keeps each tone a literal type instead of a
 * plain string.
 */
const CHECK_STATUS_LABELS = {
  paused: { tone: "unknown", children: "Paused" },
  blocked: { tone: "warn", children: "Not checked" },
  overdue: { tone: "warn", children: "Overdue" },
  baseline: { tone: "neutral", children: "Waiting for a baseline" },
  scheduled: { tone: "pass", children: "Checked on schedule" },
} as const;

function CheckStatusCell({
  seller,
  fetchedAt,
  blockedReason,
}: SellerProps & CheckStatusProps & { fetchedAt: number }) {
  // The workspace-wide reason goes in with the seller's own data, so one call settles which state
  // takes precedence and this cell needs no ranking of its own.
  const state = storefrontCheckStatus(seller, fetchedAt, blockedReason);
  // Must come before the label lookup. It also narrows the type, so the lookup below can use the
  // kind as a key.
  if (state.kind === "off") return <span className="text-ink-3 text-label">Storefront changes off</span>;
  // The second line has text for two kinds only: the reason for a blocked check and the due time
  // for an overdue one. For the others it stays empty, because both conditions give false and
  // React renders nothing for that.
  return (
    <>
      <StatusText {...CHECK_STATUS_LABELS[state.kind]} />
      <span className="block max-w-64 whitespace-normal text-ink-3 text-meta">
        {state.kind === "blocked" && state.reason}
        {state.kind === "overdue" && (
          <>
            Due <Age timestamp={state.since} />: waiting for the next run
          </>
        )}
      </span>
    </>
  );
}
