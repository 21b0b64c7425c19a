import { z } from "zod";
import { Button } from "#ui/controls/button.tsx";
import { Locked } from "#ui/controls/use-disabled.ts";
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

const schema = z.object({ name: z.string().trim() });

interface RenameSellerDialogProps {
  name: string;
  busy: boolean;
  onSave: (name: string | null) => void;
  onClose: () => void;
}

export function RenameSellerDialog({ name, busy, onSave, onClose }: RenameSellerDialogProps) {
  const form = useForm({
    unsaved: "this seller's name",
    schema,
    defaults: { name },
    onSubmit: (values) => busy || onSave(values.name || null),
  });
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent size="sm">
        <DialogHeader>
          <DialogTitle>Rename seller</DialogTitle>
          <DialogDescription>The name is only shown in Zanquill.</DialogDescription>
        </DialogHeader>
        <Form form={form} className="contents">
          <Locked value={busy}>
            <TextField form={form} name="name" label="Name" maxLength={120} />
          </Locked>
          <DialogFooter>
            <Button type="button" variant="quiet" onClick={onClose}>
              Cancel
            </Button>
            <SubmitButton form={form} disabled={busy}>
              Save
            </SubmitButton>
          </DialogFooter>
        </Form>
      </DialogContent>
    </Dialog>
  );
}
