/*
 * Shows one watchlist: its summary, its actions, its products and the form for adding another. The
 * list carries its plane, which goes into the alert link and the delete call and is passed on to
 * the table and the form. An empty list swaps the table for a short explanation and disables the
 * alert action, but it can still be filled or deleted.
 */
import { Bell, Trash2 } from "lucide-react";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { describeWatchlist, type PlaneWatchlist } from "./watch-items.ts";
import { WatchItemsTable } from "./watch-items-table.tsx";
import { AddWatchItemForm } from "./watchlist-forms.tsx";

export function WatchlistPanel({ list }: { list: PlaneWatchlist }) {
  const { id, name, plane, items } = list;
  // The plane goes along with the id, so the delete is sent for the plane this list came from.
  const deletion = useWrite({
    send: () => endpoints.deleteWatchlist(id, plane),
    invalidates: affectedBy.watchlist,
    successMessage: `Deleted “${name}”`,
  });
  // Shared by the link and the disabled button below, so both read the same.
  const alertLabel = (
    <>
      <Bell aria-hidden="true" />
      Alert on this list
    </>
  );
  // With no items the alert button is disabled. The title sits on a span around it, because a
  // disabled button may not react to the pointer, and aria-description gives the same reason to
  // assistive technology.
  return (
    <Panel
      id={`watchlist-${id}`}
      title={name}
      description={describeWatchlist(list)}
      flush
      actions={
        <>
          {items.length > 0 ? (
            <Button asChild size="sm">
              <Link href={`/alerts?watchlist=${encodeURIComponent(id)}&plane=${plane}`}>{alertLabel}</Link>
            </Button>
          ) : (
            <span title="Add a product to the list first">
              <Button type="button" size="sm" disabled aria-description="Add a product to the list first">
                {alertLabel}
              </Button>
            </span>
          )}
          <ConfirmDialog
            trigger={
              <Button type="button" variant="danger" size="sm" aria-label={`Delete watchlist ${name}`}>
                <Trash2 aria-hidden="true" />
                Delete
              </Button>
            }
            title={`Delete “${name}”?`}
            description="The list and its items are removed. Products, notes and leads are not affected."
            // Close the dialog even after a failure, because a toast has already shown the error.
            onConfirm={() => Promise.allSettled([deletion.runAsync()])}
          />
        </>
      }
    >
      {items.length > 0 ? (
        <WatchItemsTable list={list} />
      ) : (
        <p className="p-panel text-copy text-ink-2">
          Nothing in this list yet. Add an ASIN and the most you'd pay for it below, then create an alert so
          you hear when the numbers work.
        </p>
      )}
      <AddWatchItemForm list={list} />
    </Panel>
  );
}
