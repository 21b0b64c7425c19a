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
import { showErrorToast } from "#ui/status/failure-toasts.ts";
import { ipRiskMatchesSettings, isIpRiskAssessment } from "./settings.ts";
import { useIpRiskSettings } from "./use-ip-risk-settings.ts";

export type IpRiskCheckState =
  | { kind: "loading" }
  | { kind: "disabled" }
  | { kind: "keepa_off"; reason: string | null }
  | { kind: "ready"; assessment: IpRiskAssessment; isRefreshing: boolean }
  | { kind: "error"; message: string; error: unknown }
  | { kind: "confirm"; tokens: number | null; max?: number };

export type IpRiskCheck = ReturnType<typeof useIpRiskCheck>;

interface CheckedProduct {
  /** Without an ASIN, nothing is requested. */
  asin?: string | null;
  /** An assessment that was included in another response. */
  embedded?: unknown;
}

const STALE_AFTER_MS = 3_600_000;
const LOADING = { kind: "loading" } as const;

/**
 * Returns whether the user has approved spending tokens, and a function to change this. The approval only covers this
 * product with these settings. If the user returns to both, the paid result is shown again while it's fresh.
 */
function useApproval(key: string, asin: string, options: IpRiskQuery) {
  const queryClient = useQueryClient();
  const [approval, setApproval] = useState({ key: "", isGranted: false });
  if (approval.key !== key) setApproval({ key, isGranted: wasApproved(queryClient, asin, options) });
  return {
    isApproved: approval.key === key && approval.isGranted,
    setApproved: (isGranted: boolean) => setApproval({ key, isGranted }),
  };
}

/** Assesses a product's IP risk. If this costs many Keepa tokens, asks the user for approval first. */
export function useIpRiskCheck({ asin: rawAsin, embedded }: CheckedProduct) {
  const queryClient = useQueryClient();
  const prefs = useIpRiskSettings();
  const { keepa } = usePlaneStatus();
  const asin = rawAsin?.toUpperCase() ?? "";
  const options = prefs.query;
  const key = [useOptionalAuth()?.me?.organization_id ?? "", asin, JSON.stringify(options)].join("|");
  const isForProduct = (assessment: IpRiskAssessment) => assessment.asin?.toUpperCase() === asin;

  const { isApproved, setApproved } = useApproval(key, asin, options);
  const [dismissedKey, setDismissedKey] = useState<string>();
  const embeddedAssessment =
    isIpRiskAssessment(embedded) && isForProduct(embedded) && ipRiskMatchesSettings(embedded, options)
      ? embedded
      : null;
  const embeddedKey = `${key}|${embeddedAssessment?.computed_at}`;
  const usesEmbedded = embeddedAssessment !== null && dismissedKey !== embeddedKey;

  const canFetch =
    asin !== "" && prefs.isLoaded && prefs.settings.enabled && keepa !== "off" && keepa !== "checking";
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ipRiskKeys.assessment(asin, options, isApproved),
    // This request isn't aborted when the view closes, because it costs tokens. If the user returns, the view waits for
    // the same request.
    queryFn: () => fetchIpRiskAssessment(asin, { ...options, confirm: isApproved }),
    enabled: canFetch && !usesEmbedded,
    staleTime: STALE_AFTER_MS,
    gcTime: STALE_AFTER_MS,
    retry: false,
    meta: { hasCost: true },
  });

  function getCurrentState(): IpRiskCheckState {
    if (!asin || !prefs.isReady) return LOADING;
    if (!prefs.settings.enabled) return { kind: "disabled" };
    if (keepa === "off") {
      return {
        kind: "keepa_off",
        reason: queryClient.getQueryData<KeepaTokenStatus>(keepaKeys.status)?.reason ?? null,
      };
    }
    if (usesEmbedded) return { kind: "ready", assessment: embeddedAssessment, isRefreshing: false };
    if (!prefs.isLoaded) return prefs.loadError ? toErrorState(prefs.loadError) : LOADING;

    const errorState = error && !isFetching ? toErrorState(error) : null;
    // Check this first. Otherwise, the old assessment would hide the prompt to approve the cost of a recheck.
    if (errorState?.kind === "confirm") return errorState;
    if (data && isForProduct(data)) return { kind: "ready", assessment: data, isRefreshing: isFetching };
    if (errorState) return errorState;
    return embeddedAssessment && isFetching
      ? { kind: "ready", assessment: embeddedAssessment, isRefreshing: true }
      : LOADING;
  }
  const state = getCurrentState();

  async function refresh() {
    setDismissedKey(embeddedKey);
    if (!prefs.isLoaded) prefs.reload();
    if (!canFetch) return;
    const result = await refetch({ cancelRefetch: false });
    const isErrorHidden = result.isRefetchError && keepaTokenEstimate(result.error) === null;
    if (isErrorHidden) showErrorToast(result.error, keepaErrorText(result.error));
  }

  return {
    state,
    prefs,
    options,
    isRefreshing: state.kind === "ready" && state.isRefreshing,
    approve: () => setApproved(state.kind === "confirm"),
    retry() {
      if (!prefs.isLoaded) prefs.reload();
      else if (error && canFetch) void refetch({ cancelRefetch: false });
    },
    refresh: () => void refresh(),
  };
}

/** Returns true if the result of an approved check is cached or still loading. */
function wasApproved(queryClient: QueryClient, asin: string, options: IpRiskQuery): boolean {
  const query = queryClient.getQueryCache().find({ queryKey: ipRiskKeys.assessment(asin, options, true) });
  if (!query) return false;
  return query.state.fetchStatus === "fetching" || !query.isStaleByTime(STALE_AFTER_MS);
}

function toErrorState(error: unknown): IpRiskCheckState {
  const tokens = keepaTokenEstimate(error);
  if (tokens !== null) return { kind: "confirm", tokens };
  if (needsConnection(error)) return { kind: "keepa_off", reason: error.reason ?? null };
  return { kind: "error", message: keepaErrorText(error), error };
}
