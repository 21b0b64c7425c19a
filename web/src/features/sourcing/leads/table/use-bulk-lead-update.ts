import { after, endpoints } from "#core/api/endpoints.ts";
import type { LeadBulkAction, PlaneLead } from "#core/api/records/sourcing.ts";
import { sendLastWrites } from "#core/session/leaving.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { sumOf } from "#ui/arithmetic.ts";
import { countOf } from "#ui/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import { giveUp } from "../inspector/kept-edits.ts";
import { noteMove } from "../own-moves.ts";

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

/** One request for each plane. A failure waits for the other's end, or the lists would be read before it. */
async function send({ leads, action }: BulkUpdate) {
  if ("status" in action) noteMove(leads, action.status);
  const requests = [...Map.groupBy(leads, ({ plane }) => plane)].map(([plane, own]) =>
    endpoints.bulkLeads({ ids: own.map(({ id }) => id), ...action }, plane),
  );
  const answers = await Promise.all(requests).finally(() => Promise.allSettled(requests));
  const sum = (name: "updated" | "requested") => sumOf(answers, (answer) => answer?.[name] ?? 0);
  return { updated: sum("updated"), requested: sum("requested") || leads.length };
}

export function useBulkLeadUpdate({ waitsForRefresh = false } = {}) {
  const unsent = useUnsent("leads");
  return useWrite({
    send(update: BulkUpdate) {
      // The last choice stays: an earlier one from the details that still waits isn't sent any more.
      if (unsent && "status" in update.action) {
        sendLastWrites();
        for (const lead of update.leads) giveUp(unsent, lead, ["status"]);
      }
      return send(update);
    },
    refreshes: after.lead,
    waitsForRefresh,
    says: ({ updated, requested }, { action }) => bulkResultMessage(action, updated, requested),
    fails: "Couldn't update the leads",
  });
}
