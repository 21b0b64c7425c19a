/*
 * Arranges the lead statuses for the pipeline: groups, tones and select options, with helpers that
 * find a lead's stage and count leads. A lead without a status counts as `discovered`, a rule that
 * `getStage` holds for the other helpers.
 */
import type { LeadStatus } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import type { Tone } from "#ui/display/tone.tsx";

export type StageCounts = Record<LeadStatus, number>;

interface PipelineGroup {
  key: string;
  label: string;
  stages: readonly LeadStatus[];
  /** Shows muted counts, and no total for the group. */
  quiet?: boolean;
}

/**
 * Each status is in exactly one group, so no lead is counted twice. The type doesn't enforce this,
 * whereas the tones below must have an entry for each status.
 */
export const LEAD_PIPELINE_GROUPS: readonly PipelineGroup[] = [
  { key: "finding", label: "Finding", stages: ["discovered", "researching", "needs_approval"] },
  { key: "buying", label: "Buying", stages: ["approved", "purchased"] },
  { key: "selling", label: "Selling", stages: ["sent_to_fba", "selling"] },
  { key: "closed", label: "Closed", stages: ["rejected"], quiet: true },
];

export const LEAD_STAGE_TONES: Record<LeadStatus, Tone> = {
  discovered: "neutral",
  researching: "neutral",
  needs_approval: "warn",
  approved: "neutral",
  purchased: "neutral",
  sent_to_fba: "neutral",
  selling: "pass",
  rejected: "fail",
};

export const LEAD_STAGE_OPTIONS = LEAD_STATUSES.map((value) => ({ value, label: LEAD_STATUS_LABELS[value] }));

const STAGES_BEFORE_PURCHASE: readonly LeadStatus[] = [
  "discovered",
  "researching",
  "needs_approval",
  "approved",
];

/**
 * False for a rejected lead, even if it was never purchased.
 */
export const isBeforePurchase = (lead: { status?: LeadStatus | null }) =>
  STAGES_BEFORE_PURCHASE.includes(getStage(lead));

/** Returns the value if it's a stage, or else null. */
export const toStage = (value: unknown): LeadStatus | null => findKnownValue(LEAD_STATUSES, value) ?? null;

export const getStage = (lead: { status?: LeadStatus | null }): LeadStatus => lead.status ?? "discovered";

/**
 * Counts all leads if `stages` is left out. With 2 approved and 3 purchased, the stages of the
 * buying group give 5.
 */
export const countLeads = (counts: StageCounts, stages: readonly LeadStatus[] = LEAD_STATUSES) =>
  sumBy(stages, (stage) => counts[stage]);
