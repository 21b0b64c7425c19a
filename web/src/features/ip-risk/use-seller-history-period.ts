import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { useStoredSettings } from "./check/use-stored-settings.ts";
import { ipBrandsParam } from "./findings.ts";

export type SellerHistoryPeriod = SourcingSettings["seller_history_days"];

/** The user's settings for Keepa analyses: how far to look back, and which brands are known to file complaints. */
export function useSellerHistoryPeriod() {
  const { record, isReady, save } = useStoredSettings({ errorMessage: "The period couldn't be saved" });
  return {
    period: record?.seller_history_days ?? 90,
    ipBrands: ipBrandsParam(record?.ip_risk_brands),
    isReady,
    setPeriod: (days: SellerHistoryPeriod) => void save({ seller_history_days: days }),
  };
}
