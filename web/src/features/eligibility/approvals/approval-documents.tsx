import { Download, FileText, Upload } from "lucide-react";
import { type ChangeEvent, useId, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import { downloadBlob } from "#core/api/files.ts";
import type { ApprovalDocument, ApprovalRecord, DocumentKind } from "#core/api/records/eligibility.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { formatBytes, formatDate } from "#ui/format.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { dayOf, daysUntil } from "./approval-record.ts";
import { APPROVAL_READERS } from "./use-approvals.ts";

const DOCUMENT_KINDS = ["invoice", "loa", "other"] as const;

const DOCUMENT_KIND_LABELS: Record<DocumentKind, string> = {
  invoice: "Invoice",
  loa: "Letter of authorization",
  other: "Other",
};

export function ApprovalDocuments({ record }: { record: ApprovalRecord }) {
  const canEdit = useCanEdit();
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

function DocumentFacts({ document }: { document: ApprovalDocument }) {
  const { original_filename, kind, size_bytes, supplier_name, document_date, expires_on, sha256 } = document;
  const expiry = formatDate(dayOf(expires_on));
  return (
    <div className="min-w-0 flex-1">
      <p title={original_filename} className="truncate font-medium text-ink">
        {original_filename}
      </p>
      <p className="wrap-anywhere flex flex-wrap gap-x-3 text-ink-3 text-label">
        <span>{DOCUMENT_KIND_LABELS[kind] ?? kind}</span>
        <span>{formatBytes(size_bytes)}</span>
        {supplier_name && <span>{supplier_name}</span>}
        {document_date && <span>Dated {formatDate(dayOf(document_date))}</span>}
        {expiry &&
          ((daysUntil(expires_on) ?? 0) < 0 ? (
            <StatusText tone="fail">Expired {expiry}</StatusText>
          ) : (
            <span>Expires {expiry}</span>
          ))}
        <span title={`SHA-256 ${sha256}`}>sha256 {sha256.slice(0, 10)}…</span>
      </p>
    </div>
  );
}

const NO_DETAILS = { supplier_name: "", document_date: "", expires_on: "" };
type Details = typeof NO_DETAILS;

function UploadForm({ recordId }: { recordId: string }) {
  const id = useId();
  const [file, setFile] = useState<File>();
  const [kind, setKind] = useState<DocumentKind>("invoice");
  const [details, setDetails] = useState(NO_DETAILS);
  const [uploads, setUploads] = useState(0);

  const upload = useWrite({
    key: ["approvals", recordId, "upload"],
    send: (sent: Details & { file: File; kind: DocumentKind }) =>
      endpoints.uploadApprovalDocument(recordId, { ...sent, supplier_name: sent.supplier_name.trim() }),
    says: ({ original_filename }) => `Uploaded ${original_filename}`,
    fails: "Upload failed",
    refreshes: APPROVAL_READERS,
    onSuccess(_, sent) {
      setFile(undefined);
      setUploads((count) => count + 1);
      // What was typed meanwhile is meant for the next document.
      setDetails((now) => {
        const left = (name: keyof Details) => (now[name] === sent[name] ? "" : now[name]);
        return {
          supplier_name: left("supplier_name"),
          document_date: left("document_date"),
          expires_on: left("expires_on"),
        };
      });
    },
  });

  const field = (name: keyof Details) => ({
    id: `${id}-${name}`,
    value: details[name],
    onChange: ({ target: { value } }: ChangeEvent<HTMLInputElement>) =>
      setDetails((now) => ({ ...now, [name]: value })),
  });

  return (
    <div className="grid gap-3 border-rule border-t pt-4">
      <h4 className="font-semibold text-ink">Add a document</h4>
      <FileDrop
        key={uploads}
        accept=".pdf,.png,.jpg,.jpeg"
        label="Drop an invoice or letter here, or browse"
        hint="PDF, PNG or JPEG, up to 10 MB"
        disabled={upload.pending}
        onFile={setFile}
      />
      <div className="grid grid-cols-[repeat(auto-fit,minmax(10rem,1fr))] gap-3">
        <FormField label="Document type" htmlFor={`${id}-kind`}>
          <NativeSelect
            id={`${id}-kind`}
            value={kind}
            onChange={({ target }) => setKind(DOCUMENT_KINDS[target.selectedIndex] ?? kind)}
          >
            {DOCUMENT_KINDS.map((value) => (
              <option key={value} value={value}>
                {DOCUMENT_KIND_LABELS[value]}
              </option>
            ))}
          </NativeSelect>
        </FormField>
        <FormField label="Supplier" htmlFor={`${id}-supplier_name`} optional>
          <Input autoComplete="off" {...field("supplier_name")} />
        </FormField>
        <FormField label="Document date" htmlFor={`${id}-document_date`} optional>
          <Input type="date" {...field("document_date")} />
        </FormField>
        <FormField label="Expires on" htmlFor={`${id}-expires_on`} optional>
          <Input type="date" {...field("expires_on")} />
        </FormField>
      </div>
      <Button
        size="sm"
        loading={upload.pending}
        disabled={!file || upload.pending}
        onClick={() => file && upload.run({ file, kind, ...details })}
        className="justify-self-start"
      >
        <Upload aria-hidden="true" />
        Upload document
      </Button>
    </div>
  );
}
