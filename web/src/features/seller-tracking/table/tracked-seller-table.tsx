import { useState } from "react";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { rowSteps, SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { ListToolbar } from "#ui/table/bulk-action-bar.tsx";
import { withKeys } from "#ui/with-keys.ts";
import { useIsInSellerAlert } from "../parts/use-tracking.ts";
import { BulkAlertPreferencesSheet } from "../prefs/bulk-alert-preferences-sheet.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { useTrackedSellers } from "../use-tracked-sellers.ts";
import { type SellerFilter, SellerFilters } from "./seller-filters.tsx";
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
  const [filter, setFilter] = useState<SellerFilter>({ q: "", tag: "", status: "", sort: "added" });
  const change = (changes: Partial<SellerFilter>) => setFilter({ ...filter, ...changes });
  const asked = { ...filter, q: filter.q.trim() };
  const list = useTrackedSellers(asked);
  const sellers = list.data ?? [];
  const isListedInAlert = useIsInSellerAlert(amazonConnected);
  const isInAlert = (seller: TrackedSeller) => amazonConnected && isListedInAlert(seller);

  // Store IDs, so that a seller that disappears from the list and comes back is still selected and open.
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const [inspectedId, inspect] = useState<string | null>(null);
  /**
   * Only deselects the sellers that are selected now. If this is called after a slow request, sellers selected since
   * then stay selected.
   */
  const clearSelection = () => setSelection((now) => withKeys(now, [...selection], false));
  const selected = sellers.filter(({ id }) => selection.has(id));
  const inspected = sellers.find(({ id }) => id === inspectedId);

  const [prefsIds, setPrefsIds] = useState<string[]>([]);
  const [stopping, setStopping] = useState<TrackedSeller>();
  const action = useBulkSellerAction();
  const actions: SellerActions = {
    canEdit: useCanEdit(),
    pending: action.pending,
    pauseOrResume: ({ id, status }) =>
      action.run({ ids: [id], action: status === "paused" ? "resume" : "pause" }),
    editPrefs: ({ id }) => setPrefsIds([id]),
    askToStop: setStopping,
  };

  function body() {
    if (!list.data && list.error)
      return <ErrorState error={list.error} onRetry={list.refetch} thing="your tracked sellers" />;
    if (!list.data) return <TableSkeleton rows={5} />;
    if (sellers.length === 0) return <NoSellers isFiltered={Boolean(asked.q || asked.tag || asked.status)} />;
    return (
      <SplitView
        storageKey="tracked-sellers"
        list={
          <SellerRows
            sellers={sellers}
            readAt={list.dataUpdatedAt}
            sort={filter.sort}
            onSort={(sort) => change({ sort })}
            selection={selection}
            onSelect={setSelection}
            inspected={inspected}
            onInspect={inspect}
            isInAlert={isInAlert}
            actions={actions}
          />
        }
        inspector={
          inspected && (
            <SellerInspector
              key={inspected.id}
              seller={inspected}
              readAt={list.dataUpdatedAt}
              keepaAvailable={keepaAvailable}
              amazonConnected={amazonConnected}
              inAlert={isInAlert(inspected)}
            />
          )
        }
        inspectorLabel={inspected ? sellerDisplayName(inspected) : "Seller"}
        caption={inspected?.seller_id}
        fullPageHref={inspected && trackedSellerLink(inspected.id)}
        footer={inspected && <InspectorActions seller={inspected} actions={actions} />}
        onClose={() => inspect(null)}
        {...rowSteps(
          sellers.map(({ id }) => id),
          inspectedId,
          inspect,
        )}
      />
    );
  }

  return (
    <div className="grid gap-3">
      <ListToolbar covered={selected.length > 0}>
        <SellerFilters filter={filter} onChange={change} count={sellers.length} />
      </ListToolbar>
      {selected.length > 0 && (
        <TrackedSellerBulkBar sellers={selected} keepaAvailable={keepaAvailable} onDone={clearSelection} />
      )}
      {body()}
      <BulkAlertPreferencesSheet ids={prefsIds} open={prefsIds.length > 0} onClose={() => setPrefsIds([])} />
      {stopping && (
        <StopTrackingDialog
          whom={sellerDisplayName(stopping)}
          pending={action.pending}
          onConfirm={() => action.remove([stopping.id])}
          onClose={() => setStopping(undefined)}
        />
      )}
    </div>
  );
}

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
