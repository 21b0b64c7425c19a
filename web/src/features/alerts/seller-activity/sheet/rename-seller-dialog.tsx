/*
 * Asks for a seller's display name and passes the trimmed result to the parent, with null standing
 * for a cleared name. The dialog is open for as long as it is mounted, so the parent closes it by
 * no longer rendering it.
 */
import { z } from "zod";
import { Button } from "#ui/controls/button.tsx";
import { LockedContext } from "#ui/controls/use-disabled.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";

/**
 * Trimming happens during validation, so onSubmit never sees surrounding spaces. There is no
 * minimum length, because an empty name is a valid way to clear it.
 */
const schema = z.object({ name: z.string().trim() });

interface RenameSellerDialogProps {
  name: string;
  isSaving: boolean;
  onSave: (name: string | null) => void;
  onClose: () => void;
}

export function RenameSellerDialog({ name, isSaving, onSave, onClose }: RenameSellerDialogProps) {
  const form = useForm({
    unsavedName: "this seller's name",
    schema,
    defaults: { name },
    // The isSaving check stops a second submission while a save is running, even if it doesn't
    // come from the disabled button. A name of two spaces is trimmed to nothing and sent as null.
    onSubmit(values) {
      if (!isSaving) onSave(values.name || null);
    },
  });
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent size="sm">
        <DialogHeader>
          <DialogTitle>Rename seller</DialogTitle>
          <DialogDescription>The name is only shown in Zanquill.</DialogDescription>
        </DialogHeader>
        <Form form={form} className="contents">
          <LockedContext value={isSaving}>
            <TextField form={form} name="name" label="Name" maxLength={120} />
          </LockedContext>
          <DialogFooter>
            <Button type="button" variant="quiet" onClick={onClose}>
              Cancel
            </Button>
            <SubmitButton form={form} disabled={isSaving}>
              Save
            </SubmitButton>
          </DialogFooter>
        </Form>
      </DialogContent>
    </Dialog>
  );
}
