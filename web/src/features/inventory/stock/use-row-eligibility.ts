import { createContext, useCallback, useMemo } from "react";
import type { EligibilityState } from "#core/api/records/eligibility.ts";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { hasRole } from "#core/session/roles.ts";
import { useInventoryEligibility } from "#features/eligibility/use-inventory-eligibility.ts";
import { useInventoryEligibilityChecks } from "#features/eligibility/use-inventory-eligibility-checks.ts";
import { useOpenApprovalRecord } from "#features/eligibility/use-open-approval-record.ts";
import { eligibilityStateOf } from "#features/eligibility/vocabulary.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";

export const SHORT_ELIGIBILITY_LABELS: Record<EligibilityState, string> = {
  eligible: "Eligible",
  approval_required: "Approval needed",
  not_eligible: "Restricted",
  unknown: "Eligibility unknown",
  not_checked: "Not checked",
};

export type RowEligibility = ReturnType<typeof useRowEligibility>;

/** The cells read this context themselves, so that a new result only rerenders them and not their rows. */
export const RowEligibilityContext = createContext<RowEligibility | null>(null);

/** Returns the eligibility of the page's rows, and checks rows when they come into view. */
export function useRowEligibility() {
  const canCheck = hasRole(useAuth().me?.role, "analyst");
  const eligibility = useInventoryEligibility();
  const checks = useInventoryEligibilityChecks(eligibility, canCheck);
  const { run, pending: isTracking } = useOpenApprovalRecord(useAppNavigate());
  const trackApproval = useLatestCallback(run);
  const { byAsin } = eligibility;
  /** Returns null if the row has nothing to check. */
  const getEligibilityState = useCallback(
    ({ asin, is_bundle }: InventoryRow) =>
      asin && !is_bundle ? eligibilityStateOf(byAsin.get(asin.toUpperCase())) : null,
    [byAsin],
  );
  return useMemo(
    () => ({ canCheck, byAsin, getEligibilityState, checks, trackApproval, isTracking }),
    [canCheck, byAsin, getEligibilityState, checks, trackApproval, isTracking],
  );
}
