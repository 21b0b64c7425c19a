/** A lead's edits on this computer, from the moment they are sent until the service is known to have them. */
import { z } from "zod";
import type { LeadChanges, PlaneLead } from "#core/api/records/sourcing.ts";
import { createStore } from "#core/session/store.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { keepListEdits } from "#ui/form/values.ts";
import { endWaiting } from "#ui/status/failure-toasts.ts";
import { tagKey } from "../../tags/tag-names.ts";
import { type LeadRef, leadKey } from "../lead.ts";
import { isOwnMove } from "../own-moves.ts";
import {
  differingFields,
  LEAD_FIELDS,
  LEAD_FORM_SCHEMA,
  type LeadField,
  type LeadFormValues,
  leadFormDefaults,
  meaningOf,
} from "./lead-form-values.ts";

/** Each stands for a field and what it says, whichever way that is written. */
const marks = z.array(z.string());

const KEPT = z.object({
  id: z.string(),
  plane: z.enum(["amazon", "keepa"]),
  typed: LEAD_FORM_SCHEMA.partial(),
  /** What the edits may replace: the values they began from, and their own earlier ones. */
  replaces: marks,
  tagsBefore: z.array(z.string()),
  /** The fields that somebody else has changed meanwhile. They wait for the person's choice. */
  held: z.array(LEAD_FORM_SCHEMA.keyof()).default([]),
  /** The last save, while it may have arrived without an answer. */
  sent: z
    .object({
      key: z.string(),
      patch: z.custom<LeadChanges>((patch) => typeof patch === "object" && patch !== null),
      /** What its fields said at the service before it, and which edits it holds. */
      over: marks,
      brings: marks,
    })
    .optional(),
});

type Kept = z.infer<typeof KEPT>;
export type LeadSave = NonNullable<Kept["sent"]>;

/** The toast that asks whose edits of a lead shall hold. */
export const choiceToast = (lead: LeadRef) => `lead-edits:${leadKey(lead)}`;

/** The lead whose form is in sight. That form sends its edits itself. */
export const leadInForm = createStore<string | null>(null);

export const keptUnder = (unsent: Unsent, key: string) => KEPT.safeParse(unsent.get(key)).data;

const markOf = (values: Partial<LeadFormValues>, name: LeadField) =>
  JSON.stringify([name, meaningOf(values as LeadFormValues, name)]);

export const marksOf = (values: Partial<LeadFormValues>, fields: readonly LeadField[]) =>
  fields.map((name) => markOf(values, name));

export const typedFields = ({ typed }: Pick<Kept, "typed">) => LEAD_FIELDS.filter((name) => name in typed);

export function keptFields(unsent: Unsent, lead: LeadRef): LeadField[] {
  const kept = keptUnder(unsent, leadKey(lead));
  return kept ? typedFields(kept) : [];
}

export function keep(unsent: Unsent, kept: Kept): void {
  unsent.set(leadKey(kept), typedFields(kept).length > 0 ? kept : null);
  const waits = unsent.ids().some((key) => {
    const other = keptUnder(unsent, key);
    return other && typedFields(other).some((name) => !other.held.includes(name));
  });
  if (!waits) endWaiting("leads");
}

/** The fields must be valid. */
export function storeEdits(unsent: Unsent, lead: PlaneLead, values: LeadFormValues, fields: LeadField[]) {
  if (fields.length === 0) return;
  const stored = leadFormDefaults(lead);
  const earlier = keptUnder(unsent, leadKey(lead));
  const begun = fields.filter((name) => !earlier || !(name in earlier.typed));
  keep(unsent, {
    held: [],
    ...earlier,
    id: lead.id,
    plane: lead.plane,
    typed: { ...earlier?.typed, ...Object.fromEntries(fields.map((name) => [name, values[name]])) },
    replaces: [
      ...new Set([...(earlier?.replaces ?? []), ...marksOf(stored, begun), ...marksOf(values, fields)]),
    ],
    tagsBefore: fields.includes("tags") ? stored.tags : (earlier?.tagsBefore ?? []),
  });
}

/** Forgets the edits that say this, and a save that is over. A field that was edited again stays. */
export function dropEdits(unsent: Unsent, lead: LeadRef, said: readonly string[], save?: LeadSave) {
  const kept = keptUnder(unsent, leadKey(lead));
  if (!kept) return;
  const left = typedFields(kept).filter((name) => !said.includes(markOf(kept.typed, name)));
  keep(unsent, {
    ...kept,
    typed: Object.fromEntries(left.map((name) => [name, kept.typed[name]])),
    held: kept.held.filter((name) => left.includes(name)),
    sent: kept.sent?.key === save?.key ? undefined : kept.sent,
  });
}

/** The edited fields that somebody else has changed since. Tags are merged instead. */
export function overtakenFields(unsent: Unsent, lead: PlaneLead): LeadField[] {
  const kept = keptUnder(unsent, leadKey(lead));
  if (!kept) return [];
  const stored = leadFormDefaults(lead);
  const isOwn = (name: LeadField) =>
    name === "tags" || kept.replaces.includes(markOf(stored, name)) || (name === "status" && isOwnMove(lead));
  return differingFields(lead, { ...stored, ...kept.typed }).filter(
    (name) => kept.held.includes(name) || !isOwn(name),
  );
}

/** Lets the person's edits of these fields replace what the lead says now. */
export function insistOn(unsent: Unsent, lead: PlaneLead, fields: LeadField[]): void {
  const kept = keptUnder(unsent, leadKey(lead));
  const replaces = [...(kept?.replaces ?? []), ...marksOf(leadFormDefaults(lead), fields)];
  if (kept) keep(unsent, { ...kept, replaces, held: kept.held.filter((name) => !fields.includes(name)) });
}

export function giveUp(unsent: Unsent, lead: LeadRef, fields: readonly LeadField[] = LEAD_FIELDS): void {
  const kept = keptUnder(unsent, leadKey(lead));
  const given = keptFields(unsent, lead).filter((name) => fields.includes(name));
  dropEdits(unsent, lead, marksOf(kept?.typed ?? {}, given));
}

/** The lead with its kept edits, and the fields they change. */
export function withKeptEdits(unsent: Unsent, lead: PlaneLead) {
  const stored = leadFormDefaults(lead);
  const kept = keptUnder(unsent, leadKey(lead));
  const tags = kept?.typed.tags
    ? keepListEdits(kept.typed.tags, kept.tagsBefore, stored.tags, tagKey)
    : stored.tags;
  const values: LeadFormValues = { ...stored, ...kept?.typed, tags };
  return { values, fields: differingFields(lead, values) };
}

/** What may go to the service now. */
export function dueFields(unsent: Unsent, lead: PlaneLead): LeadField[] {
  const overtaken = overtakenFields(unsent, lead);
  return withKeptEdits(unsent, lead).fields.filter((name) => !overtaken.includes(name));
}

export const hasDueEdits = (unsent: Unsent, lead: PlaneLead) =>
  Boolean(keptUnder(unsent, leadKey(lead))?.sent) || dueFields(unsent, lead).length > 0;
