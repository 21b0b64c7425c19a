/*
 * Shows a small dialog with two choices and leaves the open state to the caller. Closing requests
 * from Radix, such as Escape or the corner button, end in `onCancel`, just like "Keep editing",
 * which has the initial focus.
 */
import type { ReactNode } from "react";
import { Button } from "./button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "./dialog.tsx";

interface DiscardDialogProps {
  open: boolean;
  title: ReactNode;
  description: ReactNode;
  confirmLabel: ReactNode;
  /**
   * Doesn't close the dialog by itself: it stays until the caller sets `open` to false.
   */
  onConfirm(): void;
  onCancel(): void;
}

/** Asks before unsaved changes are thrown away. */
export const DiscardDialog = ({
  open,
  title,
  description,
  confirmLabel,
  onConfirm,
  onCancel,
}: DiscardDialogProps) => (
  <Dialog open={open} onOpenChange={(next) => next || onCancel()}>
    <DialogContent size="sm" data-testid="discard-draft-dialog">
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        <DialogDescription>{description}</DialogDescription>
      </DialogHeader>
      <DialogFooter>
        <Button variant="quiet" autoFocus onClick={onCancel}>
          Keep editing
        </Button>
        <Button variant="danger" onClick={onConfirm}>
          {confirmLabel}
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
);
