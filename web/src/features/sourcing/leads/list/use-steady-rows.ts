import { useMemo, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { leadKey } from "../lead.ts";
import { type LeadSort, NEWEST_FIRST } from "./lead-filters.ts";
import type { LeadList } from "./use-lead-list.ts";

/**
 * While a lead is open, the rows keep their places until another page, order or filter is asked for: the cost that one
 * types would move the lead, and the next step would go on from there. By date no edit moves one, and new leads belong
 * on top.
 */
export function useSteadyRows(
  { items, isCurrent, question }: LeadList,
  sort: LeadSort,
  isOpen: boolean,
): PlaneLead[] {
  const isSteady = isOpen && sort.id !== NEWEST_FIRST.id;
  const [held, setHeld] = useState({ items, question });
  if (isCurrent && held.items !== items && !(isSteady && held.question === question))
    setHeld({ items, question });
  return useMemo(() => {
    const places = new Map(held.items.map((lead, place) => [leadKey(lead), place]));
    const placeOf = (lead: PlaneLead) => places.get(leadKey(lead)) ?? places.size;
    return items.toSorted((a, b) => placeOf(a) - placeOf(b));
  }, [held.items, items]);
}
