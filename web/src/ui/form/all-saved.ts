import { toast } from "sonner";
import { listUnsentWork, unsavedChangesTo } from "#core/session/leaving.ts";

/**
 * For commands whose result depends on other forms. Returns false, and shows a message, if one of them has unsaved
 * edits. `works` are the names that the forms pass as `unsaved`. A save that is already running doesn't count, because
 * it reaches the service first.
 */
export function areAllSaved(works: readonly string[]): boolean {
  const typed = listUnsentWork().filter((what) => works.includes(what));
  if (typed.length > 0)
    toast.error(`${unsavedChangesTo(typed)}, so nothing was sent. Save or undo them first.`, {
      id: "unsaved-beside",
    });
  return typed.length === 0;
}
