import type { Lead } from "#core/api/records/sourcing.ts";
import { toNumberOrNull } from "#ui/format.ts";
import { LEAD_STATUSES, type LeadStatus } from "#ui/lead-status.ts";
import { ranked } from "../../parts/row-order.ts";

/** The most pressing first. */
const TO_ACT_ON: LeadStatus[] = ["approved", "needs_approval", "researching"];
const OPEN_LEAD_STATUSES: LeadStatus[] = [...TO_ACT_ON, "discovered"];

export const statusOf = (lead: Lead): LeadStatus => lead.status ?? "discovered";

const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0);

const nextLeadsToAct = (leads: readonly Lead[]) =>
  TO_ACT_ON.flatMap((status) =>
    ranked(
      leads.filter((lead) => statusOf(lead) === status),
      (lead) => toNumberOrNull(lead.profit),
      "desc",
    ),
  ).slice(0, 3);

export type HomePipeline = ReturnType<typeof pipelineOf>;

export function pipelineOf(leads: readonly Lead[]) {
  const stages = Map.groupBy(leads, statusOf);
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
    avgRoi: rois.length > 0 ? sumOf(rois) / rois.length : null,
    /** For one of each approved lead; unknown as soon as one has no cost. */
    readyCost: ready.length > 0 && costs.length === ready.length ? sumOf(costs) : null,
    next: nextLeadsToAct(leads),
  };
}
