import { useQuery } from "@tanstack/react-query";
import { discoverStatusQuery } from "#core/api/queries.ts";

/** Returns which sources seller and brand research can use. Until the status has loaded, neither is available. */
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
