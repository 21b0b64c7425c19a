/*
 * Defines the routes for stored listings and for submissions, and joins them with the catalog, SKU
 * and batch routes. A handler parses its input, looks up the listing or submission by ID and
 * leaves the work to the listing and submission functions. Price changes and deletions of a
 * listing become submissions, just like offers, and are then sent or, where the route allows it,
 * only validated. Permissions that depend on the body are checked inside the handler, before
 * anything is sent.
 */
import { z } from "zod";
import type { Listing, ListingList, SubmissionList } from "#core/api/records/listings.ts";
import { isRepricedAutomatically } from "#service/areas/repricer/automation.ts";
import { findAmazonSettings } from "#service/areas/repricer/settings.ts";
import { assertRequirements, requirePermission } from "#service/kernel/access.ts";
import { SECOND, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { getOffsetPage, offsetQuery, searchItems, sortBy } from "#service/kernel/lists.ts";
import { rejectField, rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, del, get, post, put, respondCreated } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Submission } from "./amazon.ts";
import { batchRoutes } from "./batch-routes.ts";
import { catalogRoutes } from "./catalog-routes.ts";
import { fulfillment, offerFields, offerStepFields, priceFields } from "./fields.ts";
import { countErrors } from "./issues.ts";
import {
  getLastImport,
  getListings,
  importListings,
  type ListingEntry,
  requireListing,
  toListingRecord,
} from "./listings.ts";
import { READ_RULES, readFromAmazon, SEND_RULES } from "./rules.ts";
import { skuRoutes } from "./sku-routes.ts";
import { isWithAmazon } from "./submission.ts";
import {
  addOffer,
  checkSubmission,
  createListingChange,
  getSubmissions,
  requireOffer,
  requireSubmission,
  sendSingleSubmission,
  updateOffer,
  validateSubmission,
} from "./submissions.ts";

/**
 * The first four are listing statuses. "needs_attention" is computed from the issues and can
 * overlap with any of them.
 */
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

/**
 * Counts each filter on its own, so an item that matches two filters is counted twice and the
 * counts can add up to more than the number of items.
 */
const countByFilter = <Item>(
  items: readonly Item[],
  filters: readonly string[],
  matchesFilter: (item: Item, filter: string) => boolean,
) =>
  Object.fromEntries(
    filters.map((filter) => [filter, items.filter((item) => matchesFilter(item, filter)).length]),
  );

/**
 * Only errors need attention, not warnings. A buyable listing with an error matches both "buyable"
 * and "needs_attention".
 */
const hasStatus = ({ status, issues }: ListingEntry, filter: string) =>
  filter === "needs_attention" ? countErrors(issues) > 0 : status === filter;

/** Adds a submission's SKU to the audit log entry. */
function addAuditNote({ addAuditDetails }: Context, submission: Submission): Submission {
  addAuditDetails({ target: submission.sku, details: { asin: submission.asin, status: submission.status } });
  return submission;
}

/**
 * Needs no input of its own, because an import covers the whole workspace.
 */
const startImportJob = defineJob("listings.import", 3 * SECOND, ({ workspace, now }) =>
  readFromAmazon(workspace, () => importListings(workspace, now)),
);

const storedListingRoutes = [
  get("/listings", "listings.see", ({ workspace, parseQuery }): ListingList => {
    const { status, fulfillment, q, ...page } = parseQuery(listingsQuery);
    // Create the seeded submissions first, because they change the status of some listings.
    getSubmissions(workspace);
    // The channel and the search narrow the list before the counts are taken, but the status
    // doesn't. This way each status filter shows how many listings it would give.
    const channelListings = getListings(workspace).filter(
      ({ listedSku }) => !fulfillment || listedSku.channel === fulfillment,
    );
    const matchingListings = searchItems(channelListings, q, ({ listedSku }) => [
      listedSku.name,
      listedSku.asin,
      listedSku.title,
    ]);
    // `total` belongs to the chosen status, unlike the counts below.
    const { items, total } = getOffsetPage(
      matchingListings.filter((entry) => !status || hasStatus(entry, status)),
      page,
    );
    return {
      items: items.map((entry) => toListingResponse(workspace, entry)),
      total,
      counts: countByFilter(matchingListings, LISTING_FILTERS, hasStatus),
      last_import: getLastImport(workspace),
    };
  }),
  get("/listings/items/:id", "listings.see", ({ workspace, params }) =>
    toListingResponse(workspace, requireListing(workspace, params.id)),
  ),
  post("/listings/import", { ...READ_RULES, requirements: ["checked"], audit: "listing.import" }, (context) =>
    startImportJob(context, undefined, { key: "all" }),
  ),
  post(
    "/listings/items/:id/price",
    { permission: "listings.validate", requirements: ["amazon"], audit: "listing.change_price" },
    (context) => {
      const { workspace, now } = context;
      // Separates the flag from the price fields, so that it doesn't become part of the
      // submission's payload.
      const { validate_only, ...payload } = context.parseBody(priceFields);
      const listing = requireListing(workspace, context.params.id);
      const change = createListingChange(listing, { kind: "price", payload }, now);
      // Validating needs no more than the route's own permission and requirements, so it returns
      // before the stricter checks.
      if (validate_only) {
        context.addAuditDetails({ target: change.sku, details: { validate_only } });
        return validateSubmission(workspace, change, now);
      }
      // These checks can't move to the route's options, because they would then also refuse
      // requests that only validate.
      requirePermission(context, "listings.submit");
      assertRequirements(workspace, "real");
      return addAuditNote(context, sendSingleSubmission(context, change));
    },
  ),
  post("/listings/items/:id/delete", { ...SEND_RULES, audit: "listing.delete" }, (context) => {
    const { workspace, now } = context;
    const removal = createListingChange(
      requireListing(workspace, context.params.id),
      { kind: "delete", payload: null },
      now,
    );
    // The comparison is exact, including case and spaces. It relies on `rejectField` not
    // returning, since the deletion is sent right after it.
    if (context.parseBody(z.object({ confirm_sku: z.string() })).confirm_sku !== removal.sku)
      rejectField("body", "confirm_sku", "Type the listing's SKU to confirm.");
    return addAuditNote(context, sendSingleSubmission(context, removal));
  }),
];

const submissionRoutes = [
  get("/listings/submissions", "listings.see", ({ workspace, parseQuery }): SubmissionList => {
    const { status, sku, ...page } = parseQuery(submissionsQuery);
    // A map iterates in insertion order, so reversing puts the submissions that were added last
    // first. The copy into an array keeps the stored map unchanged.
    const skuSubmissions = [...getSubmissions(workspace).values()]
      .filter((it) => !sku || it.sku === sku)
      .reverse();
    // Kept apart from `skuSubmissions`, because the counts below cover all statuses of the SKU and
    // not just the chosen one.
    const filteredSubmissions = skuSubmissions.filter((it) => !status || it.status === status);
    return {
      ...getOffsetPage(
        sortBy(filteredSubmissions, (it) => Date.parse(it.updated_at ?? ""), "desc"),
        page,
      ),
      counts: {
        all: skuSubmissions.length,
        ...countByFilter(skuSubmissions, SUBMISSION_FILTERS, (it, filter) => it.status === filter),
      },
    };
  }),
  get("/listings/submissions/:id", "listings.see", ({ workspace, params }) =>
    requireSubmission(workspace, params.id),
  ),
  post("/listings/drafts", { permission: "listings.prepare", audit: "listing_draft.create" }, (context) =>
    respondCreated(
      addAuditNote(context, addOffer(context.workspace, context.parseBody(offerFields), context.now)),
    ),
  ),
  put(
    "/listings/drafts/:id",
    { permission: "listings.prepare", audit: "listing_draft.update" },
    (context) => {
      const { workspace, params, now } = context;
      return addAuditNote(
        context,
        updateOffer(workspace, requireSubmission(workspace, params.id), context.parseBody(offerFields), now),
      );
    },
  ),
  del(
    "/listings/submissions/:id",
    { permission: "listings.prepare", audit: "listing_draft.delete" },
    (context) => {
      // The audit details are added before the status is checked and before the submission is
      // gone, since they are read from it.
      const { id, status } = addAuditNote(context, requireSubmission(context.workspace, context.params.id));
      // Submissions in any other status stay in the list. `rejectRequest` has to end the request
      // here, or the deletion below would still run.
      if (status !== "draft") rejectRequest(409, "Only a draft that was never sent can be deleted.");
      getSubmissions(context.workspace).delete(id);
    },
  ),
  post(
    "/listings/offers",
    { permission: "listings.validate", requirements: ["amazon"], audit: "listing.offer" },
    (context) => {
      const { workspace, now } = context;
      // The body is parsed twice: this schema gives the step to take and the draft to continue,
      // the next one gives the offer itself.
      const { mode, draft_id } = context.parseBody(offerStepFields);
      const payload = context.parseBody(offerFields);
      // Comes before the draft is created or updated, so that a refused submission leaves no
      // changes behind.
      if (mode === "submit") {
        requirePermission(context, "listings.submit");
        assertRequirements(workspace, "real");
      }
      // An ID that doesn't exist is refused instead of starting a new draft.
      const draft = draft_id ? requireSubmission(workspace, draft_id) : null;
      // Repeating the request for an offer that is already with Amazon returns that submission as
      // it is. The new payload is ignored, and nothing is validated or sent again.
      if (draft && isWithAmazon(draft)) return addAuditNote(context, draft);
      // Validating saves the offer too. A client that passes the returned ID as `draft_id` next
      // time updates the same submission, while one that leaves it out adds another.
      const offer = draft ? updateOffer(workspace, draft, payload, now) : addOffer(workspace, payload, now);
      return addAuditNote(
        context,
        mode === "submit" ? sendSingleSubmission(context, offer) : validateSubmission(workspace, offer, now),
      );
    },
  ),
  post(
    "/listings/submissions/:id/validate",
    { ...READ_RULES, permission: "listings.validate" },
    ({ workspace, params, now }) =>
      validateSubmission(workspace, requireOffer(requireSubmission(workspace, params.id)), now),
  ),
  post("/listings/submissions/:id/submit", { ...SEND_RULES, audit: "listing.submit" }, (context) => {
    const { workspace, params, now } = context;
    const offer = requireOffer(requireSubmission(workspace, params.id));
    // Runs the offer's own payload through `updateOffer` again with the current time before
    // sending. An offer that is already with Amazon must not be changed, so it is passed on
    // untouched.
    const updatedOffer = isWithAmazon(offer) ? offer : updateOffer(workspace, offer, offer.payload, now);
    return addAuditNote(context, sendSingleSubmission(context, updatedOffer));
  }),
  post("/listings/submissions/:id/check", READ_RULES, ({ workspace, params, now }) =>
    checkSubmission(workspace, requireSubmission(workspace, params.id), now),
  ),
];

/**
 * Adds the repricer's data, which the listing record itself doesn't have. The routes above can use
 * this constant although it is defined after them, because their handlers only run once the module
 * has loaded.
 */
const toListingResponse = (workspace: Workspace, entry: ListingEntry): Listing => ({
  ...toListingRecord(workspace, entry),
  repriced: isRepricedAutomatically(workspace, entry.listedSku.name),
  temporary_until: toIsoStringOrNull(findAmazonSettings(workspace, entry.listedSku.name)?.fixed?.until),
});

export const listingRoutes = [
  ...storedListingRoutes,
  ...submissionRoutes,
  ...catalogRoutes,
  ...skuRoutes,
  ...batchRoutes,
];
