import type { Lead, LeadListPage } from "#core/api/records/sourcing.ts";
import { stageOf } from "#features/sourcing/lead-stages.ts";
import { meanOf, sum, sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { LEAD_STATUSES, type LeadStatus } from "#ui/product/lead-status.ts";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";

/** Most urgent first. */
const TO_ACT_ON: LeadStatus[] = ["approved", "needs_approval", "researching"];
const OPEN_LEAD_STATUSES: LeadStatus[] = [...TO_ACT_ON, "discovered"];

const nextLeadsToAct = (leads: readonly Lead[]) =>
  TO_ACT_ON.flatMap((status) =>
    sortMissingLast(
      leads.filter((lead) => stageOf(lead) === status),
      (lead) => toNumberOrNull(lead.profit),
      "desc",
    ),
  ).slice(0, 3);

export type HomePipeline = ReturnType<typeof pipelineOf>;

/** The stage counts include all leads. ROI and costs are only known for the leads in this response. */
export function pipelineOf({ items: leads, stage_counts }: Pick<LeadListPage, "items" | "stage_counts">) {
  const stages = Map.groupBy(leads, stageOf);
  const inStage = (status: LeadStatus) => stages.get(status) ?? [];
  const countOf = (status: LeadStatus) =>
    stage_counts ? (toNumberOrNull(stage_counts[status]) ?? 0) : inStage(status).length;
  const rois = OPEN_LEAD_STATUSES.flatMap(inStage).flatMap((lead) => toNumberOrNull(lead.roi_pct) ?? []);
  const approved = inStage("approved");
  const costs = approved.flatMap((lead) => toNumberOrNull(lead.acquisition_cost) ?? []);
  return {
    counts: LEAD_STATUSES.map((status) => ({ status, n: countOf(status) })),
    ready: countOf("approved"),
    approval: countOf("needs_approval"),
    open: sumOf(OPEN_LEAD_STATUSES, countOf),
    withRoi: rois.length,
    avgRoi: rois.length > 0 ? meanOf(rois) : null,
    /**
     * The total cost of buying one unit of each approved lead in the response. Null if any of these leads has no cost.
     */
    readyCost: approved.length > 0 && costs.length === approved.length ? sum(costs) : null,
    readyHere: approved.length,
    next: nextLeadsToAct(leads),
  };
}
