import { useLayoutEffect, useRef, useState } from "react";
import type { FieldValues, Path, UseFormReturn } from "react-hook-form";
import { useCutOffWork } from "./cut-off-work.ts";
import { copyOf, type EditedParts, isSame, keepEdits } from "./values.ts";

interface EditOptions<Values> {
  defaults: Values;
  record?: string | null;
  parts?: EditedParts;
  unsaved?: string;
}

/**
 * Distinguishes the user's edits from changes that arrive later. The edits stay when the defaults change, and are
 * restored after a new sign-in.
 */
export function useEdits<Values extends FieldValues>(
  form: UseFormReturn<Values>,
  { defaults, record, parts, unsaved }: EditOptions<Values>,
) {
  /** The values that count as unedited. */
  const baseline = useRef(defaults);
  /**
   * The values that the user started from. Don't compare edits with newer defaults instead: if a colleague has added an
   * entry, it would look as if the user had removed it.
   */
  const begun = useRef(defaults);
  /**
   * The values of the running save, as typed. The service may trim them, and a trailing space would then look like an
   * edit.
   */
  const submitted = useRef<Values>(undefined);
  /**
   * Values that the service may have stored, because they were sent in a save that got no response. If the user then
   * changes a field back to its old value, that counts as an edit.
   */
  const doubted = useRef<Values>(undefined);
  const [isInDoubt, setInDoubt] = useState(false);

  /** Forgets saves without a response, once the stored values are known again. */
  function trust() {
    doubted.current = undefined;
    setInDoubt(false);
  }

  function show(values: Values, current = form.getValues()) {
    for (const name of Object.keys(values) as Path<Values>[]) {
      // Skip unchanged values, because setting a list recreates its rows, and the focus in them would be lost.
      if (!isSame(current[name], values[name])) form.setValue(name, values[name], { shouldDirty: true });
    }
  }

  /** Applies the user's edits to new values. The library's own `keepDirtyValues` would mix up the rows of lists. */
  function rebase(next: Values, editedSince: Values, keepIsSubmitted: boolean) {
    const current = form.getValues();
    // Also keep fields that the user changed back to their old value after a save without a response. They look
    // unedited, but the service may have stored the other value.
    const lost = keepEdits(doubted.current ?? editedSince, baseline.current, editedSince, parts);
    const values = keepEdits(current, editedSince, keepEdits(current, lost, next, parts), parts);
    baseline.current = next;
    form.reset(next, { keepValues: true, keepErrors: true, keepIsSubmitted });
    show(values, current);
  }

  function follow(next: Values) {
    const before = baseline.current;
    submitted.current &&= keepEdits(submitted.current, before, next);
    begun.current = keepEdits(begun.current, form.getValues(), next);
    rebase(next, before, true);
    doubted.current &&= keepEdits(doubted.current, before, next);
  }

  const given = useRef(defaults);
  useLayoutEffect(() => {
    if (isSame(given.current, defaults)) return;
    given.current = defaults;
    follow(defaults);
  });

  useCutOffWork(
    () => (record === undefined ? baseline.current : [record, ...Object.keys(baseline.current)]),
    () => {
      const left = { typed: copyOf(form.getValues()), before: baseline.current, begun: begun.current };
      return record === null || isSame(left.before, left.typed) ? undefined : left;
    },
    (left) => {
      const now = baseline.current;
      show(left.typed);
      baseline.current = left.before;
      begun.current = left.begun;
      follow(now);
    },
    unsaved,
  );

  return {
    isDirty: form.formState.isDirty || isInDoubt,
    submitted,
    /** The values without the edits. For an edited field, this is what it contained when the user started. */
    unedited: () => keepEdits(begun.current, form.getValues(), doubted.current ?? baseline.current),
    /** Call this after a save without a response, because the save may have succeeded. */
    lose() {
      if (!submitted.current) return;
      doubted.current = keepEdits(submitted.current, baseline.current, doubted.current ?? baseline.current);
      setInDoubt(true);
    },
    /** Call this after a successful save. Returns false if the user has typed something in the meantime. */
    save(stored: Values | undefined): boolean {
      const sent = submitted.current ?? form.getValues();
      trust();
      rebase(stored ?? sent, sent, false);
      begun.current = baseline.current;
      return isSame(form.getValues(), baseline.current);
    },
    discard() {
      trust();
      begun.current = baseline.current;
      form.reset(baseline.current);
    },
  };
}
