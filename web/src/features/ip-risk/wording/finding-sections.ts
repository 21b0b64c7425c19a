/*
 * Builds the display rows for an assessment's findings. Each finding that is present is joined
 * with its fixed title and help text and with a tone derived from its level, and the rows come out
 * in a set order whatever the order of the input.
 */
import type { IpRiskAssessment, IpRiskFindingKey } from "#core/api/records/ip-risk.ts";
import type { Tone } from "#ui/display/tone.tsx";

/**
 * This list also decides what is shown: a finding whose key isn't in it produces no row.
 */
const FINDING_ORDER: readonly IpRiskFindingKey[] = [
  "ip_evidence",
  "seller_exit",
  "rapid_churn",
  "regating",
  "data_confidence",
];

const IP_RISK_FINDING_TEXTS: Record<IpRiskFindingKey, { title: string; help: string }> = {
  ip_evidence: {
    title: "IP complaint evidence",
    help: "Keepa doesn't record IP complaints. Only a complaint-specific source could verify one, and none is available, so this never says a complaint happened: it lists unverified signals or says none were found.",
  },
  seller_exit: {
    title: "Seller-exit anomaly",
    help: "Measured drops in Keepa's third-party seller count: how many sellers, how fast (bounded by when Keepa looked), how long it lasted and how unusual it is for this listing. Keepa can't show the cause.",
  },
  rapid_churn: {
    title: "Rapid seller turnover",
    help: "The seller count rising by one or two and falling straight back within minutes, on separate occasions. Repeats are worth investigating; one occurrence is ordinary. It never shows that a seller was removed or re-gated.",
  },
  regating: {
    title: "Re-gating history",
    help: "Re-gating needs real eligibility records. Keepa has none, so it is unknown here; your own account's history is on the product's eligibility panel.",
  },
  data_confidence: {
    title: "Data confidence",
    help: "How complete and fresh Keepa's observations are (coverage, how often it read the listing, stale or inconsistent readings). It is not how likely an IP complaint is.",
  },
};

/** Levels that aren't listed here are neutral. */
const IP_RISK_FINDING_TONES: Record<IpRiskFindingKey, Partial<Record<string, Tone>>> = {
  ip_evidence: { confirmed: "fail", unverified: "warn", insufficient_data: "unknown" },
  seller_exit: { strong: "warn", moderate: "warn", none: "pass", insufficient_data: "unknown" },
  rapid_churn: { repeated: "warn", not_measurable: "unknown" },
  regating: { verified: "fail", unknown: "unknown" },
  data_confidence: { low: "unknown" },
};

/**
 * Returning an empty array from flatMap drops a missing finding, while a returned object becomes
 * one row.
 */
export const ipRiskFindingSections = ({ findings }: Pick<IpRiskAssessment, "findings">) =>
  FINDING_ORDER.flatMap((key) => {
    const finding = findings?.[key];
    if (!finding) return [];
    // The level is looked up within its own finding, since the same word can differ between
    // findings: "unknown" has a tone under regating but is neutral under seller_exit.
    const tone = IP_RISK_FINDING_TONES[key][finding.level] ?? "neutral";
    // Later spreads win, so the fixed texts replace any field of the same name in the finding.
    // Details default to an empty list, so callers can loop over them without a check.
    return { ...finding, ...IP_RISK_FINDING_TEXTS[key], key, details: finding.details ?? [], tone };
  });
