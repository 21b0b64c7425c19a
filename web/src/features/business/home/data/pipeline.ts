import type { Lead, LeadListPage, LeadStatus } from "#core/api/records/sourcing.ts";
import { getStage } from "#features/sourcing/lead-stages.ts";
import { LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { getMean, sum, sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";

/** Most urgent first. */
const ACTIONABLE_STATUSES: LeadStatus[] = ["approved", "needs_approval", "researching"];
const OPEN_LEAD_STATUSES: LeadStatus[] = [...ACTIONABLE_STATUSES, "discovered"];

const nextLeadsToAct = (leads: readonly Lead[]) =>
  ACTIONABLE_STATUSES.flatMap((status) =>
    sortMissingLast(
      leads.filter((lead) => getStage(lead) === status),
      (lead) => toNumberOrNull(lead.profit),
      "desc",
    ),
  ).slice(0, 3);

/**
 * Returns the total cost of buying one unit of each lead. Null if there are no leads, or if any of them has no cost.
 */
function getTotalCost(leads: readonly Lead[]): number | null {
  const costs = leads.map((lead) => toNumberOrNull(lead.acquisition_cost));
  return costs.length > 0 && costs.every((cost) => cost !== null) ? sum(costs) : null;
}

export type HomePipeline = ReturnType<typeof summarizePipeline>;

/** The stage counts include all leads. ROI and costs are only known for the leads in this response. */
export function summarizePipeline({
  items: leads,
  stage_counts,
}: Pick<LeadListPage, "items" | "stage_counts">) {
  const stages = Map.groupBy(leads, getStage);
  const getStageLeads = (status: LeadStatus) => stages.get(status) ?? [];
  const countStage = (status: LeadStatus) =>
    stage_counts ? (toNumberOrNull(stage_counts[status]) ?? 0) : getStageLeads(status).length;
  const rois = OPEN_LEAD_STATUSES.flatMap(getStageLeads)
    .map((lead) => toNumberOrNull(lead.roi_pct))
    .filter((roi) => roi !== null);
  const approvedLeads = getStageLeads("approved");
  return {
    stageCounts: LEAD_STATUSES.map((status) => ({ status, count: countStage(status) })),
    /** The number of approved leads. */
    ready: countStage("approved"),
    /** The number of leads that need approval. */
    approval: countStage("needs_approval"),
    /** The number of leads that aren't bought or rejected yet. */
    open: sumBy(OPEN_LEAD_STATUSES, countStage),
    /** The number of open leads with a known ROI. */
    withRoi: rois.length,
    avgRoi: rois.length > 0 ? getMean(rois) : null,
    /** Only includes the approved leads in this response. */
    readyCost: getTotalCost(approvedLeads),
    loadedReadyCount: approvedLeads.length,
    next: nextLeadsToAct(leads),
  };
}
