import { useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { refetchQueries, replaceQueryData } from "#ui/hooks/use-write.ts";

/** Updates a plan in the query cache. Every write returns the whole plan, which replaces the cached one. */
export function usePlanCache(id: string) {
  const queryClient = useQueryClient();
  return useMemo(() => {
    const queryKey = shipmentKeys.plan(id);
    const isSameSession = createSessionCheck();
    const refetch = () => {
      if (isSameSession()) void refetchQueries(queryClient, [queryKey]);
    };

    /**
     * Sends a write, and caches the plan in its response. Set `canBeOutdated` if the response can be outdated. The plan
     * is then fetched again.
     */
    async function write<Data extends ShipmentPlan | { plan: ShipmentPlan }>(
      send: () => Promise<Data>,
      { canBeOutdated = false } = {},
    ): Promise<Data> {
      try {
        const response = await send();
        if (isSameSession()) {
          replaceQueryData(queryClient, queryKey, "plan" in response ? response.plan : response);
          void refetchQueries(queryClient, [shipmentKeys.list()]);
        }
        if (canBeOutdated) refetch();
        return response;
      } catch (error) {
        // Refetch the plan, because the write may have succeeded anyway, or someone else may have changed the plan.
        refetch();
        throw error;
      }
    }

    const fetchLatest = () => write(() => shipmentsApi.get(id));
    return { write, refetch, fetchLatest };
  }, [queryClient, id]);
}
