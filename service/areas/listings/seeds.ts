import type { OfferPayload } from "#core/api/records/listings.ts";
import { buildOfferPayload, emptyOfferDraft } from "#features/listings/offer-draft.ts";
import { DAY, HOUR, iso, MINUTE } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import { isListed, type ListedSku } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { eligibilityOf, statusOf } from "../eligibility/eligibility.ts";
import type { Submission, Wish } from "./amazon.ts";
import { gateIssues } from "./issues.ts";
import { hasPast, noteListing } from "./listings.ts";
import { productTypeOf } from "./product-types.ts";
import { newSubmission } from "./submission.ts";

const THROTTLED = {
  code: "throttled",
  reason: "Amazon is busy. Try again in a moment.",
  message: "Amazon is busy. Try again in a moment.",
};

/** The offers and price changes that led to the account's newest listings, plus some offers that weren't accepted. */
export function seedSubmissions(workspace: Workspace): Submission[] {
  if (!hasPast(workspace)) return [];
  const { world, clock } = workspace;
  const account = accountOf(workspace);
  const dice = random(`submissions ${workspace.sample}`);
  const now = clock.now();
  const count = world.size === "large" ? 120 : 28;

  const make = (
    sku: string,
    product: Product,
    fulfillment: Submission["fulfillment"],
    wish: Wish,
    at: number,
  ) =>
    newSubmission(
      dice.uuid(),
      { sku, asin: product.asin, fulfillment, product_type: productTypeOf(product) },
      wish,
      at,
    );
  const sent = (submission: Submission, outcome: Partial<Omit<Submission, keyof Wish>>): Submission => ({
    ...submission,
    submitted_at: submission.created_at,
    submission_id: outcome.amazon_status ? dice.text(32, "0123456789abcdef") : null,
    ...outcome,
  });
  const offerOf = (product: Product, terms: Partial<OfferPayload>): Wish => ({
    kind: "create_offer",
    payload: {
      ...buildOfferPayload(emptyOfferDraft(product.asin)),
      price: product.basePrice.toFixed(2),
      ...terms,
    },
  });
  const priceChangeOf = (
    { sku, product, channel, offer, marketplace }: ListedSku,
    at: number,
  ): Submission => ({
    ...make(
      sku,
      product!,
      channel,
      {
        kind: "price",
        payload: { price: money(offer.price), min_price: money(offer.min), max_price: money(offer.max) },
      },
      at,
    ),
    currency: marketplace.currency,
  });

  function completed(submission: Submission): Submission {
    const at = iso(Date.parse(submission.created_at!) + 20 * MINUTE);
    return sent(submission, {
      status: "completed",
      amazon_status: "ACCEPTED",
      checked_at: at,
      completed_at: at,
      updated_at: at,
      listing_statuses: ["BUYABLE", "DISCOVERABLE"],
    });
  }
  const during = (day: number) =>
    Math.min(
      now - DAY - dice.int(0, 6 * 24) * HOUR,
      calendarOf(workspace).startOf(day) + dice.int(8 * 60, 18 * 60) * MINUTE,
    );
  const listed = account.skus.filter(isListed).filter(({ product, story }) => product && !story);
  const offers = listed
    .toSorted((a, b) => b.offer.listed - a.offer.listed)
    .slice(0, count)
    .map(({ sku, product, channel, condition, offer, arrivals }) => {
      const shipping = channel === "FBM" ? { quantity: arrivals[0]?.units ?? 0, handling_time_days: 2 } : {};
      const wish = offerOf(product!, {
        sku,
        condition,
        fulfillment: channel,
        price: money(offer.price),
        ...shipping,
      });
      return completed(make(sku, product!, channel, wish, during(offer.listed)));
    });
  const [accepted, lost, ...repriced] = dice.sample(listed, count);
  const changes = repriced.map((sku) => completed(priceChangeOf(sku, during(sku.offer.changed))));
  if (accepted && lost) {
    changes.push(
      sent(priceChangeOf(accepted, now - 40 * MINUTE), { status: "processing", amazon_status: "ACCEPTED" }),
      sent(priceChangeOf(lost, now - 2 * HOUR), { status: "unknown" }),
    );
    noteListing(workspace, lost.sku, { awaits: "change" });
  }

  const candidates = dice
    .sample(world.products.slice(1), 200)
    .filter(({ asin }) => account.skusOf(asin).length === 0);
  const { atAmazon } = eligibilityOf(workspace);
  const withStatus = (status: string) => candidates.filter(({ asin }) => statusOf(atAmazon(asin)) === status);
  let number = 110;
  const wished = (product: Product, ago: number) => {
    const sku = `${product.asin}-NEW-0${number++}`;
    return make(sku, product, "FBA", offerOf(product, { sku }), now - ago);
  };
  const sellable = withStatus("eligible");
  const drafts = sellable.slice(0, 4).map((product) => wished(product, dice.int(1, 60) * HOUR));
  const refused = withStatus("restricted")
    .slice(0, 2)
    .map((product) =>
      sent(wished(product, dice.int(4, 40) * HOUR), {
        status: "needs_attention",
        amazon_status: "INVALID",
        issues: gateIssues(atAmazon(product.asin)),
      }),
    );
  // An upload that stopped because Amazon throttled its first row.
  const stopped = sellable.slice(4, 9).map(
    (product, i): Submission => ({
      ...wished(product, 26 * HOUR),
      batch_row: i + 2,
      ...(i === 0 ? { status: "failed", error: THROTTLED } : { status: "not_sent" }),
    }),
  );

  return [...offers, ...changes, ...drafts, ...refused, ...stopped];
}
