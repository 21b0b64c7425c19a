/** Simulates how Amazon checks a request, and what changes when Amazon accepts it. */
import type {
  ListingIssue,
  ListingSubmission,
  OfferPayload,
  PriceChange,
} from "#core/api/records/listings.ts";
import { recordAuditEvent } from "#service/kernel/audit.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { toWholeCents } from "#service/shop/money.ts";
import { createEligibilityChecker } from "../eligibility/eligibility.ts";
import { getUsualExtraCost } from "../inventory/settings.ts";
import { recordManualPrice, resetForNewOffer } from "../repricer/settings.ts";
import { addToRepricer } from "../repricer/workflows/workflows.ts";
import { getEligibilityIssues, ISSUES } from "./issues.ts";
import { updateListingNotes } from "./listings.ts";
import { GENERIC_TYPE, getProductType } from "./product-types.ts";

type PriceFields = Omit<PriceChange, "validate_only">;

export type AmazonRequest =
  | { kind: "create_offer"; payload: OfferPayload }
  | { kind: "price"; payload: PriceFields }
  | { kind: "delete"; payload: null };

/**
 * `kind` and `payload` are replaced together, so that checking `kind` also narrows the type of
 * `payload`, even after both are destructured.
 */
export type Submission = Omit<ListingSubmission, keyof AmazonRequest> & AmazonRequest;

/** Amazon rejects offers that cost more than this many times the product's usual price. */
const MAX_PRICE_FACTOR = 5;

/**
 * Prices are compared and stored in whole cents. Null stays null and means that there is no such
 * limit.
 */
const toOptionalCents = (amount: string | null) => (amount === null ? null : toWholeCents(amount));
const toCentPrices = ({ price, min_price, max_price }: PriceFields) => ({
  price: toWholeCents(price),
  min: toOptionalCents(min_price),
  max: toOptionalCents(max_price),
});

/**
 * Returns the issues that Amazon finds. Also stores whether the seller may sell the product, unless Amazon's response
 * was lost.
 */
export function findIssues(
  workspace: Workspace,
  { kind, payload, asin, sku }: Submission,
  isResponseLost: boolean,
): ListingIssue[] {
  if (kind === "delete") return [];
  const product = workspace.world.findProduct(asin ?? "");
  // The remaining checks need the product, so an unknown ASIN is reported alone.
  if (!product) return [ISSUES.unknownAsin];
  const { price, min, max } = toCentPrices(payload);
  // A new offer brings its own MAP. A price change has to use the one saved with the listing, and
  // skips the MAP check if there is none.
  const minAdvertisedPrice =
    kind === "create_offer"
      ? toOptionalCents(payload.map_price)
      : (getAccount(workspace).findSku(sku)?.offer?.map ?? null);
  // A price equal to a limit is accepted. With a min of 1000 cents, 1000 passes and 999 is an
  // issue.
  const isBelowMin = min !== null && price < min;
  const isAboveMax = max !== null && price > max;
  const issues: ListingIssue[] = [];
  if (isBelowMin || isAboveMax) issues.push(ISSUES.outsideLimits);
  // With a base price of 20.00, a price of 100.00 passes and 100.01 is too high.
  if (price > toWholeCents(product.basePrice) * MAX_PRICE_FACTOR) issues.push(ISSUES.overpriced);
  if (minAdvertisedPrice !== null && price < minAdvertisedPrice) issues.push(ISSUES.belowMap);
  // A price change ends here, so it neither checks nor updates eligibility.
  if (kind !== "create_offer") return issues;

  const { getLiveResult, check } = createEligibilityChecker(workspace);
  const eligibility = isResponseLost
    ? getLiveResult(product.asin)
    : check(product.asin, "New offer", { fresh: true });
  issues.push(...getEligibilityIssues(eligibility));
  const { product_type, fulfillment, condition, condition_note } = payload;
  // A missing or generic product type isn't compared with the product's own type.
  const isGenericType = product_type === null || product_type === GENERIC_TYPE;
  if (!isGenericType && product_type !== getProductType(product)) issues.push(ISSUES.otherType);
  if (product.hazmat && fulfillment === "FBA") issues.push(ISSUES.hazmat);
  if (condition !== "new_new" && !condition_note) issues.push(ISSUES.noNote);
  return issues;
}

export type Sender = Pick<Context, "workspace" | "user" | "now">;

/**
 * Carries out the request without looking at whether `issues` is empty, so the caller must decide
 * beforehand that it is accepted. The issues are just stored with the notes of a new offer.
 */
export function applyRequest(
  sender: Sender,
  { kind, payload, sku }: Submission,
  issues: ListingIssue[],
): void {
  const { workspace } = sender;
  const account = getAccount(workspace);
  if (kind === "create_offer") {
    const { asin, condition, fulfillment: channel, quantity, cost, supplier } = payload;
    // Save the listing before adding its cost, because the lookup of the new lot below relies on
    // the SKU being in the account.
    account.saveListing({
      sku,
      asin,
      condition,
      channel,
      ...toCentPrices(payload),
      map: toOptionalCents(payload.map_price),
      quantity: quantity ?? undefined,
    });
    // Only record the cost of FBM units here. The cost of FBA units is entered with their shipment.
    if (channel === "FBM" && cost && quantity) {
      const extraCost = getUsualExtraCost(workspace, sku);
      // `landed` includes the extra cost, which is also stored separately. A cost of 12.50 with 75
      // cents extra gives a `landed` of 1325 and an `extra` of 75.
      const [id] = account.addLots([
        {
          sku,
          day: account.today,
          units: quantity,
          landed: toWholeCents(cost) + extraCost,
          extra: extraCost,
          supplier: supplier || null,
          enteredWith: "offer",
        },
      ]);
      // Reads the units back from the account, so the audit event shows what the lot holds rather
      // than what was entered. Without such a lot, or with 0 units in it, no event is recorded.
      const units = account.findSku(sku)!.lots.find((lot) => lot.id === id)?.units;
      if (units)
        recordAuditEvent(sender, "cost_lot.create", {
          target: sku,
          details: { units, unit_cost: cost, supplier },
        });
    }
    resetForNewOffer(workspace, sku);
    updateListingNotes(workspace, sku, {
      sent: { ...payload },
      sentAt: workspace.clock.now(),
      issues,
      awaits: "change",
    });
    addToRepricer(workspace, "amazon", sku);
  } else if (kind === "price") {
    // Price changes and deletions require an existing SKU. Unlike the other two kinds, a price
    // change leaves the listing notes alone.
    const existingSku = account.findSku(sku)!;
    const prices = toCentPrices(payload);
    // Read the old prices before `setPrices` replaces them. Without an offer, the new prices are
    // compared with themselves, so the change counts as setting the price.
    const { price, min, max } = existingSku.offer ?? prices;
    account.setPrices(existingSku, prices);
    // Changing only the limits doesn't count as setting the price. Sending the same price and limits again does.
    const changesOnlyLimits = price === prices.price && !(min === prices.min && max === prices.max);
    // Going from 20.00 with limits 15 to 30 to the same price with limits 16 to 30 records
    // nothing. Moving the price to 21.00 at the same time does record it.
    if (!changesOnlyLimits) recordManualPrice(workspace, sku, prices.price);
  } else {
    account.endListing(account.findSku(sku)!);
    updateListingNotes(workspace, sku, { awaits: "change" });
  }
}
