import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { TrackedSellerQuery } from "#core/api/records/seller-tracking.ts";

const TRACKED_SELLERS_BY_NAME = { sort: "name" };

export const useTrackedSellers = (query: TrackedSellerQuery, enabled = true) =>
  useQuery({ queryKey: qk.trackedSellers(query), queryFn: () => endpoints.trackedSellers(query), enabled });

export const useTrackedSellersByName = (enabled = true) =>
  useTrackedSellers(TRACKED_SELLERS_BY_NAME, enabled);
