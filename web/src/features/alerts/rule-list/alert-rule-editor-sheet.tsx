/*
 * Puts a rule's form into a sheet and decides what happens when the user closes it. The form is
 * passed as a render function, through which it receives `onDone` and reports whether it has
 * unsaved changes. A clean form closes at once, while a dirty one opens the discard dialog first.
 * Confirming there, or finishing the form, calls `onClose` directly.
 */
import { type ReactNode, useState } from "react";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";
import { Sheet, SheetContent, SheetDescription, SheetHeader, SheetTitle } from "#ui/overlay/sheet.tsx";

export interface EditorCallbacks {
  /** Closes the editor without asking about unsaved changes. */
  onDone: () => void;
  onDirtyChange: (isDirty: boolean) => void;
}

interface AlertRuleEditorSheetProps {
  title: string;
  description: string;
  onClose: () => void;
  children: (callbacks: EditorCallbacks) => ReactNode;
}

/** A sheet for a rule's form. It asks before discarding unsaved changes. */
export function AlertRuleEditorSheet({ title, description, onClose, children }: AlertRuleEditorSheetProps) {
  const [isDirty, setDirty] = useState(false);
  const [isDialogOpen, setDialogOpen] = useState(false);
  // The sheet is rendered as permanently open, so it disappears only when the parent stops
  // rendering it in response to `onClose`.
  return (
    <Sheet open onOpenChange={() => (isDirty ? setDialogOpen(true) : onClose())}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle className="wrap-anywhere">{title}</SheetTitle>
          <SheetDescription>{description}</SheetDescription>
        </SheetHeader>
        {children({ onDone: onClose, onDirtyChange: setDirty })}
        <DiscardDialog
          open={isDialogOpen}
          title="Discard this rule?"
          description="Your changes to this rule aren't saved."
          confirmLabel="Discard"
          onConfirm={onClose}
          onCancel={() => setDialogOpen(false)}
        />
      </SheetContent>
    </Sheet>
  );
}
