import { toast } from "sonner";
import { describeUnsavedChanges, listUnsentWork } from "#core/session/leaving.ts";

/**
 * Use this before a command whose result depends on other forms. If one of them has unsaved edits, this shows a message
 * and returns false. `formNames` are the names that the forms pass as `unsavedName`. A save that is already running
 * doesn't count as unsaved, because it reaches the service before the command.
 */
export function checkAllSaved(formNames: readonly string[]): boolean {
  const unsavedNames = listUnsentWork().filter((name) => formNames.includes(name));
  if (unsavedNames.length > 0)
    toast.error(`${describeUnsavedChanges(unsavedNames)}, so nothing was sent. Save or undo them first.`, {
      id: "unsaved-beside",
    });
  return unsavedNames.length === 0;
}
