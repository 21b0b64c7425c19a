import type { EligibilityItem, PastEligibilityCheck } from "#core/api/records/eligibility.ts";
import type { ProductEligibility } from "#core/api/records/research.ts";
import type { LeadEligibility } from "#core/api/records/sourcing.ts";
import { seededAnalysisTimes } from "#service/areas/research/observations.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { iso } from "#service/kernel/clock.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { calendarOf } from "#service/shop/days.ts";
import { isApproved } from "./approvals.ts";
import { type Check, PRODUCT_ANALYSIS, pastChecks } from "./past.ts";
import { approvalUrl, secondApproval, VERDICTS, type Verdict, verdictOf } from "./restrictions.ts";

const CHECKS_KEPT = 30;

const checksMade = stateOf("eligibility.checks", (_: Workspace) => new Map<string, Check[]>());

/** Converts a check's state to the three states that analyses, leads and watchlists use. */
export function statusOf({ state }: Pick<EligibilityItem, "state">): LeadEligibility {
  if (state === "approval_required" || state === "not_eligible") return "restricted";
  return state === "eligible" ? state : "unknown";
}

/** Converts a check to the format of the API. The state is "not_checked" if there is no check. */
export function answerOf(
  workspace: Workspace,
  asin: string,
  check: Omit<Check, "source"> | undefined,
): Omit<EligibilityItem, "fresh"> {
  if (!check) return { asin, state: "not_checked", reason: null, approval_url: null, checked_at: null };
  const { state, reason } = VERDICTS[check.verdict];
  return {
    asin,
    state,
    reason: reason(workspace.world.product(asin)),
    approval_url: state === "approval_required" ? approvalUrl(workspace, asin) : null,
    checked_at: iso(check.at),
  };
}

/**
 * Returns Amazon's verdict at the given time. A product that needed approval is eligible if an approval record says
 * that it was granted.
 */
function askedAt(workspace: Workspace, asin: string, at: number): Verdict {
  const verdict = verdictOf(workspace, asin, at);
  if (VERDICTS[verdict].state !== "approval_required") return verdict;
  const { brand, subcategory } = workspace.world.product(asin)!;
  return isApproved(workspace, [asin, verdict === "brand-gated" ? brand : subcategory]) ? "open" : verdict;
}

/**
 * Returns functions that look up or check whether the workspace can sell a product. All areas use them. ASINs must be
 * uppercase.
 */
export function eligibilityOf(workspace: Workspace) {
  const now = workspace.clock.now();
  const isConnected = hasAmazon(workspace);

  const ofAnalyses = (asin: string): Check[] =>
    seededAnalysisTimes(workspace, asin).map((at) => ({
      verdict: verdictOf(workspace, asin, at),
      at,
      source: PRODUCT_ANALYSIS,
    }));
  const checks = (asin: string): Check[] =>
    [...pastChecks(workspace, asin), ...ofAnalyses(asin), ...(checksMade(workspace).get(asin) ?? [])].sort(
      (a, b) => a.at - b.at,
    );
  const latest = (asin: string) => checks(asin).at(-1);
  /** A result is fresh for the rest of the day, unless an approval has changed since. */
  const isFresh = (asin: string, check: Check | undefined, at = now) =>
    check !== undefined &&
    VERDICTS[check.verdict].state !== "unknown" &&
    calendarOf(workspace).dayAt(check.at) === calendarOf(workspace).dayAt(at) &&
    askedAt(workspace, asin, check.at) === check.verdict;

  /** Returns the latest result, without asking Amazon. */
  function stored(asin: string): EligibilityItem {
    const check = latest(asin);
    return { ...answerOf(workspace, asin, check), fresh: isFresh(asin, check) };
  }

  return {
    isConnected,
    stored,
    latest,

    /** Like `stored`, but returns only the state, as leads, watchlists and brands show it. */
    status: (asin: string) => statusOf(stored(asin)),

    /** Returns Amazon's current verdict, without storing it. */
    atAmazon: (asin: string) =>
      answerOf(workspace, asin, { verdict: askedAt(workspace, asin, now), at: now }),

    /**
     * Asks Amazon and stores the result. Unless `fresh` is set, a result from the same day is reused. If Amazon isn't
     * connected, returns the stored result. `source` appears in the product's history.
     */
    check(asin: string, source: string, { fresh = false, at = now } = {}): EligibilityItem {
      if (isConnected && (fresh || !isFresh(asin, latest(asin), at))) {
        const made = checksMade(workspace);
        const check = { verdict: askedAt(workspace, asin, at), at, source };
        made.set(asin, [...(made.get(asin) ?? []), check].slice(-CHECKS_KEPT));
      }
      return stored(asin);
    },

    /** Returns the stored result in the format of a product analysis. */
    detail(asin: string): ProductEligibility {
      const check = latest(asin);
      const { reason, approval_url, checked_at, fresh, state } = stored(asin);
      const second = check?.verdict === "brand-gated" && secondApproval(workspace, asin);
      const approval_links = approval_url
        ? [approval_url, ...(second ? [`${approval_url}&scope=${second}`] : [])]
        : [];
      const isDemo = workspace.mode === "demo";
      return {
        asin,
        status: statusOf({ state }),
        condition: "new_new",
        reasons:
          check && reason ? [{ code: VERDICTS[check.verdict].code, message: reason, approval_links }] : [],
        provenance: {
          status: !check ? "unknown" : isDemo ? "sample" : fresh ? "live" : "cached",
          source: isDemo ? "sample data" : "Amazon Listings Restrictions",
          as_of: checked_at,
          confidence: null,
          note: null,
        },
      };
    },

    /** Returns all checks, newest first. */
    history: (asin: string): PastEligibilityCheck[] =>
      checks(asin)
        .reverse()
        .map(({ verdict, at, source }) => ({
          status: statusOf(VERDICTS[verdict]),
          checked_at: iso(at),
          source,
        })),
  };
}
