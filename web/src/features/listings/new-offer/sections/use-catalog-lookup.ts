import { toast } from "sonner";
import type { CatalogRecord } from "#core/api/records/listings.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { isNotStored } from "../../data/listing-errors.ts";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { useCatalogItem } from "../../data/queries.ts";
import type { OfferFlow } from "../use-offer-draft.ts";
import { useOncePerAsin } from "./use-once-per-asin.ts";

const LOOKUP = byLayout<{ fillsType: boolean; done: (record: CatalogRecord) => string }>(
  {
    fillsType: false,
    done: ({ asin, product_type }) =>
      product_type ? `Amazon lists ${asin} as ${product_type}.` : `Looked up ${asin}.`,
  },
  { fillsType: true, done: ({ asin }) => `Looked up ${asin} on Amazon.` },
);

export type CatalogLookup = ReturnType<typeof useCatalogLookup>;

/** The stored data about the form's ASIN, and the lookup on Amazon. */
export function useCatalogLookup({ asin, form, fill }: OfferFlow) {
  const stored = useCatalogItem(asin);
  const lookup = useListingsMutation(listingsMutations.lookupCatalog, { fallback: "Lookup failed" });
  const takeType = useLatestCallback(({ product_type }: CatalogRecord, readFor: string) => {
    if (LOOKUP.fillsType && product_type && !form.product_type) fill(readFor, { product_type });
  });
  const isUnknown = !stored.data && isNotStored(stored.error);
  useOncePerAsin(isUnknown ? asin : null, (due) => lookup.run(due, { onSuccess: takeType }));

  return {
    record: stored.data?.asin === asin ? stored.data : undefined,
    reading: stored.isLoading,
    readError: stored.data || isUnknown ? null : stored.error,
    running: asin !== null && lookup.running.includes(asin),
    error: lookup.input === asin ? lookup.error : null,
    lookUp: () =>
      asin &&
      lookup.run(asin, {
        onSuccess(record) {
          takeType(record, asin);
          toast.success(LOOKUP.done(record));
        },
      }),
  };
}
