import { useState } from "react";
import type { FieldValues } from "react-hook-form";
import { z } from "zod";
import type { Edit } from "#ui/form/read-then-write.ts";
import { useForm } from "#ui/form/use-form.ts";
import type { EditedParts } from "#ui/form/values.ts";
import type { Write } from "#ui/hooks/use-write.ts";

/** The form state of an `EditorSheet`. The sheet itself asks about unsaved changes and shows errors. */
export function useDraft<Draft extends FieldValues>(
  start: () => Draft,
  save: Pick<Write<Edit<Draft>>, "runAsync">,
  onSaved: () => void,
  about: { unsaved: string; record: string | undefined; parts?: EditedParts },
) {
  const [opening] = useState(start);
  const form = useForm<Draft, Draft>({
    ...about,
    schema: z.custom<Draft>(),
    defaults: opening,
    send: (edited, before) => save.runAsync({ edited, before }),
    fails: false,
    closes: onSaved,
  });
  const edit = (changes: Partial<Draft>) => form.setValues(changes);
  return { opening, draft: form.watch(), edit, submit: form.submit };
}
