/*
 * Stores the history of bulk eligibility checks and offers the routes to create, run, read, export
 * and delete them. Creating a batch only saves its list of products. The client then sends the
 * ASINs in chunks, and each chunk writes its results into the stored items, so a check can stop
 * and continue later. Progress and counts are worked out from those items whenever a batch is
 * returned.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type {
  ChunkResult,
  EligibilityBatch,
  EligibilityBatchDetail,
  EligibilityBatchPage,
} from "#core/api/records/eligibility.ts";
import {
  BULK_CHECK_MAX,
  countByEligibility,
  ELIGIBILITY_STATE_LABELS,
  eligibilityStateOf,
} from "#features/eligibility/vocabulary.ts";
import { assertRequirements } from "#service/kernel/access.ts";
import { SECOND, toIsoString } from "#service/kernel/clock.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { createCsvResponse } from "#service/kernel/files.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { cursorQuery, getCursorPage } from "#service/kernel/lists.ts";
import { rejectField, requireFound } from "#service/kernel/refusal.ts";
import { del, get, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Batch, createSampleBatches } from "./batch-seed.ts";
import { createEligibilityChecker, toEligibilityItem } from "./eligibility.ts";
import { asinChunk, createCheckResult, waitForAmazon } from "./live-checks.ts";
import { BULK_CHECK } from "./past.ts";
import { VERDICTS } from "./restrictions.ts";

/**
 * When a new batch exceeds this limit, the oldest is dropped. The list route also reports the
 * number as `retention`.
 */
const MAX_BATCHES = 100;

/** Newest first. `number` counts from the oldest check, and is used for paging. */
const getBatches = defineState("eligibility.batches", (workspace: Workspace) =>
  createSampleBatches(workspace).map((batch, i, all) => ({ number: all.length - i, batch })),
);

const requireBatch = (workspace: Workspace, id: string): Batch =>
  requireFound(
    getBatches(workspace).find(({ batch }) => batch.id === id)?.batch,
    "This check isn't in the history.",
  );

function summarizeBatch({ items, ...batch }: Batch): EligibilityBatch {
  // Items without a result are counted as `not_checked`. With three items of which two have a
  // result, `total` is 3 and `checked` is 2.
  const { all, ...counts } = countByEligibility(items, ({ check }) =>
    check ? VERDICTS[check.verdict].state : "not_checked",
  );
  return { ...batch, total: all, checked: all - counts.not_checked, counts };
}

const getBatchDetail = (workspace: Workspace, batch: Batch): EligibilityBatchDetail => ({
  ...summarizeBatch(batch),
  items: batch.items.map(({ asin, seller_sku, check }) => ({
    ...toEligibilityItem(workspace, asin, check),
    seller_sku,
  })),
});

/**
 * The limits apply to the list as it was sent, before duplicate ASINs are removed.
 */
const newBatchFields = z.object({
  source: z.enum(["inventory", "recheck", "paste", "csv"]),
  recheck: flag,
  label: z.string().trim().max(255).nullable().default(null),
  items: z
    .array(z.object({ asin, seller_sku: z.string().max(255).nullable().default(null) }))
    .min(1)
    .max(BULK_CHECK_MAX),
});

const checkChunk = defineJob(
  "eligibility.chunk",
  2 * SECOND,
  ({ workspace }, { id, asins }: { id: string; asins: string[] }): ChunkResult => {
    // The route waits before it starts this job, so the connection is tested again here, and the
    // batch is looked up again in case it was deleted during the wait.
    assertRequirements(workspace, "amazon");
    const batch = requireBatch(workspace, id);
    const eligibility = createEligibilityChecker(workspace);
    const results = asins.map((it) => eligibility.check(it, BULK_CHECK, { fresh: batch.recheck }));
    // Writes to the stored items, which is what saves the progress. The loop goes through the
    // batch rather than the chunk, so items outside the chunk keep their earlier result.
    for (const item of batch.items)
      if (asins.includes(item.asin)) item.check = eligibility.getLatestCheck(item.asin);
    // The number of checked items covers the whole batch, not just this chunk. After two chunks of
    // 20 different, unchecked ASINs in a list of 100, it is 40.
    return { ...createCheckResult(workspace, results), batch: { checked: summarizeBatch(batch).checked } };
  },
);

function createBatchCsv(workspace: Workspace, batch: Batch): Response {
  // The first 10 characters of an ISO time are the date, and the first 19 are the date and time
  // down to the second. An item that hasn't been checked has no time to shorten.
  const response = createCsvResponse(
    `zanquill-eligibility-${batch.created_at.slice(0, 10)}.csv`,
    ["ASIN", "SKU", "Title", "Result", "Reason", "Approval link", "Checked at (UTC)"],
    getBatchDetail(workspace, batch).items.map((item) => [
      item.asin,
      item.seller_sku,
      workspace.world.findProduct(item.asin)?.title,
      ELIGIBILITY_STATE_LABELS[eligibilityStateOf(item)],
      item.reason,
      item.approval_url,
      item.checked_at?.slice(0, 19).replace("T", " "),
    ]),
  );
  // If the check has no name, the application chooses the file name.
  if (!batch.label) response.headers.delete("content-disposition");
  return response;
}

const permission = "ungating.bulk_check";

export const batchRoutes = [
  get("/ungating/batches", "ungating.see", ({ workspace, parseQuery }): EligibilityBatchPage => {
    const allBatches = getBatches(workspace);
    // The cursor is text, so the numbers are padded to nine digits to sort correctly: without
    // padding, "12" would come before "9". Numbers stay with their batch when others are added or
    // deleted, which positions in the list wouldn't.
    const { items, next_cursor } = getCursorPage(allBatches, parseQuery(cursorQuery), ({ number }) =>
      String(number).padStart(9, "0"),
    );
    return {
      items: items.map(({ batch }) => summarizeBatch(batch)),
      next_cursor,
      total: allBatches.length,
      retention: MAX_BATCHES,
    };
  }),
  // Saving a list doesn't require an Amazon account. The check can continue once an account is connected.
  post(
    "/ungating/batches",
    { permission, audit: "eligibility_batch.create" },
    ({ workspace, parseBody, now }) => {
      const { items, ...fields } = parseBody(newBatchFields);
      const itemsByAsin = Map.groupBy(items, (item) => item.asin);
      // Keeps the first item for each ASIN, together with its SKU, in the order in which the ASINs
      // first appear. The groups are never empty, so there is always a first item.
      const distinctItems = Array.from(itemsByAsin.values(), ([firstItem]) => firstItem!);
      const batch = { id: randomUUID(), created_at: toIsoString(now), ...fields, items: distinctItems };
      const allBatches = getBatches(workspace);
      // Counts on from the newest batch, not from the length of the list, which would repeat a
      // number after an older batch was deleted. An empty list starts at 1.
      allBatches.unshift({ number: (allBatches[0]?.number ?? 0) + 1, batch });
      allBatches.splice(MAX_BATCHES);
      return respondCreated(getBatchDetail(workspace, batch));
    },
  ),
  get("/ungating/batches/:id", "ungating.see", ({ workspace, params }) =>
    getBatchDetail(workspace, requireBatch(workspace, params.id)),
  ),
  post(
    "/ungating/batches/:id/check",
    { permission, requirements: ["amazon"], audit: false },
    async (context) => {
      const { id, items, recheck } = requireBatch(context.workspace, context.params.id);
      // Removes repeated ASINs, so that each is checked once per request.
      const asins = [...new Set(context.parseBody(z.object({ asins: asinChunk })).asins)];
      // One ASIN from outside the batch rejects the whole chunk, before any waiting or checking.
      const unknownAsin = asins.find((it) => !items.some((item) => item.asin === it));
      if (unknownAsin) rejectField("body", "asins", `${unknownAsin} isn't in this check.`);
      await waitForAmazon(context.workspace, { asins, fresh: recheck });
      return checkChunk.runImmediately(context, { id, asins });
    },
  ),
  del(
    "/ungating/batches/:id",
    { permission, audit: "eligibility_batch.delete" },
    ({ workspace, params, addAuditDetails }) => {
      const deletedBatch = requireBatch(workspace, params.id);
      const allBatches = getBatches(workspace);
      // Compares the object itself, which works because `requireBatch` returns the stored batch.
      allBatches.splice(
        allBatches.findIndex(({ batch }) => batch === deletedBatch),
        1,
      );
      const { label, items } = deletedBatch;
      // The batch is gone after this, so the audit entry keeps its label and ASINs. A batch
      // without a label is identified by its ID.
      addAuditDetails({
        target: label ?? deletedBatch.id,
        details: { removed: { label, asins: items.map(({ asin }) => asin) } },
      });
    },
  ),
  get(
    "/ungating/batches/:id/export.csv",
    { permission: "ungating.see", audit: "eligibility_batch.export" },
    ({ workspace, params }) => createBatchCsv(workspace, requireBatch(workspace, params.id)),
  ),
];
