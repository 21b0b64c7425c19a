import { type ReactElement, type ReactNode, useId, useState } from "react";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { Label } from "../controls/label.tsx";
import { PlainForm } from "../form/plain-form.tsx";
import { useIsMounted } from "../hooks/use-is-mounted.ts";
import { Dialog, DialogTrigger } from "./dialog.tsx";
import { Question } from "./question.tsx";

interface QuestionProps {
  title: ReactNode;
  description: ReactNode;
  confirmLabel?: ReactNode;
  cancelLabel?: ReactNode;
  /** The exact text that the user must type to enable the button. */
  confirmText?: string;
  onConfirm(): unknown;
  pending?: boolean;
}

interface ConfirmDialogProps extends QuestionProps {
  /** The element that opens the dialog. Without it, the dialog is open as long as it is rendered. */
  trigger?: ReactElement;
  onClose?(): void;
}

/** Asks for confirmation before a deletion or another action that can't be undone. */
export function ConfirmDialog({ trigger, onClose, ...contentProps }: ConfirmDialogProps) {
  const [isOpen, setOpen] = useState(false);
  const isShown = isOpen || !trigger;
  function handleOpenChange(open: boolean) {
    setOpen(open);
    if (!open) onClose?.();
  }
  return (
    <Dialog open={isShown} onOpenChange={handleOpenChange}>
      {trigger && <DialogTrigger asChild>{trigger}</DialogTrigger>}
      {isShown && <ConfirmDialogContent {...contentProps} onDone={() => handleOpenChange(false)} />}
    </Dialog>
  );
}

function ConfirmDialogContent({
  title,
  description,
  confirmLabel = "Delete",
  cancelLabel,
  confirmText,
  onConfirm,
  pending = false,
  onDone,
}: QuestionProps & { onDone: () => void }) {
  const formId = useId();
  const [typedText, setTypedText] = useState("");
  const [isRunning, setRunning] = useState(false);
  const isBusy = pending || isRunning;
  const isMounted = useIsMounted();

  async function confirm() {
    setRunning(true);
    try {
      await onConfirm();
      if (isMounted()) onDone();
    } catch {
      // `onConfirm` reports the error itself. Keep the dialog open, so that the user can try again.
    } finally {
      setRunning(false);
    }
  }

  return (
    <Question
      title={title}
      description={description}
      cancelLabel={cancelLabel}
      action={
        <Button
          type="submit"
          form={formId}
          variant="destructive"
          loading={isBusy}
          disabled={isBusy || (confirmText !== undefined && typedText !== confirmText)}
          onClick={confirm}
        >
          {confirmLabel}
        </Button>
      }
    >
      {confirmText !== undefined && (
        <PlainForm id={formId} className="grid gap-1.5">
          <Label htmlFor="confirm-text">
            <span>
              Type <span className="font-medium text-ink">{confirmText}</span> to confirm
            </span>
          </Label>
          <Input
            id="confirm-text"
            autoComplete="off"
            value={typedText}
            onChange={(event) => setTypedText(event.target.value)}
          />
        </PlainForm>
      )}
    </Question>
  );
}
