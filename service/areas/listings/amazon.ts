/** Simulates how Amazon checks a request, and what changes when Amazon accepts it. */
import type {
  ListingIssue,
  ListingSubmission,
  OfferPayload,
  PriceChange,
} from "#core/api/records/listings.ts";
import { recordEvent } from "#service/kernel/audit.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { centsOf } from "#service/shop/money.ts";
import { eligibilityOf } from "../eligibility/eligibility.ts";
import { usualExtra } from "../inventory/settings.ts";
import { resetForNewOffer, takeOver } from "../repricer/settings.ts";
import { join } from "../repricer/workflows/workflows.ts";
import { gateIssues, ISSUES } from "./issues.ts";
import { noteListing } from "./listings.ts";
import { GENERIC_TYPE, productTypeOf } from "./product-types.ts";

type NewPrices = Omit<PriceChange, "validate_only">;

export type Wish =
  | { kind: "create_offer"; payload: OfferPayload }
  | { kind: "price"; payload: NewPrices }
  | { kind: "delete"; payload: null };

export type Submission = Omit<ListingSubmission, keyof Wish> & Wish;

/** Amazon rejects offers that cost more than this many times the product's usual price. */
const MOST_TIMES_USUAL = 5;

const cents = (amount: string | null) => (amount === null ? null : centsOf(amount));
const pricesOf = ({ price, min_price, max_price }: NewPrices) => ({
  price: centsOf(price),
  min: cents(min_price),
  max: cents(max_price),
});

/**
 * Returns the issues that Amazon finds. Also stores whether the seller may sell the product, unless Amazon's response
 * was lost.
 */
export function judge(
  workspace: Workspace,
  { kind, payload, asin, sku }: Submission,
  isLost: boolean,
): ListingIssue[] {
  if (kind === "delete") return [];
  const product = workspace.world.product(asin ?? "");
  if (!product) return [ISSUES.unknownAsin];
  const { price, min, max } = pricesOf(payload);
  const map =
    kind === "create_offer" ? cents(payload.map_price) : (accountOf(workspace).sku(sku)?.offer?.map ?? null);
  const issues = [
    (price < (min ?? price) || price > (max ?? price)) && ISSUES.outsideLimits,
    price > centsOf(product.basePrice) * MOST_TIMES_USUAL && ISSUES.overpriced,
    price < (map ?? price) && ISSUES.belowMap,
  ];
  if (kind === "create_offer") {
    const { atAmazon, check } = eligibilityOf(workspace);
    const answer = isLost ? atAmazon(product.asin) : check(product.asin, "New offer", { fresh: true });
    issues.push(
      ...gateIssues(answer),
      ![null, GENERIC_TYPE, productTypeOf(product)].includes(payload.product_type) && ISSUES.otherType,
      product.hazmat && payload.fulfillment === "FBA" && ISSUES.hazmat,
      payload.condition !== "new_new" && !payload.condition_note && ISSUES.noNote,
    );
  }
  return issues.filter((issue) => !!issue);
}

export type Sender = Pick<Context, "workspace" | "user" | "now">;

export function carryOut(sender: Sender, { kind, payload, sku }: Submission, issues: ListingIssue[]): void {
  const { workspace } = sender;
  const account = accountOf(workspace);
  if (kind === "create_offer") {
    const { asin, condition, fulfillment: channel, quantity, cost, supplier } = payload;
    account.list({
      sku,
      asin,
      condition,
      channel,
      ...pricesOf(payload),
      map: cents(payload.map_price),
      quantity: quantity ?? undefined,
    });
    // Only record the cost of FBM units here. The cost of FBA units is entered with their shipment.
    if (channel === "FBM" && cost && quantity) {
      const extra = usualExtra(workspace, sku);
      const [id] = account.addLots([
        {
          sku,
          day: account.today,
          units: quantity,
          landed: centsOf(cost) + extra,
          extra,
          supplier: supplier || null,
          enteredWith: "offer",
        },
      ]);
      const units = account.sku(sku)!.lots.find((lot) => lot.id === id)?.units;
      if (units)
        recordEvent(sender, "cost_lot.create", {
          target: sku,
          details: { units, unit_cost: cost, supplier },
        });
    }
    resetForNewOffer(workspace, sku);
    noteListing(workspace, sku, {
      sent: { ...payload },
      sentAt: workspace.clock.now(),
      issues,
      awaits: "change",
    });
    join(workspace, "amazon", sku);
  } else if (kind === "price") {
    const own = account.sku(sku)!;
    const prices = pricesOf(payload);
    const { price, min, max } = own.offer ?? prices;
    account.setPrices(own, prices);
    // Changing only the limits doesn't count as setting the price. Sending the same price and limits again does.
    const isSentAlong = price === prices.price && !(min === prices.min && max === prices.max);
    if (!isSentAlong) takeOver(workspace, sku, prices.price);
  } else {
    account.remove(account.sku(sku)!);
    noteListing(workspace, sku, { awaits: "change" });
  }
}
