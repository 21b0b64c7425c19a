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
import { need } from "#service/kernel/access.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { asin, flag } from "#service/kernel/fields.ts";
import { csv } from "#service/kernel/files.ts";
import { job } from "#service/kernel/jobs.ts";
import { cursorPage, cursorQuery } from "#service/kernel/lists.ts";
import { found, refuseField } from "#service/kernel/refusal.ts";
import { created, del, get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Batch, seedBatches } from "./batch-seed.ts";
import { answerOf, eligibilityOf } from "./eligibility.ts";
import { asinChunk, resultOf, waitForAmazon } from "./live-checks.ts";
import { BULK_CHECK } from "./past.ts";
import { VERDICTS } from "./restrictions.ts";

const RETENTION = 100;

/** Newest first. `number` counts from the oldest check, and is used for paging. */
const batches = stateOf("eligibility.batches", (workspace: Workspace) =>
  seedBatches(workspace).map((batch, i, all) => ({ number: all.length - i, batch })),
);

const batchOf = (workspace: Workspace, id: string): Batch =>
  found(batches(workspace).find(({ batch }) => batch.id === id)?.batch, "This check isn't in the history.");

function summaryOf({ items, ...batch }: Batch): EligibilityBatch {
  const { all, ...counts } = countByEligibility(items, ({ check }) =>
    check ? VERDICTS[check.verdict].state : "not_checked",
  );
  return { ...batch, total: all, checked: all - counts.not_checked, counts };
}

const detailOf = (workspace: Workspace, batch: Batch): EligibilityBatchDetail => ({
  ...summaryOf(batch),
  items: batch.items.map(({ asin, seller_sku, check }) => ({
    ...answerOf(workspace, asin, check),
    seller_sku,
  })),
});

const newBatch = z.object({
  source: z.enum(["inventory", "recheck", "paste", "csv"]),
  recheck: flag,
  label: z.string().trim().max(255).nullable().default(null),
  items: z
    .array(z.object({ asin, seller_sku: z.string().max(255).nullable().default(null) }))
    .min(1)
    .max(BULK_CHECK_MAX),
});

const checkChunk = job(
  "eligibility.chunk",
  2 * SECOND,
  ({ workspace }, { id, asins }: { id: string; asins: string[] }): ChunkResult => {
    need(workspace, "amazon");
    const batch = batchOf(workspace, id);
    const eligibility = eligibilityOf(workspace);
    const answers = asins.map((it) => eligibility.check(it, BULK_CHECK, { fresh: batch.recheck }));
    for (const item of batch.items) if (asins.includes(item.asin)) item.check = eligibility.latest(item.asin);
    return { ...resultOf(workspace, answers), batch: { checked: summaryOf(batch).checked } };
  },
);

function exportOf(workspace: Workspace, batch: Batch): Response {
  const response = csv(
    `zanquill-eligibility-${batch.created_at.slice(0, 10)}.csv`,
    ["ASIN", "SKU", "Title", "Result", "Reason", "Approval link", "Checked at (UTC)"],
    detailOf(workspace, batch).items.map((item) => [
      item.asin,
      item.seller_sku,
      workspace.world.product(item.asin)?.title,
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

const right = "ungating.bulk_check";

export const batchRoutes = [
  get("/ungating/batches", "ungating.see", ({ workspace, query }): EligibilityBatchPage => {
    const all = batches(workspace);
    const { items, next_cursor } = cursorPage(all, query(cursorQuery), ({ number }) =>
      String(number).padStart(9, "0"),
    );
    return {
      items: items.map(({ batch }) => summaryOf(batch)),
      next_cursor,
      total: all.length,
      retention: RETENTION,
    };
  }),
  // Saving a list doesn't require an Amazon account. The check can continue once an account is connected.
  post("/ungating/batches", { right, audit: "eligibility_batch.create" }, ({ workspace, body, now }) => {
    const { items, ...fields } = body(newBatch);
    const seen = new Set<string>();
    const distinct = items.filter((item) => !seen.has(item.asin) && seen.add(item.asin));
    const batch = { id: randomUUID(), created_at: iso(now), ...fields, items: distinct };
    const all = batches(workspace);
    all.unshift({ number: (all[0]?.number ?? 0) + 1, batch });
    all.splice(RETENTION);
    return created(detailOf(workspace, batch));
  }),
  get("/ungating/batches/:id", "ungating.see", ({ workspace, params }) =>
    detailOf(workspace, batchOf(workspace, params.id)),
  ),
  post("/ungating/batches/:id/check", { right, needs: ["amazon"], audit: false }, async (context) => {
    const { id, items, recheck } = batchOf(context.workspace, context.params.id);
    const asins = [...new Set(context.body(z.object({ asins: asinChunk })).asins)];
    const stranger = asins.find((it) => !items.some((item) => item.asin === it));
    if (stranger) refuseField("body", "asins", `${stranger} isn't in this check.`);
    await waitForAmazon(context.workspace, { asins, fresh: recheck });
    return checkChunk.orAtOnce(context, { id, asins });
  }),
  del(
    "/ungating/batches/:id",
    { right, audit: "eligibility_batch.delete" },
    ({ workspace, params, note }) => {
      const doomed = batchOf(workspace, params.id);
      const all = batches(workspace);
      all.splice(
        all.findIndex(({ batch }) => batch === doomed),
        1,
      );
      const { label, items } = doomed;
      note({
        target: label ?? doomed.id,
        details: { removed: { label, asins: items.map(({ asin }) => asin) } },
      });
    },
  ),
  get(
    "/ungating/batches/:id/export.csv",
    { right: "ungating.see", audit: "eligibility_batch.export" },
    ({ workspace, params }) => exportOf(workspace, batchOf(workspace, params.id)),
  ),
];
