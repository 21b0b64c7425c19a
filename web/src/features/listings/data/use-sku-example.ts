import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type { SkuPreviewQuery } from "#core/api/records/listings.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { dismissErrorToasts, showErrorToast } from "#ui/status/failure-toasts.ts";

/**
 * Sleek always fetches a new example, and shows the previous one until the new one arrives. Aura caches each example.
 */
const FETCH_OPTIONS = byLayout({ waitMs: 400, skipsCache: true }, { waitMs: 350, skipsCache: false });

/** Fetches an example for a SKU format once the user stops typing. If the request is null, nothing is fetched. */
export function useSkuExample(request: SkuPreviewQuery | null) {
  const { waitMs, skipsCache } = FETCH_OPTIONS;
  // Debounce the request as text, because it is a new object on each render, even if nothing has changed.
  const debouncedRequest: SkuPreviewQuery | null = JSON.parse(
    useDebouncedValue(JSON.stringify(request), waitMs),
  );
  const query = useQuery({
    queryKey: debouncedRequest ? listingsKeys.skuPreview(debouncedRequest) : [],
    queryFn: () => debouncedRequest && listingsApi.previewTemplate(debouncedRequest),
    enabled: debouncedRequest !== null,
    retry: false,
    ...(skipsCache && { placeholderData: keepPreviousData, gcTime: 0, staleTime: "static" }),
  });
  const { error } = query;
  useEffect(() => {
    if (!FETCH_OPTIONS.skipsCache || !error) return;
    showErrorToast(error);
    return () => dismissErrorToasts([error]);
  }, [error]);
  return {
    example: (request && debouncedRequest && !error && query.data) || null,
    error: request && error,
    loading: query.isFetching,
  };
}
