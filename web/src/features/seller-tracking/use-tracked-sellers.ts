import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { TrackedSellerListParams } from "#core/api/records/seller-tracking.ts";

const TRACKED_SELLERS_BY_NAME = { sort: "name" };

type QueryOptions = { retry?: false; staleTime?: number };

export const useTrackedSellers = (query: TrackedSellerListParams, enabled = true, options?: QueryOptions) =>
  useQuery({
    queryKey: qk.trackedSellers(query),
    queryFn: () => endpoints.trackedSellers(query),
    enabled,
    ...options,
  });

export const useTrackedSellersByName = (enabled = true, options?: QueryOptions) =>
  useTrackedSellers(TRACKED_SELLERS_BY_NAME, enabled, options);
