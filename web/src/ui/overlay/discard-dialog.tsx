/*
 * Connects a controlled `Dialog` to a `Question` with a danger button. Closing through Radix, such
 * as with Escape or "Keep editing", arrives as `onOpenChange(false)` and calls `onCancel`. The
 * danger button only calls `onConfirm`, so the parent must set `open` to false itself.
 */
import type { ReactNode } from "react";
import { Button } from "../controls/button.tsx";
import { Dialog } from "./dialog.tsx";
import { Question } from "./question.tsx";

interface DiscardDialogProps {
  open: boolean;
  title: ReactNode;
  description: ReactNode;
  confirmLabel: ReactNode;
  onConfirm(): void;
  onCancel(): void;
  onCloseAutoFocus?(event: Event): void;
}

/** Asks before unsaved changes are discarded. */
export const DiscardDialog = ({
  open,
  title,
  description,
  confirmLabel,
  onConfirm,
  onCancel,
  onCloseAutoFocus,
}: DiscardDialogProps) => (
  <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onCancel()}>
    <Question
      data-testid="discard-draft-dialog"
      title={title}
      description={description}
      cancelLabel="Keep editing"
      shouldFocusCancel
      onCloseAutoFocus={onCloseAutoFocus}
      action={
        <Button variant="danger" onClick={onConfirm}>
          {confirmLabel}
        </Button>
      }
    />
  </Dialog>
);
