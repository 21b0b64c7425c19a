import type { Lead, LeadListPage } from "#core/api/records/sourcing.ts";
import { getStage } from "#features/sourcing/lead-stages.ts";
import { getMean, sum, sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { LEAD_STATUSES, type LeadStatus } from "#ui/product/lead-status.ts";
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
  const rois = OPEN_LEAD_STATUSES.flatMap(getStageLeads).flatMap(
    (lead) => toNumberOrNull(lead.roi_pct) ?? [],
  );
  const approvedLeads = getStageLeads("approved");
  const approvedCosts = approvedLeads.flatMap((lead) => toNumberOrNull(lead.acquisition_cost) ?? []);
  return {
    stageCounts: LEAD_STATUSES.map((status) => ({ status, count: countStage(status) })),
    ready: countStage("approved"),
    approval: countStage("needs_approval"),
    open: sumBy(OPEN_LEAD_STATUSES, countStage),
    withRoi: rois.length,
    avgRoi: rois.length > 0 ? getMean(rois) : null,
    /**
     * The total cost of buying one unit of each approved lead in the response. Null if any of these leads has no cost.
     */
    readyCost:
      approvedLeads.length > 0 && approvedCosts.length === approvedLeads.length ? sum(approvedCosts) : null,
    loadedReadyCount: approvedLeads.length,
    next: nextLeadsToAct(leads),
  };
}
