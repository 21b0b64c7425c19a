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
  const rows = sentOffers.map(({ id, batch_row, payload }) => ({
    row: batch_row ?? 0,
    offer: { ...payload },
    template: null,
    errors: [],
    warnings: [],
    submission: id,
  }));
  return sentAt
    ? [
        {
          id: createUuid(`first upload ${workspace.id}`),
          filename: "wholesale-order.csv",
          created_at: sentAt,
          runs: 1,
          last_run_at: sentAt,
          rows,
        },
      ]
    : [];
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
  const groups = Object.groupBy(rows, ({ errors, submission, relists }) => {
    const status = submissions.get(submission ?? "")?.status;
    if (errors.length > 0) return "refused";
    // Rows that failed or weren't sent stay in place, because one click retries them all.
    if (status === "needs_attention" || status === "unknown") return "open";
    return relists ? "again" : "new";
  });
  const { refused = [], open = [], again = [] } = groups;
  return [...new Set([...sortBy([refused, open, again], ({ length }) => length).flat(), ...rows])];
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
  const rows = getBatches(workspace).flatMap((batch) => (batch === excludedBatch ? [] : batch.rows));
  return new Map(
    rows.flatMap((row) => {
      const [rowKey, submission] = [getRowKey(row), submissions.get(row.submission ?? "")];
      return rowKey && submission && isOffered(workspace, submission)
        ? [[rowKey, submission.sku] as const]
        : [];
    }),
  );
}

/** Sends new valid rows, or retries failed ones, in order. Stops if Amazon throttles a request or denies access. */
export function runBatch(sender: Sender, batch: Batch, rowsToSend: "new" | "failed"): void {
  const { workspace, now } = sender;
  const submissions = getSubmissions(workspace);
  // Skip rows that were sent from another file since this one was uploaded.
  const sentSkus = getSentSkus(workspace, batch);
  const dueRows = batch.rows.filter((row) => {
    const previousSubmission = submissions.get(row.submission ?? "");
    const isDue =
      rowsToSend === "new"
        ? !previousSubmission
        : previousSubmission?.status === "failed" || previousSubmission?.status === "not_sent";
    if (!isDue || row.errors.length > 0) return false;
    const duplicateSku = sentSkus.get(getRowKey(row) ?? "");
    if (duplicateSku) row.errors.push(describeEarlierSend(duplicateSku));
    return row.errors.length === 0;
  });
  if (dueRows.length === 0) return;
  batch.runs++;
  batch.last_run_at = toIsoString(now);

  const usedSkus = getUsedSkus(workspace);
  for (const { offer } of batch.rows) if (offer.sku) usedSkus.add(offer.sku);
  let isStopped = false;
  for (const row of dueRows) {
    const submission =
      submissions.get(row.submission ?? "") ??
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
      if (isStopped) Object.assign(submission, { status: "not_sent", error: null });
      else sendSubmission(sender, submission);
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      if (!submission.sku) markAsFailed(submission, "no_sku", error.message);
      isStopped ||= error.status === 429 || error.status === 403;
    }
  }
}
