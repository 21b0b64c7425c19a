import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ListingList, SkuCheck, SkuPreview, SubmissionList } from "#core/api/records/listings.ts";
import { demand, need } from "#service/kernel/access.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { offsetPage, offsetQuery, searched, sorted } from "#service/kernel/lists.ts";
import { found, refuse, refuseField } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post, put } from "#service/kernel/route.ts";
import { readRecords } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Submission } from "./amazon.ts";
import { checkRows } from "./batch-rows.ts";
import { batchesOf, batchRecord, batchSummary, findBatch, runBatch } from "./batches.ts";
import {
  fetchBuyBox,
  fetchDefinition,
  lookUpCatalog,
  storedBuyBox,
  storedCatalog,
  storedDefinition,
} from "./catalog.ts";
import {
  formatFields,
  fulfillment,
  offerFields,
  offerStep,
  previewQuery,
  priceFields,
  typeSearch,
  uploadFields,
} from "./fields.ts";
import { errorCount } from "./issues.ts";
import {
  findListing,
  importedAt,
  importListings,
  type ListingEntry,
  lastImportOf,
  listingRecord,
  listingsOf,
} from "./listings.ts";
import { suggestTypes } from "./product-types.ts";
import {
  findFormat,
  formatRecord,
  formatsOf,
  previewSku,
  SAMPLE_VALUES,
  saveFormat,
  skuProblem,
} from "./sku-formats.ts";
import { isWithAmazon } from "./submission.ts";
import {
  addOffer,
  askAmazon,
  check,
  findSubmission,
  newChange,
  offerOf,
  reviseOffer,
  sendOne,
  submissionsOf,
  takenSkus,
  validate,
} from "./submissions.ts";

const LISTING_FILTERS = ["buyable", "discoverable", "inactive", "unknown", "needs_attention"] as const;
const SUBMISSION_FILTERS = [
  "draft",
  "processing",
  "completed",
  "needs_attention",
  "failed",
  "not_sent",
  "unknown",
] as const;
const MOST_ROWS = 5000;

const listingsQuery = offsetQuery.extend({
  status: z.enum(LISTING_FILTERS).optional(),
  fulfillment: fulfillment.optional(),
  q: z.string().optional(),
});
const submissionsQuery = offsetQuery.extend({
  status: z.enum(SUBMISSION_FILTERS).optional(),
  sku: z.string().optional(),
});

const countsOf = <Item>(
  all: readonly Item[],
  filters: readonly string[],
  passes: (item: Item, filter: string) => boolean,
) => Object.fromEntries(filters.map((filter) => [filter, all.filter((item) => passes(item, filter)).length]));

const hasStatus = ({ status, issues }: ListingEntry, filter: string) =>
  filter === "needs_attention" ? errorCount(issues) > 0 : status === filter;

/** The audit log names a submission by its SKU. */
function noted({ note }: Context, submission: Submission): Submission {
  note({ target: submission.sku, details: { asin: submission.asin, status: submission.status } });
  return submission;
}

/** A read at Amazon that leaves the workspace's own data as it was. */
const READS_AMAZON = { right: "listings.prepare", needs: ["amazon"], audit: false } as const;
const SENDS = { right: "listings.submit_batches", needs: ["real", "amazon"] } as const;

function fromAmazon<Answer>(workspace: Workspace, read: () => Answer): Answer {
  askAmazon(workspace);
  return read();
}

const importJob = job("listings.import", 3 * SECOND, ({ workspace, now }) =>
  fromAmazon(workspace, () => importListings(workspace, now)),
);

const runJob = job(
  "listings.run",
  4 * SECOND,
  ({ workspace, now }, { id, which }: { id: string; which: "new" | "failed" }) => {
    const batch = findBatch(workspace, id);
    runBatch(workspace, batch, which, now);
    return batchRecord(workspace, batch);
  },
);

function startRun(context: Context, batchId: string, which: "new" | "failed") {
  const { id, filename } = findBatch(context.workspace, batchId);
  context.note({ target: filename ?? id });
  return runJob(context, { id, which }, { key: `${id} ${which}` });
}

const storedListingRoutes = [
  get("/listings", "listings.see", ({ workspace, query }): ListingList => {
    const { status, fulfillment, q, ...page } = query(listingsQuery);
    // Some listings wait for a seeded submission, so these come first.
    submissionsOf(workspace);
    const ofChannel = listingsOf(workspace).filter(({ sku }) => !fulfillment || sku.channel === fulfillment);
    const matching = searched(ofChannel, q, ({ sku }) => [sku.sku, sku.asin, sku.title]);
    const { items, total } = offsetPage(
      matching.filter((entry) => !status || hasStatus(entry, status)),
      page,
    );
    return {
      items: items.map((entry) => listingRecord(workspace, entry)),
      total,
      counts: countsOf(matching, LISTING_FILTERS, hasStatus),
      last_import: lastImportOf(workspace),
    };
  }),
  get("/listings/items/:id", "listings.see", ({ workspace, params }) =>
    listingRecord(workspace, findListing(workspace, params.id)),
  ),
  post("/listings/import", { ...READS_AMAZON, audit: "listing.import" }, (context) =>
    importJob(context, undefined, { key: "all" }),
  ),
  post(
    "/listings/items/:id/price",
    { right: "listings.validate", needs: ["amazon"], audit: "listing.change_price" },
    (context) => {
      const { workspace, now } = context;
      const { validate_only, ...payload } = context.body(priceFields);
      const change = newChange(findListing(workspace, context.params.id), { kind: "price", payload }, now);
      if (validate_only) {
        context.note({ target: change.sku, details: { validate_only } });
        return validate(workspace, change, now);
      }
      demand(context, "listings.submit");
      need(workspace, "real");
      return noted(context, sendOne(workspace, change, now));
    },
  ),
  post("/listings/items/:id/delete", { ...SENDS, audit: "listing.delete" }, (context) => {
    const { workspace, now } = context;
    const removal = newChange(
      findListing(workspace, context.params.id),
      { kind: "delete", payload: null },
      now,
    );
    if (context.body(z.object({ confirm_sku: z.string() })).confirm_sku !== removal.sku)
      refuseField("body", "confirm_sku", "Type the listing's SKU to confirm.");
    return noted(context, sendOne(workspace, removal, now));
  }),
];

const submissionRoutes = [
  get("/listings/submissions", "listings.see", ({ workspace, query }): SubmissionList => {
    const { status, sku, ...page } = query(submissionsQuery);
    const ofSku = [...submissionsOf(workspace).values()].filter((it) => !sku || it.sku === sku).reverse();
    const chosen = ofSku.filter((it) => !status || it.status === status);
    return {
      ...offsetPage(
        sorted(chosen, (it) => Date.parse(it.updated_at ?? ""), "desc"),
        page,
      ),
      counts: {
        all: ofSku.length,
        ...countsOf(ofSku, SUBMISSION_FILTERS, (it, filter) => it.status === filter),
      },
    };
  }),
  get("/listings/submissions/:id", "listings.see", ({ workspace, params }) =>
    findSubmission(workspace, params.id),
  ),
  post("/listings/drafts", { right: "listings.prepare", audit: "listing_draft.create" }, (context) =>
    created(noted(context, addOffer(context.workspace, context.body(offerFields), context.now))),
  ),
  put("/listings/drafts/:id", { right: "listings.prepare", audit: "listing_draft.update" }, (context) => {
    const { workspace, params, now } = context;
    return noted(
      context,
      reviseOffer(workspace, findSubmission(workspace, params.id), context.body(offerFields), now),
    );
  }),
  del(
    "/listings/submissions/:id",
    { right: "listings.prepare", audit: "listing_draft.delete" },
    (context) => {
      const { id, status } = noted(context, findSubmission(context.workspace, context.params.id));
      if (status !== "draft") refuse(409, "Only a draft that was never sent can be deleted.");
      submissionsOf(context.workspace).delete(id);
    },
  ),
  post(
    "/listings/offers",
    { right: "listings.validate", needs: ["amazon"], audit: "listing.offer" },
    (context) => {
      const { workspace, now } = context;
      const { mode, draft_id } = context.body(offerStep);
      const payload = context.body(offerFields);
      if (mode === "submit") {
        demand(context, "listings.submit");
        need(workspace, "real");
      }
      const draft = draft_id ? findSubmission(workspace, draft_id) : null;
      if (draft && isWithAmazon(draft)) return noted(context, draft);
      const offer = draft ? reviseOffer(workspace, draft, payload, now) : addOffer(workspace, payload, now);
      return noted(context, (mode === "submit" ? sendOne : validate)(workspace, offer, now));
    },
  ),
  post(
    "/listings/submissions/:id/validate",
    { ...READS_AMAZON, right: "listings.validate" },
    ({ workspace, params, now }) => validate(workspace, offerOf(findSubmission(workspace, params.id)), now),
  ),
  post("/listings/submissions/:id/submit", { ...SENDS, audit: "listing.submit" }, (context) =>
    noted(
      context,
      sendOne(context.workspace, offerOf(findSubmission(context.workspace, context.params.id)), context.now),
    ),
  ),
  post("/listings/submissions/:id/check", READS_AMAZON, ({ workspace, params, now }) =>
    check(workspace, findSubmission(workspace, params.id), now),
  ),
];

const NOTHING_STORED = "Nothing is stored about this yet.";

const catalogRoutes = [
  get("/listings/catalog/:asin", "listings.see", ({ workspace, params }) =>
    found(storedCatalog(workspace, params.asin), NOTHING_STORED),
  ),
  get("/listings/buy-box/:asin", "listings.see", ({ workspace, params }) =>
    found(storedBuyBox(workspace, params.asin), NOTHING_STORED),
  ),
  get("/listings/product-types/:name", "listings.see", ({ workspace, params }) =>
    found(storedDefinition(workspace, params.name), NOTHING_STORED),
  ),
  post("/listings/catalog/:asin/lookup", READS_AMAZON, ({ workspace, params, now }) =>
    fromAmazon(workspace, () => lookUpCatalog(workspace, params.asin, now)),
  ),
  post("/listings/buy-box/:asin/fetch", READS_AMAZON, ({ workspace, params, now }) =>
    fromAmazon(workspace, () => fetchBuyBox(workspace, params.asin, now)),
  ),
  post("/listings/product-types/:name/fetch", READS_AMAZON, ({ workspace, params, now }) =>
    fromAmazon(workspace, () => fetchDefinition(workspace, params.name, now)),
  ),
  post("/listings/product-types/search", READS_AMAZON, ({ workspace, body }) => {
    const search = body(typeSearch);
    return fromAmazon(workspace, () =>
      suggestTypes(workspace.world, "keywords" in search ? search.keywords : search.item_name),
    );
  }),
];

const skuRoutes = [
  get("/listings/sku-check", "listings.see", ({ workspace, query }): SkuCheck => {
    const { sku } = query(z.object({ sku: z.string() }));
    const problem = skuProblem(sku);
    const at = importedAt(workspace);
    return {
      sku,
      valid: !problem,
      taken: takenSkus(workspace).has(sku),
      problems: problem ? [problem] : [],
      listings_synced_at: at ? iso(at) : null,
    };
  }),
  get("/listings/sku-templates", "listings.see", ({ workspace, now }) =>
    formatsOf(workspace).map((format) => formatRecord(format, now)),
  ),
  get(
    "/listings/sku-templates/preview",
    "listings.preview_template",
    ({ workspace, query, now }): SkuPreview => {
      const { pattern, template_id, asin, condition, fulfillment, cost, supplier } = query(previewQuery);
      const next_seq = formatsOf(workspace).find(({ id }) => id === template_id)?.next_seq ?? 1;
      // The example of a real product shows what it would get; only without one do samples stand in.
      const known = asin
        ? { asin, cost, supplier }
        : { ...SAMPLE_VALUES, ...(cost && { cost }), ...(supplier && { supplier }) };
      const preview = previewSku({ pattern, next_seq }, { ...known, condition, fulfillment }, now);
      return { ...preview, taken: takenSkus(workspace).has(preview.sku ?? "") };
    },
  ),
  post(
    "/listings/sku-templates",
    { right: "listings.templates", audit: "sku_template.create" },
    ({ workspace, body, now }) => created(saveFormat(workspace, randomUUID(), body(formatFields), now)),
  ),
  put(
    "/listings/sku-templates/:id",
    { right: "listings.templates", audit: "sku_template.update" },
    ({ workspace, params, body, now }) =>
      saveFormat(workspace, findFormat(workspace, params.id).id, body(formatFields), now),
  ),
  del(
    "/listings/sku-templates/:id",
    { right: "listings.templates", audit: "sku_template.delete" },
    ({ workspace, params, note }) => {
      const format = findFormat(workspace, params.id);
      const all = formatsOf(workspace);
      all.splice(all.indexOf(format), 1);
      note({ target: format.name });
    },
  ),
];

const batchRoutes = [
  get("/listings/batches", "listings.see", ({ workspace }) => batchesOf(workspace).map(batchSummary)),
  get("/listings/batches/:id", "listings.see", ({ workspace, params }) =>
    batchRecord(workspace, findBatch(workspace, params.id)),
  ),
  post(
    "/listings/batches",
    { right: "listings.prepare", audit: "listing_batch.create" },
    async ({ workspace, body, note, now }) => {
      const { csv, filename, template_id } = body(uploadFields);
      const { columns, records } = await readRecords(new Blob([csv]), MOST_ROWS);
      const missing = ["asin", "price"].filter((column) => !columns.includes(column));
      if (missing.length > 0) refuse(422, `The header row lacks the column ${missing.join(" and ")}.`);
      const batch = {
        id: randomUUID(),
        filename,
        created_at: iso(now),
        runs: 0,
        last_run_at: null,
        rows: checkRows(workspace, records, template_id, now),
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

export const listingRoutes = [
  ...storedListingRoutes,
  ...submissionRoutes,
  ...catalogRoutes,
  ...skuRoutes,
  ...batchRoutes,
];
