/*
 * Lists saved brand searches from the Amazon and Keepa planes in one table, with actions to reopen
 * or delete them. Two queries run side by side, and their results are narrowed to brand searches
 * and tagged with the plane they were read from. That tag stays on the item, so the row key can
 * use it and a deletion goes back to the right plane. Nothing is listed until both queries have
 * data.
 */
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
import { createHeading, NAME_COLUMN } from "../parts/columns.tsx";

const SEARCH_FILTER = { entity_type: "search" } as const;
const TITLE = "Saved brand searches";

/**
 * Uses || so that an empty label falls back to the entity key as well; ?? would keep the empty
 * text and leave the row without a name.
 */
const getSearchName = ({ label, entity_key }: SavedItem) => label || entity_key;

const COLUMNS: DataTableColumn<SavedItem>[] = [
  { ...createHeading("Search"), ...NAME_COLUMN, truncate: true, title: getSearchName, cell: getSearchName },
  { ...createHeading("Source"), cell: ({ data }) => (data?.mode === "category" ? "by category" : "by name") },
  { ...createHeading("Saved"), cell: ({ created_at }) => <RelativeTime timestamp={created_at} /> },
  ACTIONS_COLUMN,
];

const useSavedBrandSearches = (plane: DataPlane) =>
  useQuery({
    ...savedItemsQuery(SEARCH_FILTER, plane),
    // Runs on what this hook returns and leaves the cached list whole for other readers of the
    // same query. Items without data drop out too, because their scope is undefined.
    select: (items) =>
      items.filter(({ data }) => data?.scope === "brands").map((item) => ({ ...item, plane })),
  });

export function SavedBrandSearchesTab({ onOpen }: { onOpen: (link: string) => void }) {
  const amazonSearches = useSavedBrandSearches("amazon");
  const keepaSearches = useSavedBrandSearches("keepa");
  const deleteSearch = useWrite({
    // Relies on the plane that select added to the item: the id alone doesn't tell the endpoint
    // which plane holds the search.
    send: ({ id, plane }: SavedItem) => endpoints.deleteSaved(id, plane),
    invalidates: [qk.savedItemsAll],
    awaitsRefetch: true,
  });

  function getRowActions(item: SavedItem): RowActionSet {
    const openAction = { label: "Open in Discover", onSelect: () => onOpen(savedBrandSearchLink(item)) };
    const deleteAction = {
      label: "Delete saved search",
      destructive: true,
      onSelect: () => deleteSearch.run(item),
    };
    // For an item that isn't the user's own, the separator and both delete entries turn into falsy
    // placeholders, which leaves opening as the one action. The icon button carries the search's
    // name in its own name, so that delete buttons in different rows can be told apart.
    return {
      heading: getSearchName(item),
      menu: [openAction, item.mine && "separator", item.mine && deleteAction],
      buttons: [
        { ...openAction, label: "Open" },
        item.mine && {
          ...deleteAction,
          name: `${deleteAction.label} ${getSearchName(item)}`,
          title: deleteAction.label,
          icon: Trash2,
          iconOnly: true,
        },
      ],
    };
  }

  // Finds the first query that failed without data, Amazon before Keepa. One failure hides the
  // other plane's rows as well, and if both failed, the Keepa error shows up once Amazon has
  // recovered.
  const failedQuery = [amazonSearches, keepaSearches].find(({ error, data }) => error && !data);
  if (failedQuery)
    return (
      <ErrorState
        dataName="your saved brand searches"
        error={failedQuery.error}
        onRetry={() => void failedQuery.refetch()}
      />
    );
  if (!amazonSearches.data || !keepaSearches.data) return <TableSkeleton rows={3} />;
  // Keepa's searches go first. The table's row key joins plane and id, so an id of 7 in both
  // planes gives "keepa 7" and "amazon 7" rather than a clash.
  const items: SavedItem[] = [...keepaSearches.data, ...amazonSearches.data];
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
        rowActions={getRowActions}
      />
    </Panel>
  );
}
