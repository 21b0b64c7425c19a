/*
 * Applies one action to a set of leads and reports the outcome. The leads are split by plane, the
 * replies are added up into two counts, and `bulkResultMessage` turns those into the success text.
 */
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type { LeadBulkAction, PlaneLead } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCount } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

interface BulkUpdate {
  leads: readonly PlaneLead[];
  action: LeadBulkAction;
}

/**
 * With 5 requested and 3 updated, the note says "(2 no longer in this list)". `delete` is tested
 * first, by value, because a stage change also carries `delete: false`.
 */
export function bulkResultMessage(action: LeadBulkAction, updated: number, requested: number): string {
  const count = formatCount(updated, "lead");
  const missingNote = requested > updated ? ` (${requested - updated} no longer in this list)` : "";
  if (action.delete) return `Deleted ${count}${missingNote}`;
  return "status" in action
    ? `Moved ${count} to ${LEAD_STATUS_LABELS[action.status]}${missingNote}`
    : `Updated tags on ${count}${missingNote}`;
}

/**
 * Sends one request per plane. If one fails, this still waits for the other, so that the refetched lists are up to
 * date.
 */
async function sendBulkUpdate({ leads, action }: BulkUpdate) {
  const requests = [...Map.groupBy(leads, ({ plane }) => plane)].map(([plane, planeLeads]) =>
    endpoints.bulkLeads({ ids: planeLeads.map(({ id }) => id), ...action }, plane),
  );
  // `finally` doesn't change the outcome: after the wait, the first error is still thrown.
  const responses = await Promise.all(requests).finally(() => Promise.allSettled(requests));
  const sumField = (name: "updated" | "requested") => sumBy(responses, (response) => response?.[name] ?? 0);
  // If the replies add up to 0 requested, the number of leads passed in is used instead.
  return { updated: sumField("updated"), requested: sumField("requested") || leads.length };
}

export const useBulkLeadUpdate = ({ waitsForRefresh = false } = {}) =>
  useWrite({
    send: sendBulkUpdate,
    invalidates: affectedBy.lead,
    awaitsRefetch: waitsForRefresh,
    successMessage: ({ updated, requested }, { action }) => bulkResultMessage(action, updated, requested),
    errorMessage: "Couldn't update the leads",
  });
