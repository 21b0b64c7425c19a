import { useMemo, useState } from "react";
import type { IpRiskSettings } from "#core/api/records/ip-risk.ts";
import { useStoredSettings } from "./check/use-stored-settings.ts";
import { normalizeIpRiskSettings, toIpRiskQuery } from "./settings.ts";

/** The IP risk settings. Changes apply everywhere immediately, and are undone if they can't be saved. */
export function useIpRiskSettings() {
  const [saveError, setSaveError] = useState<unknown>(null);
  const { record, pendingChanges, save, ...loadState } = useStoredSettings({
    errorMessage: false,
    onError: setSaveError,
  });
  const savedSettings = useMemo(() => normalizeIpRiskSettings(record?.ip_risk), [record]);
  const pendingSettings = pendingChanges
    .map(({ ip_risk }) => ip_risk)
    .filter((change) => change !== undefined);
  const settings: IpRiskSettings =
    pendingSettings.length > 0 ? Object.assign({}, savedSettings, ...pendingSettings) : savedSettings;

  return {
    ...loadState,
    settings,
    query: toIpRiskQuery(settings),
    /** Until this is true, the settings are only defaults, and nothing may spend tokens automatically. */
    isLoaded: record !== undefined,
    isSaving: pendingSettings.length > 0,
    /** Kept until the next change. */
    saveError,
    update(change: Partial<IpRiskSettings>) {
      setSaveError(null);
      save({ ip_risk: change });
    },
  };
}

export type IpRiskPrefs = ReturnType<typeof useIpRiskSettings>;
