import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Dialog } from "#ui/overlay/dialog.tsx";
import { Question } from "#ui/overlay/question.tsx";
import { useOpenedWith, useOpening } from "#ui/overlay/use-opening.ts";

interface StepConfirmDialogProps<Seen> {
  open: boolean;
  title: string;
  confirmLabel: string;
  danger?: boolean;
  pending?: boolean;
  /** While something is missing, which `children` names. */
  disabled?: boolean;
  /** As in a `ConfirmDialog`. */
  seen?: Seen;
  /** `close` does nothing once the person has closed the question. */
  onConfirm(close: () => void, seen: Seen): unknown;
  onClose(): void;
  children: ReactNode;
}

/** Asks before a weighty step. Whoever runs the step closes it. */
export function StepConfirmDialog<Seen>({
  open,
  title,
  confirmLabel,
  danger = false,
  pending = false,
  disabled = false,
  seen,
  onConfirm,
  onClose,
  children,
}: StepConfirmDialogProps<Seen>) {
  const rememberOpening = useOpening(open);
  const seenThen = useOpenedWith(open, seen as Seen);
  function confirm(): void {
    const isSameOpening = rememberOpening();
    onConfirm(() => isSameOpening() && onClose(), seenThen);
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
