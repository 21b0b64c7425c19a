/** Everything that is sent to Amazon about listings, from the draft to Amazon's final response. */

import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "#core/api/api-error.ts";
import type { OfferPayload } from "#core/api/records/listings.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { HttpError, rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch, sendToAmazon } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { getCalendar } from "#service/shop/days.ts";
import { isListed } from "#service/shop/sku.ts";
import { findOwnerConflict } from "#service/shop/sku-owner.ts";
import { type AmazonRequest, applyRequest, findIssues, type Sender, type Submission } from "./amazon.ts";
import { countErrors, ISSUES } from "./issues.ts";
import { getListingsByAsin, type ListingEntry, toListingRecord, updateListingNotes } from "./listings.ts";
import { GENERIC_TYPE, getProductType } from "./product-types.ts";
import { createSampleSubmissions } from "./seeds.ts";
import { createsSameSku, generateSku, getFormatOrDefault } from "./sku-formats.ts";
import { createSubmission, isWithAmazon, UNSENT_FIELDS } from "./submission.ts";

/**
 * The Map keeps insertion order, which findLatestOffer relies on when it searches from the end.
 * Saving a submission again under its ID doesn't move it.
 */
export const getSubmissions = defineState(
  "listings.submissions",
  (workspace: Workspace) => new Map(createSampleSubmissions(workspace).map((it) => [it.id, it])),
);

/** Submissions that got no response and that Amazon didn't apply either. */
const getDroppedIds = defineState("listings.dropped", (_: Workspace) => new Set<string>());
/**
 * Decides what happened to a request whose response was lost: Amazon applied it, or it was
 * dropped. recordResponse reads it when sending, so a later change of the switch doesn't affect
 * requests that are already lost.
 */
const getLostRequestMode = defineSwitch("listings.lost", ["applied", "dropped"]);
const getLostResponseMode = defineSwitch("listings.lost_as", ["status", "error"]);

export const contactAmazon = (workspace: Workspace) => sendToAmazon(workspace, "Product Listing");

export const requireSubmission = (workspace: Workspace, id: string) =>
  requireFound(getSubmissions(workspace).get(id), "This submission doesn't exist.");

const getOfferSubmissions = (workspace: Workspace) =>
  [...getSubmissions(workspace).values()].filter((it) => it.kind === "create_offer");

/** Offers with these statuses reserve their SKU. If Amazon rejects an offer, its SKU is free again. */
const RESERVING_STATUSES = ["draft", "unknown"];

/** The SKUs that are listed or reserved. */
export function getTakenSkus(workspace: Workspace): Set<string> {
  const reservingOffers = getOfferSubmissions(workspace).filter(({ status }) =>
    RESERVING_STATUSES.includes(status),
  );
  // Reserved SKUs belong to offers that may have no listing yet, so the account's own SKUs aren't
  // enough.
  return new Set([
    ...getAccount(workspace)
      .skus.filter(isListed)
      .map(({ name }) => name),
    ...reservingOffers.map(({ sku }) => sku),
  ]);
}

/** All SKUs that the account or an offer has ever used. SKU formats don't create them again. */
export const getUsedSkus = (workspace: Workspace) =>
  new Set([
    ...getAccount(workspace).skus.map(({ name }) => name),
    ...getOfferSubmissions(workspace).map(({ sku }) => sku),
  ]);

/** Returns the reason that a typed SKU can't be used for this product, or null if it can. */
export function findSkuConflict(
  workspace: Workspace,
  sku: string,
  asin: string,
  takenSkus: ReadonlySet<string>,
): string | null {
  // Callers pass the taken SKUs in, so one set can serve several checks.
  if (takenSkus.has(sku)) return `${sku} is already one of your SKUs, or reserved by a draft.`;
  return findOwnerConflict(workspace, sku, asin);
}

const getOfferDetails = ({ world }: Workspace, { asin, fulfillment, product_type }: OfferPayload) => {
  const product = world.findProduct(asin);
  // A product type in the payload wins. Otherwise it comes from the product, or is the generic one
  // if the ASIN isn't found.
  return {
    asin,
    fulfillment,
    product_type: product_type ?? (product ? getProductType(product) : GENERIC_TYPE),
  };
};

function reserveSku(workspace: Workspace, offer: OfferPayload, now: number): string {
  // Without a typed SKU, the format creates one, which also increases its next number. It avoids
  // all used SKUs, including those of rejected offers, while a typed SKU below is compared with
  // just the taken ones.
  if (!offer.sku)
    return generateSku(
      getFormatOrDefault(workspace, offer.template_id),
      offer,
      getUsedSkus(workspace),
      getCalendar(workspace).getDayAt(now),
    );
  const conflict = findSkuConflict(workspace, offer.sku, offer.asin, getTakenSkus(workspace));
  return conflict ? rejectRequest(409, conflict) : offer.sku;
}

function saveSubmission(workspace: Workspace, submission: Submission): Submission {
  getSubmissions(workspace).set(submission.id, submission);
  return submission;
}

/**
 * The default runs reserveSku only if the caller passes no SKU. An empty string counts as passed,
 * so such an offer is saved without a SKU, and sendSubmission later rejects it with no_sku.
 */
export const addOffer = (
  workspace: Workspace,
  payload: OfferPayload,
  now: number,
  sku = reserveSku(workspace, payload, now),
) =>
  saveSubmission(
    workspace,
    createSubmission(
      randomUUID(),
      { sku, ...getOfferDetails(workspace, payload) },
      { kind: "create_offer", payload },
      now,
    ),
  );

/** The latest offer that was sent to Amazon with this SKU. */
export const findLatestOffer = (workspace: Workspace, sku: string) =>
  getOfferSubmissions(workspace).findLast((it) => it.sku === sku && isWithAmazon(it))?.payload;

/**
 * Returns the change without saving it, so a change that is just validated leaves no record.
 * sendSubmission saves it.
 */
export function createListingChange(
  { listedSku }: ListingEntry,
  request: AmazonRequest,
  now: number,
): Submission {
  if (!isListed(listedSku)) rejectRequest(409, "This listing has been removed.");
  const product_type = listedSku.product && getProductType(listedSku.product);
  return createSubmission(
    randomUUID(),
    {
      sku: listedSku.name,
      asin: listedSku.asin,
      fulfillment: listedSku.channel,
      product_type,
      currency: listedSku.marketplace.currency,
    },
    request,
    now,
  );
}

export function requireOffer(submission: Submission) {
  if (submission.kind !== "create_offer") rejectRequest(409, "Only a new offer can be edited or sent again.");
  return submission;
}

/**
 * Updates an offer that hasn't been sent. Keeps the reserved SKU, unless the user typed another one or the format would
 * create a different one.
 */
export function updateOffer(
  workspace: Workspace,
  submission: Submission,
  payload: OfferPayload,
  now: number,
): Submission {
  // Rejects anything but a new offer, so price changes can't be edited here.
  const previousPayload = requireOffer(submission).payload;
  if (isWithAmazon(submission)) rejectRequest(409, "This offer has been sent to Amazon. Check its status.");
  // Saving without changes keeps the status, error and preview results, which the update below
  // would reset.
  if (isDeepStrictEqual(previousPayload, payload)) return submission;
  // A typed SKU has to match the current one. Otherwise the earlier SKU must have been generated
  // too, for the same product and format, and the format must still give the same result. With
  // {ASIN}-{COND}-{SEQ:4}, a new price keeps the SKU, but a condition with another code needs a
  // new one.
  const canKeepSku = payload.sku
    ? payload.sku === submission.sku
    : !previousPayload.sku &&
      payload.asin === previousPayload.asin &&
      payload.template_id === previousPayload.template_id &&
      createsSameSku(getFormatOrDefault(workspace, payload.template_id), previousPayload, payload);
  // The arguments are evaluated before anything is assigned, so if reserveSku rejects the new SKU,
  // the offer stays as it was. Otherwise it becomes a draft again and loses its old error and
  // issues.
  return Object.assign(submission, UNSENT_FIELDS, getOfferDetails(workspace, payload), {
    sku: canKeepSku ? submission.sku : reserveSku(workspace, payload, now),
    payload,
    issues: [],
    preview_issues: [],
    updated_at: toIsoString(now),
  });
}

/**
 * Returns Amazon's response and the issues it finds. If the request itself fails, the error has the submission's id.
 */
function getAmazonResponse(workspace: Workspace, submission: Submission) {
  try {
    const outcome = contactAmazon(workspace);
    // A refusal arrives as a normal outcome and is added as an issue. Only a request that throws
    // ends up in the catch block.
    return {
      outcome,
      issues: [
        ...findIssues(workspace, submission, outcome === "unknown"),
        ...(outcome === "refused" ? [ISSUES.refused] : []),
      ],
    };
  } catch (error) {
    // A change that was just validated isn't saved, so an ID in the error would lead the client to
    // nothing.
    const isSaved = getSubmissions(workspace).has(submission.id);
    if (!isSaved || !(error instanceof HttpError) || !isRecord(error.detail)) throw error;
    // Keeps the status, detail and headers of the first error and adds the ID to the detail.
    rejectRequest(error.status, { ...error.detail, submission_id: submission.id }, error.headers);
  }
}

export function validateSubmission(workspace: Workspace, submission: Submission, now: number): Submission {
  // Amazon has this one or may have it, so its preview results stay as they are and no request is
  // made.
  if (isWithAmazon(submission)) return submission;
  const { issues } = getAmazonResponse(workspace, submission);
  // Fills in just the preview fields and the update time, so validating doesn't change whether the
  // submission can be sent. Issues that countErrors doesn't count still give VALID.
  return Object.assign(submission, {
    preview_status: countErrors(issues) > 0 ? "INVALID" : "VALID",
    preview_issues: issues,
    previewed_at: toIsoString(now),
    updated_at: toIsoString(now),
  });
}

/**
 * Changes the submission in place. Since "failed" isn't one of the statuses in isWithAmazon, it
 * can be sent again.
 */
export function markAsFailed(submission: Submission, code: string, reason: string): void {
  submission.status = "failed";
  submission.error = { code, reason, message: reason };
}

/**
 * Checks again at sending time, because the SKU may have been listed since it was reserved. It
 * doesn't use getTakenSkus, where a draft's own reservation would make it conflict with itself.
 */
function requireFreeSku(workspace: Workspace, { sku, asin }: Submission): void {
  const existingSku = getAccount(workspace).findSku(sku);
  const reason =
    existingSku && isListed(existingSku)
      ? `${sku} has since become one of your SKUs.`
      : findOwnerConflict(workspace, sku, asin);
  // The code and reason are what sendSubmission copies into the saved error.
  if (reason) rejectRequest(409, { code: "sku_taken", reason });
}

/** Whether Amazon has the offer, or may have it, and it hasn't been deleted since. */
export const isOffered = (workspace: Workspace, submission: Submission) =>
  isWithAmazon(submission) && !getAccount(workspace).findSku(submission.sku)?.offer?.removed;

/** Sends a submission, unless Amazon has it or may have it. Errors are saved with the submission and then thrown. */
export function sendSubmission(sender: Sender, submission: Submission): Submission {
  const { workspace, now } = sender;
  if (isWithAmazon(submission)) return submission;
  // Saves before contacting Amazon, so a failed request leaves a submission to look up, and
  // getAmazonResponse finds it and adds its ID to the error. The results of an earlier attempt are
  // cleared at the same time.
  saveSubmission(
    workspace,
    Object.assign(submission, { amazon_status: null, error: null, issues: [], updated_at: toIsoString(now) }),
  );
  try {
    if (!submission.sku)
      rejectRequest(409, {
        code: "no_sku",
        reason: "No SKU could be created for this row. Retry it from its upload.",
      });
    if (submission.kind === "create_offer") requireFreeSku(workspace, submission);
    recordResponse(sender, submission, getAmazonResponse(workspace, submission));
  } catch (error) {
    // Rejections with a detail record, including those thrown in this block, mark the submission
    // as failed. Other errors leave its status alone. Both kinds reach the caller.
    if (error instanceof HttpError && isRecord(error.detail))
      markAsFailed(submission, String(error.detail.code), String(error.detail.reason));
    throw error;
  }
  return submission;
}

function recordResponse(
  sender: Sender,
  submission: Submission,
  { outcome, issues }: ReturnType<typeof getAmazonResponse>,
): void {
  const { workspace, now } = sender;
  const isLost = outcome === "unknown";
  // Errors block the request even if its response is lost. Without errors, a lost request is still
  // applied unless the switch says "dropped".
  const isApplied = countErrors(issues) === 0 && !(isLost && getLostRequestMode(workspace) === "dropped");
  if (isApplied) applyRequest(sender, submission, issues);
  submission.submitted_at = toIsoString(now);
  // No response means no Amazon status, submission ID or issues to store, so this branch returns
  // before they are set.
  if (isLost) {
    submission.status = "unknown";
    // Remembers the difference, since both cases have the status "unknown". checkSubmission reads
    // it later.
    if (!isApplied) getDroppedIds(workspace).add(submission.id);
    // A price change has a listing to put the note on, applied or not. A new offer has one only if
    // it was applied.
    if (submission.kind !== "create_offer")
      updateListingNotes(workspace, submission.sku, { awaits: "change" });
    else if (isApplied) updateListingNotes(workspace, submission.sku, { awaits: "offer" });
    return;
  }
  submission.status = isApplied ? "processing" : "needs_attention";
  submission.amazon_status = isApplied ? "ACCEPTED" : "INVALID";
  // A UUID has 36 characters, 4 of them hyphens, which leaves 32 hex digits, the same form as in
  // the seeded submissions.
  submission.submission_id = randomUUID().replaceAll("-", "");
  submission.issues = issues;
}

/** Sends a single submission. The switch `listings.lost_as` decides whether a lost response is reported as an error. */
export function sendSingleSubmission(sender: Sender, submission: Submission): Submission {
  // Has to be read before sending. sendSubmission returns a submission that is already "unknown"
  // untouched, and without this it would look like a newly lost response.
  const wasWithAmazon = isWithAmazon(submission);
  sendSubmission(sender, submission);
  const isResponseLost = !wasWithAmazon && submission.status === "unknown";
  // The submission is already saved as "unknown" here, so the client can use the ID in the error
  // to check it later.
  if (isResponseLost && getLostResponseMode(sender.workspace) === "error")
    rejectRequest(502, {
      code: "outcome_unknown",
      reason: "Amazon's answer never arrived.",
      submission_id: submission.id,
    });
  return submission;
}

/** Asks Amazon for the outcome of a submission. */
export function checkSubmission(workspace: Workspace, submission: Submission, now: number): Submission {
  const { id, sku, asin, kind } = submission;
  // Drafts have no submission time, and neither do submissions that failed before a response was
  // recorded.
  if (!submission.submitted_at) rejectRequest(409, "This hasn't been sent to Amazon yet.");
  const isInProgress = contactAmazon(workspace) === "in_progress";
  submission.checked_at = submission.updated_at = toIsoString(now);
  // A submission that needs attention or has failed has nothing to wait for, so only its times
  // change. While the request is in progress, the status also stays as it is.
  if (isInProgress || !isWithAmazon(submission)) return submission;

  // delete returns whether the ID was there, so this reads the mark and clears it in one step. A
  // retry under the same ID then starts without it.
  const isDropped = getDroppedIds(workspace).delete(id);
  // A dropped offer never created a listing. A dropped price change still has one, and its note
  // has to be cleared.
  const hasListing = !isDropped || kind !== "create_offer";
  if (hasListing) updateListingNotes(workspace, sku, { awaits: undefined, individuallyReadAt: now });
  if (isDropped) {
    markAsFailed(submission, "not_applied", "Amazon has no record of this request.");
    return submission;
  }
  const entry = getListingsByAsin(workspace, asin ?? "").find((it) => it.listedSku.name === sku);
  // A completed submission can be checked again. That refreshes its listing statuses but keeps the
  // first completion time. If the listing isn't found, the statuses are empty.
  return Object.assign(submission, {
    status: "completed",
    amazon_status: "ACCEPTED",
    completed_at: submission.completed_at ?? toIsoString(now),
    listing_statuses: entry ? [...toListingRecord(workspace, entry).statuses] : [],
  });
}
