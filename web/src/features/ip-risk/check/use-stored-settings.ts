import { useQuery } from "@tanstack/react-query";
import { qk } from "#core/api/endpoints.ts";
import { sourcingSettingsQuery } from "#core/api/queries.ts";
import type { IpRiskSettings } from "#core/api/records/ip-risk.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { changeCriteria } from "#features/sourcing/change-criteria.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { normalizeIpRiskSettings } from "../settings.ts";

interface Change extends Partial<Pick<StoredSourcingSettings, "seller_history_days">> {
  ip_risk?: Partial<IpRiskSettings>;
}

const withChange = (
  record: StoredSourcingSettings,
  { ip_risk, ...change }: Change,
): StoredSourcingSettings => ({
  ...record,
  ...change,
  ...(ip_risk && { ip_risk: { ...normalizeIpRiskSettings(record.ip_risk), ...ip_risk } }),
});

/**
 * Reads and changes the user's sourcing settings. The service only accepts the whole record, so changes are queued, and
 * each one is applied to the latest version.
 */
export function useStoredSettings(onFailure: { fails: string | false; onError?: (error: unknown) => void }) {
  const {
    data: record,
    error,
    isFetched,
    refetch,
  } = useQuery({ ...sourcingSettingsQuery, staleTime: 300_000 });
  const { run, running } = useWrite({
    key: [...qk.settings, "change"],
    send: (change: Change) => changeCriteria((stored) => withChange(stored, change)),
    stores: qk.settings,
    refreshes: [qk.settingsScope, qk.settingsWorkspace],
    ...onFailure,
  });
  return {
    record,
    /** `ready` is also true after a failed load, so that callers don't wait forever. */
    ready: isFetched || record !== undefined,
    loadError: record ? null : error,
    reload: () => void refetch(),
    waiting: running,
    save: (change: Change) => record && run(change),
  };
}
