import { z } from "zod";
import type { Listing, ListingList, SubmissionList } from "#core/api/records/listings.ts";
import { isAutomatic } from "#service/areas/repricer/automation.ts";
import { amazonSettings } from "#service/areas/repricer/settings.ts";
import { demand, need } from "#service/kernel/access.ts";
import { isoOrNull, SECOND } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { offsetPage, offsetQuery, searched, sorted } from "#service/kernel/lists.ts";
import { refuse, refuseField } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post, put } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Submission } from "./amazon.ts";
import { batchRoutes } from "./batch-routes.ts";
import { catalogRoutes } from "./catalog-routes.ts";
import { fulfillment, offerFields, offerStep, priceFields } from "./fields.ts";
import { errorCount } from "./issues.ts";
import {
  findListing,
  importListings,
  type ListingEntry,
  lastImportOf,
  listingRecord,
  listingsOf,
} from "./listings.ts";
import { fromAmazon, READS_AMAZON, SENDS } from "./rules.ts";
import { skuRoutes } from "./sku-routes.ts";
import { isWithAmazon } from "./submission.ts";
import {
  addOffer,
  check,
  findSubmission,
  newChange,
  offerOf,
  reviseOffer,
  sendOne,
  submissionsOf,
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

/** Adds a submission's SKU to the audit log entry. */
function noted({ note }: Context, submission: Submission): Submission {
  note({ target: submission.sku, details: { asin: submission.asin, status: submission.status } });
  return submission;
}

const importJob = job("listings.import", 3 * SECOND, ({ workspace, now }) =>
  fromAmazon(workspace, () => importListings(workspace, now)),
);

const storedListingRoutes = [
  get("/listings", "listings.see", ({ workspace, query }): ListingList => {
    const { status, fulfillment, q, ...page } = query(listingsQuery);
    // Create the seeded submissions first, because they change the status of some listings.
    submissionsOf(workspace);
    const ofChannel = listingsOf(workspace).filter(({ sku }) => !fulfillment || sku.channel === fulfillment);
    const matching = searched(ofChannel, q, ({ sku }) => [sku.sku, sku.asin, sku.title]);
    const { items, total } = offsetPage(
      matching.filter((entry) => !status || hasStatus(entry, status)),
      page,
    );
    return {
      items: items.map((entry) => pricedRecord(workspace, entry)),
      total,
      counts: countsOf(matching, LISTING_FILTERS, hasStatus),
      last_import: lastImportOf(workspace),
    };
  }),
  get("/listings/items/:id", "listings.see", ({ workspace, params }) =>
    pricedRecord(workspace, findListing(workspace, params.id)),
  ),
  post("/listings/import", { ...READS_AMAZON, needs: ["checked"], audit: "listing.import" }, (context) =>
    importJob(context, undefined, { key: "all" }),
  ),
  post(
    "/listings/items/:id/price",
    { right: "listings.validate", needs: ["amazon"], audit: "listing.change_price" },
    (context) => {
      const { workspace, now } = context;
      const { validate_only, ...payload } = context.body(priceFields);
      const listing = findListing(workspace, context.params.id);
      const change = newChange(listing, { kind: "price", payload }, now);
      if (validate_only) {
        context.note({ target: change.sku, details: { validate_only } });
        return validate(workspace, change, now);
      }
      demand(context, "listings.submit");
      need(workspace, "real");
      return noted(context, sendOne(context, change));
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
    return noted(context, sendOne(context, removal));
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
      return noted(context, mode === "submit" ? sendOne(context, offer) : validate(workspace, offer, now));
    },
  ),
  post(
    "/listings/submissions/:id/validate",
    { ...READS_AMAZON, right: "listings.validate" },
    ({ workspace, params, now }) => validate(workspace, offerOf(findSubmission(workspace, params.id)), now),
  ),
  post("/listings/submissions/:id/submit", { ...SENDS, audit: "listing.submit" }, (context) => {
    const { workspace, params, now } = context;
    const offer = offerOf(findSubmission(workspace, params.id));
    const due = isWithAmazon(offer) ? offer : reviseOffer(workspace, offer, offer.payload, now);
    return noted(context, sendOne(context, due));
  }),
  post("/listings/submissions/:id/check", READS_AMAZON, ({ workspace, params, now }) =>
    check(workspace, findSubmission(workspace, params.id), now),
  ),
];

const pricedRecord = (workspace: Workspace, entry: ListingEntry): Listing => ({
  ...listingRecord(workspace, entry),
  repriced: isAutomatic(workspace, entry.sku.sku),
  temporary_until: isoOrNull(amazonSettings(workspace, entry.sku.sku)?.fixed?.until),
});

export const listingRoutes = [
  ...storedListingRoutes,
  ...submissionRoutes,
  ...catalogRoutes,
  ...skuRoutes,
  ...batchRoutes,
];
