/*
 * Shows the dialog for a folder's name, description and sharing. The folder prop decides the mode:
 * with a folder, the form starts from its values and sends edits to updateWorkspace; without one,
 * it starts blank and sends all values to createWorkspace. FOLDER_SCHEMA defines the values for
 * both, and both refresh the same saved research queries. The parent controls visibility by
 * mounting the component, since the dialog is open as long as it is rendered.
 */
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedFolder } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { SwitchField } from "#ui/form/choice-fields.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { getEdits } from "#ui/form/values.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";
import { SAVED_RESEARCH_KEYS } from "../save-to-folder/use-save-to-folder.ts";

/**
 * Trimming comes before the length check, so a name made only of spaces is rejected. A description
 * that is blank after trimming becomes null.
 */
const FOLDER_SCHEMA = z.object({
  name: z.string().trim().min(1, "Give the folder a name"),
  description: z
    .string()
    .trim()
    .transform((text) => text || null),
  shared: z.boolean(),
});

/** Edits a folder, or creates one if none is given. */
export function FolderFormDialog({ folder, onClose }: { folder?: SavedFolder; onClose: () => void }) {
  const form = useForm({
    unsavedName: "this folder",
    recordId: folder?.id,
    schema: FOLDER_SCHEMA,
    defaults: {
      name: folder?.name ?? "",
      description: folder?.description ?? "",
      shared: folder?.shared ?? false,
    },
    // The initial values go through the schema too, so that getEdits compares like with like.
    // Otherwise, an untouched empty description would be "" on one side and null on the other.
    send: (values, initialValues): Promise<unknown> =>
      folder
        ? endpoints.updateWorkspace(folder.id, getEdits(values, FOLDER_SCHEMA.parse(initialValues)))
        : endpoints.createWorkspace(values),
    invalidates: SAVED_RESEARCH_KEYS,
    successMessage: folder ? "Folder updated" : "Folder created",
    errorMessage: "Couldn't save the folder",
    closeView: onClose,
  });
  // Watches these two fields so that the submit button and the sharing hint follow the input while
  // the user is still editing.
  const [name, shared] = useWatch({ control: form.control, name: ["name", "shared"] });
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{folder ? "Edit folder" : "New folder"}</DialogTitle>
          <DialogDescription>
            Group saved research. Shared folders are visible to everyone in your organization.
          </DialogDescription>
        </DialogHeader>
        <Form form={form} className="grid gap-4">
          <TextField form={form} name="name" label="Name" required maxLength={120} />
          <TextareaField
            form={form}
            name="description"
            label="Description (optional)"
            rows={2}
            maxLength={1000}
          />
          <SwitchField
            form={form}
            name="shared"
            label="Share with my organization"
            hint={
              shared
                ? "Items in this folder stay private until the person who saved them shares them."
                : undefined
            }
          />
          <DialogFooter>
            <DialogClose asChild>
              <Button type="button">Cancel</Button>
            </DialogClose>
            <SubmitButton form={form} disabled={!name.trim()}>
              {folder ? "Save" : "Create folder"}
            </SubmitButton>
          </DialogFooter>
        </Form>
      </DialogContent>
    </Dialog>
  );
}
