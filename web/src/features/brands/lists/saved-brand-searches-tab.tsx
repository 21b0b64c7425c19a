import { useQuery } from "@tanstack/react-query";
import { Trash2 } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { DataPlane } from "#core/api/plane.ts";
import { savedItemsQuery } from "#core/api/queries.ts";
import type { SavedItem } from "#core/api/records/sourcing.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { savedBrandSearchLink } from "../discover/brand-search.ts";
import { headed, NAME_COLUMN } from "../parts/columns.tsx";

const SEARCHES = { entity_type: "search" } as const;
const TITLE = "Saved brand searches";

const nameOf = ({ label, entity_key }: SavedItem) => label || entity_key;

const COLUMNS: DataTableColumn<SavedItem>[] = [
  { ...headed("Search"), ...NAME_COLUMN, truncate: true, title: nameOf, cell: nameOf },
  { ...headed("Source"), cell: ({ data }) => (data?.mode === "category" ? "by category" : "by name") },
  { ...headed("Saved"), cell: ({ created_at }) => <RelativeTime at={created_at} /> },
  ACTIONS_COLUMN,
];

const useSavedBrandSearches = (plane: DataPlane) =>
  useQuery({
    ...savedItemsQuery(SEARCHES, plane),
    select: (items) =>
      items.filter(({ data }) => data?.scope === "brands").map((item) => ({ ...item, plane })),
  });

export function SavedBrandSearchesTab({ onOpen }: { onOpen: (link: string) => void }) {
  const amazon = useSavedBrandSearches("amazon");
  const keepa = useSavedBrandSearches("keepa");
  const removal = useWrite({
    send: ({ id, plane }: SavedItem) => endpoints.deleteSaved(id, plane),
    refreshes: [qk.savedItemsAll],
    waitsForRefresh: true,
  });

  function actionsOf(item: SavedItem): RowActionSet {
    const open = { label: "Open in Discover", onSelect: () => onOpen(savedBrandSearchLink(item)) };
    const remove = { label: "Delete saved search", destructive: true, onSelect: () => removal.run(item) };
    return {
      heading: nameOf(item),
      menu: [open, item.mine && "separator", item.mine && remove],
      buttons: [
        { ...open, label: "Open" },
        item.mine && {
          ...remove,
          name: `${remove.label} ${nameOf(item)}`,
          title: remove.label,
          icon: Trash2,
          iconOnly: true,
        },
      ],
    };
  }

  const failed = [amazon, keepa].find(({ error, data }) => error && !data);
  if (failed)
    return (
      <ErrorState
        thing="your saved brand searches"
        error={failed.error}
        onRetry={() => void failed.refetch()}
      />
    );
  if (!amazon.data || !keepa.data) return <TableSkeleton rows={3} />;
  const items: SavedItem[] = [...keepa.data, ...amazon.data];
  if (items.length === 0)
    return (
      <Panel title={TITLE}>
        <EmptyState title="No saved brand searches">
          Run a search in Discover and choose Save search to rerun it later.
        </EmptyState>
      </Panel>
    );
  return (
    <Panel
      flush
      title={TITLE}
      description="Opening a saved search fills in the Discover form. Nothing is sent until you press Search."
    >
      <DataTable
        id="brand-searches"
        caption={TITLE}
        frame="none"
        rows={items}
        rowKey={({ plane, id }) => `${plane} ${id}`}
        columns={COLUMNS}
        rowActions={actionsOf}
      />
    </Panel>
  );
}
