/*
 * Ties one lead's form to an autosave object for as long as the hook is mounted. Typing goes from
 * the form's subscription to a scheduled save, which sends what the edit store holds for the
 * lead's key; values saved elsewhere come back through the `lead` argument and `applySavedValues`.
 * Re-analyzing flushes the edits first, because its own request carries none, and a successful
 * delete discards them. Invalid edits stay in the form, guarded against leaving and offered to
 * draft recovery.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { toast } from "sonner";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { onBeforeLeave } from "#core/session/leaving.ts";
import { createInMemoryEdits, useUnsentEdits } from "#core/session/unsent.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import { useDraftRecovery } from "#ui/form/draft-recovery.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { getLeadKey, withPlane } from "../lead.ts";
import { type AutosaveStatus, createAutosave } from "./autosave.ts";
import { LEAD_FIELDS, LEAD_FORM_SCHEMA, leadFormDefaults } from "./lead-form-values.ts";
import { getUnsentEdits, sendEdits } from "./unsent-edits.ts";

export type LeadEditor = ReturnType<typeof useLeadAutosave>;

/** The auto-saving form of a lead, and the actions to re-analyze or delete the lead. */
export function useLeadAutosave(lead: PlaneLead, onDeleted: () => void) {
  const { id, plane } = lead;
  const key = getLeadKey(lead);
  const cache = useQueryClient();
  // Created once per mount, and used only if `useUnsentEdits` returns null or undefined.
  const [memoryStore] = useState(createInMemoryEdits);
  const editStore = useUnsentEdits("leads") ?? memoryStore;
  // Unsent edits are spread last, so they win over the stored values of the same fields. The
  // initializer runs once; a newer `lead` reaches the form through `applySavedValues` instead.
  const [defaults] = useState(() => ({
    ...leadFormDefaults(lead),
    ...getUnsentEdits(editStore, key)?.typed,
  }));
  const form = useForm({
    unsavedName: false,
    recordId: null,
    schema: LEAD_FORM_SCHEMA,
    defaults,
    validateOn: "change",
  });
  // Warn the user before the form closes with invalid input, because such input is never saved.
  const { errors, dirtyFields } = form.formState;
  // A field must be both invalid and edited, so a stored value that fails validation doesn't hold
  // the user back by itself.
  const invalidFields = LEAD_FIELDS.filter((name) => errors[name] && dirtyFields[name]);
  useLeaveGuard(invalidFields.length > 0, "a highlighted field of this lead");
  useDraftRecovery(
    () => key,
    () =>
      invalidFields.length > 0
        ? invalidFields.map((name) => [name, form.getValues(name)] as const)
        : undefined,
    (restoredFields) => {
      // Marks the field as dirty, because `invalidFields` skips fields that aren't.
      for (const [name, value] of restoredFields) form.setValue(name, value, { shouldDirty: true });
    },
  );

  const [status, setStatus] = useState<AutosaveStatus>("idle");
  // The callbacks keep the `key` and `lead` of the first render, so showing a different lead needs
  // a new mount.
  const [autosave] = useState(() =>
    createAutosave(lead, {
      getValues: () => form.getValues(),
      setField: (name, values) => form.setValue(name, values[name], { shouldValidate: true }),
      editStore,
      send: () => sendEdits(editStore, cache, key),
      onStatusChange: setStatus,
    }),
  );

  const { subscribe } = form;
  useEffect(() => {
    const closeAutosave = autosave.open();
    // Save edits that were restored after an outage or an ended session.
    if (autosave.hasEdits()) autosave.scheduleSave();
    // A hidden page may be closed without a further event, so this is the last dependable moment
    // to send pending edits.
    const flushIfHidden = () => document.visibilityState === "hidden" && autosave.flushPending();
    document.addEventListener("visibilitychange", flushIfHidden);
    const removeLeaveListener = onBeforeLeave(autosave.flushPending);
    const stopListening = subscribe({
      formState: { values: true },
      callback({ name, type }) {
        // Other form updates, and changes to names outside `LEAD_FIELDS`, don't schedule a save.
        const isUserEdit = type === "change" && findKnownValue(LEAD_FIELDS, name) !== undefined;
        if (isUserEdit) autosave.scheduleSave();
      },
    });
    // The listeners go first, so that none of them can call the autosave after it has closed.
    return () => {
      document.removeEventListener("visibilitychange", flushIfHidden);
      removeLeaveListener();
      stopListening();
      closeAutosave();
    };
  }, [autosave, subscribe]);

  // Effects run in the order they're declared, so on mount the autosave is already open here.
  useEffect(() => autosave.applySavedValues(leadFormDefaults(lead)), [autosave, lead]);

  const analysis = useWrite({
    // The patch is empty: edits have to be saved before this call, which `analyze` takes care of.
    send: () => endpoints.patchLead(id, {}, true, plane).then(withPlane(plane)),
    updatesQuery: qk.lead(id, plane),
    invalidates: [...affectedBy.lead, ...affectedBy.analysis, qk.productAll(lead.asin)],
    successMessage: () =>
      autosave.hasEdits()
        ? "Lead re-analyzed without your latest changes, because they aren't saved"
        : "Lead saved and re-analyzed",
    errorMessage: "Couldn't re-analyze the lead",
    onSuccess({ warnings }) {
      for (const warning of warnings ?? []) toast.warning(warning);
    },
  });

  // Edits are dropped only after the server has confirmed the delete, so a failed delete keeps
  // them.
  const deletion = useWrite({
    send: () => endpoints.deleteLead(id, plane),
    invalidates: affectedBy.lead,
    successMessage: "Lead deleted",
    onSuccess: autosave.discardEdits,
    closeView: onDeleted,
  });

  return {
    form,
    status,
    flush: autosave.flush,
    hasEdits: autosave.hasEdits,
    isAnalyzing: analysis.pending,
    // Waits for the flush, so that the analysis sees the latest saved values. If the flush
    // rejects, no analysis starts.
    analyze: () => autosave.flush().then(() => analysis.run()),
    deleteLead: () => deletion.runAsync(),
  };
}
