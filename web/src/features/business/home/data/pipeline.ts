import type { Lead } from "#core/api/records/sourcing.ts";
import { stageOf } from "#features/sourcing/lead-stages.ts";
import { meanOf, sum } from "#ui/arithmetic.ts";
import { toNumberOrNull } from "#ui/format.ts";
import { LEAD_STATUSES, type LeadStatus } from "#ui/product/lead-status.ts";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";

/** The most pressing first. */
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

export function pipelineOf(leads: readonly Lead[]) {
  const stages = Map.groupBy(leads, stageOf);
  const inStage = (status: LeadStatus) => stages.get(status) ?? [];
  const open = OPEN_LEAD_STATUSES.flatMap(inStage);
  const rois = open.flatMap((lead) => toNumberOrNull(lead.roi_pct) ?? []);
  const ready = inStage("approved");
  const costs = ready.flatMap((lead) => toNumberOrNull(lead.acquisition_cost) ?? []);
  return {
    counts: LEAD_STATUSES.map((status) => ({ status, n: inStage(status).length })),
    ready: ready.length,
    approval: inStage("needs_approval").length,
    open: open.length,
    withRoi: rois.length,
    avgRoi: rois.length > 0 ? meanOf(rois) : null,
    /** For one of each approved lead; unknown as soon as one has no cost. */
    readyCost: ready.length > 0 && costs.length === ready.length ? sum(costs) : null,
    next: nextLeadsToAct(leads),
  };
}
