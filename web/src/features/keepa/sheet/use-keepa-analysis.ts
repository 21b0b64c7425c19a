import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { ipRiskSettingsParams } from "#features/ip-risk/settings.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { useSellerHistoryPeriod } from "#features/ip-risk/use-seller-history-period.ts";

/** A yes to its tokens covers one product, period and brand list, and ends with the caller. */
export function useKeepaAnalysis(asin: string) {
  const { period, ipBrands, ready } = useSellerHistoryPeriod();
  const { settings, loaded } = useIpRiskSettings();
  const key = [useAuth().me?.organization_id ?? "", asin, period, ipBrands].join("|");
  const [confirmedKey, setConfirmedKey] = useState<string | null>(null);
  const confirmed = confirmedKey === key;

  const { data, error, isPlaceholderData, refetch } = useQuery({
    queryKey: [...keepaKeys.analysis(asin), confirmed, period, ipBrands],
    queryFn: () =>
      keepaApi.analysis(asin, confirmed, {
        history_days: period,
        ip_brands: ipBrands,
        // The defaults would spend tokens for somebody who has switched the check off.
        ...ipRiskSettingsParams({ ...settings, enabled: loaded && settings.enabled }),
      }),
    enabled: ready,
    retry: false,
    // The caller stays with one product.
    placeholderData: keepPreviousData,
    meta: { costs: true },
  });
  return {
    analysis: data,
    /** The analysis on screen is of the period before. */
    updating: isPlaceholderData,
    error,
    retry: () => void refetch({ cancelRefetch: false }),
    confirm: () => setConfirmedKey(key),
  };
}
