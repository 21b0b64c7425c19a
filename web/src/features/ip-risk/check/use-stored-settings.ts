import { useQuery } from "@tanstack/react-query";
import { qk } from "#core/api/endpoints.ts";
import { sourcingSettingsQuery } from "#core/api/queries.ts";
import type { IpRiskSettings } from "#core/api/records/ip-risk.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { changeCriteria } from "#features/sourcing/change-criteria.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { normalizeIpRiskSettings } from "../settings.ts";

interface SettingsChange extends Partial<Pick<StoredSourcingSettings, "seller_history_days">> {
  ip_risk?: Partial<IpRiskSettings>;
}

const applyChange = (
  record: StoredSourcingSettings,
  { ip_risk, ...change }: SettingsChange,
): StoredSourcingSettings => ({
  ...record,
  ...change,
  ...(ip_risk && { ip_risk: { ...normalizeIpRiskSettings(record.ip_risk), ...ip_risk } }),
});

/**
 * Reads and changes the user's sourcing settings. The service only accepts the whole record, so changes are queued, and
 * each one is applied to the latest version.
 */
export function useStoredSettings(errorOptions: {
  errorMessage: string | false;
  onError?: (error: unknown) => void;
}) {
  const {
    data: record,
    error,
    isFetched,
    refetch,
  } = useQuery({ ...sourcingSettingsQuery, staleTime: 300_000 });
  const { run, pendingInputs } = useWrite({
    key: [...qk.settings, "change"],
    send: (change: SettingsChange) => changeCriteria((stored) => applyChange(stored, change)),
    updatesQuery: qk.settings,
    invalidates: [qk.settingsScope, qk.settingsWorkspace],
    ...errorOptions,
  });
  return {
    record,
    /** `isReady` is also true after a failed load, so that callers don't wait forever. */
    isReady: isFetched || record !== undefined,
    loadError: record ? null : error,
    reload: () => void refetch(),
    pendingChanges: pendingInputs,
    save: (change: SettingsChange) => record && run(change),
  };
}
