import { toast } from "sonner";
import { listUnsavedWork, unsavedChangesTo } from "#core/session/leaving.ts";

/**
 * For a press whose outcome other forms decide too. `works` names their edits, as their `unsaved` does: while there are
 * any, this says so and answers false.
 */
export function areAllSaved(works: readonly string[]): boolean {
  const typed = listUnsavedWork().filter((what) => works.includes(what));
  if (typed.length > 0)
    toast.error(`${unsavedChangesTo(typed)}, so nothing was sent. Save or undo them first.`, {
      id: "unsaved-beside",
    });
  return typed.length === 0;
}
