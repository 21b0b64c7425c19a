import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { useIsMounted } from "#ui/hooks/use-is-mounted.ts";
import { Dialog } from "#ui/overlay/dialog.tsx";
import { Question } from "#ui/overlay/question.tsx";

interface StepConfirmDialogProps {
  title: string;
  confirmLabel: string;
  danger?: boolean;
  pending?: boolean;
  /** Set this while something is missing, and explain it in `children`. */
  disabled?: boolean;
  /** `close` does nothing if the user has already closed the dialog. */
  onConfirm(close: () => void): unknown;
  onClose(): void;
  children: ReactNode;
}

/** Asks for confirmation before an important step. The dialog is open as long as it is rendered. */
export function StepConfirmDialog({
  title,
  confirmLabel,
  danger = false,
  pending = false,
  disabled = false,
  onConfirm,
  onClose,
  children,
}: StepConfirmDialogProps) {
  const isMounted = useIsMounted();
  return (
    <Dialog open onOpenChange={onClose}>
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
            onClick={() => onConfirm(() => isMounted() && onClose())}
          >
            {confirmLabel}
          </Button>
        }
      />
    </Dialog>
  );
}
