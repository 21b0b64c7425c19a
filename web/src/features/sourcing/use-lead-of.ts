import { useQuery } from "@tanstack/react-query";
import type { DataPlane } from "#core/api/plane.ts";
import { leadsQuery } from "#core/api/queries.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";

function useLeadOn(plane: DataPlane, asin: string | null) {
  const { data } = useQuery({ ...leadsQuery({ q: asin ?? "", limit: 5 }, plane), enabled: asin !== null });
  const lead = data?.items.find((it) => it.asin === asin);
  return { isMissing: data !== undefined && !lead, lead: lead && { ...lead, plane } };
}

/** A product's lead, once it is read: that of Amazon research, else that of Keepa research. */
export function useLeadOf(asin: string | null): PlaneLead | undefined {
  const amazon = useLeadOn("amazon", asin);
  const keepa = useLeadOn("keepa", amazon.isMissing ? asin : null);
  return amazon.lead ?? keepa.lead;
}
