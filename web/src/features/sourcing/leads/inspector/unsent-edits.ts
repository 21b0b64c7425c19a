/** Stores a lead's edits on this computer until the service has saved them, even across restarts. */
import type { QueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { z } from "zod";
import { isAbortError, requireSameSession } from "#core/api/api-error.ts";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import { readThenWrite } from "#core/api/save-queue.ts";
import { isTemporaryError } from "#core/page/recovery.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import type { UnsentEdits } from "#core/session/unsent.ts";
import { isSame, keepListEdits } from "#ui/form/values.ts";
import { refetchQueries, replaceQueryData } from "#ui/hooks/use-write.ts";
import {
  dismissUnsentToast,
  getServiceMessage,
  showErrorToast,
  showUnsentToast,
} from "#ui/status/failure-toasts.ts";
import { getTagKey } from "../../tags/tag-names.ts";
import { getLeadKey, type LeadRef } from "../lead.ts";
import {
  buildLeadPatch,
  LEAD_FIELDS,
  LEAD_FORM_SCHEMA,
  type LeadFormValues,
  leadFormDefaults,
} from "./lead-form-values.ts";

/** This doesn't check the form's rules, because stored tags and notes may break them. */
const LIST_FIELDS_SCHEMA = z.object({ tags: z.array(z.string()), notes: z.string() }).partial();
const LEAD_EDITS_SCHEMA = z.object({
  id: z.string(),
  plane: z.enum(["amazon", "keepa"]),
  typed: LEAD_FORM_SCHEMA.partial(),
  /**
   * The tags and notes before the edits, followed by those of each save that got no response. The service may have
   * stored any of them.
   */
  begun: z.array(LIST_FIELDS_SCHEMA),
});

type LeadEdits = z.infer<typeof LEAD_EDITS_SCHEMA>;
type EditedValues = LeadEdits["typed"];

export const getUnsentEdits = (editStore: UnsentEdits, key: string) =>
  LEAD_EDITS_SCHEMA.safeParse(editStore.get(key)).data;

export const getUnsentFields = (edits?: LeadEdits) =>
  LEAD_FIELDS.filter((name) => edits && name in edits.typed);

function storeEdits(editStore: UnsentEdits, key: string, edits: LeadEdits | null): void {
  editStore.set(key, getUnsentFields(edits ?? undefined).length > 0 ? edits : null);
  if (editStore.listIds().length === 0) dismissUnsentToast("leads");
}

/** Adds valid edits to those that are waiting to be saved. `initialValues` has the form's values before the edits. */
export function addUnsentEdits(
  editStore: UnsentEdits,
  { id, plane }: LeadRef,
  values: EditedValues,
  initialValues: LeadFormValues,
) {
  const key = getLeadKey({ id, plane });
  const previous = getUnsentEdits(editStore, key);
  storeEdits(editStore, key, {
    id,
    plane,
    typed: { ...previous?.typed, ...values },
    begun: previous?.begun ?? [initialValues],
  });
}

export const discardUnsentEdits = (editStore: UnsentEdits, key: string) => storeEdits(editStore, key, null);

/** Removes the edits that were `sent`, except for fields that have been edited again since. */
function discardSentEdits(editStore: UnsentEdits, key: string, sent: EditedValues): void {
  const edits = getUnsentEdits(editStore, key);
  if (!edits) return;
  const remainingFields = getUnsentFields(edits).filter((name) => !isSame(edits.typed[name], sent[name]));
  storeEdits(editStore, key, {
    ...edits,
    typed: Object.fromEntries(remainingFields.map((name) => [name, edits.typed[name]])),
    begun: [{ ...edits.begun[0], ...sent }],
  });
}

/** Removes surrounding spaces, because notes are sent without them. */
const splitLines = (notes: string) => notes.trim().split("\n");

/** Merges the user's edits to tags and notes with the stored ones, which a colleague may have changed. */
function mergeListEdits({ typed, begun }: LeadEdits, storedValues: LeadFormValues) {
  let { tags, notes } = storedValues;
  // The service may have stored any of these earlier values, so compare the user's edits with each of them.
  for (const initial of begun) {
    if (typed.tags && initial.tags) tags = keepListEdits(typed.tags, initial.tags, tags, getTagKey);
    if (typed.notes !== undefined && initial.notes !== undefined)
      notes = keepListEdits(splitLines(typed.notes), splitLines(initial.notes), splitLines(notes)).join("\n");
  }
  return { tags, notes };
}

const hasListEdits = ({ tags, notes }: EditedValues) => tags !== undefined || notes !== undefined;

async function preparePatch(edits: LeadEdits) {
  const { id, plane, typed } = edits;
  const values = { ...typed } as LeadFormValues;
  if (hasListEdits(typed)) {
    const storedLead = await endpoints.lead(id, plane);
    Object.assign(values, mergeListEdits(edits, leadFormDefaults(storedLead)));
  }
  return buildLeadPatch(values, getUnsentFields(edits));
}

interface SaveAttempt {
  /** The edits in this request. The user may have edited the lead again since. */
  sentValues: EditedValues;
  isSent: boolean;
}

const getErrorToastId = (key: string) => `lead-edits:${key}`;

/** Keeps the edits if they may succeed later. If the service has rejected them, discards them and shows why. */
function handleSaveError(
  error: unknown,
  editStore: UnsentEdits,
  key: string,
  { sentValues, isSent }: SaveAttempt,
): void {
  const message = `Couldn't save the lead: ${getServiceMessage(error, "Couldn't save the lead")}`;
  if (!isTemporaryError(error)) {
    discardSentEdits(editStore, key, sentValues);
    showErrorToast(error, message, { id: getErrorToastId(key) });
    return;
  }
  const edits = getUnsentEdits(editStore, key);
  if (!edits) return;
  if (isSent && hasListEdits(sentValues))
    storeEdits(editStore, key, { ...edits, begun: [...edits.begun, sentValues] });
  showUnsentToast("leads", message);
}

/**
 * Waits for a lead's earlier saves, and then sends its unsaved edits. Returns undefined if there are none left to send.
 */
export async function sendEdits(editStore: UnsentEdits, cache: QueryClient, key: string) {
  const initialEdits = getUnsentEdits(editStore, key);
  if (!initialEdits) {
    // There may still be an entry that can't be read.
    discardUnsentEdits(editStore, key);
    return undefined;
  }
  const { id, plane } = initialEdits;
  const isSameSession = createSessionCheck();
  const attempt: SaveAttempt = { sentValues: initialEdits.typed, isSent: false };

  try {
    const savedLead = await readThenWrite(
      id,
      async () => {
        requireSameSession(isSameSession);
        const edits = getUnsentEdits(editStore, key);
        if (!edits) return undefined;
        attempt.sentValues = edits.typed;
        const patch = await preparePatch(edits);
        requireSameSession(isSameSession);
        return patch;
      },
      async (patch) => {
        if (!patch) return undefined;
        attempt.isSent = true;
        const lead = await endpoints.autosaveLead(id, patch, plane);
        return { ...lead, plane };
      },
    );
    if (!savedLead) return undefined;
    const { sentValues } = attempt;
    discardSentEdits(editStore, key, sentValues);
    requireSameSession(isSameSession);
    toast.dismiss(getErrorToastId(key));
    replaceQueryData(cache, qk.lead(id, plane), savedLead);
    void refetchQueries(cache, [...affectedBy.lead, qk.product(savedLead.asin)]);
    return { sentValues, savedLead };
  } catch (error) {
    if (!isAbortError(error)) handleSaveError(error, editStore, key, attempt);
    throw error;
  }
}
