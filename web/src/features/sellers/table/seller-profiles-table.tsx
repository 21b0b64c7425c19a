import { ListChecks, PanelRight, Radar, Store } from "lucide-react";
import { type ReactNode, use, useState } from "react";
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { countOf } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { rowSteps, SplitView } from "#ui/page/split-view.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { withKeys } from "#ui/with-keys.ts";
import { TrackedHere, useTrackSellers } from "../use-track-sellers.ts";
import { KeepaSellerProfileCard } from "./keepa-seller-profile-card.tsx";
import { PROFILE_COLUMNS } from "./profile-columns.tsx";
import { nameOf, trackingLinkOf, withTracking } from "./profile-row.ts";
import { SelectionBar } from "./selection-bar.tsx";
import { TrackSellerButton } from "./track-seller-button.tsx";

const WORDS = byLayout({ hint: "" }, { hint: " · select 2–5 to compare them" });

interface SellerProfilesTableProps {
  rows: readonly KeepaSellerProfile[];
  caption: string;
  title?: string;
  description?: string;
  actions?: ReactNode;
  footer?: ReactNode;
  refetching?: boolean;
}

export function SellerProfilesTable({
  rows: given,
  caption,
  refetching,
  ...panel
}: SellerProfilesTableProps) {
  const trackedHere = use(TrackedHere).sellers;
  const rows = given.map((row) => withTracking(row, trackedHere));
  const ids = rows.map(({ seller_id }) => seller_id);
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const [inspectedId, inspect] = useState<string | null>(null);
  const inspected = rows.find(({ seller_id }) => seller_id === inspectedId);
  const tracking = useTrackSellers();
  const track = (...ids: string[]) => tracking.run({ ids, storefront: true });
  const toggle = (id: string) => setSelection(withKeys(selection, [id], !selection.has(id)));

  function actionsOf(row: KeepaSellerProfile): RowActionSet {
    const id = row.seller_id;
    const details = { label: "Show details", icon: PanelRight, onSelect: () => inspect(id) };
    const trackingLink = trackingLinkOf(row);
    return {
      heading: nameOf(row),
      menu: [
        details,
        { label: "Open seller research", icon: Store, href: sellerLink(id) },
        {
          label: selection.has(id) ? "Remove from selection" : "Add to selection",
          icon: ListChecks,
          onSelect: () => toggle(id),
        },
        "separator",
        trackingLink
          ? { label: "Open tracking", icon: Radar, href: trackingLink }
          : { label: "Track with storefront monitoring (Keepa)", icon: Radar, onSelect: () => track(id) },
      ],
      buttons: [
        <TrackSellerButton key="track" row={row} />,
        { ...details, name: `Show details for ${nameOf(row)}`, title: "Details", iconOnly: true },
      ],
    };
  }

  const list = (
    <>
      <Panel flush title={caption} description={countOf(rows.length, "seller") + WORDS.hint} {...panel}>
        <DataTable
          id="seller-profiles"
          frame="none"
          caption={caption}
          noun="seller"
          rows={rows}
          rowKey={({ seller_id }) => seller_id}
          rowLabel={nameOf}
          columns={PROFILE_COLUMNS}
          refetching={refetching}
          selection="multi"
          selected={selection}
          onSelectionChange={setSelection}
          selectPageLabel="Select all sellers"
          onSelectPage={(on) => setSelection(new Set(on ? ids : []))}
          rowActions={actionsOf}
          rowProps={(row) => ({ "aria-current": row === inspected || undefined })}
          rowClassName={(row) => (row === inspected ? undefined : "sleek:not-hover:[--row-tint:transparent]")}
          onRowOpen={({ seller_id }) => inspect(seller_id)}
          onRowFocus={({ seller_id }) => inspected && inspect(seller_id)}
        />
      </Panel>
      {selection.size > 0 && (
        <SelectionBar
          ids={[...selection]}
          tracking={tracking.pending}
          onTrack={() => track(...selection)}
          onClear={() => setSelection(new Set())}
        />
      )}
    </>
  );

  return (
    <SplitView
      storageKey="sellers.profiles"
      defaultWidth={380}
      list={list}
      inspectorLabel={inspected ? `${nameOf(inspected)}: details` : "Seller details"}
      caption={inspected?.seller_id}
      fullPageHref={inspected && sellerLink(inspected.seller_id)}
      onClose={() => inspect(null)}
      {...rowSteps(ids, inspectedId, inspect)}
      inspector={
        inspected && <KeepaSellerProfileCard row={inspected} onTrack={() => track(inspected.seller_id)} />
      }
    />
  );
}
