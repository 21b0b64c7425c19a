/*
 * Holds the bytes of uploaded documents, describes files by type, size and hash, and builds a
 * small PDF for sample documents that have no upload.
 */
import { createHash } from "node:crypto";
import type { ApprovalDocument } from "#core/api/records/eligibility.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

type Bytes = Uint8Array<ArrayBuffer>;

/** Keyed by document ID. Stored separately from the records, which change much more often. */
export const getUploadedBytes = defineState(
  "eligibility.documents",
  (_: Workspace) => new Map<string, Bytes>(),
);

const CONTENT_TYPES = new Map([
  ["pdf", "application/pdf"],
  ["png", "image/png"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
]);

/**
 * Only the last extension counts, in any case, so "scan.v2.PDF" is a PDF. Other extensions give
 * undefined, which callers treat as not supported.
 */
export const getContentType = (name: string) =>
  CONTENT_TYPES.get(/\.(\w+)$/.exec(name.toLowerCase())?.[1] ?? "");

export const getFileDetails = (bytes: Bytes): Pick<ApprovalDocument, "size_bytes" | "sha256"> => ({
  size_bytes: bytes.length,
  sha256: createHash("sha256").update(bytes).digest("hex"),
});

/** Returns a one-page PDF that says it's only a sample. */
export function createSamplePdf(name: string): Bytes {
  // Brackets and backslashes have a meaning in PDF strings, so they are replaced. The result is
  // plain ASCII, which makes the text's length equal to its size in bytes.
  const text = `BT /F1 14 Tf 72 720 Td (Sample data, not a real document: ${name.replace(/[^\w.-]/g, " ")}) Tj ET`;
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
    `<</Length ${text.length}>>\nstream\n${text}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ];
  let body = "%PDF-1.4\n";
  // The 6 stands for the five objects and the required free entry 0. Adding an object means
  // changing it here and in the trailer.
  let xrefTable = "xref\n0 6\n0000000000 65535 f \n";
  for (const [i, object] of objects.entries()) {
    // The offset has to be noted before the object is added. The first object starts right after
    // the nine-byte header, so its entry is 0000000009.
    xrefTable += `${String(body.length).padStart(10, "0")} 00000 n \n`;
    body += `${i + 1} 0 obj\n${object}\nendobj\n`;
  }
  // The table follows the body directly, so the body's length is also the position where readers
  // find the table.
  return new TextEncoder().encode(
    `${body}${xrefTable}trailer\n<</Size 6/Root 1 0 R>>\nstartxref\n${body.length}\n%%EOF\n`,
  );
}
