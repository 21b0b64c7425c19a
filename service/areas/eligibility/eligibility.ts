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

/** An answer in the three words of analyses, leads and watchlists. */
export function statusOf({ state }: Pick<EligibilityItem, "state">): LeadEligibility {
  if (state === "approval_required" || state === "not_eligible") return "restricted";
  return state === "eligible" ? state : "unknown";
}

/** A check as it travels, or that there was none. */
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

/** What Amazon says when it is asked: it opens the gates for which a record calls the application approved. */
function askedAt(workspace: Workspace, asin: string, at: number): Verdict {
  const verdict = verdictOf(workspace, asin, at);
  if (VERDICTS[verdict].state !== "approval_required") return verdict;
  const { brand, subcategory } = workspace.world.product(asin)!;
  return isApproved(workspace, [asin, verdict === "brand-gated" ? brand : subcategory]) ? "open" : verdict;
}

/** May this workspace sell a product? The one answer that every area gives. ASINs are in capitals. */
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
  /** An answer of the day will do, unless an approval came or went since. */
  const isFresh = (asin: string, check: Check | undefined, at = now) =>
    check !== undefined &&
    VERDICTS[check.verdict].state !== "unknown" &&
    calendarOf(workspace).dayAt(check.at) === calendarOf(workspace).dayAt(at) &&
    askedAt(workspace, asin, check.at) === check.verdict;

  /** The latest answer, without asking Amazon. */
  function stored(asin: string): EligibilityItem {
    const check = latest(asin);
    return { ...answerOf(workspace, asin, check), fresh: isFresh(asin, check) };
  }

  return {
    isConnected,
    stored,
    latest,

    /** The stored answer for a lead, a watchlist or a brand's figures. */
    status: (asin: string) => statusOf(stored(asin)),

    /** What Amazon would say now, as when it refuses a listing. Nothing is stored. */
    atAmazon: (asin: string) =>
      answerOf(workspace, asin, { verdict: askedAt(workspace, asin, now), at: now }),

    /**
     * Asks Amazon and stores the answer; without `fresh` one of the same day will do. Without an account it gives
     * what is stored. `source` shows in the product's history.
     */
    check(asin: string, source: string, { fresh = false, at = now } = {}): EligibilityItem {
      if (isConnected && (fresh || !isFresh(asin, latest(asin), at))) {
        const made = checksMade(workspace);
        const check = { verdict: askedAt(workspace, asin, at), at, source };
        made.set(asin, [...(made.get(asin) ?? []), check].slice(-CHECKS_KEPT));
      }
      return stored(asin);
    },

    /** The stored answer as a product analysis carries it. */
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

    /** Every check, the newest first. */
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
