import { useState } from "react";
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedFolder, SavedFolderInput } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { SwitchField } from "#ui/form/choice-fields.tsx";
import { changeOrCreate, createOnce, isMade } from "#ui/form/create-once.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import type { Edit } from "#ui/form/read-then-write.ts";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { editsOf } from "#ui/form/values.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";
import { SAVED_KEYS } from "../save-to-folder/use-save-to-folder.ts";

const FOLDER_SCHEMA = z.object({
  name: z.string().trim().min(1, "Give the folder a name"),
  description: z
    .string()
    .trim()
    .transform((text) => text || null),
  shared: z.boolean(),
});

function folderSaver(opened?: string) {
  const create = createOnce(endpoints.createWorkspace, ({ id }, folder: SavedFolderInput) =>
    endpoints.updateWorkspace(id, folder),
  );
  return changeOrCreate(
    opened,
    (id, { edited, before }: Edit<SavedFolderInput>): Promise<unknown> =>
      endpoints.updateWorkspace(id, editsOf(edited, before)),
    ({ edited }) => create(edited),
  );
}

/** Edits a folder; without one it creates one. */
export function FolderFormDialog({ folder, onClose }: { folder?: SavedFolder; onClose: () => void }) {
  const [save] = useState(() => folderSaver(folder?.id));
  const form = useForm({
    unsaved: "this folder",
    record: folder?.id,
    schema: FOLDER_SCHEMA,
    defaults: {
      name: folder?.name ?? "",
      description: folder?.description ?? "",
      shared: folder?.shared ?? false,
    },
    send: (edited, unedited) => save({ edited, before: folder ? FOLDER_SCHEMA.parse(unedited) : edited }),
    refreshes: SAVED_KEYS,
    says: (saved) => (isMade(saved, folder?.id) ? "Folder created" : "Folder updated"),
    fails: "Couldn't save the folder",
    closes: onClose,
  });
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
                ? "What is saved in it stays private until whoever saved it chooses Share there."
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
