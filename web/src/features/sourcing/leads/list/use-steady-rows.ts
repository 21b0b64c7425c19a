import { useMemo, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { leadKey } from "../lead.ts";
import { type LeadSort, NEWEST_FIRST } from "./lead-filters.ts";
import type { LeadList } from "./use-lead-list.ts";

/**
 * Keeps the rows in place while a lead is open, until the page, order or filters change. Otherwise, entering a cost
 * could move the lead, and "next lead" would continue from its new place. Lists sorted by date added don't need this:
 * edits don't change their order, and new leads belong at the top.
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
