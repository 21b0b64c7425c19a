import { useMemo, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { getLeadKey } from "../lead.ts";
import { type LeadSort, NEWEST_FIRST } from "./lead-filters.ts";
import type { LeadList } from "./use-lead-list.ts";

/**
 * Keeps the rows in place while a lead is open, until the page, order or filters change. Otherwise, entering a cost
 * could move the lead, and "next lead" would continue from its new place. Lists sorted by date added don't need this:
 * edits don't change their order, and new leads belong at the top.
 */
export function useStableRows(
  { items, isCurrent, requestKey }: LeadList,
  sort: LeadSort,
  isLeadOpen: boolean,
): PlaneLead[] {
  const isStable = isLeadOpen && sort.id !== NEWEST_FIRST.id;
  const [stableOrder, setStableOrder] = useState({ items, requestKey });
  const hasNewItems = isCurrent && stableOrder.items !== items;
  const keepsOrder = isStable && stableOrder.requestKey === requestKey;
  if (hasNewItems && !keepsOrder) setStableOrder({ items, requestKey });
  return useMemo(() => {
    const indexByKey = new Map(stableOrder.items.map((lead, index) => [getLeadKey(lead), index]));
    const getIndex = (lead: PlaneLead) => indexByKey.get(getLeadKey(lead)) ?? indexByKey.size;
    return items.toSorted((a, b) => getIndex(a) - getIndex(b));
  }, [stableOrder.items, items]);
}
