import { type QueryClient, queryOptions, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { ungatingApi, ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { EligibilityItem, InventoryEligibilityList } from "#core/api/records/eligibility.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { amendAnswer } from "#ui/hooks/use-write.ts";
import { eligibilityStateOf, isFreshState } from "./vocabulary.ts";

const byUpperAsin = <Item extends EligibilityItem>(items: readonly Item[]) =>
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
  const byAsin = useMemo(() => byUpperAsin(data?.items ?? []), [data]);
  return { ...query, byAsin };
}

/** Adds new check results to the cached list. Doesn't change the approval records in the list. */
export function writeInventoryEligibility(cache: QueryClient, answers: readonly EligibilityItem[]): void {
  const byAsin = byUpperAsin(answers);
  const write = () =>
    amendAnswer<InventoryEligibilityList>(cache, ungatingKeys.inventory, (list) => ({
      ...list,
      items: list.items.map((item) => {
        const answer = byAsin.get(item.asin.toUpperCase());
        if (!answer) return item;
        const { state, reason, approval_url, checked_at } = answer;
        return {
          ...item,
          state,
          reason,
          approval_url,
          checked_at,
          fresh: isFreshState(eligibilityStateOf(answer)),
        };
      }),
    }));
  write();

  // A request that is already running may return older results, so write the new ones again once it has finished.
  const isSameSession = rememberSession();
  const reading = cache.getQueryCache().find({ queryKey: ungatingKeys.inventory, fetchStatus: "fetching" });
  reading?.promise?.then(
    () => isSameSession() && write(),
    () => {},
  );
}
