/*
 * Combines the status and seller queries with a write that runs a check, and starts that write by
 * itself at most once per mount when the last check is older than the interval. The effect waits
 * until the user can edit, the status gives no `reason`, at least one seller has loaded and no
 * status fetch is in flight. Manual and automatic runs go through the same write, so both report
 * through the same toast.
 */
import { useQuery } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useRef } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferWatchCheckResult } from "#core/api/records/alerts.ts";
import { HOUR_MS } from "#shared/durations.ts";
import { formatInteger, parseServerTime } from "#shared/format.ts";
import { OFFER_WATCH_QUERIES, useOfferWatchPermissions, useOfferWatchWrite } from "../use-offer-watch.ts";

function showCheckResult(result: OfferWatchCheckResult | null | undefined): void {
  const toastOptions = { description: result?.notes?.[0] };
  if (!result?.status) toast.info("Nothing to check: track a seller first.");
  else if (result.status === "skipped") toast.warning("Check skipped", toastOptions);
  else if (result.status === "failed") toast.error("Check failed", toastOptions);
  else toast.success(`Checked ${formatInteger(result.asins_checked) ?? "the"} products`, toastOptions);
}

/**
 * The alert's status and sellers, and a function that runs a check. A check also starts automatically when one is due.
 */
export function useOfferChecks() {
  const { canEdit } = useOfferWatchPermissions();
  const status = useQuery(OFFER_WATCH_QUERIES.status);
  const sellers = useQuery(OFFER_WATCH_QUERIES.sellers);
  const check = useOfferWatchWrite({
    key: [...qk.competitorsAll, "check"],
    send: () => endpoints.checkCompetitorsNow(),
    invalidates: [qk.competitorsAll, qk.notifications],
    onSuccess: showCheckResult,
    errorMessage: "Couldn't start a check",
  });

  const { reason, interval_hours: interval, last_check: lastCheck } = status.data ?? {};
  const canCheck = canEdit && !reason && Boolean(sellers.data?.length);
  const hasStarted = useRef(false);
  const startedAt = lastCheck?.started_at ?? "";
  // Cached data may be outdated, so wait for the refetch before deciding.
  const canStart = canCheck && !status.isFetching;
  // As an effect event, this calls the latest `check` without being a dependency, so a new `check`
  // object doesn't rerun the effect.
  const startCheck = useEffectEvent(() => check.run());
  useEffect(() => {
    if (hasStarted.current || !canStart || interval == null) return;
    // With an interval of 6, a check started 5 hours ago stops here and one started 7 hours ago
    // goes on. A NaN age would compare as false and count as due.
    const isRecent = Date.now() - parseServerTime(startedAt) <= interval * HOUR_MS;
    if (isRecent) return;
    // Set before the run, so that a changed `startedAt` or the end of a refetch can't start a
    // second check.
    hasStarted.current = true;
    startCheck();
  }, [canStart, interval, startedAt]);

  return { status, sellers, check, canCheck };
}
