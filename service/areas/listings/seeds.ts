/*
 * Builds the made-up submissions that a sample workspace starts with: completed offers and price
 * changes, one pending and one unresolved price change, and offers that aren't listed.
 * createSampleSubmissions selects listed SKUs and hands them, with a shared context, to three
 * builders. Random choices come from one generator in that context, so the order of the builders
 * and of the draws inside them decides the result. A submission starts as a draft in createSample
 * and, if it counts as sent, becomes a changed copy in markAsSent or markAsCompleted.
 */
import type { OfferPayload } from "#core/api/records/listings.ts";
import { buildOfferPayload, emptyOfferDraft } from "#features/listings/offer-draft.ts";
import { DAY, HOUR, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Day, getCalendar } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { isListed, type ListedSku } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { createEligibilityChecker, toEligibilityStatus } from "../eligibility/eligibility.ts";
import type { AmazonRequest, Submission } from "./amazon.ts";
import { getEligibilityIssues } from "./issues.ts";
import { hasListingHistory, updateListingNotes } from "./listings.ts";
import { getProductType } from "./product-types.ts";
import { createSubmission } from "./submission.ts";

/**
 * Has the same three fields that markAsFailed sets in submissions.ts, so a seeded failure looks
 * like one from a real send.
 */
const THROTTLED = {
  code: "throttled",
  reason: "Amazon is busy. Try again in a moment.",
  message: "Amazon is busy. Try again in a moment.",
};

interface SampleContext {
  workspace: Workspace;
  rng: Random;
  /**
   * In milliseconds on the workspace's clock. Ages are subtracted from it as multiples of MINUTE,
   * HOUR and DAY.
   */
  now: number;
}

/**
 * The terms are spread last and so replace the defaults: a basePrice of 19.5 gives a price of
 * "19.50" unless the terms bring their own.
 */
const createOfferRequest = (product: Product, terms: Partial<OfferPayload>): AmazonRequest => ({
  kind: "create_offer",
  payload: {
    ...buildOfferPayload(emptyOfferDraft(product.asin)),
    price: product.basePrice.toFixed(2),
    ...terms,
  },
});

/**
 * The result is an unsent draft, because createSubmission fills in UNSENT_FIELDS. Callers that
 * need a later state overwrite those fields.
 */
const createSample = (
  rng: Random,
  { sku, product, fulfillment }: Pick<Submission, "sku" | "fulfillment"> & { product: Product },
  request: AmazonRequest,
  createdAt: number,
): Submission =>
  createSubmission(
    rng.uuid(),
    { sku, asin: product.asin, fulfillment, product_type: getProductType(product) },
    request,
    createdAt,
  );

function createPriceChange(
  rng: Random,
  { name, product, channel, offer, marketplace }: ListedSku,
  createdAt: number,
): Submission {
  const payload = {
    price: centsToAmount(offer.price),
    min_price: centsToAmount(offer.min),
    max_price: centsToAmount(offer.max),
  };
  // The product can be asserted because createSampleSubmissions drops SKUs without one before it
  // calls the builders.
  const details = { sku: name, product: product!, fulfillment: channel };
  const submission = createSample(rng, details, { kind: "price", payload }, createdAt);
  // createSample takes no currency, so it is added here, from the same marketplace field that
  // createListingChange uses.
  return { ...submission, currency: marketplace.currency };
}

/**
 * Uses the creation time as the time of sending. The submission gets an ID of 32 hex digits if the
 * outcome has an Amazon status; one that got no response keeps null. The outcome is spread last,
 * so it can replace either value.
 */
const markAsSent = (
  rng: Random,
  submission: Submission,
  outcome: Partial<Omit<Submission, keyof AmazonRequest>>,
): Submission => ({
  ...submission,
  submitted_at: submission.created_at,
  submission_id: outcome.amazon_status ? rng.text(32, "0123456789abcdef") : null,
  ...outcome,
});

function markAsCompleted(rng: Random, submission: Submission): Submission {
  // An offer created at 09:00 is completed at 09:20. pickTime stays at least a day behind the
  // clock, so this can't lie in the future.
  const completedAt = toIsoString(Date.parse(submission.created_at!) + 20 * MINUTE);
  return markAsSent(rng, submission, {
    status: "completed",
    amazon_status: "ACCEPTED",
    checked_at: completedAt,
    completed_at: completedAt,
    updated_at: completedAt,
    listing_statuses: ["BUYABLE", "DISCOVERABLE"],
  });
}

/** Picks a time during working hours on this day, but at least a day ago. */
const pickTime = ({ workspace, rng, now }: SampleContext, day: Day) =>
  Math.min(
    now - DAY - rng.int(0, 6 * 24) * HOUR,
    getCalendar(workspace).startOf(day) + rng.int(8 * 60, 18 * 60) * MINUTE,
  );

/** Creates the offers that led to the newest listings. */
const createCompletedOffers = (
  context: SampleContext,
  listedSkus: readonly ListedSku[],
  count: number,
): Submission[] =>
  listedSkus
    .toSorted((a, b) => b.offer.listed - a.offer.listed)
    .slice(0, count)
    .map(({ name, product, channel, condition, offer, arrivals }) => {
      // Offers with the FBM channel also need a stock quantity and a handling time. The quantity
      // comes from the SKU's first arrival, or is 0 if it has none.
      const shipping = channel === "FBM" ? { quantity: arrivals[0]?.units ?? 0, handling_time_days: 2 } : {};
      const request = createOfferRequest(product!, {
        sku: name,
        condition,
        fulfillment: channel,
        price: centsToAmount(offer.price),
        ...shipping,
      });
      const details = { sku: name, product: product!, fulfillment: channel };
      // For a SKU listed today, the working-hours time would be too recent, so pickTime uses its
      // other bound. If it is now Wednesday 15:00, the latest possible result is Tuesday 15:00.
      const createdAt = pickTime(context, offer.listed);
      return markAsCompleted(context.rng, createSample(context.rng, details, request, createdAt));
    });

/** Creates completed price changes, a pending one, and one that Amazon never responded to. */
function createPriceChanges(
  context: SampleContext,
  listedSkus: readonly ListedSku[],
  count: number,
): Submission[] {
  const { workspace, rng, now } = context;
  // The first two sampled SKUs get the pending and the unresolved change, so a count of 28 leaves
  // up to 26 completed ones. With fewer than two SKUs, the special pair is skipped below.
  const [pendingSku, unresolvedSku, ...completedSkus] = rng.sample(listedSkus, count);
  const priceChanges = completedSkus.map((sku) =>
    markAsCompleted(rng, createPriceChange(rng, sku, pickTime(context, sku.offer.changed))),
  );
  if (pendingSku && unresolvedSku) {
    priceChanges.push(
      markAsSent(rng, createPriceChange(rng, pendingSku, now - 40 * MINUTE), {
        status: "processing",
        amazon_status: "ACCEPTED",
      }),
      markAsSent(rng, createPriceChange(rng, unresolvedSku, now - 2 * HOUR), { status: "unknown" }),
    );
    // Leaves the same note that recordResponse leaves for a lost price change. The ID isn't among
    // the dropped ones, so a later checkSubmission clears the note and completes the change.
    updateListingNotes(workspace, unresolvedSku.name, { awaits: "change" });
  }
  return priceChanges;
}

/** Creates offers that aren't listed: drafts, rejected offers, and an upload that stopped at its first row. */
function createUnlistedOffers({ workspace, rng, now }: SampleContext): Submission[] {
  const account = getAccount(workspace);
  // Samples first and filters afterwards, so fewer than 200 candidates can remain.
  const candidates = rng
    .sample(workspace.world.products.slice(1), 200)
    .filter(({ asin }) => account.getSkusByAsin(asin).length === 0);
  const { getLiveResult } = createEligibilityChecker(workspace);
  const filterByStatus = (status: string) =>
    candidates.filter(({ asin }) => toEligibilityStatus(getLiveResult(asin)) === status);

  // Shared by the drafts, rejected offers and upload rows, so the SKUs stay distinct: the first
  // ends in -NEW-0110, the next in -NEW-0111.
  let skuNumber = 110;
  const createOffer = (product: Product, age: number) => {
    const sku = `${product.asin}-NEW-0${skuNumber++}`;
    const request = createOfferRequest(product, { sku });
    return createSample(rng, { sku, product, fulfillment: "FBA" }, request, now - age);
  };
  // The first four go to the drafts and the next five to the upload, so no product is in both.
  // With four or fewer, the upload has no rows.
  const eligibleProducts = filterByStatus("eligible");
  const drafts = eligibleProducts.slice(0, 4).map((product) => createOffer(product, rng.int(1, 60) * HOUR));
  // The issues come from the same live result that put the product in this group, so they match
  // its status.
  const rejectedOffers = filterByStatus("restricted")
    .slice(0, 2)
    .map((product) =>
      markAsSent(rng, createOffer(product, rng.int(4, 40) * HOUR), {
        status: "needs_attention",
        amazon_status: "INVALID",
        issues: getEligibilityIssues(getLiveResult(product.asin)),
      }),
    );
  // Amazon throttled the first row of this upload, so the others weren't sent.
  const unsentRows = eligibleProducts.slice(4, 9).map(
    (product, i): Submission => ({
      ...createOffer(product, 26 * HOUR),
      batch_row: i + 2,
      ...(i === 0 ? { status: "failed", error: THROTTLED } : { status: "not_sent" }),
    }),
  );
  return [...drafts, ...rejectedOffers, ...unsentRows];
}

/** The offers and price changes that led to the account's newest listings, plus some offers that weren't accepted. */
export function createSampleSubmissions(workspace: Workspace): Submission[] {
  // Stops before anything is drawn or any listing note is written.
  if (!hasListingHistory(workspace)) return [];
  // The seed depends on the sample and not on the workspace's ID, so workspaces with the same
  // sample start from the same random sequence.
  const rng = createRandom(`submissions ${workspace.sample}`);
  const context = { workspace, rng, now: workspace.clock.now() };
  const count = workspace.world.size === "large" ? 120 : 28;
  // The builders rely on this filter: they assert that each SKU has a product. SKUs with a story
  // are left out.
  const listedSkus = getAccount(workspace)
    .skus.filter(isListed)
    .filter(({ product, story }) => product && !story);
  return [
    ...createCompletedOffers(context, listedSkus, count),
    ...createPriceChanges(context, listedSkus, count),
    ...createUnlistedOffers(context),
  ];
}
