import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SavedSearch } from "#core/api/records/sourcing.ts";
import { ViewsMenu, type ViewsMenuCopy } from "../views-menu.tsx";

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
  /** The list whose searches these are; it also decides their data plane. */
  kind: string;
  /** The page's filters as they are, to be saved under a name. */
  current: SavedSearch["filters"];
  onLoad: (filters: SavedSearch["filters"], search: SavedSearch) => void;
  label?: string;
}

/** Keeps sets of a page's filters on the server. */
export function SavedSearchesMenu({ kind, current, onLoad, label = "Saved" }: SavedSearchesMenuProps) {
  const cache = useQueryClient();
  const list = useQuery({ queryKey: qk.saved(kind), queryFn: () => endpoints.savedSearches(kind) });
  const searches = list.data ?? [];
  const find = (id: string) => searches.find((search) => search.id === id);
  const reload = () => {
    cache.invalidateQueries({ queryKey: qk.saved(kind) });
  };

  const saving = useMutation({
    mutationFn: async (name: string) => {
      const saved = await endpoints.createSavedSearch({ kind, name, filters: current });
      // The server may keep one search for each name and change the one it has.
      return { name: saved.name, isKnown: find(saved.id) !== undefined };
    },
    onSuccess: ({ name, isKnown }) => {
      toast.success(`${isKnown ? "Updated" : "Saved"} “${name}”`);
      reload();
    },
  });
  const deleting = useMutation({
    mutationFn: ({ id }: SavedSearch) => endpoints.deleteSavedSearch(id, kind),
    onSuccess: (_answer, { name }) => {
      toast.success(`Deleted “${name}”`);
      reload();
    },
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
      onSave={(name) => saving.mutateAsync(name)}
      savePending={saving.isPending}
      onDelete={(id) => {
        const search = find(id);
        // A search just deleted stays in the list until that has loaded again.
        if (search && (search !== deleting.variables || deleting.isError)) deleting.mutate(search);
      }}
    />
  );
}
