/*
 * Lets sellers upload a file of offers as a batch, view batches, and send their rows in a
 * background job. Uploading checks and stores the rows but sends none. The submit and retry routes
 * then start the same job, for new or failed rows. Batches live in a per-workspace list, and the
 * job finds its batch there by ID.
 */
import { randomUUID } from "node:crypto";
import { SECOND, toIsoString } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, get, post, respondCreated } from "#service/kernel/route.ts";
import { readRecords } from "#service/kernel/tables.ts";
import { BATCH_COLUMNS, checkRows } from "./batch-rows.ts";
import { getBatches, getSentSkus, requireBatch, runBatch, toBatchRecord, toBatchSummary } from "./batches.ts";
import { uploadFields } from "./fields.ts";
import { SEND_RULES } from "./rules.ts";

const MAX_ROWS = 5000;

const startBatchJob = defineJob(
  "listings.run",
  4 * SECOND,
  (context, { id, rowsToSend }: { id: string; rowsToSend: "new" | "failed" }) => {
    const batch = requireBatch(context.workspace, id);
    runBatch(context, batch, rowsToSend);
    return toBatchRecord(context.workspace, batch);
  },
);

/**
 * Looks up the batch before starting the job, so an unknown ID fails in the request itself. The
 * key contains `rowsToSend`, so submitting and retrying one batch have different keys.
 */
function startBatchRun(context: Context, batchId: string, rowsToSend: "new" | "failed") {
  const { id, filename } = requireBatch(context.workspace, batchId);
  context.addAuditDetails({ target: filename ?? id });
  return startBatchJob(context, { id, rowsToSend }, { key: `${id} ${rowsToSend}` });
}

export const batchRoutes = [
  get("/listings/batches", "listings.see", ({ workspace }) => getBatches(workspace).map(toBatchSummary)),
  get("/listings/batches/:id", "listings.see", ({ workspace, params }) =>
    toBatchRecord(workspace, requireBatch(workspace, params.id)),
  ),
  post(
    "/listings/batches",
    { permission: "listings.prepare", audit: "listing_batch.create" },
    async ({ workspace, parseBody, addAuditDetails, now }) => {
      const { csv, filename, template_id } = parseBody(uploadFields);
      const { headings, records, ignoredHeadings } = await readRecords(new Blob([csv]), BATCH_COLUMNS, {
        ...workspace.marketplace,
        maxRows: MAX_ROWS,
      });
      // Just these two headings are required. A file lacking either is refused before a batch is
      // stored, whereas problems in single rows are kept with the batch.
      const missingColumns = (["asin", "price"] as const).filter((column) => !headings[column]);
      if (missingColumns.length > 0)
        rejectRequest(422, `The header row is missing the column ${missingColumns.join(" and ")}.`);
      // The rows are checked against SKUs sent from earlier files, before this batch joins the
      // list.
      const batch = {
        id: randomUUID(),
        filename,
        created_at: toIsoString(now),
        runs: 0,
        last_run_at: null,
        ignored: ignoredHeadings,
        rows: checkRows(workspace, records, template_id, getSentSkus(workspace), now),
      };
      // Adds to the front, so the list shows the newest upload first.
      getBatches(workspace).unshift(batch);
      addAuditDetails({ target: filename ?? batch.id });
      return respondCreated(toBatchRecord(workspace, batch));
    },
  ),
  post("/listings/batches/:id/submit", { ...SEND_RULES, audit: "listing_batch.submit" }, (context) =>
    startBatchRun(context, context.params.id, "new"),
  ),
  post("/listings/batches/:id/retry", { ...SEND_RULES, audit: "listing_batch.retry" }, (context) =>
    startBatchRun(context, context.params.id, "failed"),
  ),
];
