import { toast } from "sonner";
import { after, type DataPlane, endpoints } from "#core/api/endpoints.ts";
import { isOwnWork } from "#core/api/own-saves.ts";
import type { Lead, LeadBulkAction, PlaneLead } from "#core/api/records/sourcing.ts";
import { aboutEntries, inSteps } from "#core/api/write-line.ts";
import { sendLastWrites } from "#core/session/leaving.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { sumOf } from "#ui/arithmetic.ts";
import { isSame } from "#ui/form/values.ts";
import { countOf } from "#ui/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import { truncateMiddle } from "#ui/table/model.ts";
import { stageOf } from "../../lead-stages.ts";
import { giveUp } from "../inspector/kept-edits.ts";
import { leadFormDefaults } from "../inspector/lead-form-values.ts";
import { isGone, leadKey, leadName, onPlane } from "../lead.ts";
import { MOST_LEADS } from "../list/lead-pages.ts";
import { isOwnMove, noteMove } from "../own-moves.ts";

type NextStep = Parameters<Parameters<typeof inSteps>[0]>[0];

interface BulkUpdate {
  /** As they were shown. */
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

const MOST_NAMED = 4;

/** Leads as they stand now. Of many, those that changed last: whatever a colleague has moved is among them. */
async function readNow(leads: readonly PlaneLead[], plane: DataPlane): Promise<Lead[]> {
  const [first, ...others] = leads;
  if (first && others.length === 0) return [await endpoints.lead(first.id, plane)];
  const ids = leads.map(({ id }) => id);
  const latest = () => endpoints.leads({ sort: "-updated_at", limit: MOST_LEADS, offset: 0 }, plane);
  return (await aboutEntries(ids, latest)).items;
}

/** Those that somebody else has moved since they were shown, or changed at all if they are to be deleted. */
async function changedElsewhere({ leads, action }: BulkUpdate, next: NextStep): Promise<PlaneLead[]> {
  if (!action.delete && !("status" in action)) return [];
  const reads = [...Map.groupBy(leads, ({ plane }) => plane)].map(async ([plane, own]) =>
    (await readNow(own, plane).catch(noneIfGone)).map(onPlane(plane)),
  );
  const now = new Map((await Promise.all(reads)).flat().map((lead) => [leadKey(lead), lead]));
  const isKnown = (lead: PlaneLead, seen: PlaneLead) =>
    action.delete
      ? next(() => isOwnWork(leadFormDefaults(lead), leadFormDefaults(seen), isSame))
      : stageOf(seen) === stageOf(lead) || isOwnMove(lead);
  return leads.flatMap((seen) => {
    const lead = now.get(leadKey(seen));
    return !lead || isKnown(lead, seen) ? [] : [lead];
  });
}

function noneIfGone(error: unknown): Lead[] {
  if (isGone(error)) return [];
  throw error;
}

/** One request for each plane. A failure waits for the other's end, or the lists would be read before it. */
const send = ({ leads, action }: BulkUpdate) =>
  inSteps(async (next) => {
    const stay = await changedElsewhere({ leads, action }, next);
    const due = leads.filter((lead) => !stay.some((other) => leadKey(other) === leadKey(lead)));
    if ("status" in action) noteMove(due, action.status);
    const requests = [...Map.groupBy(due, ({ plane }) => plane)].map(([plane, own]) =>
      next(() => endpoints.bulkLeads({ ids: own.map(({ id }) => id), ...action }, plane)),
    );
    const answers = await Promise.all(requests).finally(() => Promise.allSettled(requests));
    const sum = (name: "updated" | "requested") => sumOf(answers, (answer) => answer?.[name] ?? 0);
    return { updated: sum("updated"), requested: sum("requested") || due.length, stay };
  });

function tellStaying(leads: readonly PlaneLead[], { action }: BulkUpdate): void {
  if (leads.length === 0) return;
  const lines = leads.slice(0, MOST_NAMED).map((lead) => {
    const [name, stage] = [truncateMiddle(leadName(lead), 60), LEAD_STATUS_LABELS[stageOf(lead)]];
    return action.delete ? `${name} (${stage}).` : `${name} is ${stage} now.`;
  });
  const more = leads.length > MOST_NAMED ? [`And ${leads.length - MOST_NAMED} more.`] : [];
  const count = countOf(leads.length, "lead");
  toast.warning(
    action.delete
      ? `Not deleted: somebody else has changed ${count} meanwhile`
      : `Not moved: ${count} got another stage elsewhere meanwhile`,
    { description: [...lines, ...more].join(" ") },
  );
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
    says: ({ updated, requested }, { action }) =>
      requested > 0 ? bulkResultMessage(action, updated, requested) : undefined,
    onSuccess: ({ stay }, update) => tellStaying(stay, update),
    fails: "Couldn't update the leads",
  });
}
