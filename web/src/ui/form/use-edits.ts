import { useLayoutEffect, useRef, useState } from "react";
import type { FieldValues, Path, UseFormReturn } from "react-hook-form";
import { useDraftRecovery } from "./draft-recovery.ts";
import { copyOf, isSame, keepEdits, type MergeOptions } from "./values.ts";

interface EditOptions<Values> {
  defaults: Values;
  recordId?: string | null;
  mergeOptions?: MergeOptions;
  unsavedName?: string;
}

/**
 * Distinguishes the user's edits from changes that arrive later. The edits stay when the defaults change, and are
 * restored after a new sign-in.
 */
export function useEdits<Values extends FieldValues>(
  form: UseFormReturn<Values>,
  { defaults, recordId, mergeOptions, unsavedName }: EditOptions<Values>,
) {
  /** The values that count as unedited. */
  const baseline = useRef(defaults);
  /**
   * The values that the user started from. Don't compare edits with newer defaults instead: if a colleague has added an
   * entry, it would look as if the user had removed it.
   */
  const startValues = useRef(defaults);
  /**
   * The values of the running save, as typed. The service may trim them, and a trailing space would then look like an
   * edit.
   */
  const submitted = useRef<Values>(undefined);
  /**
   * Values that the service may have stored, because they were sent in a save that got no response. If the user then
   * changes a field back to its old value, that counts as an edit.
   */
  const uncertainValues = useRef<Values>(undefined);
  const [hasUncertainSave, setHasUncertainSave] = useState(false);

  /** Forgets saves without a response, once the stored values are known again. */
  function forgetUncertainSave() {
    uncertainValues.current = undefined;
    setHasUncertainSave(false);
  }

  function applyValues(values: Values, current = form.getValues()) {
    for (const name of Object.keys(values) as Path<Values>[]) {
      // Skip unchanged values, because setting a list recreates its rows, and the focus in them would be lost.
      if (!isSame(current[name], values[name])) form.setValue(name, values[name], { shouldDirty: true });
    }
  }

  /** Applies the user's edits to new values. The library's own `keepDirtyValues` would mix up the rows of lists. */
  function rebase(next: Values, uneditedValues: Values, { keepIsSubmitted }: { keepIsSubmitted: boolean }) {
    const current = form.getValues();
    // Also keep fields that the user changed back to their old value after a save without a response. They look
    // unedited, but the service may have stored the other value.
    const possiblyStoredValues = keepEdits(
      uncertainValues.current ?? uneditedValues,
      baseline.current,
      uneditedValues,
      mergeOptions,
    );
    const nextWithEdits = keepEdits(current, possiblyStoredValues, next, mergeOptions);
    const nextWithAllEdits = keepEdits(current, uneditedValues, nextWithEdits, mergeOptions);
    baseline.current = next;
    form.reset(next, { keepValues: true, keepErrors: true, keepIsSubmitted });
    applyValues(nextWithAllEdits, current);
  }

  /** Adopts new defaults for all fields that the user hasn't edited, also in the other copies of the values. */
  function updateDefaults(next: Values) {
    const previous = baseline.current;
    submitted.current &&= keepEdits(submitted.current, previous, next);
    startValues.current = keepEdits(startValues.current, form.getValues(), next);
    rebase(next, previous, { keepIsSubmitted: true });
    uncertainValues.current &&= keepEdits(uncertainValues.current, previous, next);
  }

  const lastDefaults = useRef(defaults);
  useLayoutEffect(() => {
    if (isSame(lastDefaults.current, defaults)) return;
    lastDefaults.current = defaults;
    updateDefaults(defaults);
  });

  useDraftRecovery(
    () => (recordId === undefined ? baseline.current : [recordId, ...Object.keys(baseline.current)]),
    () => {
      const draft = {
        values: copyOf(form.getValues()),
        baseline: baseline.current,
        startValues: startValues.current,
      };
      return recordId === null || isSame(draft.baseline, draft.values) ? undefined : draft;
    },
    (draft) => {
      const latestBaseline = baseline.current;
      applyValues(draft.values);
      baseline.current = draft.baseline;
      startValues.current = draft.startValues;
      updateDefaults(latestBaseline);
    },
    unsavedName,
  );

  return {
    isDirty: form.formState.isDirty || hasUncertainSave,
    submitted,
    /** The values without the edits. For an edited field, this is what it contained when the user started. */
    getUnedited: () =>
      keepEdits(startValues.current, form.getValues(), uncertainValues.current ?? baseline.current),
    /** Call this after a save without a response, because the save may have succeeded. */
    markUncertain() {
      if (!submitted.current) return;
      uncertainValues.current = keepEdits(
        submitted.current,
        baseline.current,
        uncertainValues.current ?? baseline.current,
      );
      setHasUncertainSave(true);
    },
    /** Call this after a successful save. Returns false if the user has typed something in the meantime. */
    markSaved(stored: Values | undefined): boolean {
      const sentValues = submitted.current ?? form.getValues();
      forgetUncertainSave();
      rebase(stored ?? sentValues, sentValues, { keepIsSubmitted: false });
      startValues.current = baseline.current;
      return isSame(form.getValues(), baseline.current);
    },
    discard() {
      forgetUncertainSave();
      startValues.current = baseline.current;
      form.reset(baseline.current);
    },
  };
}
