import { useId, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { Button } from "#ui/controls/button.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { useNewerNotes } from "#ui/form/newer-notes.tsx";
import { readListed, saveListed } from "#ui/form/read-then-write.ts";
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
import { APPROVAL_READERS } from "./use-approvals.ts";

interface EditorProps {
  /** Undefined for a new record. */
  record?: ApprovalRecord;
  onClose: () => void;
}

const approvalSaver = (opened?: string) =>
  saveListed(opened, {
    list: endpoints.approvals,
    wholeOf: approvalFormFromRecord,
    create: (values) => endpoints.createApproval(approvalBody(values)),
    update: (id, values) => endpoints.patchApproval(id, approvalPatchBody(values)),
    parts: { idOf: ({ label }: ApprovalFormValues["checklist"][number]) => label },
  });

/**
 * Creates a new form whenever the sheet opens, so an earlier save or a refetched list can't change what the user types.
 */
export const ApprovalEditorSheet = ({ open, ...editor }: EditorProps & { open: boolean }) =>
  open && <Editor key={editor.record?.id} {...editor} />;

function Editor({ record, onClose }: EditorProps) {
  const formId = useId();
  const [defaults] = useState(record ? approvalFormFromRecord(record) : APPROVAL_FORM_DEFAULTS);
  const [isAsking, setAsking] = useState(false);
  const save = approvalSaver(record?.id);

  const form: FormHandle<ApprovalFormValues> = useForm({
    unsaved: "this approval",
    record: record?.id,
    schema: approvalFormSchema,
    defaults,
    send: (edited, before) =>
      record
        ? newerNotes.send(
            edited,
            before,
            readListed(endpoints.approvals, record.id, ({ notes }) => notes),
            () => save({ edited, before }),
          )
        : save({ edited, before }),
    says: record ? "Approval updated" : "Approval request added",
    fails: "Couldn't save",
    refreshes: APPROVAL_READERS,
    closes: onClose,
  });
  const newerNotes = useNewerNotes(form.watch("notes"));
  useUnsavedChanges(form.isDirty, record ? "Approval" : "New approval");
  const close = () => (form.isDirty && !form.saving ? setAsking(true) : onClose());

  return (
    <Sheet open onOpenChange={close}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>{record ? "Edit approval" : "Track an approval"}</SheetTitle>
          <SheetDescription>
            Record what you're applying for in Seller Central and keep your own documents in one place.
          </SheetDescription>
        </SheetHeader>
        <Form id={formId} form={form} className="grid gap-4 p-5 aura:p-6">
          <ApprovalFields form={form} isNew={!record} notesHint={newerNotes.hint} />
        </Form>
        <SheetFooter>
          <Button type="button" onClick={close}>
            Cancel
          </Button>
          <SubmitButton form={form} formId={formId}>
            {record ? "Save changes" : "Add approval"}
          </SubmitButton>
        </SheetFooter>
        <DiscardDialog
          open={isAsking}
          title="Discard your changes?"
          description="You've changed this approval record without saving."
          confirmLabel="Discard"
          onConfirm={onClose}
          onCancel={() => setAsking(false)}
        />
      </SheetContent>
    </Sheet>
  );
}
