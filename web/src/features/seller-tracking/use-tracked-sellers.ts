/*
 * Reads the tracked sellers through React Query, keyed by the request parameters, with caller
 * options spread last; the by-name hook reuses the general one with a fixed sort.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { TrackedSellerListParams } from "#core/api/records/seller-tracking.ts";

const TRACKED_SELLERS_BY_NAME = { sort: "name" };

type QueryOptions = { enabled?: boolean; retry?: false; staleTime?: number };

export const useTrackedSellers = (query: TrackedSellerListParams, options?: QueryOptions) =>
  useQuery({
    queryKey: qk.trackedSellers(query),
    queryFn: () => endpoints.trackedSellers(query),
    ...options,
  });

export const useTrackedSellersByName = (options?: QueryOptions) =>
  useTrackedSellers(TRACKED_SELLERS_BY_NAME, options);
