import { type UseQueryResult, useQueries } from "@tanstack/react-query";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import type { AlertRule } from "#core/api/records/alerts.ts";
import { MINUTE_MS } from "#shared/durations.ts";

export type PlaneAlertRule = AlertRule & { plane: DataPlane };

const createRulesQuery = (plane: DataPlane) => ({
  queryKey: qk.alertRulesOf(plane),
  queryFn: () => endpoints.alertRules(plane),
  select: (rules: AlertRule[]): PlaneAlertRule[] => rules.map((rule) => ({ ...rule, plane })),
  retry: false,
  // The service checks rules in the background, so keep refetching. `recovery.ts` retries failed requests.
  refetchInterval: ({ state }: { state: { data?: AlertRule[] } }) => state.data !== undefined && MINUTE_MS,
});
const RULES_QUERIES = { amazon: createRulesQuery("amazon"), keepa: createRulesQuery("keepa") };

function combineQueries(queries: UseQueryResult<PlaneAlertRule[]>[]) {
  const rules = queries.flatMap(({ data }) => data ?? []);
  const hasData = queries.some(({ data }) => data);
  return {
    data: hasData ? rules.sort((a, b) => a.name.localeCompare(b.name)) : undefined,
    // If one plane failed to load, each refetch tries it again. Don't treat these retries as loading if the other plane
    // has rules to show.
    isLoading: queries.some(({ isLoading, isFetched }) => isLoading && (!isFetched || !hasData)),
    isError: queries.every(({ isError }) => isError),
    error: queries.find(({ data, error }) => error && !data)?.error ?? null,
    refetch() {
      for (const query of queries) void query.refetch();
    },
  };
}

/**
 * The rules of one plane, or of both planes, sorted by name. If only one plane failed, `error` is set but `isError` is
 * false.
 */
export const useAlertRules = (plane?: DataPlane) =>
  useQueries({
    queries: plane ? [RULES_QUERIES[plane]] : Object.values(RULES_QUERIES),
    combine: combineQueries,
  });

const getFiredAt = (rule: AlertRule) => rule.last_triggered_at ?? "";

export const recentlyFiredRules = <Rule extends AlertRule>(rules: readonly Rule[] = [], limit = 5): Rule[] =>
  rules
    .filter(({ last_triggered_at }) => last_triggered_at)
    .sort((a, b) => (getFiredAt(a) < getFiredAt(b) ? 1 : -1))
    .slice(0, limit);
