import type { ListingBatch, ListingBatchRow, ListingBatchSummary } from "#core/api/records/listings.ts";
import { iso } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { found, Refusal } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { calendarOf } from "#service/shop/days.ts";
import type { Sender, Submission } from "./amazon.ts";
import { type BatchRow, contentOf, sentBefore } from "./batch-rows.ts";
import { errorCount } from "./issues.ts";
import { drawSku, formatFor } from "./sku-formats.ts";
import { addOffer, fail, isOffered, knownSkus, send, submissionsOf } from "./submissions.ts";

interface Batch
  extends Pick<ListingBatch, "id" | "filename" | "created_at" | "runs" | "last_run_at" | "ignored"> {
  rows: BatchRow[];
}

/** Newest first. The seeded upload contains the seeded submissions. */
export const batchesOf = stateOf("listings.batches", (workspace: Workspace): Batch[] => {
  const sent = [...submissionsOf(workspace).values()]
    .filter((it) => it.kind === "create_offer")
    .filter((it) => it.batch_row);
  const at = sent[0]?.created_at;
  const rows = sent.map(({ id, batch_row, payload }) => ({
    row: batch_row ?? 0,
    offer: { ...payload },
    template: null,
    errors: [],
    warnings: [],
    submission: id,
  }));
  return at
    ? [
        {
          id: uuidOf(`first upload ${workspace.id}`),
          filename: "wholesale-order.csv",
          created_at: at,
          runs: 1,
          last_run_at: at,
          rows,
        },
      ]
    : [];
});

export const findBatch = (workspace: Workspace, id: string) =>
  found(
    batchesOf(workspace).find((batch) => batch.id === id),
    "This upload doesn't exist.",
  );

export const batchSummary = ({ id, filename, created_at, rows }: Batch): ListingBatchSummary => ({
  id,
  filename,
  created_at,
  row_count: rows.length,
});

function rowRecord(
  { row, offer, template, errors, warnings }: BatchRow,
  sent: Submission | undefined,
): ListingBatchRow {
  return {
    row,
    asin: offer.asin || null,
    sku: sent?.sku || offer.sku || null,
    sku_source: offer.sku ? "csv" : "template",
    template,
    condition: offer.condition,
    price: offer.price && Number.isFinite(Number(offer.price)) ? offer.price : null,
    fulfillment: offer.fulfillment,
    quantity: offer.quantity,
    errors,
    warnings,
    result: sent
      ? {
          status: sent.status,
          amazon_status: sent.amazon_status,
          error: sent.error,
          errors: errorCount(sent.issues),
          submission: sent.id,
        }
      : null,
  };
}

/** Moves rows that need attention to the top. Smaller groups come first, so that larger ones don't hide them. */
function inOrder(rows: readonly BatchRow[], submissions: ReadonlyMap<string, Submission>): BatchRow[] {
  const groups = Object.groupBy(rows, ({ errors, submission, relists }) => {
    const status = submissions.get(submission ?? "")?.status;
    if (errors.length > 0) return "refused";
    // Rows that failed or weren't sent stay in place, because one click retries them all.
    if (status === "needs_attention" || status === "unknown") return "open";
    return relists ? "again" : "new";
  });
  const { refused = [], open = [], again = [] } = groups;
  return [...new Set([...sorted([refused, open, again], ({ length }) => length).flat(), ...rows])];
}

export function batchRecord(workspace: Workspace, batch: Batch): ListingBatch {
  const submissions = submissionsOf(workspace);
  const rows = inOrder(batch.rows, submissions).map((row) =>
    rowRecord(row, submissions.get(row.submission ?? "")),
  );
  const valid = rows.filter(({ errors }) => errors.length === 0).length;
  const counts: ListingBatch["counts"] = {
    valid,
    invalid: rows.length - valid,
    processing: 0,
    needs_attention: 0,
    failed: 0,
    not_sent: 0,
  };
  for (const { result } of rows) if (result) counts[result.status] = (counts[result.status] ?? 0) + 1;
  return {
    ...batchSummary(batch),
    valid_count: valid,
    runs: batch.runs,
    last_run_at: batch.last_run_at,
    ignored: batch.ignored,
    counts,
    rows,
  };
}

/**
 * Returns the SKU of each row that was sent, keyed by the row's `contentOf`. Leaves out offers that have been deleted
 * since.
 */
export function sentRows(workspace: Workspace, except?: Batch): Map<string, string> {
  const submissions = submissionsOf(workspace);
  const rows = batchesOf(workspace).flatMap((batch) => (batch === except ? [] : batch.rows));
  return new Map(
    rows.flatMap((row) => {
      const [content, submission] = [contentOf(row), submissions.get(row.submission ?? "")];
      return content && submission && isOffered(workspace, submission)
        ? [[content, submission.sku] as const]
        : [];
    }),
  );
}

/** Sends new valid rows, or retries failed ones, in order. Stops if Amazon throttles a request or denies access. */
export function runBatch(sender: Sender, batch: Batch, which: "new" | "failed"): void {
  const { workspace, now } = sender;
  const submissions = submissionsOf(workspace);
  // Skip rows that were sent from another file since this one was uploaded.
  const sent = sentRows(workspace, batch);
  const due = batch.rows.filter((row) => {
    const tried = submissions.get(row.submission ?? "");
    const isDue = which === "new" ? !tried : tried?.status === "failed" || tried?.status === "not_sent";
    if (!isDue || row.errors.length > 0) return false;
    const twinSku = sent.get(contentOf(row) ?? "");
    if (twinSku) row.errors.push(sentBefore(twinSku));
    return row.errors.length === 0;
  });
  if (due.length === 0) return;
  batch.runs++;
  batch.last_run_at = iso(now);

  const taken = knownSkus(workspace);
  for (const { offer } of batch.rows) if (offer.sku) taken.add(offer.sku);
  let isStopped = false;
  for (const row of due) {
    const submission =
      submissions.get(row.submission ?? "") ??
      addOffer(workspace, { ...row.offer }, now, row.offer.sku ?? "");
    submission.batch_row = row.row;
    row.submission = submission.id;
    try {
      submission.sku ||= drawSku(
        formatFor(workspace, row.offer.template_id),
        row.offer,
        taken,
        calendarOf(workspace).dayAt(now),
      );
      taken.add(submission.sku);
      if (isStopped) Object.assign(submission, { status: "not_sent", error: null });
      else send(sender, submission);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      if (!submission.sku) fail(submission, "no_sku", error.message);
      isStopped ||= error.status === 429 || error.status === 403;
    }
  }
}
