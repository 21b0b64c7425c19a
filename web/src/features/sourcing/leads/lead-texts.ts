/** Describes a lead's figures, for the table and the inspector. */
import { isRecord } from "#core/api/api-error.ts";
import type { Lead, PlaneLead } from "#core/api/records/sourcing.ts";
import { compareWithMaxCost, UNKNOWN_ELIGIBILITY } from "#features/profit/cautions.ts";
import {
  formatCurrency,
  formatDecimal,
  formatRelativeTime,
  humanizeLabel,
  toNumberOrNull,
} from "#shared/format.ts";

export const NO_SALES_ESTIMATE = "No sales estimate available";

/**
 * A cost of 0 counts as entered; only null and undefined don't.
 */
const hasCost = (lead: Lead) => (lead.acquisition_cost ?? null) !== null;

/** True if nobody offers the product, so the user has to enter a price. */
const needsPrice = ({ sale_price, refreshed_at }: Lead) =>
  (sale_price ?? null) === null && Boolean(refreshed_at);

/**
 * Expects a lead whose profit is already known to be missing, and names the first cause that
 * applies. Stale figures come first, then the missing price, then the missing cost; if none of
 * these is the cause, the fees are what's left.
 */
function explainMissingProfit(lead: PlaneLead): string {
  if (lead.figures_stale) {
    return lead.plane === "keepa"
      ? "Unknown: profit can't be worked out for the new price without Amazon's fees"
      : "Out of date: the price or fulfillment changed. Re-analyze to see the profit";
  }
  if (needsPrice(lead)) return "Unknown: nobody offers it now. Enter a sale price to see the profit";
  return hasCost(lead)
    ? "Unknown: the fees for this product aren't known yet"
    : "Unknown: add what you'd pay to see the profit";
}

/**
 * The restriction is checked before the profit, so a restricted lead gets "caution" even if its
 * profit is 5 or unknown.
 */
export function leadProfitState(lead: PlaneLead): {
  verdict: "up" | "down" | "caution" | "unknown";
  text: string;
} {
  const profit = toNumberOrNull(lead.profit);
  if (lead.eligibility === "restricted")
    return { verdict: "caution", text: "Needs approval before you can sell it" };
  if (profit === null) return { verdict: "unknown", text: explainMissingProfit(lead) };
  // Breaking even counts as a loss: "0.00" becomes 0 and gives "down".
  if (profit <= 0) return { verdict: "down", text: "Loses money at this cost and price" };
  const cost = formatCurrency(lead.acquisition_cost);
  return { verdict: "up", text: cost ? `Profitable at your cost of ${cost}` : "Profitable" };
}

/** Returns the reasons not to buy a lead's product. The product's page shows the same ones. */
export function getLeadCautions(lead: Lead): string[] {
  // For an unprofitable or restricted lead, only the critical flags are returned. For a profitable
  // one, a cost over the maximum comes next and unconfirmed eligibility last.
  const { profit, max_cost, acquisition_cost, eligibility } = lead;
  // This is a newly built array, so the pushes below don't change the lead.
  const cautions = getCriticalWarnings(lead);
  // An unknown profit is treated as 0, so it counts as not profitable.
  const isProfitable = (toNumberOrNull(profit) ?? 0) > 0;
  if (!isProfitable || eligibility === "restricted") return cautions;
  const maxCostComparison = compareWithMaxCost(max_cost, acquisition_cost);
  // There may be no comparison, and then the maximum cost adds no caution.
  if (maxCostComparison && !maxCostComparison.isWithinMaxCost) cautions.push(maxCostComparison.text);
  if (eligibility !== "eligible") cautions.push(UNKNOWN_ELIGIBILITY);
  return cautions;
}

/**
 * Checks the causes in the same order as `explainMissingProfit`, but in words that fit any single
 * figure and not just the profit.
 */
export function leadFigureWhy(lead: Lead): string {
  if (lead.figures_stale) return "Out of date after your edit: re-analyze to refresh";
  if (needsPrice(lead)) return "Enter a sale price to calculate this";
  return hasCost(lead)
    ? "Amazon's fees for this product aren't known yet"
    : "Add what you'd pay for it to calculate this";
}

/**
 * Stale figures win over the age: the lead may have an analysis time, but the figures from it are
 * gone.
 */
export function leadAnalysisAge(lead: Lead): string {
  if (lead.figures_stale) return "Your edit cleared the figures. Re-analyze to fill them in.";
  const age = formatRelativeTime(lead.refreshed_at);
  return age ? `Analyzed ${age}.` : "Not analyzed since you saved it.";
}

/**
 * These weights add up to 100 and are only shown as text. The score itself is read from
 * `opportunity_score`, so changing a number here changes the explanation, not the score.
 */
const OPPORTUNITY_SCORE_PARTS = [
  { key: "profitability", label: "Profitability", weight: 30, basis: "ROI against your minimum ROI" },
  { key: "demand", label: "Demand", weight: 20, basis: "estimated sales per month" },
  {
    key: "competition",
    label: "Competition",
    weight: 13,
    basis: "number of offers, and Amazon on the listing",
  },
  { key: "price_stability", label: "Price stability", weight: 12, basis: "how much the Buy Box price moved" },
  { key: "eligibility", label: "Eligibility", weight: 12, basis: "whether your account can sell it" },
  { key: "match_confidence", label: "Match confidence", weight: 8, basis: "supplier-to-Amazon matches only" },
  { key: "freshness", label: "Freshness", weight: 5, basis: "how recent the data is" },
];

export const formatLeadScore = (lead: Lead) => formatDecimal(lead.opportunity_score, 0);

/**
 * Lists the inputs a lead lacks by looking at its own fields, not at the score. Only ROI, sales
 * and eligibility are checked; the other parts are never reported as missing.
 */
export function explainLeadScore(lead: Lead) {
  const score = formatLeadScore(lead);
  const missing: string[] = [];
  if (toNumberOrNull(lead.roi_pct) === null) missing.push("ROI (enter a cost)");
  if (toNumberOrNull(lead.est_monthly_sales) === null) missing.push("sales estimate");
  // Null and an empty string count as unknown too. "restricted" is a known answer, so it isn't
  // missing.
  if ((lead.eligibility || "unknown") === "unknown") missing.push("eligibility");
  return {
    headline: score
      ? `${score} out of 100: a triage aid, not a sales or profit prediction.`
      : "No score yet: not enough inputs.",
    parts: OPPORTUNITY_SCORE_PARTS.map(({ label, weight, basis }) => `${label} ${weight}%: ${basis}`),
    missing,
  };
}

/**
 * `sortRiskFlags` sorts by `rank` in ascending order, so the lowest rank is the most severe.
 */
const SEVERITIES = {
  critical: { rank: 0, tone: "fail", severityLabel: "Critical" },
  warning: { rank: 1, tone: "warn", severityLabel: "Warning" },
  other: { rank: 2, tone: "neutral", severityLabel: "Note" },
} as const;

export const toTextOrBlank = (value: unknown) => (typeof value === "string" ? value : "");

/**
 * The label comes from the code, or else from the message, or else is "Flag". The message becomes
 * the detail only if there is a code, so `{ message: "Stop" }` gives the label "Stop" and an empty
 * detail instead of the same text twice. The code "ip_risk_reported" is shown as "IP risk
 * reported".
 */
function describeRiskFlag(flag: Record<string, unknown>) {
  const code = toTextOrBlank(flag.code);
  const message = toTextOrBlank(flag.message);
  let severity: keyof typeof SEVERITIES = "other";
  // A missing or unfamiliar severity keeps "other", which is shown as a note and sorted last.
  if (flag.severity === "critical" || flag.severity === "warning") severity = flag.severity;
  return {
    ...SEVERITIES[severity],
    severity,
    code,
    label: humanizeLabel(code).replace(/^Ip\b/, "IP") || message || "Flag",
    detail: code && message,
  };
}

/** Returns the flags with their display text, most severe first. */
export const sortRiskFlags = (flags: readonly unknown[] | null | undefined) =>
  (flags ?? [])
    .map((flag) => (typeof flag === "string" ? { code: flag } : flag))
    .filter(isRecord)
    .map(describeRiskFlag)
    .sort((a, b) => a.rank - b.rank);

/** Returns the labels of a lead's critical risks. Leaves out losses, because the figures already show them in red. */
export const getCriticalWarnings = ({ risk_flags }: Lead) =>
  sortRiskFlags(risk_flags)
    .filter(({ code, severity }) => severity === "critical" && code !== "negative_profit")
    .map(({ label }) => label);

/** Converts a stored URL to HTTPS. Returns null if the URL isn't valid. */
export function supplierHref(text: string | null | undefined): string | null {
  const address = text?.trim().replace(/^http:/i, "https:") ?? "";
  const hasProtocol = /^[a-z][a-z\d+.-]*:/i.test(address);
  const url = URL.parse(hasProtocol ? address : `https://${address}`);
  // `URL.parse` returns null for invalid input instead of throwing. The dot in the host name rules
  // out single words such as "localhost".
  return url?.protocol === "https:" && url.hostname.includes(".") ? url.href : null;
}
