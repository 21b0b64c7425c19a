import { type QueryClient, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { refresh, storeAnswer } from "#ui/hooks/use-write.ts";

interface PlanWrite {
  /** Items by their ids or SKUs, "boxes", or a field of the plan. */
  changes: readonly string[];
  answer: Promise<unknown>;
}

/** The writes of one plan that are on their way. */
interface Traffic {
  running: PlanWrite[];
  /** The answer that arrives last may not be the newest. */
  isInDoubt: boolean;
}

const traffic = new WeakMap<QueryClient, Map<string, Traffic>>();

function trafficOf(cache: QueryClient, id: string): Traffic {
  const plans = traffic.get(cache) ?? new Map<string, Traffic>();
  const own = plans.get(id) ?? { running: [], isInDoubt: false };
  traffic.set(cache, plans.set(id, own));
  return own;
}

/** A plan's place in the cache, which every write's answer replaces whole. */
export function usePlanEntry(id: string) {
  const cache = useQueryClient();
  return useMemo(() => {
    const queryKey = shipmentKeys.plan(id);
    const isCurrent = rememberSession();
    const readAgain = () => {
      if (isCurrent()) void refresh(cache, [queryKey]);
    };

    /** After writes that overlapped or failed, the plan is read once more. */
    async function write<Answer extends ShipmentPlan | { plan: ShipmentPlan }>(
      send: () => Promise<Answer>,
      { mayBeOld = false, changes = [] }: { mayBeOld?: boolean; changes?: PlanWrite["changes"] } = {},
    ): Promise<Answer> {
      const own = trafficOf(cache, id);
      own.isInDoubt ||= mayBeOld || own.running.length > 0;
      const running = { changes, answer: send() };
      own.running.push(running);
      try {
        const answer = await running.answer;
        if (isCurrent()) {
          storeAnswer(cache, queryKey, "plan" in answer ? answer.plan : answer);
          void refresh(cache, [shipmentKeys.list()]);
        }
        return answer;
      } catch (error) {
        // It may have happened all the same, or somebody else has moved the plan on.
        own.isInDoubt = true;
        throw error;
      } finally {
        own.running.splice(own.running.indexOf(running), 1);
        if (own.running.length === 0 && own.isInDoubt) {
          own.isInDoubt = false;
          readAgain();
        }
      }
    }

    const fetchAfresh = () => write(() => shipmentsApi.get(id));
    const underWay = () => [...trafficOf(cache, id).running];
    return { write, readAgain, fetchAfresh, underWay };
  }, [cache, id]);
}
