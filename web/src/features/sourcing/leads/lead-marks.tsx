/** Small components that each show one fact about a lead. */

import type { Lead } from "#core/api/records/sourcing.ts";
import { leadMaxCostState } from "#features/profit/max-cost.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { ExplainText, UnknownValue } from "#ui/overlay/explain.tsx";
import { NoMaxCostMark } from "#ui/product/max-cost.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { explainLeadScore, formatLeadScore, sortRiskFlags } from "./lead-texts.ts";

/**
 * Only the two exact values give a verdict. A null, an empty string or any other value is shown as
 * unknown, not as a restriction.
 */
export function LeadEligibility({ lead: { eligibility } }: { lead: Lead }) {
  if (eligibility === "eligible") return <StatusText tone="pass">Eligible</StatusText>;
  if (eligibility === "restricted") return <StatusText tone="fail">Restricted</StatusText>;
  return <UnknownValue why="Your Amazon account hasn't confirmed whether you can sell this product" />;
}

/** Marks figures that are based on FBM. Figures based on FBA have no mark. */
export const LeadFulfillment = ({ lead }: { lead: Lead }) =>
  lead.fee_assumptions?.fulfillment === "FBM" && (
    <span className="font-normal text-ink-3 text-label">FBM </span>
  );

/**
 * Without a known maximum, the whole state goes to the mark, so that it can tell why there is
 * none.
 */
export function LeadMaxCost({ lead }: { lead: Lead }) {
  const state = leadMaxCostState(lead);
  return state.kind === "known" ? state.value : <NoMaxCostMark d={state} short />;
}

/**
 * The explanation is built in both cases: it's attached to the score if there is one, and to the
 * unknown mark if not. The check is on the formatted text, and a text of "0" is truthy, so it
 * would still be shown as a score.
 */
export function LeadScoreCell({ lead }: { lead: Lead }) {
  const { headline, parts, missing } = explainLeadScore(lead);
  const score = formatLeadScore(lead);
  const explanation = (
    <span className="grid max-w-72 gap-1">
      <span className="font-medium">{headline}</span>
      {parts.map((part) => (
        <span key={part}>{part}</span>
      ))}
      {missing.length > 0 && <span>Missing: {missing.join(", ")}. The other parts are weighted up.</span>}
    </span>
  );
  return score ? <ExplainText why={explanation}>{score}</ExplainText> : <UnknownValue why={explanation} />;
}

/**
 * Shows the most severe flag and a count of the rest. With three flags, the cell shows the first
 * label and "+2", its title lists all three labels, and screen readers hear the other two after
 * "Also:".
 */
export function LeadWarningsCell({ flags }: { flags: Lead["risk_flags"] }) {
  const sortedFlags = sortRiskFlags(flags);
  const labels = sortedFlags.map(({ label }) => label);
  const [worstFlag] = sortedFlags;
  // Reached for null flags, for an empty list, and if `sortRiskFlags` dropped every entry as
  // unreadable.
  if (!worstFlag) return <MutedText>None</MutedText>;
  return (
    <span title={labels.join(", ")} className="relative flex max-w-32 items-center gap-1">
      <StatusText tone={worstFlag.tone} className="block truncate">
        {worstFlag.label}
      </StatusText>
      {labels.length > 1 && (
        <>
          <span aria-hidden="true" className="text-ink-3 text-label">
            +{labels.length - 1}
          </span>
          <span className="sr-only">Also: {labels.slice(1).join(", ")}</span>
        </>
      )}
    </span>
  );
}
