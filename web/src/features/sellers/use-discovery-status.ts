import { useQuery } from "@tanstack/react-query";
import { discoverStatusQuery } from "#core/api/queries.ts";

/** What seller and brand research may ask. Until the status is there, neither source counts as available. */
export function useDiscoveryStatus() {
  const { data: status, isLoadingError, refetch } = useQuery(discoverStatusQuery);
  return {
    status,
    hasFailed: isLoadingError,
    retry: refetch,
    hasKeepa: status?.keepa.available === true,
    hasAmazon: status?.amazon.available === true,
    isKeepaOff: status?.keepa.available === false,
  };
}
