/*
 * Names the lead statuses and takes their order from the label record, so moving a label also
 * moves its stage in `LEAD_STATUSES`.
 */
import type { LeadStatus } from "#core/api/records/sourcing.ts";

export const LEAD_STATUS_LABELS: Record<LeadStatus, string> = {
  discovered: "Discovered",
  researching: "Researching",
  needs_approval: "Needs approval",
  approved: "Approved",
  purchased: "Purchased",
  sent_to_fba: "Sent to FBA",
  selling: "Selling",
  rejected: "Rejected",
};

/** The stages of the lead pipeline, in order. */
export const LEAD_STATUSES = Object.keys(LEAD_STATUS_LABELS) as LeadStatus[];
