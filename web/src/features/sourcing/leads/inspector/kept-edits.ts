/** Stores a lead's edits on this computer until the service has saved them, even across restarts. */
import type { QueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { z } from "zod";
import { isAbort, stopUnless } from "#core/api/api-error.ts";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import { readThenWrite } from "#core/api/save-queue.ts";
import { mayPass } from "#core/page/recovery.ts";
import { rememberSession } from "#core/session/session-store.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { isSame, keepListEdits } from "#ui/form/values.ts";
import { refresh, storeAnswer } from "#ui/hooks/use-write.ts";
import { endWaiting, failureText, tellFailure, tellWaiting } from "#ui/status/failure-toasts.ts";
import { tagKey } from "../../tags/tag-names.ts";
import { type LeadRef, leadKey, onPlane } from "../lead.ts";
import {
  LEAD_FIELDS,
  LEAD_FORM_SCHEMA,
  type LeadFormValues,
  leadFormDefaults,
  leadPatch,
} from "./lead-form-values.ts";

/** This doesn't check the form's rules, because stored tags and notes may break them. */
const LISTS = z.object({ tags: z.array(z.string()), notes: z.string() }).partial();
const KEPT = z.object({
  id: z.string(),
  plane: z.enum(["amazon", "keepa"]),
  typed: LEAD_FORM_SCHEMA.partial(),
  /**
   * The tags and notes before the edits, followed by those of each save that got no response. The service may have
   * stored any of them.
   */
  begun: z.array(LISTS),
});

type Kept = z.infer<typeof KEPT>;
type SomeFields = Kept["typed"];

export const keptEdits = (unsent: Unsent, key: string) => KEPT.safeParse(unsent.get(key)).data;

export const typedFields = (kept?: Kept) => LEAD_FIELDS.filter((name) => kept && name in kept.typed);

function keep(unsent: Unsent, key: string, kept: Kept | null): void {
  unsent.set(key, typedFields(kept ?? undefined).length > 0 ? kept : null);
  if (unsent.ids().length === 0) endWaiting("leads");
}

/** Adds valid edits to those that are waiting to be saved. `begun` has the form's values before the edits. */
export function keepEdits(unsent: Unsent, { id, plane }: LeadRef, typed: SomeFields, begun: LeadFormValues) {
  const key = leadKey({ id, plane });
  const earlier = keptEdits(unsent, key);
  keep(unsent, key, {
    id,
    plane,
    typed: { ...earlier?.typed, ...typed },
    begun: earlier?.begun ?? [begun],
  });
}

export const forgetEdits = (unsent: Unsent, key: string) => keep(unsent, key, null);

/** Removes the edits that were `sent`, except for fields that have been edited again since. */
function forgetSent(unsent: Unsent, key: string, sent: SomeFields): void {
  const kept = keptEdits(unsent, key);
  if (!kept) return;
  const left = typedFields(kept).filter((name) => !isSame(kept.typed[name], sent[name]));
  keep(unsent, key, {
    ...kept,
    typed: Object.fromEntries(left.map((name) => [name, kept.typed[name]])),
    begun: [{ ...kept.begun[0], ...sent }],
  });
}

const linesOf = (notes: string) => notes.split("\n");

/** Merges the user's edits to tags and notes with a colleague's changes. */
function joinLists({ typed, begun }: Kept, { tags, notes }: LeadFormValues) {
  for (const before of begun) {
    if (typed.tags && before.tags) tags = keepListEdits(typed.tags, before.tags, tags, tagKey);
    if (typed.notes !== undefined && before.notes !== undefined)
      notes = keepListEdits(linesOf(typed.notes), linesOf(before.notes), linesOf(notes)).join("\n");
  }
  return { tags, notes };
}

/**
 * Waits for a lead's earlier saves, and then sends its unsaved edits. Returns undefined if there are none left to send.
 */
export async function sendEdits(unsent: Unsent, cache: QueryClient, key: string) {
  const first = keptEdits(unsent, key);
  if (!first) return forgetEdits(unsent, key);
  const { id, plane } = first;
  const isCurrent = rememberSession();
  const failureToast = `lead-edits:${key}`;
  let { typed } = first;
  let areListsSent = false;

  async function prepare() {
    stopUnless(isCurrent);
    const kept = keptEdits(unsent, key);
    if (!kept) return undefined;
    typed = kept.typed;
    const values = { ...typed } as LeadFormValues;
    if (typed.tags || typed.notes !== undefined) {
      Object.assign(values, joinLists(kept, leadFormDefaults(await endpoints.lead(id, plane))));
      stopUnless(isCurrent);
      areListsSent = true;
    }
    return leadPatch(values, typedFields(kept));
  }

  try {
    const saved = await readThenWrite(
      id,
      prepare,
      async (patch) => patch && onPlane(plane)(await endpoints.autosaveLead(id, patch, plane)),
    );
    if (!saved) return undefined;
    forgetSent(unsent, key, typed);
    stopUnless(isCurrent);
    toast.dismiss(failureToast);
    storeAnswer(cache, qk.lead(id, plane), saved);
    void refresh(cache, [...after.lead, qk.product(saved.asin)]);
    return { typed, saved };
  } catch (error) {
    if (isAbort(error)) throw error;
    const words = `Couldn't save the lead: ${failureText(error, "Couldn't save the lead")}`;
    if (mayPass(error)) {
      const kept = keptEdits(unsent, key);
      if (kept && areListsSent) keep(unsent, key, { ...kept, begun: [...kept.begun, typed] });
      if (kept) tellWaiting("leads", words);
    } else {
      forgetSent(unsent, key, typed);
      tellFailure(error, words, { id: failureToast });
    }
    throw error;
  }
}
