/*
 * Shows the tracked sellers as a filterable list with an inspector beside it, and owns the state
 * that its parts share: filter, selection, inspected seller and the targets of the single-seller
 * dialogs. The trimmed filter goes into the query, and the selected and inspected sellers are
 * looked up again in each result by ID. Actions on one seller use the bulk hook with a single ID,
 * while the bulk bar has a hook of its own that also clears the selection.
 */
import { useState } from "react";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { ListToolbar } from "#ui/table/bulk-action-bar.tsx";
import { useIsInSellerAlert } from "../parts/use-tracking.ts";
import { BulkAlertPreferencesSheet } from "../prefs/bulk-alert-preferences-sheet.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { useTrackedSellers } from "../use-tracked-sellers.ts";
import { DEFAULT_SORT, type SellerFilter, SellerFilters } from "./seller-filters.tsx";
import { SellerInspector } from "./seller-inspector.tsx";
import { InspectorActions, type SellerActions } from "./seller-menus.tsx";
import { SellerRows } from "./seller-rows.tsx";
import { StopTrackingDialog } from "./stop-tracking-dialog.tsx";
import { TrackedSellerBulkBar } from "./tracked-seller-bulk-bar.tsx";
import { useBulkSellerAction } from "./use-bulk-seller-action.ts";

interface TrackedSellerTableProps {
  keepaAvailable: boolean | undefined;
  amazonConnected: boolean;
}

export function TrackedSellerTable({ keepaAvailable, amazonConnected }: TrackedSellerTableProps) {
  const [filter, setFilter] = useState<SellerFilter>({ q: "", tag: "", status: "", sort: DEFAULT_SORT });
  // Merges into the filter of the current render, so changing the tag keeps the search text,
  // status and sort order.
  const changeFilter = (changes: Partial<SellerFilter>) => setFilter({ ...filter, ...changes });
  // The search field keeps the text exactly as typed, while the query uses this copy. Typing a
  // space after "acme" therefore doesn't change the query.
  const trimmedFilter = { ...filter, q: filter.q.trim() };
  const list = useTrackedSellers(trimmedFilter);
  // Falls back to an empty list so that the lookups below work before the first response. Code
  // that must tell loading from empty checks the query's data instead.
  const sellers = list.data ?? [];
  const isListedInAlert = useIsInSellerAlert(amazonConnected);
  // Without an Amazon connection no seller counts as being in an alert, whatever the hook answers.
  const isInAlert = (seller: TrackedSeller) => amazonConnected && isListedInAlert(seller);

  // Store IDs, so that a seller that disappears from the list and comes back is still selected and open.
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  // Null while the inspector is closed. The ID may also belong to a seller that the current filter
  // hides.
  const [inspectedId, setInspectedId] = useState<string | null>(null);
  /**
   * Only deselects the sellers that are selected now. If this is called after a slow request, sellers selected since
   * then stay selected.
   */
  const clearSelection = () =>
    setSelection((current) => new Set([...current].filter((id) => !selection.has(id))));
  // A selected seller that the filter hides stays in the selection but is left out here, so bulk
  // actions only reach sellers the user can see.
  const selectedSellers = sellers.filter(({ id }) => selection.has(id));
  const inspectedSeller = sellers.find(({ id }) => id === inspectedId);

  // An empty array means that the preferences sheet is closed, so no separate open flag is needed.
  const [sellerIdsToEdit, setSellerIdsToEdit] = useState<string[]>([]);
  // Holds the whole seller instead of its ID, so the dialog can still show the name if a refetch
  // drops the seller from the list.
  const [sellerToStop, setSellerToStop] = useState<TrackedSeller>();
  // Gets no callback, so an action on a single row leaves the selection as it is.
  const bulkAction = useBulkSellerAction();
  const actions: SellerActions = {
    canEdit: useCanEdit(),
    pending: bulkAction.pending,
    // Any status other than "paused" leads to a pause, including statuses that report a problem.
    pauseOrResume: ({ id, status }) =>
      bulkAction.run({ ids: [id], action: status === "paused" ? "resume" : "pause" }),
    editPrefs: ({ id }) => setSellerIdsToEdit([id]),
    openStopDialog: setSellerToStop,
  };

  function renderBody() {
    // The error only replaces the table if nothing has been loaded. When a later refetch fails,
    // the existing rows stay visible.
    if (!list.data && list.error)
      return <ErrorState error={list.error} onRetry={list.refetch} dataName="your tracked sellers" />;
    if (!list.data) return <TableSkeleton rows={5} />;
    // Uses the trimmed filter, so a search of only spaces counts as unfiltered. The sort order is
    // left out because it can't hide sellers.
    if (sellers.length === 0)
      return <NoSellers isFiltered={Boolean(trimmedFilter.q || trimmedFilter.tag || trimmedFilter.status)} />;
    // The inspector is keyed by seller ID, so moving to another row mounts a fresh one and no
    // local state carries over from the previous seller. When the inspected seller is missing from
    // the list, the inspector, link and footer are all left out.
    return (
      <SplitView
        storageKey="tracked-sellers"
        list={
          <SellerRows
            sellers={sellers}
            fetchedAt={list.dataUpdatedAt}
            sort={filter.sort}
            onSort={(sort) => changeFilter({ sort })}
            selection={selection}
            onSelect={setSelection}
            inspectedSeller={inspectedSeller}
            onInspect={setInspectedId}
            isInAlert={isInAlert}
            actions={actions}
          />
        }
        inspector={
          inspectedSeller && (
            <SellerInspector
              key={inspectedSeller.id}
              seller={inspectedSeller}
              fetchedAt={list.dataUpdatedAt}
              keepaAvailable={keepaAvailable}
              amazonConnected={amazonConnected}
              inAlert={isInAlert(inspectedSeller)}
            />
          )
        }
        inspectorLabel={inspectedSeller ? sellerDisplayName(inspectedSeller) : "Seller"}
        caption={inspectedSeller?.seller_id}
        fullPageHref={inspectedSeller && trackedSellerLink(inspectedSeller.id)}
        footer={inspectedSeller && <InspectorActions seller={inspectedSeller} actions={actions} />}
        onClose={() => setInspectedId(null)}
        {...getRowNavigation(
          sellers.map(({ id }) => id),
          inspectedId,
          setInspectedId,
        )}
      />
    );
  }

  // The toolbar and the bulk bar both depend on the visible selected sellers, not on the stored
  // IDs. If a filter hides the whole selection, the filters are uncovered again.
  return (
    <div className="grid gap-3">
      <ListToolbar covered={selectedSellers.length > 0}>
        <SellerFilters filter={filter} onChange={changeFilter} count={sellers.length} />
      </ListToolbar>
      {selectedSellers.length > 0 && (
        <TrackedSellerBulkBar
          sellers={selectedSellers}
          keepaAvailable={keepaAvailable}
          onDone={clearSelection}
        />
      )}
      {renderBody()}
      <BulkAlertPreferencesSheet
        ids={sellerIdsToEdit}
        open={sellerIdsToEdit.length > 0}
        onClose={() => setSellerIdsToEdit([])}
      />
      {sellerToStop && (
        <StopTrackingDialog
          sellerText={sellerDisplayName(sellerToStop)}
          pending={bulkAction.pending}
          onConfirm={() => bulkAction.remove([sellerToStop.id])}
          onClose={() => setSellerToStop(undefined)}
        />
      )}
    </div>
  );
}

/**
 * Tells a search without matches from an empty list, because the advice differs: clear the filter,
 * or add a seller.
 */
const NoSellers = ({ isFiltered }: { isFiltered: boolean }) =>
  isFiltered ? (
    <EmptyState title="No tracked sellers match">
      Clear the search or filters to see every tracked seller.
    </EmptyState>
  ) : (
    <EmptyState title="No tracked sellers yet">
      Track a seller, or add several at once with Add sellers in bulk. You can also find sellers under
      Sellers. The first check of each seller stores a baseline and sends no alerts.
    </EmptyState>
  );
