import { newIdempotencyKey } from "#core/api/idempotency.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { mayPass } from "#core/session/recovery.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { leadKey } from "../lead.ts";
import { noteMove } from "../own-moves.ts";
import {
  dropEdits,
  dueFields,
  keep,
  keptUnder,
  type LeadSave,
  marksOf,
  overtakenFields,
  typedFields,
  withKeptEdits,
} from "./kept-edits.ts";
import { checkLeadPatch, LEAD_FIELDS, type LeadField, leadFormDefaults } from "./lead-form-values.ts";

/** Puts together the next save of a lead, and keeps it with the edits. */
function prepareSave(unsent: Unsent, lead: PlaneLead, fields: LeadField[]): LeadSave | undefined {
  const kept = keptUnder(unsent, leadKey(lead));
  if (!kept || fields.length === 0) return undefined;
  const sent: LeadSave = {
    key: newIdempotencyKey(),
    patch: checkLeadPatch(withKeptEdits(unsent, lead).values, fields).patch,
    over: marksOf(leadFormDefaults(lead), fields),
    brings: marksOf(kept.typed, fields),
  };
  keep(unsent, { ...kept, sent });
  return sent;
}

/** Both answer false in a workspace that was left. */
export interface LeadService {
  read(): Promise<PlaneLead | false>;
  save(save: Pick<LeadSave, "patch" | "key">): Promise<PlaneLead | false>;
}

/**
 * Sends a lead's edits onto the lead as it stands now. What somebody else has changed since waits for a choice.
 * Answers false in a workspace that was left.
 */
export async function sendEdits(
  unsent: Unsent,
  lead: PlaneLead,
  { read, save }: LeadService,
): Promise<boolean> {
  async function carryOut(sent: LeadSave): Promise<boolean> {
    if (sent.patch.status) noteMove([lead], sent.patch.status);
    try {
      if (!(await save(sent))) return false;
    } catch (error) {
      if (!mayPass(error)) dropEdits(unsent, lead, sent.brings, sent);
      throw error;
    }
    // From now on, what stood there before would be a colleague's.
    const kept = keptUnder(unsent, leadKey(lead));
    if (kept) keep(unsent, { ...kept, replaces: kept.replaces.filter((mark) => !sent.over.includes(mark)) });
    dropEdits(unsent, lead, sent.brings, sent);
    return true;
  }

  let now: PlaneLead | false = lead;
  const lost = keptUnder(unsent, leadKey(lead))?.sent;
  const stored = marksOf(leadFormDefaults(lead), LEAD_FIELDS);
  // It goes first and unchanged: if it has arrived, that changes nothing, whatever was made of the lead since.
  if (lost?.over.every((mark) => stored.includes(mark))) {
    if (!(await carryOut(lost))) return false;
    // The answer tells how things stood when it first arrived.
    now = await read();
    if (!now) return false;
  }
  const kept = keptUnder(unsent, leadKey(lead));
  if (!kept) return true;
  const [due, held] = [dueFields(unsent, now), overtakenFields(unsent, now)];
  keep(unsent, { ...kept, held });
  // The others say what is stored by now.
  const arrived = typedFields(kept).filter((name) => !due.includes(name) && !held.includes(name));
  dropEdits(unsent, lead, marksOf(kept.typed, arrived), lost);
  const next = prepareSave(unsent, now, due);
  return !next || carryOut(next);
}
