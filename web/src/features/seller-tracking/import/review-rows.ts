import type { SellerImportPreview, SellerImportRow } from "#core/api/records/seller-tracking.ts";
import type { Tone } from "#ui/display/tone.tsx";

/** The key identifies a row for edits, and stays the same after a check. */
export interface ReviewRow extends SellerImportRow {
  key: number;
}

export interface Review extends SellerImportPreview {
  rows: ReviewRow[];
}

const IMPORT_ROW_STATUSES = new Map<string, { label: string; tone: Tone }>([
  ["ready", { label: "Ready", tone: "pass" }],
  ["invalid", { label: "Invalid", tone: "fail" }],
  ["duplicate", { label: "Duplicate", tone: "neutral" }],
  ["already_tracked", { label: "Already tracked", tone: "neutral" }],
  ["amazon", { label: "Amazon retail", tone: "warn" }],
]);

export const importStatusOf = (status: string) =>
  IMPORT_ROW_STATUSES.get(status) ?? { label: status, tone: "unknown" as const };

export const needsAttention = ({ status }: SellerImportRow) =>
  status !== "ready" && status !== "already_tracked";

let lastKey = 0;
const withKey = (row: SellerImportRow): ReviewRow => ({ ...row, key: ++lastKey });

export const joinPreviews = (answers: readonly SellerImportPreview[]): Review => ({
  rows: answers.flatMap(({ rows }) => rows.map(withKey)),
  room: Math.min(...answers.map(({ room }) => room ?? 0)),
  truncated: answers.some(({ truncated }) => truncated),
});

/** Converts the rows to text with one line each, so that the service can check them again. */
export const textOf = (rows: readonly ReviewRow[]) => rows.map(({ input }) => input.trim() || "-").join("\n");

/**
 * Copies the names, tags and notes from the rows that were `sent` to the checked ones. These edits are lost if the
 * check has split a row into several.
 */
export function withEdits(checked: Review, sent: readonly ReviewRow[]): Review {
  if (checked.rows.length !== sent.length) return checked;
  const rows = checked.rows.map((row, index) => {
    const { key, name, tags, notes } = sent[index]!;
    return { ...row, key, name, tags, notes };
  });
  return { ...checked, rows };
}
