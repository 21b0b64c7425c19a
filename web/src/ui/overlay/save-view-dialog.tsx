/*
 * Shows a dialog with a name field and an optional switch, and passes the trimmed name to
 * `onSubmit`. The parent controls whether the dialog is open, while `ViewForm` keeps the input and
 * the sending state. Radix unmounts the content on close, so each opening starts again from
 * `initialName`. After a successful save, `onDone` asks the parent to close the dialog.
 */
import { type FormEvent, useId, useState } from "react";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { Label } from "../controls/label.tsx";
import { Switch } from "../controls/switch.tsx";
import { useIsMounted } from "../hooks/use-is-mounted.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "./dialog.tsx";

interface FormProps {
  nameLabel: string;
  namePlaceholder?: string;
  initialName?: string;
  maxNameLength: number;
  submitLabel: string;
  /** The label of the switch that makes the view the default. Without it, there is no switch. */
  defaultOption?: string;
  /**
   * Lets the parent block the form, in addition to the form's own state while it is sending.
   */
  pending?: boolean;
  /** The dialog closes once the returned promise resolves. It stays open if the promise rejects. */
  onSubmit: (name: string, options: { isDefault: boolean }) => unknown;
  onDone: () => void;
}

interface SaveViewDialogProps extends Omit<FormProps, "onDone"> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  /**
   * Without it, `aria-describedby` is explicitly undefined, which tells Radix that the missing
   * description is intended.
   */
  description?: string;
}

/** Asks for the name of a new view, or renames an existing one. */
export const SaveViewDialog = ({
  open,
  onOpenChange,
  title,
  description,
  ...formProps
}: SaveViewDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent size="sm" {...(!description && { "aria-describedby": undefined })}>
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        {description && <DialogDescription>{description}</DialogDescription>}
      </DialogHeader>
      <ViewForm {...formProps} onDone={() => onOpenChange(false)} />
    </DialogContent>
  </Dialog>
);

function ViewForm({
  nameLabel,
  namePlaceholder,
  initialName = "",
  maxNameLength,
  submitLabel,
  defaultOption,
  pending = false,
  onSubmit,
  onDone,
}: FormProps) {
  const id = useId();
  // `initialName` is only read on mount, so changing it while the dialog is open doesn't affect
  // the field.
  const [name, setName] = useState(initialName);
  const [isDefault, setIsDefault] = useState(false);
  const [isSending, setIsSending] = useState(false);
  const isBusy = pending || isSending;
  const isMounted = useIsMounted();

  const handleSubmit = async (event: FormEvent) => {
    event.preventDefault();
    const trimmedName = name.trim();
    // Repeats the condition of the disabled button for submit events that don't come from it. A
    // name of three spaces is trimmed to nothing and stops here.
    if (!trimmedName || isBusy) return;
    setIsSending(true);
    try {
      // A result that isn't a promise counts as success at once.
      await onSubmit(trimmedName, { isDefault });
      // The user can cancel while the request is running and open the dialog again. Without this
      // check, the old form's response would close the new dialog.
      if (isMounted()) onDone();
    } catch {
      // `onSubmit` reports the error itself.
    } finally {
      // Also runs after a failure, so the user can try again with the name still in the field.
      setIsSending(false);
    }
  };

  return (
    <form onSubmit={handleSubmit} className="grid gap-4">
      <div className="grid gap-1.5">
        <Label htmlFor={`${id}-name`}>{nameLabel}</Label>
        <Input
          id={`${id}-name`}
          autoFocus
          autoComplete="off"
          maxLength={maxNameLength}
          placeholder={namePlaceholder}
          value={name}
          onChange={(event) => setName(event.currentTarget.value)}
        />
      </div>
      {defaultOption && (
        <div className="flex items-center gap-2.5">
          <Switch id={`${id}-default`} checked={isDefault} onCheckedChange={setIsDefault} />
          <Label htmlFor={`${id}-default`} className="font-normal">
            {defaultOption}
          </Label>
        </div>
      )}
      <DialogFooter>
        <DialogClose asChild>
          <Button type="button">Cancel</Button>
        </DialogClose>
        <Button type="submit" variant="primary" disabled={!name.trim() || isBusy} loading={isBusy}>
          {submitLabel}
        </Button>
      </DialogFooter>
    </form>
  );
}
