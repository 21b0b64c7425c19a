/*
 * Frames the editing of one strategy or workflow, with the fields in a scrolling body and the
 * actions in a footer. The caller owns the draft and the save, and passes their state in. Closing
 * goes through `close`, which either calls `onDone` or swaps the footer's buttons for a question
 * about discarding. The user's role decides whether the fields can be edited and whether a save
 * button exists.
 */
import { type ReactNode, useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { ReadOnlyContext } from "./controls.tsx";
import { RepricerErrorAlert } from "./notices.tsx";
import { useRepricerRole } from "./requests.ts";

interface EditorSheetProps {
  /**
   * Used as a word in the title, the save button and the leave guard's text.
   */
  recordType: "strategy" | "workflow";
  /** The saved name. Undefined for a new strategy or workflow. */
  name: string | undefined;
  description: ReactNode;
  header?: ReactNode;
  /**
   * Counts as unsaved work only if the user may write.
   */
  hasChanges: boolean;
  /** Messages about what must be fixed before saving. */
  problems: ReactNode;
  /**
   * Whether the draft is valid enough to save. The button is also disabled while a save is
   * pending.
   */
  canSave: boolean;
  saveState: { pending: boolean; error: unknown };
  onSave: () => void;
  /**
   * Must stop rendering the sheet, which is open for as long as it is mounted.
   */
  onDone: () => void;
  children: ReactNode;
}

/** The sheet for editing a strategy or a workflow. It asks before discarding changes. */
export function EditorSheet({
  recordType,
  name,
  description,
  header,
  hasChanges,
  problems,
  canSave,
  saveState,
  onSave,
  onDone,
  children,
}: EditorSheetProps) {
  const { canWrite } = useRepricerRole();
  const [isConfirmingDiscard, setConfirmingDiscard] = useState(false);
  // Someone who can only view is never asked about discarding, since they couldn't save anyway.
  const hasUnsavedChanges = hasChanges && canWrite;
  // Handles the sheet's own close requests as well as the Cancel button. The Discard button calls
  // `onDone` directly, because going through here would ask again.
  const close = () => (hasUnsavedChanges ? setConfirmingDiscard(true) : onDone());
  // The question in the footer covers closing the sheet. This covers leaving with the sheet still
  // open.
  useLeaveGuard(hasUnsavedChanges, `your ${recordType}`);

  return (
    <Sheet open onOpenChange={close}>
      <SheetContent
        size="md"
        className="overflow-hidden"
        onOpenAutoFocus={(event) => {
          // An existing record keeps the sheet's default focus.
          if (name !== undefined) return;
          // Start in the name field, and not with the buttons in the header.
          event.preventDefault();
          (event.currentTarget as HTMLElement).querySelector("input")?.focus();
        }}
      >
        <SheetHeader>
          <SheetTitle className="truncate">
            {name === undefined ? `New ${recordType}` : `Edit “${name}”`}
          </SheetTitle>
          <SheetDescription>{description}</SheetDescription>
          {header}
        </SheetHeader>
        <div className="min-h-0 flex-1 overflow-y-auto px-5 aura:px-6">
          {/* Disable the fields while saving. The sheet closes after the save, so anything typed in the meantime would
              be lost. */}
          <ReadOnlyContext value={!canWrite || saveState.pending}>{children}</ReadOnlyContext>
        </div>
        <SheetFooter className="*:data-[slot=alert]:max-h-32 *:data-[slot=alert]:overflow-y-auto">
          {problems}
          <RepricerErrorAlert error={saveState.error} />
          {isConfirmingDiscard ? (
            <div role="alertdialog" aria-label="Discard changes?" className="flex w-full items-center gap-2">
              <p className="mr-auto font-medium">Discard your unsaved changes?</p>
              <Button autoFocus onClick={() => setConfirmingDiscard(false)}>
                Keep editing
              </Button>
              <Button variant="danger" onClick={onDone}>
                Discard
              </Button>
            </div>
          ) : (
            <>
              <Button onClick={close}>{canWrite ? "Cancel" : "Close"}</Button>
              {canWrite && (
                <Button
                  variant="primary"
                  loading={saveState.pending}
                  disabled={!canSave || saveState.pending}
                  onClick={onSave}
                >
                  {name === undefined ? "Create" : "Save"} {recordType}
                </Button>
              )}
            </>
          )}
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}
