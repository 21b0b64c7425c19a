/**
 * Defines the lead statuses and their labels; keep the keys in pipeline order, because
 * `LEAD_STATUSES` takes its order from them.
 */
export const LEAD_STATUS_LABELS = {
  discovered: "Discovered",
  researching: "Researching",
  needs_approval: "Needs approval",
  approved: "Approved",
  purchased: "Purchased",
  sent_to_fba: "Sent to FBA",
  selling: "Selling",
  rejected: "Rejected",
};

export type LeadStatus = keyof typeof LEAD_STATUS_LABELS;

/** The stages of the lead pipeline, in order. */
export const LEAD_STATUSES = Object.keys(LEAD_STATUS_LABELS) as LeadStatus[];
