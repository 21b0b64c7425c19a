/*
 * Connects an editor's draft to the shared form hook and to a write that needs both the edited and
 * the original values.
 */
import { useState } from "react";
import type { FieldValues } from "react-hook-form";
import { z } from "zod";
import type { Edit } from "#ui/form/read-then-write.ts";
import { useForm } from "#ui/form/use-form.ts";
import type { MergeOptions } from "#ui/form/values.ts";
import type { Write } from "#ui/hooks/use-write.ts";

/** The form state of an `EditorSheet`. The sheet itself asks about unsaved changes and shows errors. */
export function useDraft<Draft extends FieldValues>(
  createDraft: () => Draft,
  save: Pick<Write<Edit<Draft>>, "runAsync">,
  onSaved: () => void,
  options: { unsavedName: string; recordId: string | undefined; mergeOptions?: MergeOptions },
) {
  // Calls `createDraft` once, on the first render. Data refetched later therefore doesn't replace
  // what the user is editing.
  const [initialValues] = useState(createDraft);
  const form = useForm<Draft, Draft>({
    ...options,
    schema: z.custom<Draft>(),
    defaults: initialValues,
    // Sends the original too, so the write can tell what the user changed.
    send: (edited, original) => save.runAsync({ edited, original }),
    errorMessage: false,
    closeView: onSaved,
  });
  // Changes only the given fields of the draft.
  const updateValues = (changes: Partial<Draft>) => form.setValues(changes);
  return { initialDraft: initialValues, draft: form.watch(), updateDraft: updateValues, submit: form.submit };
}
