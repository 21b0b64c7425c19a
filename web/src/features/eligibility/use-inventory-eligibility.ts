import { type QueryClient, queryOptions, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { EligibilityItem, InventoryEligibilityList } from "#core/api/records/eligibility.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { patchQueryData } from "#ui/hooks/use-write.ts";
import { eligibilityStateOf, isFreshState } from "./vocabulary.ts";

const mapByAsin = <Item extends EligibilityItem>(items: readonly Item[]) =>
  new Map(items.map((item) => [item.asin.toUpperCase(), item]));

export const inventoryEligibilityQuery = queryOptions({
  queryKey: ungatingKeys.inventory,
  queryFn: ungatingApi.inventory,
  staleTime: 60_000,
});

/** The stored check results for the products in the workspace's inventory. */
export function useInventoryEligibility() {
  const query = useQuery(inventoryEligibilityQuery);
  const { data } = query;
  const byAsin = useMemo(() => mapByAsin(data?.items ?? []), [data]);
  return { ...query, byAsin };
}

/** Adds new check results to the cached list. Doesn't change the approval records in the list. */
export function writeInventoryEligibility(
  queryClient: QueryClient,
  newItems: readonly EligibilityItem[],
): void {
  const newItemByAsin = mapByAsin(newItems);
  const updateList = () =>
    patchQueryData<InventoryEligibilityList>(queryClient, ungatingKeys.inventory, (list) => ({
      ...list,
      items: list.items.map((item) => {
        const newItem = newItemByAsin.get(item.asin.toUpperCase());
        if (!newItem) return item;
        const { state, reason, approval_url, checked_at } = newItem;
        return {
          ...item,
          state,
          reason,
          approval_url,
          checked_at,
          fresh: isFreshState(eligibilityStateOf(newItem)),
        };
      }),
    }));
  updateList();

  // A request that is already running may return older results, so write the new ones again once it has finished.
  const isSameSession = createSessionCheck();
  const pendingQuery = queryClient
    .getQueryCache()
    .find({ queryKey: ungatingKeys.inventory, fetchStatus: "fetching" });
  pendingQuery?.promise?.then(
    () => isSameSession() && updateList(),
    () => {},
  );
}
