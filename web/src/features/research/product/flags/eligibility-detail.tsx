/*
 * Renders the body of the eligibility flag from two sources. The current verdict, condition and
 * reasons come from the `eligibility` prop and show at once, while past checks and re-gating
 * history are fetched by ASIN in two independent queries. Each fetched block appears only when its
 * data has arrived, so a slow or failed request never blocks the main answer.
 */
import { useQuery } from "@tanstack/react-query";
import { ArrowRight } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductEligibility } from "#core/api/records/research.ts";
import { EligibilityBadge } from "#features/eligibility/eligibility-badge.tsx";
import { formatDateTime, humanizeLabel } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { ApprovalLinks } from "./approval-links.tsx";

/**
 * Other condition codes fall back to `humanizeLabel`.
 */
const ELIGIBILITY_CONDITION_LABELS: Partial<Record<string, string>> = { new_new: "New" };

/**
 * "verified" means that a loss of access was observed, hence the failing tone. "none_observed" is
 * neutral rather than a pass, since changes between checks go unseen. Other levels show as
 * unknown.
 */
const REGATING_LEVEL_TONES: Partial<Record<string, Tone>> = { verified: "fail", none_observed: "neutral" };

const REGATING_EXPLANATION =
  "From your own account's recorded eligibility checks only (never Keepa data, never other sellers). It counts only a check that said eligible followed by one that said restricted; quick means within 30 days even at the longest the checks allow. Checks happen when you analyse the product, so a change between them is missed.";

/** Shows whether the account can sell the product, why not, and the results of earlier checks. */
export function EligibilityDetail({ eligibility }: { eligibility: ProductEligibility }) {
  const { asin, status, provenance } = eligibility;
  // A missing condition is treated as `new_new`, so the line reads "Condition: New".
  const condition = eligibility.condition ?? "new_new";
  const reasons = eligibility.reasons ?? [];
  // The empty default stands in while the request is loading or has failed. The list of past
  // checks needs at least two entries, so a single check, which would have nothing to compare
  // with, stays hidden.
  const { data: checks = [] } = useQuery({
    queryKey: qk.eligibilityHistory(asin),
    queryFn: () => endpoints.eligibilityHistory(asin),
  });
  // Has no default: `regating` stays undefined until data arrives, and the whole history block is
  // left out until then.
  const { data: regating } = useQuery({
    queryKey: qk.regatingHistory(asin),
    queryFn: () => endpoints.regatingHistory(asin),
  });

  // The link to approval tracking depends on the status, not on the reasons, so it appears for
  // restricted and unknown products alike. Each reason carries its own approval links, and a
  // reason without links passes an empty list.
  return (
    <>
      <p className="text-ink-3 text-label">
        Condition: {ELIGIBILITY_CONDITION_LABELS[condition] ?? humanizeLabel(condition)} · checked{" "}
        {formatDateTime(provenance.as_of) ?? "at an unknown time"}
      </p>
      {reasons.length === 0 ? (
        <p>No restrictions reported for your account.</p>
      ) : (
        <ul className="grid gap-3">
          {reasons.map(({ code, message, approval_links: links }) => (
            <li key={`${code} ${message}`} className="grid gap-1.5">
              <p className="text-ink">
                {message} <span className="ml-1 text-ink-3 text-meta">{code}</span>
              </p>
              <ApprovalLinks links={(links ?? []).map((href) => ({ href, label: "Request approval" }))} />
            </li>
          ))}
        </ul>
      )}
      {status !== "eligible" && (
        <Button asChild variant="link" className="w-fit">
          <Link href="/ungating">
            Track an approval for this product
            <ArrowRight aria-hidden="true" />
          </Link>
        </Button>
      )}
      {regating && (
        <div>
          <p>
            <ExplainText why={REGATING_EXPLANATION}>Re-gating history</ExplainText>:{" "}
            <StatusText tone={REGATING_LEVEL_TONES[regating.level] ?? "unknown"}>{regating.label}</StatusText>
          </p>
          <p className="text-ink-3 text-label">{regating.summary}</p>
        </div>
      )}
      {checks.length > 1 && (
        <Disclosure summary={`Past checks (${checks.length})`} className="max-w-xl">
          <ul className="-mt-2">
            {checks.map((check) => (
              <li
                key={`${check.checked_at} ${check.source}`}
                className="grid grid-cols-[5.5rem_1fr_auto] items-baseline gap-x-3 border-rule border-t py-1.5"
              >
                <EligibilityBadge status={check.status} className="text-copy" />
                <span>{formatDateTime(check.checked_at)}</span>
                <span className="text-ink-3 text-label">{check.source}</span>
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </>
  );
}
