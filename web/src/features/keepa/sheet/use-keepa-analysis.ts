import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { ipRiskSettingsParams } from "#features/ip-risk/settings.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { useSellerHistoryPeriod } from "#features/ip-risk/use-seller-history-period.ts";

/**
 * Loads a product's Keepa analysis. The user's approval to spend tokens only covers this product, period and list of
 * brands, and is lost when the caller unmounts.
 */
export function useKeepaAnalysis(asin: string) {
  const { period, ipBrands, isReady } = useSellerHistoryPeriod();
  const { settings, isLoaded } = useIpRiskSettings();
  const requestKey = [useAuth().me?.organization_id ?? "", asin, period, ipBrands].join("|");
  const [confirmedKey, setConfirmedKey] = useState<string | null>(null);
  const isConfirmed = confirmedKey === requestKey;

  const { data, error, isPlaceholderData, refetch } = useQuery({
    queryKey: [...keepaKeys.analysis(asin), isConfirmed, period, ipBrands],
    queryFn: () =>
      keepaApi.analysis(asin, isConfirmed, {
        history_days: period,
        ip_brands: ipBrands,
        // If the settings couldn't be loaded, skip the check. It costs tokens, and the user may have turned it off.
        ...ipRiskSettingsParams({ ...settings, enabled: isLoaded && settings.enabled }),
      }),
    enabled: isReady,
    retry: false,
    // Keeps the previous period on screen while the next one loads. The product never changes here.
    placeholderData: keepPreviousData,
    meta: { hasCost: true },
  });
  return {
    analysis: data,
    /** True while the previous period is still shown. */
    isUpdating: isPlaceholderData,
    error,
    retry: () => void refetch({ cancelRefetch: false }),
    confirm: () => setConfirmedKey(requestKey),
  };
}
