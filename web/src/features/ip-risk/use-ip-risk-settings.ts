import { useMemo, useState } from "react";
import type { IpRiskSettings } from "#core/api/records/ip-risk.ts";
import { useStoredSettings } from "./check/use-stored-settings.ts";
import { normalizeIpRiskSettings, toIpRiskQuery } from "./settings.ts";

/** The options of the check. A choice counts everywhere from the moment it is made until its own save fails. */
export function useIpRiskSettings() {
  const [saveError, setSaveError] = useState<unknown>(null);
  const { record, waiting, save, ...load } = useStoredSettings({ fails: false, onError: setSaveError });
  const stored = useMemo(() => normalizeIpRiskSettings(record?.ip_risk), [record]);
  const choices = waiting.flatMap(({ ip_risk }) => ip_risk ?? []);
  const settings: IpRiskSettings = choices.length > 0 ? Object.assign({}, stored, ...choices) : stored;

  return {
    ...load,
    settings,
    query: toIpRiskQuery(settings),
    /** Without it the settings are only the defaults, and nothing may spend tokens by itself. */
    loaded: record !== undefined,
    saving: choices.length > 0,
    /** Stays until the next choice. */
    saveError,
    update(change: Partial<IpRiskSettings>) {
      setSaveError(null);
      save({ ip_risk: change });
    },
  };
}

export type IpRiskPrefs = ReturnType<typeof useIpRiskSettings>;
