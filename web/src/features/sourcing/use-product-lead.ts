/*
 * Finds a product's lead with one query per research plane. The Keepa query stays disabled until
 * the Amazon query has answered without a match, so a lead found there needs no second request.
 */
import { useQuery } from "@tanstack/react-query";
import type { DataPlane } from "#core/api/plane.ts";
import { leadsQuery } from "#core/api/queries.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";

const usePlaneLead = (plane: DataPlane, asin: string | null) =>
  useQuery({
    ...leadsQuery({ q: asin ?? "", limit: 5 }, plane),
    enabled: asin !== null,
    // `null` means that the plane answered without this exact ASIN, while undefined means no
    // answer yet. Only `null` starts the fallback.
    select: ({ items }): PlaneLead | null => {
      const lead = items.find((it) => it.asin === asin);
      return lead ? { ...lead, plane } : null;
    },
  });

/** Returns the query for a product's lead. Looks in Amazon research first, then in Keepa research. */
export function useProductLead(asin: string | null) {
  const amazonQuery = usePlaneLead("amazon", asin);
  const keepaQuery = usePlaneLead("keepa", amazonQuery.data === null ? asin : null);
  return amazonQuery.data === null ? keepaQuery : amazonQuery;
}
