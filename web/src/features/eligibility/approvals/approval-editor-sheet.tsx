/*
 * Edits an approval record in a sheet, or adds one when no record is given. The form's values are
 * fixed when the editor mounts, and a save passes both the edited and the original values on, so
 * they can be compared with what the service holds by then. For an existing record, the notes go
 * through a conflict check first. Closing with unsaved changes asks for confirmation.
 */
import { useId, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { Button } from "#ui/controls/button.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { useNotesConflict } from "#ui/form/notes-conflict.tsx";
import { createRecordReader, createRecordSaver } from "#ui/form/read-then-write.ts";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { ApprovalFields } from "./approval-fields.tsx";
import {
  APPROVAL_FORM_DEFAULTS,
  type ApprovalFormValues,
  approvalBody,
  approvalFormFromRecord,
  approvalFormSchema,
  approvalPatchBody,
} from "./approval-form.ts";
import { APPROVAL_QUERIES } from "./use-approvals.ts";

interface ApprovalEditorProps {
  /** Undefined for a new record. */
  record?: ApprovalRecord;
  /**
   * Runs after a successful save, after a confirmed discard, and when the sheet is closed with
   * nothing to confirm.
   */
  onClose: () => void;
}

/**
 * Creates the save function for one record, or for a new one if the id is undefined. Checklist
 * steps have no id, so the merge identifies them by label, and a step with a changed label counts
 * as another step.
 */
const createApprovalSaver = (recordId?: string) =>
  createRecordSaver(recordId, {
    fetchAll: endpoints.approvals,
    toFullRecord: approvalFormFromRecord,
    create: (values) => endpoints.createApproval(approvalBody(values)),
    // The patch body has no scope fields, so an update can't change what the approval covers.
    update: (id, values) => endpoints.patchApproval(id, approvalPatchBody(values)),
    mergeOptions: { getId: ({ label }: ApprovalFormValues["checklist"][number]) => label },
  });

/**
 * Creates a new form whenever the sheet opens, so an earlier save or a refetched list can't change what the user types.
 */
export const ApprovalEditorSheet = ({ open, ...editorProps }: ApprovalEditorProps & { open: boolean }) =>
  open && <ApprovalEditor key={editorProps.record?.id} {...editorProps} />;

function ApprovalEditor({ record, onClose }: ApprovalEditorProps) {
  const formId = useId();
  // State keeps the first value, so a refetched record with the same id doesn't replace the
  // defaults while the user is typing.
  const [defaults] = useState(record ? approvalFormFromRecord(record) : APPROVAL_FORM_DEFAULTS);
  const [isConfirming, setConfirming] = useState(false);
  const save = createApprovalSaver(record?.id);

  const form: FormHandle<ApprovalFormValues> = useForm({
    unsavedName: "this approval",
    recordId: record?.id,
    schema: approvalFormSchema,
    defaults,
    // A new record has no stored notes to conflict with and is saved directly. Otherwise the
    // conflict check gets a reader for the stored notes and the save itself as a callback.
    send(edited, original) {
      const saveValues = () => save({ edited, original });
      if (!record) return saveValues();
      const readNotes = createRecordReader(endpoints.approvals, record.id, ({ notes }) => notes);
      return notesConflict.send(edited, original, readNotes, saveValues);
    },
    successMessage: record ? "Approval updated" : "Approval request added",
    errorMessage: "Couldn't save",
    invalidates: APPROVAL_QUERIES,
    closeView: onClose,
  });
  // Declared after the form because it watches the form's notes. The form's send function can
  // still use it, since it runs only after this render has finished.
  const notesConflict = useNotesConflict(form.watch("notes"));
  useUnsavedChanges(form.isDirty, record ? "Approval" : "New approval");
  // Asks only if there are changes and no save is running. During a save, the sheet closes without
  // a question.
  const requestClose = () => (form.isDirty && !form.saving ? setConfirming(true) : onClose());

  return (
    <Sheet open onOpenChange={requestClose}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>{record ? "Edit approval" : "Track an approval"}</SheetTitle>
          <SheetDescription>
            Record what you're applying for in Seller Central and keep your own documents in one place.
          </SheetDescription>
        </SheetHeader>
        <Form id={formId} form={form} className="grid gap-4 p-5 aura:p-6">
          <ApprovalFields form={form} isNew={!record} notesHint={notesConflict.hint} />
        </Form>
        <SheetFooter>
          <Button type="button" onClick={requestClose}>
            Cancel
          </Button>
          <SubmitButton form={form} formId={formId}>
            {record ? "Save changes" : "Add approval"}
          </SubmitButton>
        </SheetFooter>
        <DiscardDialog
          open={isConfirming}
          title="Discard your changes?"
          description="You've changed this approval record without saving."
          confirmLabel="Discard"
          onConfirm={onClose}
          onCancel={() => setConfirming(false)}
        />
      </SheetContent>
    </Sheet>
  );
}
