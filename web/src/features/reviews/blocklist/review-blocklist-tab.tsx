/*
 * Shows the review blocklist as a table of blocked orders beside the form that adds to it. The
 * table loads its own rows through `useReviewBlocklist`, while the permission and the block and
 * unblock actions come in with the tab props. `can_manage` governs both ways of editing, the form
 * and the remove buttons, so other members can read the list but see no controls for changing it.
 */
import { Trash2 } from "lucide-react";
import { formatDate } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Section } from "#ui/page/section.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { useReviewBlocklist } from "../page/queries.ts";
import { RequestStateBadge } from "../page/review-parts.tsx";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { BlockOrdersForm } from "./block-orders-form.tsx";

/**
 * `BlockedOrders` gets all tab props, whereas the form only gets the `block` action. Without
 * `can_manage` the form isn't mounted at all, and a sentence takes its place.
 */
export const ReviewBlocklistTab = (tabProps: ReviewTabProps) => (
  <div className="grid items-start gap-page @5xl/main:grid-cols-[minmax(0,1fr)_20rem]">
    <Section title="Blocked orders" headingAs="h2">
      <BlockedOrders {...tabProps} />
    </Section>
    <Panel
      title="Block orders"
      description="Orders on the blocklist never get a review request, from a campaign or by hand. Use it for buyers who asked not to be contacted or orders with an open issue."
    >
      {tabProps.overview.can_manage ? (
        <BlockOrdersForm block={tabProps.actions.block} />
      ) : (
        <p className="text-copy text-ink-3">Admins and owners edit the blocklist.</p>
      )}
    </Panel>
  </div>
);

function BlockedOrders({ overview, actions: { unblock } }: ReviewTabProps) {
  const { data: blocks, error, refetch } = useReviewBlocklist();
  // The error replaces the table only while there is no data. If a later refetch fails, the rows
  // that are already loaded stay on screen.
  if (!blocks && error) return <ErrorState dataName="the blocklist" error={error} onRetry={refetch} />;
  // True for missing and for empty data, which the branch below tells apart: undefined shows the
  // skeleton, an empty array shows the text. The error check has to come first, or a failed first
  // load would look like endless loading.
  if (!blocks?.length)
    return (
      <Surface as="div">
        {blocks ? (
          <p className="text-copy text-ink-2">
            No blocked orders yet. Blocked orders are listed here with your note.
          </p>
        ) : (
          <TableSkeleton rows={4} />
        )}
      </Surface>
    );
  // `unblock.pending` isn't tied to one row, so a running removal disables the button in every
  // row. The removal takes the entry's `id`, not the Amazon order id that the row shows.
  return (
    <Panel as="div">
      <Table aria-label="Blocked orders" resizableColumns={false}>
        <TableHeader>
          <TableRow>
            <TableHead>Order</TableHead>
            <TableHead>Note</TableHead>
            <TableHead>Blocked</TableHead>
            <TableHead>Request</TableHead>
            <TableHead>
              <span className="sr-only">Remove</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableRows rows={blocks} rowKey={({ id }) => id}>
          {({ id, amazon_order_id: orderId, note, created_at, request_state }, rowProps) => (
            <TableRow {...rowProps}>
              <TableCell className="font-medium text-ink">{orderId}</TableCell>
              <TableCell className="wrap-anywhere min-w-40 whitespace-normal">
                {note ?? <MutedText>No note</MutedText>}
              </TableCell>
              <TableCell>{formatDate(created_at) ?? "Date not stored"}</TableCell>
              <TableCell>
                <RequestStateBadge state={request_state} />
              </TableCell>
              <TableCell className="text-right">
                {overview.can_manage && (
                  <Button
                    type="button"
                    variant="ghost"
                    size="icon-sm"
                    aria-label={`Remove ${orderId} from the blocklist`}
                    disabled={unblock.pending}
                    onClick={() => unblock.run(id)}
                  >
                    <Trash2 aria-hidden="true" />
                  </Button>
                )}
              </TableCell>
            </TableRow>
          )}
        </TableRows>
      </Table>
    </Panel>
  );
}
