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
  const query = useQuery({ queryKey: qk.saved(kind), queryFn: () => endpoints.savedSearches(kind) });
  const searches = query.data ?? [];
  const findSearch = (id: string) => searches.find((search) => search.id === id);

  const save = useWrite({
    send: (name: string) => endpoints.createSavedSearch({ kind, name, filters: current }),
    invalidates: [qk.saved(kind)],
    // If there is already a search with this name, the server may replace it.
    successMessage: ({ id, name }) => `${findSearch(id) ? "Updated" : "Saved"} “${name}”`,
  });
  const deletion = useWrite({
    send: ({ id }: SavedSearch) => endpoints.deleteSavedSearch(id, kind),
    invalidates: [qk.saved(kind)],
    awaitsRefetch: true,
    successMessage: (_data, { name }) => `Deleted “${name}”`,
  });

  return (
    <ViewsMenu
      views={searches}
      showCount
      maxNameLength={120}
      loading={query.isPending}
      error={query.isLoadingError}
      label={label}
      copy={SAVED_SEARCHES_COPY}
      onApply={(id) => {
        const search = findSearch(id);
        if (search) onLoad(search.filters, search);
      }}
      onSave={save.runAsync}
      savePending={save.pending}
      onDelete={(id) => {
        const search = findSearch(id);
        if (search) deletion.run(search);
      }}
    />
  );
}
