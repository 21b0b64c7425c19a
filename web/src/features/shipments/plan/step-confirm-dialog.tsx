/*
 * Shows a modal question with a button to go ahead and one to leave things as they are. The
 * component keeps no state: the parent decides when it is open, runs the step and closes it.
 */
import type { ReactNode } from "react";
import { Button } from "#ui/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/dialog.tsx";

interface StepConfirmDialogProps {
  open: boolean;
  title: string;
  confirmLabel: string;
  danger?: boolean;
  /**
   * Blocks the confirm button while the step runs, which prevents a second press. The dialog can
   * still be dismissed.
   */
  pending?: boolean;
  /**
   * The result is ignored, so a returned promise is neither awaited nor caught here.
   */
  onConfirm(): unknown;
  /**
   * Runs for "Keep as is" and when the dialog is dismissed, but not after `onConfirm`.
   */
  onClose(): void;
  children: ReactNode;
}

/** Asks before a weighty step. Whoever runs the step closes it. */
export const StepConfirmDialog = ({
  open,
  title,
  confirmLabel,
  danger = false,
  pending = false,
  onConfirm,
  onClose,
  children,
}: StepConfirmDialogProps) => (
  <Dialog open={open} onOpenChange={(next) => next || onClose()}>
    <DialogContent size="sm">
      <DialogHeader>
        <DialogTitle className="wrap-anywhere">{title}</DialogTitle>
        <DialogDescription asChild>
          <div className="wrap-anywhere grid gap-2.5">{children}</div>
        </DialogDescription>
      </DialogHeader>
      <DialogFooter>
        <Button type="button" variant="quiet" onClick={onClose}>
          Keep as is
        </Button>
        <Button
          type="button"
          variant={danger ? "danger" : "primary"}
          loading={pending}
          disabled={pending}
          onClick={() => onConfirm()}
        >
          {confirmLabel}
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
);
