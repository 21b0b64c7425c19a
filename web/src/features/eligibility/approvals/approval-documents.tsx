/*
 * Lists the documents stored with an approval record, lets the user download them and, with edit
 * rights, upload more. The list comes from the record that the parent passes in. An upload does
 * not add to it directly, but invalidates the approval queries. The chosen file lives in component
 * state beside the form, so the upload form has to guard, send and reset it separately from the
 * typed details.
 */
import { Download, FileText, Upload } from "lucide-react";
import { useState } from "react";
import { z } from "zod";
import { endpoints } from "#core/api/endpoints.ts";
import { downloadBlob } from "#core/api/files.ts";
import type { ApprovalDocument, ApprovalRecord, DocumentKind } from "#core/api/records/eligibility.ts";
import { formatBytes, formatDate } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { DateField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { optionalDate } from "./approval-form.ts";
import { daysUntil, removeTime } from "./approval-record.ts";
import { APPROVAL_QUERIES } from "./use-approvals.ts";

/**
 * The upload schema and the select options both derive from this list, so a new kind is added here
 * and in the labels below.
 */
const DOCUMENT_KINDS = ["invoice", "loa", "other"] as const;

/**
 * The Record type makes a missing label a type error when a kind is added to DocumentKind.
 */
const DOCUMENT_KIND_LABELS: Record<DocumentKind, string> = {
  invoice: "Invoice",
  loa: "Letter of authorization",
  other: "Other",
};

export function ApprovalDocuments({ record }: { record: ApprovalRecord }) {
  const canEdit = useCanEdit();
  // One write serves the whole list, so all download buttons are disabled while a download is
  // running. The file is saved under the name it was uploaded with.
  const download = useWrite({
    send: ({ id }: ApprovalDocument) => endpoints.downloadApprovalDocument(record.id, id),
    onSuccess: ({ blob }, { original_filename }) => downloadBlob(blob, original_filename),
  });
  return (
    <div className="grid gap-4">
      {record.documents?.length ? (
        <ul className="grid gap-3">
          {record.documents.map((document) => (
            <li key={document.id} className="flex items-start gap-2.5">
              <FileText aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-ink-3" />
              <DocumentFacts document={document} />
              <Button
                variant="ghost"
                size="xs"
                aria-label={`Download ${document.original_filename}`}
                disabled={download.pending}
                onClick={() => download.run(document)}
              >
                <Download aria-hidden="true" />
                Download
              </Button>
            </li>
          ))}
        </ul>
      ) : (
        <p className="text-ink-3">No documents yet. Upload invoices or letters you already hold.</p>
      )}
      {canEdit && <UploadForm recordId={record.id} />}
    </div>
  );
}

/**
 * A kind without a label is shown as it came. The hash is cut to its first 10 characters, with the
 * full value in the tooltip.
 */
function DocumentFacts({ document }: { document: ApprovalDocument }) {
  const { original_filename, kind, size_bytes, supplier_name, document_date, expires_on, sha256 } = document;
  const expiry = formatDate(removeTime(expires_on));
  // A document without an expiry date counts as 0 days and so isn't expired. One that expires
  // today also gives 0 and still reads as "Expires". The day after, the value is -1 and it reads
  // as "Expired".
  const isExpired = useTimeBasedValue(() => (daysUntil(expires_on) ?? 0) < 0);
  return (
    <div className="min-w-0 flex-1">
      <p title={original_filename} className="truncate font-medium text-ink">
        {original_filename}
      </p>
      <p className="wrap-anywhere flex flex-wrap gap-x-3 text-ink-3 text-label">
        <span>{DOCUMENT_KIND_LABELS[kind] ?? kind}</span>
        <span>{formatBytes(size_bytes)}</span>
        {supplier_name && <span>{supplier_name}</span>}
        {document_date && <span>Dated {formatDate(removeTime(document_date))}</span>}
        {expiry &&
          (isExpired ? <StatusText tone="fail">Expired {expiry}</StatusText> : <span>Expires {expiry}</span>)}
        <span title={`SHA-256 ${sha256}`}>sha256 {sha256.slice(0, 10)}…</span>
      </p>
    </div>
  );
}

/**
 * The file isn't part of the schema, since it is held outside the form and added when sending.
 */
const uploadSchema = z.object({
  kind: z.enum(DOCUMENT_KINDS),
  supplier_name: z.string().trim(),
  document_date: optionalDate,
  expires_on: optionalDate,
});

/**
 * Shared by the defaults and by the reset after an upload, so both leave the same fields empty.
 */
const EMPTY_DETAILS = { supplier_name: "", document_date: "", expires_on: "" };

const KIND_OPTIONS = DOCUMENT_KINDS.map((value) => ({ value, label: DOCUMENT_KIND_LABELS[value] }));

const UNSAVED_LABEL = "this document";

/**
 * Uploads one document at a time. The submit button stays disabled until a file is chosen, and the
 * file drop is disabled while the form is saving.
 */
function UploadForm({ recordId }: { recordId: string }) {
  const [file, setFile] = useState<File>();
  // Serves as the key of the file drop. Raising it makes React mount a new one, which discards
  // whatever the old one held.
  const [uploadCount, setUploadCount] = useState(0);
  // The form doesn't know about the file, so a chosen file needs its own guard even if no field
  // was touched.
  useLeaveGuard(file !== undefined, UNSAVED_LABEL);

  const form = useForm({
    unsavedName: UNSAVED_LABEL,
    recordId,
    schema: uploadSchema,
    defaults: { kind: "invoice", ...EMPTY_DETAILS },
    key: ["approvals", recordId, "upload"],
    // The assertion holds because the submit button is disabled without a file.
    send: (details) => endpoints.uploadApprovalDocument(recordId, { ...details, file: file! }),
    successMessage: ({ original_filename }) => `Uploaded ${original_filename}`,
    errorMessage: "Upload failed",
    invalidates: APPROVAL_QUERIES,
    // Keeps the document type for the next upload, which helps with several invoices in a row. The
    // other details describe a single file and are emptied.
    getNextValues: ({ kind }) => ({ kind, ...EMPTY_DETAILS }),
    onSuccess() {
      // Clearing the file lifts the leave guard and disables the submit button again. The file
      // drop isn't told about this state, so it is reset through its key.
      setFile(undefined);
      setUploadCount((count) => count + 1);
    },
  });

  return (
    <Form form={form} className="grid gap-3 border-rule border-t pt-4">
      <h4 className="font-semibold text-ink">Add a document</h4>
      <FileDrop
        key={uploadCount}
        accept=".pdf,.png,.jpg,.jpeg"
        label="Drop an invoice or letter here, or browse"
        hint="PDF, PNG or JPEG, up to 10 MB"
        disabled={form.saving}
        onFile={setFile}
      />
      <div className="grid grid-cols-[repeat(auto-fit,minmax(10rem,1fr))] gap-3">
        <SelectField form={form} name="kind" label="Document type" options={KIND_OPTIONS} />
        <TextField form={form} name="supplier_name" label="Supplier" optional />
        <DateField form={form} name="document_date" label="Document date" optional />
        <DateField form={form} name="expires_on" label="Expires on" optional />
      </div>
      <SubmitButton form={form} variant="secondary" size="sm" disabled={!file} className="justify-self-start">
        <Upload aria-hidden="true" />
        Upload document
      </SubmitButton>
    </Form>
  );
}
