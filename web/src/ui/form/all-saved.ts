import { toast } from "sonner";
import { listUnsentWork, unsavedChangesTo } from "#core/session/leaving.ts";

/**
 * For a press whose outcome other forms decide too. `works` names their edits, as their `unsaved` does: while there are
 * any, this says so and answers false. What is being saved right now goes first by itself.
 */
export function areAllSaved(works: readonly string[]): boolean {
  const typed = listUnsentWork().filter((what) => works.includes(what));
  if (typed.length > 0)
    toast.error(`${unsavedChangesTo(typed)}, so nothing was sent. Save or undo them first.`, {
      id: "unsaved-beside",
    });
  return typed.length === 0;
}
