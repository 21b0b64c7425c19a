import { type ReactNode, useState } from "react";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";
import { Sheet, SheetContent, SheetDescription, SheetHeader, SheetTitle } from "#ui/overlay/sheet.tsx";

export interface EditorWiring {
  /** Closes the editor without asking about unsaved changes. */
  onDone: () => void;
  onDirtyChange: (isDirty: boolean) => void;
}

interface AlertRuleEditorSheetProps {
  title: string;
  description: string;
  onClose: () => void;
  children: (wiring: EditorWiring) => ReactNode;
}

/** A sheet for a rule's form. It asks before discarding unsaved changes. */
export function AlertRuleEditorSheet({ title, description, onClose, children }: AlertRuleEditorSheetProps) {
  const [isDirty, setDirty] = useState(false);
  const [isAsking, setAsking] = useState(false);
  return (
    <Sheet open onOpenChange={() => (isDirty ? setAsking(true) : onClose())}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle className="wrap-anywhere">{title}</SheetTitle>
          <SheetDescription>{description}</SheetDescription>
        </SheetHeader>
        {children({ onDone: onClose, onDirtyChange: setDirty })}
        <DiscardDialog
          open={isAsking}
          title="Discard this rule?"
          description="Your changes to this rule aren't saved."
          confirmLabel="Discard"
          onConfirm={onClose}
          onCancel={() => setAsking(false)}
        />
      </SheetContent>
    </Sheet>
  );
}
