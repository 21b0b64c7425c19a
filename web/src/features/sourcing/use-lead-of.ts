import { useQuery } from "@tanstack/react-query";
import { leadsQuery } from "#core/api/queries.ts";

/** A product's lead among those of Amazon research, once it is read. */
export function useLeadOf(asin: string | null) {
  const { data } = useQuery({ ...leadsQuery({ q: asin ?? "", limit: 5 }), enabled: asin !== null });
  return data?.items.find((lead) => lead.asin === asin);
}
