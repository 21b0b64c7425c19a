/*
 * Shows the save state of a criteria form and the buttons that act on it. The bar derives its text
 * and its look from `isDirty` and `saving` on the form handle, and passes the same handle to the
 * submit button, so it holds no state of its own. The dot is exported separately because the
 * template picker shows it too.
 */
import { Button } from "#ui/controls/button.tsx";
import { SubmitButton } from "#ui/form/form.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { footBarRef } from "#ui/page/window-foot.ts";
import type { CriteriaForm } from "./use-sourcing-settings-form.ts";

export const SaveStateDot = ({ unsaved }: { unsaved: boolean }) => (
  <span
    aria-hidden="true"
    className={`mr-2 inline-block size-2 rounded-pill sleek:hidden ${unsaved ? "bg-warning" : "bg-positive"}`}
  />
);

/** Sticks to the bottom of the window while there are unsaved changes. */
export function SaveBar({ form }: { form: CriteriaForm }) {
  const { isDirty, saving } = form;
  // A save in progress counts as unsaved, so the bar stays sticky and keeps its buttons until the
  // save ends.
  const hasUnsavedChanges = isDirty || saving;
  let status = "All changes saved.";
  // Saving wins over dirty, because both can be true at once.
  if (saving) status = "Saving…";
  else if (isDirty) status = "You have unsaved changes.";
  return (
    <div
      ref={hasUnsavedChanges ? footBarRef : undefined}
      className={mergeClasses(
        "-mx-4.5 -mb-4.5 flex min-h-14 items-center gap-2 rounded-b-panel border-rule border-t px-4.5 sm:-mx-6 sm:-mb-6 sm:px-6",
        hasUnsavedChanges && "sticky bottom-0 z-10 rounded-none bg-raised",
      )}
    >
      <p aria-live="polite" className={`flex-1 text-copy ${hasUnsavedChanges ? "text-ink" : "text-ink-3"}`}>
        <SaveStateDot unsaved={isDirty} />
        {status}
      </p>
      {hasUnsavedChanges && (
        <>
          <Button type="button" variant="ghost" disabled={!isDirty} onClick={form.discard}>
            Discard
          </Button>
          <SubmitButton form={form}>{saving ? "Saving…" : "Save changes"}</SubmitButton>
        </>
      )}
    </div>
  );
}
