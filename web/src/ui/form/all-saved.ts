import { toast } from "sonner";
import { savesUnderWay } from "#core/api/write-line.ts";
import { listUnsavedWork, unsavedChangesTo } from "#core/session/leaving.ts";

/**
 * For a press whose outcome other forms decide too. `works` names their edits, as their `unsaved` does: while there are
 * any, this says so and answers false. What is being saved right now goes first by itself.
 */
export function areAllSaved(works: readonly string[]): boolean {
  if (savesUnderWay().length > 0) return true;
  const typed = listUnsavedWork().filter((what) => works.includes(what));
  if (typed.length > 0)
    toast.error(`${unsavedChangesTo(typed)}, so nothing was sent. Save or undo them first.`, {
      id: "unsaved-beside",
    });
  return typed.length === 0;
}
