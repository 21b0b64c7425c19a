import { useMemo, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { leadKey } from "../lead.ts";
import type { LeadList } from "./use-lead-list.ts";

/**
 * While a lead is open, the rows keep their places until another page, order or filter is asked for: the cost that one
 * types would move the lead, and the next step would go on from there.
 */
export function useSteadyRows({ items, isCurrent, question }: LeadList, isOpen: boolean): PlaneLead[] {
  const [held, setHeld] = useState({ items, question });
  if (isCurrent && held.items !== items && !(isOpen && held.question === question))
    setHeld({ items, question });
  return useMemo(() => {
    const places = new Map(held.items.map((lead, place) => [leadKey(lead), place]));
    const placeOf = (lead: PlaneLead) => places.get(leadKey(lead)) ?? places.size;
    return items.toSorted((a, b) => placeOf(a) - placeOf(b));
  }, [held.items, items]);
}
