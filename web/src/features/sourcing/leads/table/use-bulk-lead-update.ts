import { after, endpoints } from "#core/api/endpoints.ts";
import type { LeadBulkAction, PlaneLead } from "#core/api/records/sourcing.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { countOf } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";

interface BulkUpdate {
  leads: readonly PlaneLead[];
  action: LeadBulkAction;
}

export function bulkResultMessage(action: LeadBulkAction, updated: number, requested: number): string {
  const count = countOf(updated, "lead");
  const tail = requested > updated ? ` (${requested - updated} no longer in this list)` : "";
  if (action.delete) return `Deleted ${count}${tail}`;
  return "status" in action
    ? `Moved ${count} to ${LEAD_STATUS_LABELS[action.status]}${tail}`
    : `Updated tags on ${count}${tail}`;
}

/**
 * Sends one request per plane. If one fails, this still waits for the other, so that the refetched lists are up to
 * date.
 */
async function send({ leads, action }: BulkUpdate) {
  const requests = [...Map.groupBy(leads, ({ plane }) => plane)].map(([plane, own]) =>
    endpoints.bulkLeads({ ids: own.map(({ id }) => id), ...action }, plane),
  );
  const answers = await Promise.all(requests).finally(() => Promise.allSettled(requests));
  const sum = (name: "updated" | "requested") => sumOf(answers, (answer) => answer?.[name] ?? 0);
  return { updated: sum("updated"), requested: sum("requested") || leads.length };
}

export const useBulkLeadUpdate = ({ waitsForRefresh = false } = {}) =>
  useWrite({
    send,
    refreshes: after.lead,
    waitsForRefresh,
    says: ({ updated, requested }, { action }) => bulkResultMessage(action, updated, requested),
    fails: "Couldn't update the leads",
  });
