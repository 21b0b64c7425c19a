/** Everything that is sent to Amazon about listings, from the draft to Amazon's final response. */

import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "#core/api/api-error.ts";
import type { OfferPayload } from "#core/api/records/listings.ts";
import { iso } from "#service/kernel/clock.ts";
import { found, Refusal, refuse } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import { sendToAmazon, switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import { isListed } from "#service/shop/sku.ts";
import { ownerConflict } from "#service/shop/sku-owner.ts";
import { carryOut, judge, type Sender, type Submission, type Wish } from "./amazon.ts";
import { errorCount, ISSUES } from "./issues.ts";
import { type ListingEntry, listingRecord, listingsOn, noteListing } from "./listings.ts";
import { GENERIC_TYPE, productTypeOf } from "./product-types.ts";
import { seedSubmissions } from "./seeds.ts";
import { drawSku, formatFor, makesSame } from "./sku-formats.ts";
import { isWithAmazon, newSubmission, UNSENT } from "./submission.ts";

export const submissionsOf = stateOf(
  "listings.submissions",
  (workspace: Workspace) => new Map(seedSubmissions(workspace).map((it) => [it.id, it])),
);

/** Submissions that got no response and that Amazon didn't apply either. */
const droppedOf = stateOf("listings.dropped", (_: Workspace) => new Set<string>());
const lostRequest = switchOf("listings.lost", ["applied", "dropped"]);
const lostAs = switchOf("listings.lost_as", ["status", "error"]);

export const askAmazon = (workspace: Workspace) => sendToAmazon(workspace, "Product Listing");

export const findSubmission = (workspace: Workspace, id: string) =>
  found(submissionsOf(workspace).get(id), "This submission doesn't exist.");

const offersSent = (workspace: Workspace) =>
  [...submissionsOf(workspace).values()].filter((it) => it.kind === "create_offer");

/** Offers with these statuses reserve their SKU. If Amazon rejects an offer, its SKU is free again. */
const RESERVING = ["draft", "unknown"];

/** The SKUs that are listed or reserved. */
export function takenSkus(workspace: Workspace): Set<string> {
  const reserving = offersSent(workspace).filter(({ status }) => RESERVING.includes(status));
  return new Set([...accountOf(workspace).skus.filter(isListed), ...reserving].map(({ sku }) => sku));
}

/** All SKUs that the account or an offer has ever used. SKU formats don't create them again. */
export const knownSkus = (workspace: Workspace) =>
  new Set([...accountOf(workspace).skus, ...offersSent(workspace)].map(({ sku }) => sku));

/** Returns the reason that a typed SKU can't be used for this product, or null if it can. */
export function skuConflict(
  workspace: Workspace,
  sku: string,
  asin: string,
  taken: ReadonlySet<string>,
): string | null {
  if (taken.has(sku)) return `${sku} is already one of your SKUs, or reserved by a draft.`;
  return ownerConflict(workspace, sku, asin);
}

const aboutOffer = ({ world }: Workspace, { asin, fulfillment, product_type }: OfferPayload) => {
  const product = world.product(asin);
  return {
    asin,
    fulfillment,
    product_type: product_type ?? (product ? productTypeOf(product) : GENERIC_TYPE),
  };
};

function reserveSku(workspace: Workspace, offer: OfferPayload, now: number): string {
  if (!offer.sku)
    return drawSku(
      formatFor(workspace, offer.template_id),
      offer,
      knownSkus(workspace),
      calendarOf(workspace).dayAt(now),
    );
  const conflict = skuConflict(workspace, offer.sku, offer.asin, takenSkus(workspace));
  return conflict ? refuse(409, conflict) : offer.sku;
}

function keep(workspace: Workspace, submission: Submission): Submission {
  submissionsOf(workspace).set(submission.id, submission);
  return submission;
}

export const addOffer = (
  workspace: Workspace,
  payload: OfferPayload,
  now: number,
  sku = reserveSku(workspace, payload, now),
) =>
  keep(
    workspace,
    newSubmission(
      randomUUID(),
      { sku, ...aboutOffer(workspace, payload) },
      { kind: "create_offer", payload },
      now,
    ),
  );

/** The latest offer that was sent to Amazon with this SKU. */
export const latestOffer = (workspace: Workspace, sku: string) =>
  offersSent(workspace).findLast((it) => it.sku === sku && isWithAmazon(it))?.payload;

export function newChange({ sku }: ListingEntry, wish: Wish, now: number): Submission {
  if (!isListed(sku)) refuse(409, "This listing has been removed.");
  const product_type = sku.product && productTypeOf(sku.product);
  return newSubmission(
    randomUUID(),
    {
      sku: sku.sku,
      asin: sku.asin,
      fulfillment: sku.channel,
      product_type,
      currency: sku.marketplace.currency,
    },
    wish,
    now,
  );
}

export function offerOf(submission: Submission) {
  if (submission.kind !== "create_offer") refuse(409, "Only a new offer can be edited or sent again.");
  return submission;
}

/**
 * Updates an offer that hasn't been sent. Keeps the reserved SKU, unless the user typed another one or the format would
 * create a different one.
 */
export function reviseOffer(
  workspace: Workspace,
  submission: Submission,
  payload: OfferPayload,
  now: number,
): Submission {
  const before = offerOf(submission).payload;
  if (isWithAmazon(submission)) refuse(409, "This offer has been sent to Amazon. Check its status.");
  if (isDeepStrictEqual(before, payload)) return submission;
  const keepsSku = payload.sku
    ? payload.sku === submission.sku
    : !before.sku &&
      payload.asin === before.asin &&
      payload.template_id === before.template_id &&
      makesSame(formatFor(workspace, payload.template_id), before, payload);
  return Object.assign(submission, UNSENT, aboutOffer(workspace, payload), {
    sku: keepsSku ? submission.sku : reserveSku(workspace, payload, now),
    payload,
    issues: [],
    preview_issues: [],
    updated_at: iso(now),
  });
}

/**
 * Returns Amazon's response and the issues it finds. If the request itself fails, the error has the submission's id.
 */
function present(workspace: Workspace, submission: Submission) {
  try {
    const outcome = askAmazon(workspace);
    return {
      outcome,
      issues: [
        ...judge(workspace, submission, outcome === "unknown"),
        ...(outcome === "refused" ? [ISSUES.refused] : []),
      ],
    };
  } catch (error) {
    if (!(error instanceof Refusal && isRecord(error.detail) && submissionsOf(workspace).has(submission.id)))
      throw error;
    refuse(error.status, { ...error.detail, submission_id: submission.id }, error.headers);
  }
}

export function validate(workspace: Workspace, submission: Submission, now: number): Submission {
  if (isWithAmazon(submission)) return submission;
  const { issues } = present(workspace, submission);
  return Object.assign(submission, {
    preview_status: errorCount(issues) > 0 ? "INVALID" : "VALID",
    preview_issues: issues,
    previewed_at: iso(now),
    updated_at: iso(now),
  });
}

export function fail(submission: Submission, code: string, reason: string): void {
  submission.status = "failed";
  submission.error = { code, reason, message: reason };
}

function demandSku(workspace: Workspace, { sku, asin }: Submission): void {
  const existing = accountOf(workspace).sku(sku);
  const reason =
    existing && isListed(existing)
      ? `${sku} has since become one of your SKUs.`
      : ownerConflict(workspace, sku, asin);
  if (reason) refuse(409, { code: "sku_taken", reason });
}

/** Whether Amazon has the offer, or may have it, and it hasn't been deleted since. */
export const isOffered = (workspace: Workspace, submission: Submission) =>
  isWithAmazon(submission) && !accountOf(workspace).sku(submission.sku)?.offer?.removed;

/** Sends a submission, unless Amazon has it or may have it. Errors are saved with the submission and then thrown. */
export function send(sender: Sender, submission: Submission): Submission {
  const { workspace, now } = sender;
  if (isWithAmazon(submission)) return submission;
  keep(
    workspace,
    Object.assign(submission, { amazon_status: null, error: null, issues: [], updated_at: iso(now) }),
  );
  try {
    if (!submission.sku)
      refuse(409, {
        code: "no_sku",
        reason: "No SKU could be created for this row. Retry it from its upload.",
      });
    if (submission.kind === "create_offer") demandSku(workspace, submission);
    record(sender, submission, present(workspace, submission));
  } catch (error) {
    if (error instanceof Refusal && isRecord(error.detail))
      fail(submission, String(error.detail.code), String(error.detail.reason));
    throw error;
  }
  return submission;
}

function record(
  sender: Sender,
  submission: Submission,
  { outcome, issues }: ReturnType<typeof present>,
): void {
  const { workspace, now } = sender;
  const isLost = outcome === "unknown";
  const isApplied = errorCount(issues) === 0 && !(isLost && lostRequest(workspace) === "dropped");
  if (isApplied) carryOut(sender, submission, issues);
  submission.submitted_at = iso(now);
  if (isLost) {
    submission.status = "unknown";
    if (!isApplied) droppedOf(workspace).add(submission.id);
    if (submission.kind !== "create_offer") noteListing(workspace, submission.sku, { awaits: "change" });
    else if (isApplied) noteListing(workspace, submission.sku, { awaits: "offer" });
    return;
  }
  submission.status = isApplied ? "processing" : "needs_attention";
  submission.amazon_status = isApplied ? "ACCEPTED" : "INVALID";
  submission.submission_id = randomUUID().replaceAll("-", "");
  submission.issues = issues;
}

/** Sends a single submission. The switch `listings.lost_as` decides whether a lost response is reported as an error. */
export function sendOne(sender: Sender, submission: Submission): Submission {
  const isNew = !isWithAmazon(submission);
  if (send(sender, submission).status === "unknown" && isNew && lostAs(sender.workspace) === "error")
    refuse(502, {
      code: "outcome_unknown",
      reason: "Amazon's answer never arrived.",
      submission_id: submission.id,
    });
  return submission;
}

/** Asks Amazon for the outcome of a submission. */
export function check(workspace: Workspace, submission: Submission, now: number): Submission {
  const { id, sku, asin, kind } = submission;
  if (!submission.submitted_at) refuse(409, "This hasn't been sent to Amazon yet.");
  const isInProgress = askAmazon(workspace) === "in_progress";
  submission.checked_at = submission.updated_at = iso(now);
  if (isInProgress || !isWithAmazon(submission)) return submission;

  const isDropped = droppedOf(workspace).delete(id);
  if (!(isDropped && kind === "create_offer"))
    noteListing(workspace, sku, { awaits: undefined, checkedAt: now });
  if (isDropped) {
    fail(submission, "not_applied", "Amazon has no record of this request.");
    return submission;
  }
  const entry = listingsOn(workspace, asin ?? "").find((it) => it.sku.sku === sku);
  return Object.assign(submission, {
    status: "completed",
    amazon_status: "ACCEPTED",
    completed_at: submission.completed_at ?? iso(now),
    listing_statuses: entry ? [...listingRecord(workspace, entry).statuses] : [],
  });
}
