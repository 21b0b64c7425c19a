/*
 * Holds what the home tiles share to show a lead: the colour of each stage, the links to all leads
 * and to research, and the cells for a lead's stage and profit. A lead's stage comes from
 * getStage, which picks both the dot's colour and its label, so the two agree.
 */
import type { Lead, LeadStatus } from "#core/api/records/sourcing.ts";
import { getStage } from "#features/sourcing/lead-stages.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { formatCurrency } from "#shared/format.ts";
import { ArrowLink } from "../../parts/arrow-link.tsx";
import { getProfitColor, HomeSwatch } from "../tile-kit.tsx";

/**
 * The Record type requires a colour for each LeadStatus, so a status added later fails to compile
 * until it has one here.
 */
export const LEAD_STATUS_COLORS: Record<LeadStatus, string> = {
  discovered: "bg-ink-3/60",
  researching: "bg-accent",
  needs_approval: "bg-warning",
  approved: "bg-info",
  purchased: "bg-ink-2",
  sent_to_fba: "bg-positive/50",
  selling: "bg-positive",
  rejected: "bg-negative",
};

export const ALL_LEADS_LINK = { href: "/leads", label: "All leads" };

export const RESEARCH_LINK = (
  <ArrowLink href="/research" className="-ml-2">
    Research a product
  </ArrowLink>
);

export const LeadStatusDot = ({ lead }: { lead: Lead }) => (
  <>
    <HomeSwatch color={`mr-1.5 ${LEAD_STATUS_COLORS[getStage(lead)]}`} />
    {LEAD_STATUS_LABELS[getStage(lead)]}
  </>
);

export const UnknownLabel = ({ reason }: { reason: string }) => (
  <span title={reason} className="text-ink-3">
    Unknown
  </span>
);

export function LeadPriceCell({ value }: { value: Lead["profit"] }) {
  const text = formatCurrency(value);
  // The text is tested, not the value, so a profit of 0 counts as known as long as it formats to
  // some text.
  if (!text) return <UnknownLabel reason="No sale price or buy cost saved for this lead" />;
  return <span className={`font-medium ${getProfitColor(Number(value))}`}>{text}</span>;
}
