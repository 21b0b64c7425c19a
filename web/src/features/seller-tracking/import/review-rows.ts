import type { SellerImportPreview, SellerImportRow } from "#core/api/records/seller-tracking.ts";
import type { Tone } from "#ui/display/tone.tsx";

/** The key identifies a row for edits, and stays the same after a check. */
export interface ReviewRow extends SellerImportRow {
  key: number;
}

export interface ImportReview extends SellerImportPreview {
  rows: ReviewRow[];
}

const IMPORT_ROW_STATUSES = new Map<string, { label: string; tone: Tone }>([
  ["ready", { label: "Ready", tone: "pass" }],
  ["invalid", { label: "Invalid", tone: "fail" }],
  ["duplicate", { label: "Duplicate", tone: "neutral" }],
  ["already_tracked", { label: "Already tracked", tone: "neutral" }],
  ["amazon", { label: "Amazon retail", tone: "warn" }],
]);

export const getStatusDisplay = (status: string) =>
  IMPORT_ROW_STATUSES.get(status) ?? { label: status, tone: "unknown" as const };

export const needsAttention = ({ status }: SellerImportRow) =>
  status !== "ready" && status !== "already_tracked";

let lastKey = 0;
const addKey = (row: SellerImportRow): ReviewRow => ({ ...row, key: ++lastKey });

export const mergePreviews = (previews: readonly SellerImportPreview[]): ImportReview => ({
  rows: previews.flatMap(({ rows }) => rows.map(addKey)),
  room: Math.min(...previews.map(({ room }) => room ?? 0)),
  truncated: previews.some(({ truncated }) => truncated),
});

/** Converts the rows to text with one line each, so that the service can check them again. */
export const toImportText = (rows: readonly ReviewRow[]) =>
  rows.map(({ input }) => input.trim() || "-").join("\n");

/**
 * Copies the names, tags and notes from the rows that were sent to the checked ones. These edits are lost if the
 * check has split a row into several.
 */
export function restoreEdits(checkedReview: ImportReview, sentRows: readonly ReviewRow[]): ImportReview {
  const hasSplitRows = checkedReview.rows.length !== sentRows.length;
  if (hasSplitRows) return checkedReview;
  const rows = checkedReview.rows.map((row, index) => {
    const { key, name, tags, notes } = sentRows[index]!;
    return { ...row, key, name, tags, notes };
  });
  return { ...checkedReview, rows };
}
