import { toast } from "sonner";
import { listUnsentWork, unsavedChangesTo } from "#core/session/leaving.ts";

/**
 * Use this before a command whose result depends on other forms. If one of them has unsaved edits, this shows a message
 * and returns false. `works` are the names that the forms pass as `unsaved`. A save that is already running doesn't
 * count as unsaved, because it reaches the service before the command.
 */
export function areAllSaved(works: readonly string[]): boolean {
  const typed = listUnsentWork().filter((what) => works.includes(what));
  if (typed.length > 0)
    toast.error(`${unsavedChangesTo(typed)}, so nothing was sent. Save or undo them first.`, {
      id: "unsaved-beside",
    });
  return typed.length === 0;
}
