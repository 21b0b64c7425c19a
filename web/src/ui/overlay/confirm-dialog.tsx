import { type ReactElement, type ReactNode, useId, useState } from "react";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { Label } from "../controls/label.tsx";
import { PlainForm } from "../form/plain-form.tsx";
import { ChangedMeanwhile } from "../form/read-then-write.ts";
import { Dialog, DialogTrigger } from "./dialog.tsx";
import { Question } from "./question.tsx";
import { useOpenedWith, useOpening } from "./use-opening.ts";

interface ConfirmDialogProps<Seen> {
  /** The element that opens the dialog. Without one it is open for as long as it is drawn. */
  trigger?: ReactElement;
  onClose?(): void;
  title: ReactNode;
  description: ReactNode;
  confirmLabel?: ReactNode;
  cancelLabel?: ReactNode;
  /** What must be typed, to the letter, before the action can run. */
  confirmText?: string;
  /** The record that the question is about. The action gets it as it was when the person was asked. */
  seen?: Seen;
  onConfirm(seen: Seen): unknown;
  pending?: boolean;
}

/** Asks before something is destroyed. */
export function ConfirmDialog<Seen>({
  trigger,
  onClose,
  title,
  description,
  confirmLabel = "Delete",
  cancelLabel,
  confirmText,
  seen,
  onConfirm,
  pending = false,
}: ConfirmDialogProps<Seen>) {
  const formId = useId();
  const [isOpen, setOpen] = useState(false);
  const [typed, setTyped] = useState("");
  const [isRunning, setRunning] = useState(false);
  const isBusy = pending || isRunning;
  const isShown = isOpen || !trigger;
  const rememberOpening = useOpening(isShown);
  const seenThen = useOpenedWith(isShown, seen as Seen);

  function changeOpen(open: boolean) {
    setOpen(open);
    if (open) return;
    setTyped("");
    onClose?.();
  }

  async function confirm() {
    const isSameOpening = rememberOpening();
    setRunning(true);
    try {
      await onConfirm(seenThen);
      if (isSameOpening()) changeOpen(false);
    } catch (error) {
      // Whoever gave the action tells of its failure. The dialog stays for another try, unless its question is old.
      if (error instanceof ChangedMeanwhile && isSameOpening()) changeOpen(false);
    } finally {
      setRunning(false);
    }
  }

  return (
    <Dialog open={isShown} onOpenChange={changeOpen}>
      {trigger && <DialogTrigger asChild>{trigger}</DialogTrigger>}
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
            disabled={isBusy || (confirmText !== undefined && typed !== confirmText)}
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
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
            />
          </PlainForm>
        )}
      </Question>
    </Dialog>
  );
}
