import { randomUUID } from "node:crypto";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { type Context, created, get, post } from "#service/kernel/route.ts";
import { readRecords } from "#service/kernel/tables.ts";
import { BATCH_COLUMNS, checkRows } from "./batch-rows.ts";
import { batchesOf, batchRecord, batchSummary, findBatch, runBatch, sentRows } from "./batches.ts";
import { uploadFields } from "./fields.ts";
import { SENDS } from "./rules.ts";

const MOST_ROWS = 5000;

const runJob = job(
  "listings.run",
  4 * SECOND,
  (starter, { id, which }: { id: string; which: "new" | "failed" }) => {
    const batch = findBatch(starter.workspace, id);
    runBatch(starter, batch, which);
    return batchRecord(starter.workspace, batch);
  },
);

function startRun(context: Context, batchId: string, which: "new" | "failed") {
  const { id, filename } = findBatch(context.workspace, batchId);
  context.note({ target: filename ?? id });
  return runJob(context, { id, which }, { key: `${id} ${which}` });
}

export const batchRoutes = [
  get("/listings/batches", "listings.see", ({ workspace }) => batchesOf(workspace).map(batchSummary)),
  get("/listings/batches/:id", "listings.see", ({ workspace, params }) =>
    batchRecord(workspace, findBatch(workspace, params.id)),
  ),
  post(
    "/listings/batches",
    { right: "listings.prepare", audit: "listing_batch.create" },
    async ({ workspace, body, note, now }) => {
      const { csv, filename, template_id } = body(uploadFields);
      const { headings, records, unread } = await readRecords(new Blob([csv]), BATCH_COLUMNS, {
        ...workspace.marketplace,
        mostRows: MOST_ROWS,
      });
      const missing = (["asin", "price"] as const).filter((column) => !headings[column]);
      if (missing.length > 0) refuse(422, `The header row is missing the column ${missing.join(" and ")}.`);
      const batch = {
        id: randomUUID(),
        filename,
        created_at: iso(now),
        runs: 0,
        last_run_at: null,
        ignored: unread,
        rows: checkRows(workspace, records, template_id, sentRows(workspace), now),
      };
      batchesOf(workspace).unshift(batch);
      note({ target: filename ?? batch.id });
      return created(batchRecord(workspace, batch));
    },
  ),
  post("/listings/batches/:id/submit", { ...SENDS, audit: "listing_batch.submit" }, (context) =>
    startRun(context, context.params.id, "new"),
  ),
  post("/listings/batches/:id/retry", { ...SENDS, audit: "listing_batch.retry" }, (context) =>
    startRun(context, context.params.id, "failed"),
  ),
];
