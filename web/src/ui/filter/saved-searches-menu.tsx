import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SavedSearch } from "#core/api/records/sourcing.ts";
import { useWrite } from "../hooks/use-write.ts";
import { ViewsMenu, type ViewsMenuCopy } from "../overlay/views-menu.tsx";

export const SAVED_SEARCHES_COPY: Partial<ViewsMenuCopy> = {
  heading: "Saved searches",
  empty: "Nothing saved yet. Set filters, then save.",
  save: "Save current search…",
  saveTitle: "Save this search",
  nameLabel: "Name this search",
  submit: "Save search",
  deleteLabel: (name) => `Delete saved search ${name}`,
};

interface SavedSearchesMenuProps {
  /** The list that the searches belong to, such as "leads". The service also derives their data plane from this. */
  kind: string;
  /** The page's current filters, which the user can save. */
  current: SavedSearch["filters"];
  onLoad: (filters: SavedSearch["filters"], search: SavedSearch) => void;
  label?: string;
}

/** A menu for saving a page's filters on the server, and for applying saved ones. */
export function SavedSearchesMenu({ kind, current, onLoad, label = "Saved" }: SavedSearchesMenuProps) {
  const list = useQuery({ queryKey: qk.saved(kind), queryFn: () => endpoints.savedSearches(kind) });
  const searches = list.data ?? [];
  const find = (id: string) => searches.find((search) => search.id === id);

  const saving = useWrite({
    send: (name: string) => endpoints.createSavedSearch({ kind, name, filters: current }),
    refreshes: [qk.saved(kind)],
    // If there is already a search with this name, the server may replace it.
    says: ({ id, name }) => `${find(id) ? "Updated" : "Saved"} “${name}”`,
  });
  const deleting = useWrite({
    send: ({ id }: SavedSearch) => endpoints.deleteSavedSearch(id, kind),
    refreshes: [qk.saved(kind)],
    waitsForRefresh: true,
    says: (_answer, { name }) => `Deleted “${name}”`,
  });

  return (
    <ViewsMenu
      views={searches}
      showCount
      maxNameLength={120}
      loading={list.isPending}
      error={list.isLoadingError}
      label={label}
      copy={SAVED_SEARCHES_COPY}
      onApply={(id) => {
        const search = find(id);
        if (search) onLoad(search.filters, search);
      }}
      onSave={saving.runAsync}
      savePending={saving.pending}
      onDelete={(id) => {
        const search = find(id);
        if (search) deleting.run(search);
      }}
    />
  );
}
