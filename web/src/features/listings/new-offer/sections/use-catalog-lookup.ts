/*
 * Reads the stored catalog data for the form's ASIN and looks the product up on Amazon when there
 * is none. The automatic lookup runs once per ASIN and shows no success message, while `lookUp`
 * can be repeated and confirms with a toast. Both hand their answer to `fillProductType`.
 */
import { toast } from "sonner";
import type { CatalogRecord } from "#core/api/records/listings.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { isNotFoundError } from "../../data/listing-errors.ts";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { useCatalogItem } from "../../data/queries.ts";
import type { OfferFlow } from "../use-offer-draft.ts";
import { useOncePerAsin } from "./use-once-per-asin.ts";

const LOOKUP_OPTIONS = byLayout<{ fillsType: boolean; getDoneMessage: (record: CatalogRecord) => string }>(
  {
    fillsType: false,
    getDoneMessage: ({ asin, product_type }) =>
      product_type ? `Amazon lists ${asin} as ${product_type}.` : `Looked up ${asin}.`,
  },
  { fillsType: true, getDoneMessage: ({ asin }) => `Looked up ${asin} on Amazon.` },
);

export type CatalogLookup = ReturnType<typeof useCatalogLookup>;

/** The stored data about the form's ASIN, and the lookup on Amazon. */
export function useCatalogLookup({ asin, form, fill }: OfferFlow) {
  const storedQuery = useCatalogItem(asin);
  const lookupMutation = useListingsMutation(listingsMutations.lookupCatalog, {
    fallbackMessage: "Lookup failed",
  });
  // Fills only an empty product type, so a value that is already there survives. `fill` receives
  // the requested ASIN and drops the value if the form has moved on to another.
  const fillProductType = useLatestCallback(({ product_type }: CatalogRecord, requestedAsin: string) => {
    if (LOOKUP_OPTIONS.fillsType && product_type && !form.product_type) fill(requestedAsin, { product_type });
  });
  const isMissing = !storedQuery.data && isNotFoundError(storedQuery.error);
  useOncePerAsin(isMissing ? asin : null, (missingAsin) =>
    lookupMutation.run(missingAsin, { onSuccess: fillProductType }),
  );

  // The query's data is compared with the current ASIN, so a record for a different one is never
  // returned as this product's.
  return {
    record: storedQuery.data?.asin === asin ? storedQuery.data : undefined,
    isLoading: storedQuery.isLoading,
    loadError: storedQuery.data || isMissing ? null : storedQuery.error,
    isLookingUp: asin !== null && lookupMutation.pendingInputs.includes(asin),
    error: lookupMutation.input === asin ? lookupMutation.error : null,
    lookUp: () =>
      asin &&
      lookupMutation.run(asin, {
        onSuccess(record) {
          fillProductType(record, asin);
          toast.success(LOOKUP_OPTIONS.getDoneMessage(record));
        },
      }),
  };
}
