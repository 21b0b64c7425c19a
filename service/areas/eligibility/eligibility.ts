import type { Provenance } from "#core/api/records/common.ts";
import type { EligibilityItem, PastEligibilityCheck } from "#core/api/records/eligibility.ts";
import type { ProductEligibility } from "#core/api/records/research.ts";
import type { LeadEligibility } from "#core/api/records/sourcing.ts";
import { getSeededAnalysisTimes } from "#service/areas/research/observations.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getCalendar } from "#service/shop/days.ts";
import { isApproved } from "./approvals.ts";
import { type Check, getPastChecks, PRODUCT_ANALYSIS } from "./past.ts";
import { getApprovalUrl, getSecondApproval, getVerdict, VERDICTS, type Verdict } from "./restrictions.ts";

const MAX_STORED_CHECKS = 30;

const getStoredChecks = defineState("eligibility.checks", (_: Workspace) => new Map<string, Check[]>());

/** Converts a check's state to the three states that analyses, leads and watchlists use. */
export function toEligibilityStatus({ state }: Pick<EligibilityItem, "state">): LeadEligibility {
  if (state === "approval_required" || state === "not_eligible") return "restricted";
  return state === "eligible" ? state : "unknown";
}

/** Converts a check to the format of the API. The state is "not_checked" if there is no check. */
export function toEligibilityItem(
  workspace: Workspace,
  asin: string,
  check: Omit<Check, "source"> | undefined,
): Omit<EligibilityItem, "fresh"> {
  if (!check) return { asin, state: "not_checked", reason: null, approval_url: null, checked_at: null };
  const { state, reason } = VERDICTS[check.verdict];
  return {
    asin,
    state,
    reason: reason(workspace.world.findProduct(asin)),
    approval_url: state === "approval_required" ? getApprovalUrl(workspace, asin) : null,
    checked_at: toIsoString(check.at),
  };
}

/**
 * Returns Amazon's verdict at the given time. A product that needed approval is eligible if an approval record says
 * that it was granted.
 */
function getVerdictWithApprovals(workspace: Workspace, asin: string, at: number): Verdict {
  const verdict = getVerdict(workspace, asin, at);
  if (VERDICTS[verdict].state !== "approval_required") return verdict;
  const { brand, subcategory } = workspace.world.findProduct(asin)!;
  return isApproved(workspace, [asin, verdict === "brand-gated" ? brand : subcategory]) ? "open" : verdict;
}

/**
 * Returns functions that look up or check whether the workspace can sell a product. All areas use them. ASINs must be
 * uppercase.
 */
export function createEligibilityChecker(workspace: Workspace) {
  const now = workspace.clock.now();
  const isConnected = hasAmazon(workspace);

  const getAnalysisChecks = (asin: string): Check[] =>
    getSeededAnalysisTimes(workspace, asin).map((at) => ({
      verdict: getVerdict(workspace, asin, at),
      at,
      source: PRODUCT_ANALYSIS,
    }));
  const getChecks = (asin: string): Check[] =>
    [
      ...getPastChecks(workspace, asin),
      ...getAnalysisChecks(asin),
      ...(getStoredChecks(workspace).get(asin) ?? []),
    ].sort((a, b) => a.at - b.at);
  const getLatestCheck = (asin: string) => getChecks(asin).at(-1);
  /** A result is fresh for the rest of the day, unless an approval has changed since. */
  const isFresh = (asin: string, check: Check | undefined, at = now) =>
    check !== undefined &&
    VERDICTS[check.verdict].state !== "unknown" &&
    getCalendar(workspace).getDayAt(check.at) === getCalendar(workspace).getDayAt(at) &&
    getVerdictWithApprovals(workspace, asin, check.at) === check.verdict;

  /** Returns the latest result, without asking Amazon. */
  function getStoredResult(asin: string): EligibilityItem {
    const check = getLatestCheck(asin);
    return { ...toEligibilityItem(workspace, asin, check), fresh: isFresh(asin, check) };
  }

  return {
    isConnected,
    getStoredResult,
    getLatestCheck,

    /** Like `getStoredResult`, but returns only the state, as leads, watchlists and brands show it. */
    getStatus: (asin: string) => toEligibilityStatus(getStoredResult(asin)),

    /** Returns Amazon's current verdict, without storing it. */
    getLiveResult: (asin: string) =>
      toEligibilityItem(workspace, asin, { verdict: getVerdictWithApprovals(workspace, asin, now), at: now }),

    /**
     * Asks Amazon and stores the result. Unless `fresh` is set, a result from the same day is reused. If Amazon isn't
     * connected, returns the stored result. `source` appears in the product's history.
     */
    check(asin: string, source: string, { fresh = false, at = now } = {}): EligibilityItem {
      if (isConnected && (fresh || !isFresh(asin, getLatestCheck(asin), at))) {
        const storedChecks = getStoredChecks(workspace);
        const check = { verdict: getVerdictWithApprovals(workspace, asin, at), at, source };
        storedChecks.set(asin, [...(storedChecks.get(asin) ?? []), check].slice(-MAX_STORED_CHECKS));
      }
      return getStoredResult(asin);
    },

    /** Returns the stored result in the format of a product analysis. */
    getProductEligibility(asin: string): ProductEligibility {
      const check = getLatestCheck(asin);
      const { reason, approval_url, checked_at, fresh, state } = getStoredResult(asin);
      const isDemo = workspace.mode === "demo";

      function getSourceStatus(): Provenance["status"] {
        if (!check) return "unknown";
        if (isDemo) return "sample";
        return fresh ? "live" : "cached";
      }

      const approval_links = approval_url ? [approval_url] : [];
      const secondScope = check?.verdict === "brand-gated" && getSecondApproval(workspace, asin);
      if (approval_url && secondScope) approval_links.push(`${approval_url}&scope=${secondScope}`);

      return {
        asin,
        status: toEligibilityStatus({ state }),
        condition: "new_new",
        reasons:
          check && reason ? [{ code: VERDICTS[check.verdict].code, message: reason, approval_links }] : [],
        provenance: {
          status: getSourceStatus(),
          source: isDemo ? "sample data" : "Amazon Listings Restrictions",
          as_of: checked_at,
          confidence: null,
          note: null,
        },
      };
    },

    /** Returns all checks, newest first. */
    getHistory: (asin: string): PastEligibilityCheck[] =>
      getChecks(asin)
        .reverse()
        .map(({ verdict, at, source }) => ({
          status: toEligibilityStatus(VERDICTS[verdict]),
          checked_at: toIsoString(at),
          source,
        })),
  };
}
