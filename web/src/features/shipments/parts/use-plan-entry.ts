import { useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { refresh, storeAnswer } from "#ui/hooks/use-write.ts";

/** Updates a plan in the query cache. Every write returns the whole plan, which replaces the cached one. */
export function usePlanEntry(id: string) {
  const cache = useQueryClient();
  return useMemo(() => {
    const queryKey = shipmentKeys.plan(id);
    const isCurrent = rememberSession();
    const refetch = () => {
      if (isCurrent()) void refresh(cache, [queryKey]);
    };

    /**
     * Sends a write, and caches the plan in its response. Set `mayBeOld` if the response may be outdated. The plan is
     * then fetched again.
     */
    async function write<Answer extends ShipmentPlan | { plan: ShipmentPlan }>(
      send: () => Promise<Answer>,
      { mayBeOld = false } = {},
    ): Promise<Answer> {
      try {
        const answer = await send();
        if (isCurrent()) {
          storeAnswer(cache, queryKey, "plan" in answer ? answer.plan : answer);
          void refresh(cache, [shipmentKeys.list()]);
        }
        if (mayBeOld) refetch();
        return answer;
      } catch (error) {
        // Refetch the plan, because the write may have succeeded anyway, or someone else may have changed the plan.
        refetch();
        throw error;
      }
    }

    const fetchLatest = () => write(() => shipmentsApi.get(id));
    return { write, refetch, fetchLatest };
  }, [cache, id]);
}
