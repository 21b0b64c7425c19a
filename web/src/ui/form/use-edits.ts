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
 * What the fields of a form held at the moments that count: so the person's edits are told from what came since, stay
 * when newer defaults come, and come back after a new sign-in.
 */
export function useEdits<Values extends FieldValues>(
  form: UseFormReturn<Values>,
  { defaults, record, parts, unsaved }: EditOptions<Values>,
) {
  /** What counts as unedited. */
  const baseline = useRef(defaults);
  /** What edited fields held when the person began on them. Newer defaults are a colleague's work, not undone by theirs. */
  const begun = useRef(defaults);
  /** The values of the running save as they were typed: against the trimmed ones, a blank would be an edit. */
  const submitted = useRef<Values>(undefined);
  /** What saves without an answer may have stored. Going back from that is an edit too. */
  const doubted = useRef<Values>(undefined);
  const [isInDoubt, setInDoubt] = useState(false);

  /** What is stored is known again. */
  function trust() {
    doubted.current = undefined;
    setInDoubt(false);
  }

  function show(values: Values, current = form.getValues()) {
    for (const name of Object.keys(values) as Path<Values>[]) {
      // A list that is set draws its rows anew, and the focus in them is lost.
      if (!isSame(current[name], values[name])) form.setValue(name, values[name], { shouldDirty: true });
    }
  }

  /** The library's own `keepDirtyValues` mixes up the rows of lists. */
  function rebase(next: Values, editedSince: Values, keepIsSubmitted: boolean) {
    const current = form.getValues();
    // Where the old value is back in its field, it looks unedited, but for what a save without an answer sent.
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
    /** What the person's edits lead away from: of a field that they changed, what it held then. */
    unedited: () => keepEdits(begun.current, form.getValues(), doubted.current ?? baseline.current),
    /** The save got no answer, and may have arrived all the same. */
    lose() {
      if (!submitted.current) return;
      doubted.current = keepEdits(submitted.current, baseline.current, doubted.current ?? baseline.current);
      setInDoubt(true);
    },
    /** Answers whether nothing was typed since the press. */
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
