/*
 * Keeps the uploaded files of a workspace and turns their rows into offers. A row stores just the
 * id of its submission, so its status and issues are looked up in the submissions whenever a
 * record is built. A run picks the due rows, rejects those that another file has sent meanwhile,
 * and works through the rest in file order, changing the batch, its rows and the submissions in
 * place. Records for clients are built separately: they regroup the rows but leave the stored
 * order alone.
 */
import type { ListingBatch, ListingBatchRow, ListingBatchSummary } from "#core/api/records/listings.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { createUuid } from "#service/kernel/random.ts";
import { HttpError, requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getCalendar } from "#service/shop/days.ts";
import type { Sender, Submission } from "./amazon.ts";
import { type BatchRow, describeEarlierSend, getRowKey } from "./batch-rows.ts";
import { countErrors } from "./issues.ts";
import { generateSku, getFormatOrDefault } from "./sku-formats.ts";
import {
  addOffer,
  getSubmissions,
  getUsedSkus,
  isOffered,
  markAsFailed,
  sendSubmission,
} from "./submissions.ts";

/**
 * Validity and status counts aren't stored here, because `toBatchRecord` derives them from the
 * rows and their submissions.
 */
interface Batch
  extends Pick<ListingBatch, "id" | "filename" | "created_at" | "runs" | "last_run_at" | "ignored"> {
  rows: BatchRow[];
}

/** Newest first. The seeded upload contains the seeded submissions. */
export const getBatches = defineState("listings.batches", (workspace: Workspace): Batch[] => {
  const sentOffers = [...getSubmissions(workspace).values()]
    .filter((it) => it.kind === "create_offer")
    .filter((it) => it.batch_row);
  const sentAt = sentOffers[0]?.created_at;
  if (!sentAt) return [];
  // The payload is copied, so that setting a field of the row's offer doesn't change the
  // submission.
  const rows = sentOffers.map(({ id, batch_row, payload }) => ({
    row: batch_row ?? 0,
    offer: { ...payload },
    template: null,
    errors: [],
    warnings: [],
    submission: id,
  }));
  return [
    {
      id: createUuid(`first upload ${workspace.id}`),
      filename: "wholesale-order.csv",
      created_at: sentAt,
      runs: 1,
      last_run_at: sentAt,
      rows,
    },
  ];
});

export const requireBatch = (workspace: Workspace, id: string) =>
  requireFound(
    getBatches(workspace).find((batch) => batch.id === id),
    "This upload doesn't exist.",
  );

export const toBatchSummary = ({ id, filename, created_at, rows }: Batch): ListingBatchSummary => ({
  id,
  filename,
  created_at,
  row_count: rows.length,
});

/**
 * Prefers the submission's SKU, because a blank one is generated at sending. `sku_source` looks at
 * the file alone, so such a row still says "template". A price that isn't a finite number, such as
 * "free", becomes null.
 */
function toRowRecord(
  { row, offer, template, errors, warnings }: BatchRow,
  submission: Submission | undefined,
): ListingBatchRow {
  return {
    row,
    asin: offer.asin || null,
    sku: submission?.sku || offer.sku || null,
    sku_source: offer.sku ? "csv" : "template",
    template,
    condition: offer.condition,
    price: offer.price && Number.isFinite(Number(offer.price)) ? offer.price : null,
    fulfillment: offer.fulfillment,
    quantity: offer.quantity,
    errors,
    warnings,
    result: submission
      ? {
          status: submission.status,
          amazon_status: submission.amazon_status,
          error: submission.error,
          errors: countErrors(submission.issues),
          submission: submission.id,
        }
      : null,
  };
}

/** Moves rows that need attention to the top. Smaller groups come first, so that larger ones don't hide them. */
function sortRows(rows: readonly BatchRow[], submissions: ReadonlyMap<string, Submission>): BatchRow[] {
  const invalidRows: BatchRow[] = [];
  const unresolvedRows: BatchRow[] = [];
  const relistingRows: BatchRow[] = [];
  const otherRows: BatchRow[] = [];
  for (const row of rows) {
    const status = submissions.get(row.submission ?? "")?.status;
    if (row.errors.length > 0) invalidRows.push(row);
    // Rows that failed or weren't sent stay in place, because one click retries them all.
    else if (status === "needs_attention" || status === "unknown") unresolvedRows.push(row);
    else if (row.relists) relistingRows.push(row);
    else otherRows.push(row);
  }
  // With 3 invalid, 1 unresolved and 2 relisting rows, the order is unresolved, relisting,
  // invalid, and then the others.
  const groups = sortBy([invalidRows, unresolvedRows, relistingRows], ({ length }) => length);
  return [...groups.flat(), ...otherRows];
}

export function toBatchRecord(workspace: Workspace, batch: Batch): ListingBatch {
  const submissions = getSubmissions(workspace);
  const rows = sortRows(batch.rows, submissions).map((row) =>
    toRowRecord(row, submissions.get(row.submission ?? "")),
  );
  const validCount = rows.filter(({ errors }) => errors.length === 0).length;
  const counts: ListingBatch["counts"] = {
    valid: validCount,
    invalid: rows.length - validCount,
    processing: 0,
    needs_attention: 0,
    failed: 0,
    not_sent: 0,
  };
  // Statuses without an initial count, such as "unknown", start at 0 here. These counts overlap
  // with `valid` and `invalid`, which alone add up to the number of rows.
  for (const { result } of rows) if (result) counts[result.status] = (counts[result.status] ?? 0) + 1;
  return {
    ...toBatchSummary(batch),
    valid_count: validCount,
    runs: batch.runs,
    last_run_at: batch.last_run_at,
    ignored: batch.ignored,
    counts,
    rows,
  };
}

/**
 * Returns the SKU of each row that was sent, keyed by the row's `getRowKey`. Leaves out offers that have been deleted
 * since.
 */
export function getSentSkus(workspace: Workspace, excludedBatch?: Batch): Map<string, string> {
  const submissions = getSubmissions(workspace);
  const sentSkus = new Map<string, string>();
  for (const batch of getBatches(workspace)) {
    // This compares objects, not ids, so the caller has to pass the batch that `getBatches` holds,
    // not a copy.
    if (batch === excludedBatch) continue;
    for (const row of batch.rows) {
      const rowKey = getRowKey(row);
      const submission = submissions.get(row.submission ?? "");
      // If several rows share a key, the one visited last determines the SKU.
      if (rowKey && submission && isOffered(workspace, submission)) sentSkus.set(rowKey, submission.sku);
    }
  }
  return sentSkus;
}

/** Returns the valid rows that haven't been sent yet, or those that failed. */
function getDueRows(workspace: Workspace, batch: Batch, rowsToSend: "new" | "failed"): BatchRow[] {
  const submissions = getSubmissions(workspace);
  return batch.rows.filter((row) => {
    if (row.errors.length > 0) return false;
    const submission = submissions.get(row.submission ?? "");
    // A row that an earlier run left as "not_sent" already has a submission, so it isn't new and
    // needs a retry.
    if (rowsToSend === "new") return !submission;
    // "unknown" is left out, because Amazon may have applied that request, and sending it again
    // could create a second offer.
    return submission?.status === "failed" || submission?.status === "not_sent";
  });
}

/** Sends new valid rows, or retries failed ones, in order. Stops if Amazon throttles a request or denies access. */
export function runBatch(sender: Sender, batch: Batch, rowsToSend: "new" | "failed"): void {
  const { workspace, now } = sender;
  const submissions = getSubmissions(workspace);
  const dueRows = getDueRows(workspace, batch, rowsToSend);
  // Reject rows that were sent from another file since this one was uploaded.
  const sentSkus = getSentSkus(workspace, batch);
  for (const row of dueRows) {
    const duplicateSku = sentSkus.get(getRowKey(row) ?? "");
    // The error stays on the row, so later runs skip it too.
    if (duplicateSku) row.errors.push(describeEarlierSend(duplicateSku));
  }
  const validRows = dueRows.filter(({ errors }) => errors.length === 0);
  // Returns before the counter changes, so a run with nothing to send isn't counted.
  if (validRows.length === 0) return;
  batch.runs++;
  batch.last_run_at = toIsoString(now);

  const usedSkus = getUsedSkus(workspace);
  // Reserves the SKUs typed anywhere in this file, so that one generated for an early row can't
  // take the SKU of a later row.
  for (const { offer } of batch.rows) if (offer.sku) usedSkus.add(offer.sku);
  let isStopped = false;
  for (const row of validRows) {
    // A retry continues the row's existing submission and thereby keeps its SKU.
    const submission =
      submissions.get(row.submission ?? "") ??
      // If the SKU is blank, one is generated below, so that a failure is saved with the submission.
      addOffer(workspace, { ...row.offer }, now, row.offer.sku ?? "");
    submission.batch_row = row.row;
    row.submission = submission.id;
    try {
      submission.sku ||= generateSku(
        getFormatOrDefault(workspace, row.offer.template_id),
        row.offer,
        usedSkus,
        getCalendar(workspace).getDayAt(now),
      );
      usedSkus.add(submission.sku);
      // After a stop the loop goes on, so that the remaining rows get a submission and a SKU that
      // a retry can use. If the second of four rows is throttled, the third and fourth become
      // "not_sent".
      if (isStopped) Object.assign(submission, { status: "not_sent", error: null });
      else sendSubmission(sender, submission);
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      // A blank SKU means that generating it failed, before anything was sent.
      if (!submission.sku) markAsFailed(submission, "no_sku", error.message);
      isStopped ||= error.status === 429 || error.status === 403;
    }
  }
}
