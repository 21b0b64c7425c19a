/*
 * Lists seller profiles in a table beside a details pane, and lets the user select, compare and
 * track them. The rows from the parent are first merged with the sellers tracked since the page
 * was opened, and the table, menus and pane all read the merged rows. Selection and open details
 * are kept as seller IDs, not as row objects, so they still match after the rows are rebuilt.
 * Tracking from a menu, the selection bar or the card goes through one shared request.
 */
import { ListChecks, PanelRight, Radar, Store } from "lucide-react";
import { type ReactNode, use, useState } from "react";
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatCount } from "#shared/format.ts";
import { addOrRemoveKeys } from "#ui/add-or-remove-keys.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { TrackedSellersContext, useTrackSellers } from "../use-track-sellers.ts";
import { KeepaSellerProfileCard } from "./keepa-seller-profile-card.tsx";
import { PROFILE_COLUMNS } from "./profile-columns.tsx";
import { getSellerName, getTrackingLink, markIfTracked } from "./profile-row.ts";
import { SelectionBar } from "./selection-bar.tsx";
import { TrackSellerButton } from "./track-seller-button.tsx";

/**
 * The hint is added right after the seller count, so it must bring its own separator, or be empty.
 */
const LAYOUT_TEXTS = byLayout({ hint: "" }, { hint: " · select 2–5 to compare them" });

interface SellerProfilesTableProps {
  rows: readonly KeepaSellerProfile[];
  caption: string;
  /**
   * Replaces the caption as the panel's heading. Leave it out to keep the caption: an explicit
   * undefined would also override it, because the panel props are spread last.
   */
  title?: string;
  description?: string;
  actions?: ReactNode;
  footer?: ReactNode;
  refetching?: boolean;
}

export function SellerProfilesTable({
  rows: profiles,
  caption,
  refetching,
  ...panelProps
}: SellerProfilesTableProps) {
  const trackedSellers = use(TrackedSellersContext).sellers;
  // A newly tracked seller gets a copied row with tracked set, so its badge and link can appear
  // without loading the results again.
  const rows = profiles.map((row) => markIfTracked(row, trackedSellers));
  const ids = rows.map(({ seller_id }) => seller_id);
  // A Set keeps insertion order, so spreading it gives the selection bar the IDs in the order in
  // which they were selected. Each change must store a new Set, because React ignores an update
  // with the same object.
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const [inspectedId, setInspectedId] = useState<string | null>(null);
  // Looked up in the merged rows, so the comparison with === in the row props works. It is
  // undefined if nothing is open or if the seller is no longer in the list, and the pane then has
  // no content.
  const inspectedRow = rows.find(({ seller_id }) => seller_id === inspectedId);
  const tracking = useTrackSellers();
  // Takes one ID or many, and always asks for storefront monitoring too.
  const track = (...idsToTrack: string[]) => tracking.run({ ids: idsToTrack, storefront: true });
  const toggleSelection = (id: string) => setSelection(addOrRemoveKeys(selection, [id], !selection.has(id)));

  // Builds the menu and the buttons at the end of a row. Both reuse detailsAction; the button adds
  // a name with the seller in it, since it shows only an icon. The tracking entry is a link once a
  // tracking record is known, and otherwise starts the request.
  function getRowActions(row: KeepaSellerProfile): RowActionSet {
    const id = row.seller_id;
    const detailsAction = { label: "Show details", icon: PanelRight, onSelect: () => setInspectedId(id) };
    const trackingLink = getTrackingLink(row);
    return {
      heading: getSellerName(row),
      menu: [
        detailsAction,
        { label: "Open seller research", icon: Store, href: sellerLink(id) },
        {
          label: selection.has(id) ? "Remove from selection" : "Add to selection",
          icon: ListChecks,
          onSelect: () => toggleSelection(id),
        },
        "separator",
        trackingLink
          ? { label: "Open tracking", icon: Radar, href: trackingLink }
          : { label: "Track with storefront monitoring (Keepa)", icon: Radar, onSelect: () => track(id) },
      ],
      buttons: [
        <TrackSellerButton key="track" row={row} />,
        {
          ...detailsAction,
          name: `Show details for ${getSellerName(row)}`,
          title: "Details",
          iconOnly: true,
        },
      ],
    };
  }

  // Focusing a row changes the details only if they are already open, so moving through the table
  // doesn't open the pane. Clearing "Select all sellers" empties the whole selection. aria-current
  // is undefined, not false, for other rows, so that React leaves the attribute out.
  const list = (
    <>
      <Panel
        flush
        title={caption}
        description={formatCount(rows.length, "seller") + LAYOUT_TEXTS.hint}
        {...panelProps}
      >
        <DataTable
          id="seller-profiles"
          frame="none"
          caption={caption}
          noun="seller"
          rows={rows}
          rowKey={({ seller_id }) => seller_id}
          rowLabel={getSellerName}
          columns={PROFILE_COLUMNS}
          refetching={refetching}
          selection="multi"
          selected={selection}
          onSelectionChange={setSelection}
          selectPageLabel="Select all sellers"
          onSelectPage={(isSelected) => setSelection(new Set(isSelected ? ids : []))}
          rowActions={getRowActions}
          rowProps={(row) => ({ "aria-current": row === inspectedRow || undefined })}
          rowClassName={(row) =>
            row === inspectedRow ? undefined : "sleek:not-hover:[--row-tint:transparent]"
          }
          onRowOpen={({ seller_id }) => setInspectedId(seller_id)}
          onRowFocus={({ seller_id }) => inspectedRow && setInspectedId(seller_id)}
        />
      </Panel>
      {selection.size > 0 && (
        <SelectionBar
          ids={[...selection]}
          isTracking={tracking.pending}
          onTrack={() => track(...selection)}
          onClear={() => setSelection(new Set())}
        />
      )}
    </>
  );

  // getRowNavigation gets the IDs in table order, together with the open ID and its setter, so
  // moving between sellers in the pane changes the same state as a click on a row.
  return (
    <SplitView
      storageKey="sellers.profiles"
      defaultWidth={380}
      list={list}
      inspectorLabel={inspectedRow ? `${getSellerName(inspectedRow)}: details` : "Seller details"}
      caption={inspectedRow?.seller_id}
      fullPageHref={inspectedRow && sellerLink(inspectedRow.seller_id)}
      onClose={() => setInspectedId(null)}
      {...getRowNavigation(ids, inspectedId, setInspectedId)}
      inspector={
        inspectedRow && (
          <KeepaSellerProfileCard row={inspectedRow} onTrack={() => track(inspectedRow.seller_id)} />
        )
      }
    />
  );
}
