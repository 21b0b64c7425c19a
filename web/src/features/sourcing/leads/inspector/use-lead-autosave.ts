import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { toast } from "sonner";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { inSteps } from "#core/api/write-line.ts";
import { beforeLeaving } from "#core/session/leaving.ts";
import { mayPass } from "#core/session/recovery.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { unsentInMemory, useUnsent } from "#core/session/unsent.ts";
import { oneOf } from "#ui/controls/choices.ts";
import { useCutOffWork } from "#ui/form/cut-off-work.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import { failureText, tellWaiting } from "#ui/status/failure-toasts.ts";
import { stageOf } from "../../lead-stages.ts";
import { isGone, leadKey, newerLead, onPlane } from "../lead.ts";
import { isOwnMove } from "../own-moves.ts";
import { type AutosaveState, createAutosave } from "./autosave.ts";
import { fieldText } from "./field-words.ts";
import { choiceToast, keptFields, withKeptEdits } from "./kept-edits.ts";
import { LEAD_FIELDS, LEAD_FORM_SCHEMA, type LeadField, leadFormDefaults } from "./lead-form-values.ts";
import { queueLeadTask } from "./lead-queue.ts";
import type { LeadService } from "./send-edits.ts";

export type LeadEditor = ReturnType<typeof useLeadAutosave>;

/** The form of one lead, which saves itself, and the lead's other writes, which wait for those saves. */
export function useLeadAutosave(lead: PlaneLead, onDeleted: () => void) {
  const { id, plane } = lead;
  const cache = useQueryClient();
  const [inMemory] = useState(unsentInMemory);
  const unsent = useUnsent("leads") ?? inMemory;
  const [{ values: defaults, fields: resumed }] = useState(() => withKeptEdits(unsent, lead));
  const form = useForm({
    unsaved: false,
    record: null,
    schema: LEAD_FORM_SCHEMA,
    defaults,
    checks: "change",
  });
  // It is never saved, and goes with the form.
  const { errors, dirtyFields } = form.formState;
  const unreadable = LEAD_FIELDS.filter((name) => errors[name] && dirtyFields[name]);
  const release = useLeaveGuard(unreadable.length > 0, "this lead that can't be read");
  useCutOffWork(
    () => leadKey(lead),
    () =>
      unreadable.length > 0 ? unreadable.map((name) => [name, form.getValues(name)] as const) : undefined,
    (left) => {
      for (const [name, typed] of left) form.setValue(name, typed, { shouldDirty: true });
    },
  );
  const [state, onState] = useState<AutosaveState>({ status: "idle", overtaken: [] });

  // Answers go into the cache, where the page and a later inspector of this lead find them.
  const queryKey = qk.lead(id, plane);
  const writing = { stores: queryKey, refreshes: [...after.lead, qk.product(lead.asin)] };
  const baseline = useLatestCallback(() => newerLead(lead, cache.getQueryData<PlaneLead>(queryKey)));
  function fails(error: unknown) {
    if (isGone(error)) return false;
    const words = `Couldn't save the lead: ${failureText(error, "Couldn't save the lead")}`;
    if (!mayPass(error)) return words;
    if (keptFields(unsent, lead).length > 0) tellWaiting("leads", words);
    return false;
  }
  const reading = useWrite({
    send: () => endpoints.lead(id, plane).then(onPlane(plane)),
    stores: queryKey,
    fails,
    onSuccess(now) {
      const stage = stageOf(now);
      // Two who have bought the same lead choose the same stage, so nothing waits for a choice.
      if (stage !== stageOf(lead) && stage === form.getValues("status") && !isOwnMove(now))
        toast.warning(`Somebody else has moved this lead to ${LEAD_STATUS_LABELS[stage]} already`);
    },
  });
  const save = useWrite({
    send: ({ patch, key }: Parameters<LeadService["save"]>[0]) =>
      endpoints.autosaveLead(id, patch, key, plane).then(onPlane(plane)),
    ...writing,
    isKept: true,
    fails,
  });

  const [autosave] = useState(() => {
    const isCurrent = rememberSession();
    return createAutosave({
      baseline,
      values: () => form.getValues(),
      show: (name, values) => form.setValue(name, values[name], { shouldValidate: true }),
      service: {
        read: async () => isCurrent() && reading.runAsync(),
        save: async ({ patch, key }) => isCurrent() && save.runAsync({ patch, key }),
      },
      unsent,
      onState,
    });
  });

  const { subscribe, getFieldState } = form;
  useEffect(() => {
    const close = autosave.open();
    toast.dismiss(choiceToast({ id, plane }));
    // What the session's end cut off is back in its field by now.
    const returned = LEAD_FIELDS.filter((name) => getFieldState(name).isDirty);
    for (const field of [...resumed, ...returned]) autosave.edited(field);
    const whenHidden = () => document.visibilityState === "hidden" && autosave.flushPending();
    document.addEventListener("visibilitychange", whenHidden);
    const stopGuarding = beforeLeaving(autosave.flushPending);
    const stopListening = subscribe({
      formState: { values: true },
      callback({ name, type }) {
        const field = oneOf(LEAD_FIELDS, name);
        if (field && type === "change") autosave.edited(field);
      },
    });
    return () => {
      document.removeEventListener("visibilitychange", whenHidden);
      stopGuarding();
      stopListening();
      close();
    };
  }, [autosave, subscribe, getFieldState, resumed, id, plane]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs with every new record
  useEffect(() => autosave.follow(), [autosave, lead]);

  const reanalysis = useWrite({
    send() {
      void autosave.flush();
      return inSteps((next) =>
        queueLeadTask(leadKey(lead), () =>
          next(() => endpoints.patchLead(id, {}, true, plane).then(onPlane(plane))),
        ),
      );
    },
    ...writing,
    refreshes: [...after.analysis, qk.productAll(lead.asin)],
    says: () =>
      autosave.isAllSaved()
        ? "Lead saved and re-analyzed"
        : "Lead re-analyzed without your last changes: they aren't saved",
    fails: "Couldn't re-analyze the lead",
    onSuccess({ warnings }) {
      for (const warning of warnings ?? []) toast.warning(warning);
    },
  });

  const deletion = useWrite({
    send: () =>
      inSteps((next) =>
        queueLeadTask(leadKey(lead), () => next(() => endpoints.deleteLead(id, plane).then(autosave.forget))),
      ),
    refreshes: after.lead,
    says: "Lead deleted",
  });

  return {
    form,
    state,
    flush: autosave.flush,
    isAllSaved: autosave.isAllSaved,
    /** What somebody else has made of a field that the person was editing. */
    newerValue: (name: LeadField) =>
      state.overtaken.includes(name) ? fieldText(leadFormDefaults(lead), name) : null,
    keepMine: autosave.keepMine,
    takeTheirs: autosave.takeTheirs,
    reanalysis,
    remove: () =>
      new Promise((onSuccess, onError) => deletion.run(undefined, { onSuccess, onError }))
        .then(release)
        .then(onDeleted),
  };
}
