import type { QueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { mayPass } from "#core/session/recovery.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { refresh } from "#ui/hooks/use-write.ts";
import { failureText, tellFailure } from "#ui/status/failure-toasts.ts";
import { leadKey, leadName, onPlane } from "../lead.ts";
import { isGone } from "./autosave.ts";
import { dropEdits, keptUnder, leadInForm, overtakenNotes, storeEdits, withKeptEdits } from "./kept-edits.ts";
import { checkLeadPatch, leadFormDefaults } from "./lead-form-values.ts";
import { queueLeadTask } from "./lead-queue.ts";

/** Sends what forms that are gone have left unsaved, each onto its lead as that stands now. */
export async function sendKeptEdits(unsent: Unsent, cache: QueryClient, isCurrent: () => boolean) {
  async function send(key: string) {
    const kept = keptUnder(unsent, key);
    if (!kept) return unsent.set(key, null);
    if (!isCurrent()) return;
    try {
      const lead = await endpoints.lead(kept.id, kept.plane).then(onPlane(kept.plane));
      if (!isCurrent()) return;
      const { values, fields } = withKeptEdits(unsent, lead);
      const notes = overtakenNotes(unsent, lead);
      if (notes !== undefined) offerNotes(lead, notes);
      if (fields.length > 0) {
        await endpoints.autosaveLead(lead.id, checkLeadPatch(values, fields).patch, lead.plane);
        void refresh(cache, [qk.leadsAll]);
      }
    } catch (error) {
      if (mayPass(error) || !isCurrent()) return;
      if (!isGone(error)) tellFailure(error, `Couldn't save the lead: ${failureText(error)}`);
    }
    dropEdits(unsent, kept, kept.typed);
  }

  /** Their author is elsewhere by now, and somebody else has written newer ones. */
  function offerNotes(lead: PlaneLead, notes: string) {
    const key = leadKey(lead);
    toast.error(`Your notes on ${leadName(lead)} weren't saved: they were changed elsewhere meanwhile`, {
      id: `notes:${key}`,
      action: {
        label: "Use mine",
        onClick() {
          storeEdits(unsent, lead, { ...leadFormDefaults(lead), notes }, ["notes"]);
          void queueLeadTask(key, () => send(key));
        },
      },
    });
  }

  const keys = unsent.ids().filter((key) => key !== leadInForm.get());
  await Promise.all(keys.map((key) => queueLeadTask(key, () => send(key))));
}
