/*
 * Saves the edits that closed lead forms left behind, with one queued task for each lead. A task
 * reads the lead afresh, lets `sendEdits` do the saving, and then asks the person about fields
 * that were changed elsewhere too. Choosing "Use mine" sends the lead through the same queue
 * again, while "Use theirs" gives the edits up.
 */
import type { QueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { Lead, PlaneLead } from "#core/api/records/sourcing.ts";
import { mayPass } from "#core/session/recovery.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { refresh } from "#ui/hooks/use-write.ts";
import { failureText, tellFailure } from "#ui/status/failure-toasts.ts";
import { isGone, leadKey, leadName, onPlane } from "../lead.ts";
import { fieldText, wordsForFields } from "./field-words.ts";
import { choiceToast, giveUp, insistOn, keptUnder, leadInForm, overtakenFields } from "./kept-edits.ts";
import { type LeadField, leadFormDefaults } from "./lead-form-values.ts";
import { queueLeadTask } from "./lead-queue.ts";
import { type LeadService, sendEdits } from "./send-edits.ts";

/**
 * Sends what forms that are gone have left unsaved, each onto its lead as that stands now. `asked` holds the edits
 * that wait for the person's choice, as they were when that was asked for.
 */
export async function sendKeptEdits(
  unsent: Unsent,
  cache: QueryClient,
  isCurrent: () => boolean,
  asked: Map<string, string>,
) {
  const textOf = (key: string) => JSON.stringify(unsent.get(key));

  async function send(key: string) {
    const kept = keptUnder(unsent, key);
    // Clears an entry that can't be read as kept edits, so later runs don't pick it up again.
    if (!kept) return unsent.set(key, null);
    if (!isCurrent()) return;
    const { id, plane } = kept;
    // Gives false once the workspace was left, which `sendEdits` takes as its sign to stop.
    const taken = (lead: Lead) => isCurrent() && onPlane(plane)(lead);
    const service: LeadService = {
      read: () => endpoints.lead(id, plane).then(taken),
      // This `key` is the save's idempotency key and hides the lead's key from the outer function.
      async save({ patch, key }) {
        const lead = await endpoints.autosaveLead(id, patch, key, plane);
        if (isCurrent()) void refresh(cache, [...after.lead, qk.product(lead.asin)]);
        return taken(lead);
      },
    };
    try {
      const lead = await service.read();
      if (!lead) return;
      await sendEdits(unsent, lead, service);
      const overtaken = overtakenFields(unsent, lead);
      if (overtaken.length === 0) return;
      askWhose(lead, overtaken);
      // Taken after `sendEdits`, which rewrites the entry; an earlier text might not match on the
      // next run, and the question would come up again.
      asked.set(key, textOf(key));
    } catch (error) {
      // Edits stay stored when the failure may pass, so a later run can send them.
      if (mayPass(error) || !isCurrent()) return;
      if (isGone(error)) giveUp(unsent, kept);
      else tellFailure(error, `Couldn't save the lead: ${failureText(error)}`);
    }
  }

  /** Their author is elsewhere by now. */
  function askWhose(lead: PlaneLead, fields: LeadField[]) {
    // The entry must exist here: its overtaken fields were found just before, with nothing awaited
    // in between.
    const [stored, typed] = [leadFormDefaults(lead), keptUnder(unsent, leadKey(lead))!.typed];
    const { names, was, they } = wordsForFields(fields);
    // Notes are left out of the comparison, so if they are the only overtaken field, the toast has
    // no description.
    const differences = fields
      .filter((name) => name !== "notes")
      .map((name) => `Theirs: ${fieldText(stored, name)}. Yours: ${fieldText(typed, name)}.`);
    toast.error(
      `Your ${names} on ${leadName(lead)} ${was}n't saved: ${they} ${was} changed elsewhere meanwhile`,
      {
        id: choiceToast(lead),
        description: differences.join(" ") || undefined,
        action: {
          label: "Use mine",
          onClick() {
            // Has to come before queueing, because `send` reads the stored edits anew.
            insistOn(unsent, lead, fields);
            void queueLeadTask(leadKey(lead), () => send(leadKey(lead)));
          },
        },
        cancel: { label: "Use theirs", onClick: () => giveUp(unsent, lead, fields) },
      },
    );
  }

  // Skips the lead that is open in the form, and leads whose edits are unchanged since the person
  // was asked.
  const keys = unsent.ids().filter((key) => key !== leadInForm.get() && asked.get(key) !== textOf(key));
  await Promise.all(keys.map((key) => queueLeadTask(key, () => send(key))));
}
