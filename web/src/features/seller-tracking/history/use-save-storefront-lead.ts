/*
 * Saves a storefront product as a lead and records the success as a flag in the query cache, under
 * a key made of seller and ASIN.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useAppNavigate } from "#core/session/router-hooks.ts";
import { notifyLeadSaved } from "#features/sourcing/lead-saved.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { TRACKING_SOURCE } from "../parts/seller-facts.ts";

/** Both states are kept in the cache, so a product that stands in two lists moves in both. */
export function useSaveStorefrontLead(asin: string, sellerId: string, origin: string) {
  const cache = useQueryClient();
  const navigate = useAppNavigate();
  const savedKey = qk.storefrontLeadSaved(sellerId, asin);
  const { data: saved } = useQuery({
    queryKey: savedKey,
    // The query serves only as a shared flag and loads nothing. The initial value and the infinite
    // stale time keep this function from running on mount, where it would turn a saved true back
    // into false.
    queryFn: () => false,
    initialData: false,
    staleTime: Infinity,
  });
  const { run, pending } = useWrite({
    key: ["storefront-lead", sellerId, asin],
    send: () =>
      endpoints.createLead({
        asin,
        pack_quantity: 1,
        status: "discovered",
        tags: [`storefront:${sellerId}`],
        notes: `Found on tracked seller ${sellerId}'s storefront.`,
        source: origin,
        analyze: origin !== TRACKING_SOURCE,
      }),
    refreshes: [qk.leadsAll, qk.storefrontCompareAll],
    // Writing the flag updates every mounted component that reads the same key.
    onSuccess(lead) {
      cache.setQueryData(savedKey, true);
      notifyLeadSaved(lead, navigate);
    },
    fails: `Couldn't save ${asin} as a lead`,
  });
  return { saved, pending, save: () => run() };
}
