import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { toast } from "sonner";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { beforeLeaving } from "#core/session/leaving.ts";
import { unsentInMemory, useUnsent } from "#core/session/unsent.ts";
import { oneOf } from "#ui/controls/choices.ts";
import { useCutOffWork } from "#ui/form/cut-off-work.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { leadKey, onPlane } from "../lead.ts";
import { type AutosaveStatus, createAutosave } from "./autosave.ts";
import { keptEdits, sendEdits } from "./kept-edits.ts";
import { LEAD_FIELDS, LEAD_FORM_SCHEMA, leadFormDefaults } from "./lead-form-values.ts";

export type LeadEditor = ReturnType<typeof useLeadAutosave>;

/** The auto-saving form of a lead, and the actions to re-analyze or delete the lead. */
export function useLeadAutosave(lead: PlaneLead, onDeleted: () => void) {
  const { id, plane } = lead;
  const key = leadKey(lead);
  const cache = useQueryClient();
  const [inMemory] = useState(unsentInMemory);
  const unsent = useUnsent("leads") ?? inMemory;
  const [defaults] = useState(() => ({ ...leadFormDefaults(lead), ...keptEdits(unsent, key)?.typed }));
  const form = useForm({
    unsaved: false,
    record: null,
    schema: LEAD_FORM_SCHEMA,
    defaults,
    checks: "change",
  });
  // Warn the user before the form closes with invalid input, because such input is never saved.
  const { errors, dirtyFields } = form.formState;
  const unreadable = LEAD_FIELDS.filter((name) => errors[name] && dirtyFields[name]);
  const release = useLeaveGuard(unreadable.length > 0, "this lead that can't be read");
  useCutOffWork(
    () => key,
    () =>
      unreadable.length > 0 ? unreadable.map((name) => [name, form.getValues(name)] as const) : undefined,
    (left) => {
      for (const [name, typed] of left) form.setValue(name, typed, { shouldDirty: true });
    },
  );

  const [status, onStatus] = useState<AutosaveStatus>("idle");
  const [autosave] = useState(() =>
    createAutosave(lead, {
      values: () => form.getValues(),
      show: (name, values) => form.setValue(name, values[name], { shouldValidate: true }),
      unsent,
      send: () => sendEdits(unsent, cache, key),
      onStatus,
    }),
  );

  const { subscribe } = form;
  useEffect(() => {
    const close = autosave.open();
    // Save edits that were restored after an outage or an ended session.
    if (autosave.hasEdits()) autosave.edited();
    const whenHidden = () => document.visibilityState === "hidden" && autosave.flushPending();
    document.addEventListener("visibilitychange", whenHidden);
    const stopGuarding = beforeLeaving(autosave.flushPending);
    const stopListening = subscribe({
      formState: { values: true },
      callback({ name, type }) {
        if (oneOf(LEAD_FIELDS, name) && type === "change") autosave.edited();
      },
    });
    return () => {
      document.removeEventListener("visibilitychange", whenHidden);
      stopGuarding();
      stopListening();
      close();
    };
  }, [autosave, subscribe]);

  useEffect(() => autosave.follow(leadFormDefaults(lead)), [autosave, lead]);

  const analysis = useWrite({
    send: () => endpoints.patchLead(id, {}, true, plane).then(onPlane(plane)),
    stores: qk.lead(id, plane),
    refreshes: [...after.lead, ...after.analysis, qk.productAll(lead.asin)],
    says: () =>
      autosave.hasEdits()
        ? "Lead re-analyzed without your latest changes, because they aren't saved"
        : "Lead saved and re-analyzed",
    fails: "Couldn't re-analyze the lead",
    onSuccess({ warnings }) {
      for (const warning of warnings ?? []) toast.warning(warning);
    },
  });

  const deletion = useWrite({
    send: () => endpoints.deleteLead(id, plane),
    refreshes: after.lead,
    says: "Lead deleted",
    onSuccess: autosave.forget,
    closes() {
      release();
      onDeleted();
    },
  });

  return {
    form,
    status,
    flush: autosave.flush,
    hasEdits: autosave.hasEdits,
    analyzing: analysis.pending,
    analyze: () => autosave.flush().then(() => analysis.run()),
    remove: () => deletion.runAsync(),
  };
}
