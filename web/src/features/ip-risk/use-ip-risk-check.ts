import { type QueryClient, useQuery, useQueryClient } from "@tanstack/react-query";
import { useState } from "react";
import { needsConnection } from "#core/api/api-error.ts";
import { keepaErrorText, keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { fetchIpRiskAssessment, ipRiskKeys } from "#core/api/operations/ip-risk.ts";
import { keepaKeys } from "#core/api/operations/keepa.ts";
import type { IpRiskAssessment, IpRiskQuery } from "#core/api/records/ip-risk.ts";
import type { KeepaTokenStatus } from "#core/api/records/keepa.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { usePlaneStatus } from "#ui/product/data-plane.tsx";
import { tellFailure } from "#ui/status/failure-toasts.ts";
import { ipRiskMatchesSettings, isIpRiskAssessment } from "./settings.ts";
import { useIpRiskSettings } from "./use-ip-risk-settings.ts";

export type IpRiskCheckState =
  | { kind: "loading" }
  | { kind: "disabled" }
  | { kind: "keepa_off"; reason: string | null }
  | { kind: "ready"; assessment: IpRiskAssessment; refreshing: boolean }
  | { kind: "error"; message: string; error: unknown }
  | { kind: "confirm"; tokens: number | null; max?: number };

export type IpRiskCheck = ReturnType<typeof useIpRiskCheck>;

interface Subject {
  /** Without an ASIN, nothing is requested. */
  asin?: string | null;
  /** An assessment that was included in another response. */
  embedded?: unknown;
}

const FRESH_MS = 3_600_000;
const LOADING = { kind: "loading" } as const;

/** Assesses a product's IP risk. If this costs many Keepa tokens, asks the user for approval first. */
export function useIpRiskCheck({ asin: given, embedded }: Subject) {
  const cache = useQueryClient();
  const prefs = useIpRiskSettings();
  const { keepa } = usePlaneStatus();
  const asin = given?.toUpperCase() ?? "";
  const options = prefs.query;
  const key = [useOptionalAuth()?.me?.organization_id ?? "", asin, JSON.stringify(options)].join("|");
  const isForProduct = (assessment: IpRiskAssessment) => assessment.asin?.toUpperCase() === asin;

  // The user's approval to spend tokens only covers this product with these settings. If the user returns to both, the
  // paid result is shown again while it's fresh.
  const [approval, setApproval] = useState({ key: "", confirm: false });
  if (approval.key !== key) setApproval({ key, confirm: wasApproved(cache, asin, options) });
  const confirm = approval.key === key && approval.confirm;

  const [setAside, setSetAside] = useState<string>();
  const brought =
    isIpRiskAssessment(embedded) && isForProduct(embedded) && ipRiskMatchesSettings(embedded, options)
      ? embedded
      : null;
  const broughtKey = `${key}|${brought?.computed_at}`;
  const usesBrought = brought !== null && setAside !== broughtKey;

  const mayAsk =
    asin !== "" && prefs.loaded && prefs.settings.enabled && keepa !== "off" && keepa !== "checking";
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ipRiskKeys.assessment(asin, options, confirm),
    // This request isn't aborted when the view closes, because it costs tokens. If the user returns, the view waits for
    // the same request.
    queryFn: () => fetchIpRiskAssessment(asin, { ...options, confirm }),
    enabled: mayAsk && !usesBrought,
    staleTime: FRESH_MS,
    gcTime: FRESH_MS,
    retry: false,
    meta: { costs: true },
  });

  function stateNow(): IpRiskCheckState {
    if (!asin || !prefs.ready) return LOADING;
    if (!prefs.settings.enabled) return { kind: "disabled" };
    if (keepa === "off") {
      return {
        kind: "keepa_off",
        reason: cache.getQueryData<KeepaTokenStatus>(keepaKeys.status)?.reason ?? null,
      };
    }
    if (usesBrought) return { kind: "ready", assessment: brought, refreshing: false };
    if (!prefs.loaded) return prefs.loadError ? stateOfFailure(prefs.loadError) : LOADING;

    const failure = error && !isFetching ? stateOfFailure(error) : null;
    // Check this first. Otherwise, the old assessment would hide the prompt to approve the cost of a recheck.
    if (failure?.kind === "confirm") return failure;
    if (data && isForProduct(data)) return { kind: "ready", assessment: data, refreshing: isFetching };
    if (failure) return failure;
    return brought && isFetching ? { kind: "ready", assessment: brought, refreshing: true } : LOADING;
  }
  const state = stateNow();

  async function refresh() {
    setSetAside(broughtKey);
    if (!prefs.loaded) prefs.reload();
    if (!mayAsk) return;
    const outcome = await refetch({ cancelRefetch: false });
    const isHidden = outcome.isRefetchError && keepaTokenEstimate(outcome.error) === null;
    if (isHidden) tellFailure(outcome.error, keepaErrorText(outcome.error));
  }

  return {
    state,
    prefs,
    options,
    refreshing: state.kind === "ready" && state.refreshing,
    approve: () => setApproval({ key, confirm: state.kind === "confirm" }),
    retry() {
      if (!prefs.loaded) prefs.reload();
      else if (error && mayAsk) void refetch({ cancelRefetch: false });
    },
    refresh: () => void refresh(),
  };
}

/** Returns true if the result of an approved check is cached or still loading. */
function wasApproved(cache: QueryClient, asin: string, options: IpRiskQuery): boolean {
  const query = cache.getQueryCache().find({ queryKey: ipRiskKeys.assessment(asin, options, true) });
  if (!query) return false;
  return query.state.fetchStatus === "fetching" || !query.isStaleByTime(FRESH_MS);
}

function stateOfFailure(error: unknown): IpRiskCheckState {
  const tokens = keepaTokenEstimate(error);
  if (tokens !== null) return { kind: "confirm", tokens };
  if (needsConnection(error)) return { kind: "keepa_off", reason: error.reason ?? null };
  return { kind: "error", message: keepaErrorText(error), error };
}
