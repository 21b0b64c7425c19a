/*
 * Loads the saved checks page by page, loads a single check, and exports or deletes one. The list
 * and the details are cached separately, so a deletion has to update both.
 */
import { skipToken, useInfiniteQuery, useQuery, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import { useExport } from "#ui/hooks/use-export.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/** The bulk checks that have been loaded so far. */
export function useEligibilityBatches() {
  const query = useInfiniteQuery({
    queryKey: ungatingKeys.batches,
    queryFn: ({ pageParam }) => ungatingApi.batches(pageParam),
    initialPageParam: "",
    // The cursor goes into the next request; null or undefined means there are no more pages.
    getNextPageParam: (page) => page.next_cursor,
  });
  const pages = query.data?.pages;
  const data = useMemo(() => pages?.flatMap((page) => page.items), [pages]);
  const firstPage = pages?.[0];
  // The total and retention come from the first page, with defaults until it has loaded.
  return { ...query, data, total: firstPage?.total ?? 0, retention: firstPage?.retention ?? null };
}

export const useEligibilityBatch = (id: string | null) =>
  useQuery({ queryKey: ungatingKeys.batch(id ?? ""), queryFn: id ? () => ungatingApi.batch(id) : skipToken });

export function useEligibilityBatchActions(onRemoved: (id: string) => void) {
  const queryClient = useQueryClient();
  return {
    exportCsv: useExport({
      send: ungatingApi.exportBatch,
      getFileName: () => "zanquill-eligibility.csv",
      errorMessage: "Export failed",
    }),
    remove: useWrite({
      send: ungatingApi.deleteBatch,
      successMessage: "Check removed from history",
      errorMessage: "Couldn't delete it",
      invalidates: [ungatingKeys.batches],
      // The parent closes the details first. Removing the cached check while it's still displayed
      // could load it again after its deletion.
      onSuccess(_, id) {
        onRemoved(id);
        queryClient.removeQueries({ queryKey: ungatingKeys.batch(id) });
      },
    }),
  };
}
