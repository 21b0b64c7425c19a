import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type { SkuPreviewQuery } from "#core/api/records/listings.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { tellFailure, withdrawFailures } from "#ui/status/failure-toasts.ts";

/**
 * Sleek always fetches a new example, and shows the previous one until the new one arrives. Aura caches each example.
 */
const ASKING = byLayout({ waitMs: 400, isOneOff: true }, { waitMs: 350, isOneOff: false });

/** Fetches an example for a SKU format once the user stops typing. If the request is null, nothing is fetched. */
export function useSkuExample(request: SkuPreviewQuery | null) {
  const { waitMs, isOneOff } = ASKING;
  const rested: SkuPreviewQuery | null = JSON.parse(useDebouncedValue(JSON.stringify(request), waitMs));
  const read = useQuery({
    queryKey: rested ? listingsKeys.skuPreview(rested) : [],
    queryFn: () => rested && listingsApi.previewTemplate(rested),
    enabled: rested !== null,
    retry: false,
    ...(isOneOff && { placeholderData: keepPreviousData, gcTime: 0, staleTime: "static" }),
  });
  const { error } = read;
  useEffect(() => {
    if (!ASKING.isOneOff || !error) return;
    tellFailure(error);
    return () => withdrawFailures([error]);
  }, [error]);
  return {
    example: (request && rested && !error && read.data) || null,
    error: request && error,
    loading: read.isFetching,
  };
}
