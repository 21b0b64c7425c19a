/*
 * Wraps a trigger element in a dialog that runs an action only after a second click and, if asked,
 * after a given text is typed. The open state, the typed text and the running flag live here, so
 * the caller supplies just the action and the words. Opening and closing go through one function,
 * which also resets the text.
 */
import { type ReactElement, type ReactNode, useState } from "react";
import { Button } from "./button.tsx";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "./dialog.tsx";
import { Input } from "./input.tsx";
import { Label } from "./label.tsx";

interface ConfirmDialogProps {
  /** The element that opens the dialog. */
  trigger: ReactElement;
  title: ReactNode;
  description: ReactNode;
  confirmLabel?: ReactNode;
  /** What must be typed, to the letter, before the action can run. */
  confirmText?: string;
  /**
   * May return a promise, which is awaited. Throwing or rejecting is how it signals failure.
   */
  onConfirm(): unknown;
  /**
   * Lets the caller show its own work as busy, in addition to the run tracked here.
   */
  pending?: boolean;
}

/** Asks before something is destroyed. */
export function ConfirmDialog({
  trigger,
  title,
  description,
  confirmLabel = "Delete",
  confirmText,
  onConfirm,
  pending = false,
}: ConfirmDialogProps) {
  const [isOpen, setOpen] = useState(false);
  const [typed, setTyped] = useState("");
  const [isRunning, setRunning] = useState(false);
  const isBusy = pending || isRunning;

  // Clears the text on closing, so that it must be typed again the next time.
  function changeOpen(open: boolean) {
    setOpen(open);
    if (!open) setTyped("");
  }

  async function confirm() {
    setRunning(true);
    try {
      await onConfirm();
      // Reached only on success. It calls `changeOpen` rather than `setOpen`, because the dialog
      // doesn't report a change that comes from its own `open` prop.
      changeOpen(false);
    } catch {
      // Whoever gave the action tells of its failure; the dialog stays for another try.
    } finally {
      // Runs after a failure too, otherwise the button would stay disabled and block another try.
      setRunning(false);
    }
  }

  return (
    <Dialog open={isOpen} onOpenChange={changeOpen}>
      <DialogTrigger asChild>{trigger}</DialogTrigger>
      <DialogContent size="sm">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription asChild>
            <div>{description}</div>
          </DialogDescription>
        </DialogHeader>
        {confirmText !== undefined && (
          <div className="grid gap-1.5">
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
          </div>
        )}
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="quiet">Cancel</Button>
          </DialogClose>
          <Button
            variant="destructive"
            loading={isBusy}
            disabled={isBusy || (confirmText !== undefined && typed !== confirmText)}
            onClick={confirm}
          >
            {confirmLabel}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
