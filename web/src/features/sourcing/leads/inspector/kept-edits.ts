/** A lead's edits on this computer, from the moment they are sent until the service is known to have them. */
import { toast } from "sonner";
import { z } from "zod";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { createStore } from "#core/session/store.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { isSame, keepListEdits } from "#ui/form/values.ts";
import { tagKey } from "../../tags/tag-names.ts";
import { type LeadRef, leadKey } from "../lead.ts";
import {
  differingFields,
  LEAD_FIELDS,
  LEAD_FORM_SCHEMA,
  type LeadField,
  type LeadFormValues,
  leadFormDefaults,
  meaningOf,
} from "./lead-form-values.ts";

const KEPT = z.object({
  id: z.string(),
  plane: z.enum(["amazon", "keepa"]),
  typed: LEAD_FORM_SCHEMA.partial(),
  /** What the edits may replace: the values they began from, and their own earlier ones. */
  replaces: z.array(z.string()),
  tagsBefore: z.array(z.string()),
});

/** One toast stands for all edits that wait for the service. */
export const WAITING_TOAST = { id: "lead-edits-waiting" };

/** The lead whose form is in sight. That form sends its edits itself. */
export const leadInForm = createStore<string | null>(null);

export const keptUnder = (unsent: Unsent | null, key: string) => KEPT.safeParse(unsent?.get(key)).data;

const markOf = (values: LeadFormValues, name: LeadField) => JSON.stringify([name, meaningOf(values, name)]);

/** The fields must be valid. */
export function storeEdits(unsent: Unsent, lead: PlaneLead, values: LeadFormValues, fields: LeadField[]) {
  if (fields.length === 0) return;
  const stored = leadFormDefaults(lead);
  const earlier = keptUnder(unsent, leadKey(lead));
  const marks = fields.flatMap((name) => [
    ...(earlier && name in earlier.typed ? [] : [markOf(stored, name)]),
    markOf(values, name),
  ]);
  unsent.set(leadKey(lead), {
    id: lead.id,
    plane: lead.plane,
    typed: { ...earlier?.typed, ...Object.fromEntries(fields.map((name) => [name, values[name]])) },
    replaces: [...new Set([...(earlier?.replaces ?? []), ...marks])],
    tagsBefore: fields.includes("tags") ? stored.tags : (earlier?.tagsBefore ?? []),
  });
}

/** For values that the service has taken or refused. A field that was edited again stays. */
export function dropEdits(unsent: Unsent, lead: LeadRef, values: Partial<LeadFormValues>) {
  const kept = keptUnder(unsent, leadKey(lead));
  const left = LEAD_FIELDS.flatMap((name) => {
    const typed = kept?.typed[name];
    const isDone = isSame(typed, LEAD_FORM_SCHEMA.shape[name].safeParse(values[name]).data);
    return typed === undefined || isDone ? [] : [[name, typed]];
  });
  unsent.set(leadKey(lead), left.length > 0 ? { ...kept, typed: Object.fromEntries(left) } : null);
  if (unsent.ids().length === 0) toast.dismiss(WAITING_TOAST.id);
}

/** The kept notes, if somebody else has written newer ones since they were begun. */
export function overtakenNotes(unsent: Unsent | null, lead: PlaneLead): string | undefined {
  const kept = keptUnder(unsent, leadKey(lead));
  return kept?.replaces.includes(markOf(leadFormDefaults(lead), "notes")) ? undefined : kept?.typed.notes;
}

/** The lead with its kept edits, and the fields they change. What somebody else has written since stays. */
export function withKeptEdits(unsent: Unsent | null, lead: PlaneLead) {
  const stored = leadFormDefaults(lead);
  const kept = keptUnder(unsent, leadKey(lead));
  if (!kept) return { values: stored, fields: [] };
  const { typed, replaces, tagsBefore } = kept;
  const due = LEAD_FIELDS.filter((name) => name in typed && replaces.includes(markOf(stored, name)));
  const values: LeadFormValues = {
    ...stored,
    ...Object.fromEntries(due.map((name) => [name, typed[name]])),
    tags: typed.tags ? keepListEdits(typed.tags, tagsBefore, stored.tags, tagKey) : stored.tags,
  };
  return { values, fields: differingFields(lead, values) };
}

/** A lead as its form opens: with all kept edits, and the person's notes also where newer ones are to choose from. */
export function withOwnNotes(unsent: Unsent | null, lead: PlaneLead) {
  const { values } = withKeptEdits(unsent, lead);
  values.notes = overtakenNotes(unsent, lead) ?? values.notes;
  return { values, fields: differingFields(lead, values) };
}
