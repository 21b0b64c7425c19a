import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Dialog } from "#ui/overlay/dialog.tsx";
import { Question } from "#ui/overlay/question.tsx";
import { useOpening } from "#ui/overlay/use-opening.ts";

interface StepConfirmDialogProps {
  open: boolean;
  title: string;
  confirmLabel: string;
  danger?: boolean;
  pending?: boolean;
  /** While something is missing, which `children` names. */
  disabled?: boolean;
  /** `close` does nothing once the person has closed the question. */
  onConfirm(close: () => void): unknown;
  onClose(): void;
  children: ReactNode;
}

/** Asks before a weighty step. Whoever runs the step closes it. */
export function StepConfirmDialog({
  open,
  title,
  confirmLabel,
  danger = false,
  pending = false,
  disabled = false,
  onConfirm,
  onClose,
  children,
}: StepConfirmDialogProps) {
  const rememberOpening = useOpening(open);
  function confirm(): void {
    const isSameOpening = rememberOpening();
    onConfirm(() => isSameOpening() && onClose());
  }
  return (
    <Dialog open={open} onOpenChange={(next) => next || onClose()}>
      <Question
        title={<span className="wrap-anywhere">{title}</span>}
        description={<div className="wrap-anywhere grid gap-2.5">{children}</div>}
        cancelLabel="Keep as is"
        action={
          <Button
            type="button"
            variant={danger ? "danger" : "primary"}
            loading={pending}
            disabled={pending || disabled}
            onClick={confirm}
          >
            {confirmLabel}
          </Button>
        }
      />
    </Dialog>
  );
}
