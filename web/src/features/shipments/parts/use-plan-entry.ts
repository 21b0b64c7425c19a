import { useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { refresh, storeAnswer } from "#ui/hooks/use-write.ts";

/** A plan's place in the cache, which every write's answer replaces whole. */
export function usePlanEntry(id: string) {
  const cache = useQueryClient();
  return useMemo(() => {
    const queryKey = shipmentKeys.plan(id);
    const isCurrent = rememberSession();
    const readAgain = () => {
      if (isCurrent()) void refresh(cache, [queryKey]);
    };

    /** With `mayBeOld` the answer may be that of an earlier time, so the plan is read once more. */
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
        if (mayBeOld) readAgain();
        return answer;
      } catch (error) {
        // It may have happened all the same, or somebody else has moved the plan on.
        readAgain();
        throw error;
      }
    }

    const fetchAfresh = () => write(() => shipmentsApi.get(id));
    return { write, readAgain, fetchAfresh };
  }, [cache, id]);
}
