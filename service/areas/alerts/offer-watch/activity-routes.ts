/** The routes for the seller activity alert's checks and their results. */
import { z } from "zod";
import type { OfferWatchChange, OfferWatchObservation, OfferWatchProduct } from "#core/api/records/alerts.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { getProductOffers } from "#service/areas/research/offers.ts";
import { findLead } from "#service/areas/sourcing/leads/leads.ts";
import { isWatched } from "#service/areas/sourcing/watchlists.ts";
import { DAY, toIsoString, toIsoStringOrNull } from "#service/kernel/clock.ts";
import { repeatable } from "#service/kernel/fields.ts";
import { createPageSizeSchema, searchItems, sortByKey } from "#service/kernel/lists.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { checkNow, getRuns, getStatus } from "./checks.ts";
import { getOfferKey, getWatchedProduct, type OfferWatch, type SeenOffer } from "./records.ts";
import { getOfferWatch } from "./state.ts";

/**
 * Query values arrive as text, so "30" is turned into a number first. "0", "1.5", "366" and an
 * empty value, which becomes 0, all fail.
 */
const daysSchema = z.coerce.number().int().min(1).max(365);
const changesQuery = z.object({
  kind: repeatable(z.string()),
  competitor_id: z.string().optional(),
  days: daysSchema.default(30),
});
/**
 * Without `newly_observed_days`, offers of any age pass. It has no default, unlike `days` in the
 * query for changes.
 */
const productsQuery = z.object({
  competitor_id: z.string().optional(),
  state: z.enum(["current", "observed", "missing", "not_observed", "all"]).default("current"),
  newly_observed_days: daysSchema.optional(),
  q: z.string().optional(),
  sort: z.string().default("last_observed"),
  limit: createPageSizeSchema(500, 200),
});

/** Negative numbers put the highest value first. */
const SORT_KEYS = {
  last_observed: ({ last_observed_at }: OfferWatchProduct) => -Date.parse(last_observed_at),
  first_observed: ({ first_observed_at }: OfferWatchProduct) => -Date.parse(first_observed_at),
  // The price is text with two decimals. Compared as text, "9.50" would come after "10.00".
  price: ({ price }: OfferWatchProduct) => Number(price),
  // An unknown count stays null, because negating null would give zero and make it look like a
  // real count.
  offers: ({ total_offers }: OfferWatchProduct) => (total_offers === null ? null : -total_offers),
  title: ({ title }: OfferWatchProduct) => title,
};

/**
 * Takes the id of the followed entry, not the seller's own `seller_id`. The entry must still be in
 * `sellers`, or the destructuring throws. A seller with an empty display name is shown by its
 * `seller_id`.
 */
function getSellerName({ sellers }: OfferWatch, followedId: string): string {
  const { display_name, seller_id } = sellers.find(({ id }) => id === followedId)!;
  return display_name || seller_id;
}

function toProductResponse({ workspace, world }: Context, offer: SeenOffer): OfferWatchProduct {
  const { asin, followedId, state, removedAt } = offer;
  const watch = getOfferWatch(workspace);
  const product = world.findProduct(asin)!;
  // `compareOffers` sets `checkedAt` in the same call that stores a new offer, so a stored offer's
  // product has a check time.
  const { checkedAt, status } = getWatchedProduct(watch, asin);
  // Asks for the listing as of the last check rather than the current time, so that the counts go
  // with `last_checked_at`.
  const listing = getProductOffers(workspace, product, checkedAt!);
  // The history is newest first and never empty: an offer is stored with one sighting, and later
  // ones go in front. An offer seen at 10:00 but missed at 16:00 keeps its 10:00 price. However,
  // `is_buy_box` is then false, because that sighting isn't from the latest check.
  const [latestSighting] = offer.history;
  const { price, fulfillment } = latestSighting;
  const eligibility = createEligibilityChecker(workspace);
  // Without an earlier check, both eligibility fields are null, so the response doesn't present an
  // unchecked product as having a status.
  const eligibilityCheck = eligibility.getLatestCheck(asin);
  return {
    competitor_id: followedId,
    competitor_name: getSellerName(watch, followedId),
    asin,
    title: product.title,
    brand: product.brand,
    category: product.category.name,
    state,
    in_baseline: offer.inBaseline,
    source: "check",
    price: price.toFixed(2),
    listing_price: price.toFixed(2),
    shipping: "0.00",
    fulfillment,
    is_prime: fulfillment !== "FBM",
    is_buy_box: latestSighting.buyBox && latestSighting.at === checkedAt,
    buy_box_price: listing.featured_offer_price,
    total_offers: listing.new_offer_count,
    fba_offers: listing.fba_offer_count,
    fbm_offers: listing.fbm_offer_count,
    amazon_on_listing: listing.amazon_is_seller,
    first_observed_at: toIsoString(offer.firstAt),
    last_observed_at: toIsoString(latestSighting.at),
    removed_at: toIsoStringOrNull(removedAt),
    last_checked_at: toIsoString(checkedAt!),
    last_check_status: status,
    research: {
      lead_status: findLead(workspace, asin)?.status ?? null,
      in_watchlist: isWatched(workspace, asin),
      eligibility: eligibilityCheck ? eligibility.getStatus(asin) : null,
      eligibility_checked_at: toIsoStringOrNull(eligibilityCheck?.at),
    },
  };
}

/**
 * "current" covers both observed and missing offers, since a missing one isn't confirmed as gone
 * yet. The other values match one state exactly.
 */
function hasRequestedState(offer: SeenOffer, state: z.output<typeof productsQuery>["state"]): boolean {
  if (state === "all") return true;
  return state === "current" ? offer.state !== "not_observed" : offer.state === state;
}

export const activityRoutes = [
  get("/competitors/status", "member", getStatus),
  get("/competitors/checks", "member", getRuns),
  post(
    "/competitors/check",
    { permission: "work", requirements: ["amazon"], audit: "seller_alert.check" },
    checkNow,
  ),

  get("/competitors/events", "member", ({ workspace, world, now, parseQuery }): OfferWatchChange[] => {
    const filter = parseQuery(changesQuery);
    const watch = getOfferWatch(workspace);
    // No `kind` means all kinds. Changes in the offer count belong to no seller, so their
    // `followedId` is null: a `competitor_id` filter drops them, and without one they get a null
    // name. With 30 days, a change exactly 30 days old is left out.
    return watch.changes
      .filter(({ kind }) => filter.kind.length === 0 || filter.kind.includes(kind))
      .filter(({ followedId }) => !filter.competitor_id || followedId === filter.competitor_id)
      .filter(({ at }) => at > now - filter.days * DAY)
      .map(({ followedId, at, alert, ...change }) => ({
        ...change,
        title: world.findProduct(change.asin)?.title ?? null,
        competitor_name: followedId && getSellerName(watch, followedId),
        notified: alert === "sent",
        occurred_at: toIsoString(at),
      }));
  }),

  get("/competitors/products", "member", (member) => {
    const {
      competitor_id,
      state,
      newly_observed_days: newWithinDays,
      q,
      sort,
      limit,
    } = member.parseQuery(productsQuery);
    // Baseline offers were found at the first check of that seller and product. They may have
    // existed long before, so they never count as new, even if `firstAt` was yesterday.
    const isNew = ({ inBaseline, firstAt }: SeenOffer, days: number) =>
      !inBaseline && firstAt > member.now - days * DAY;
    // The filters on stored fields run first, because `toProductResponse` looks up the listing,
    // lead, watchlist and eligibility for each offer that is left.
    const products = [...getOfferWatch(member.workspace).offers.values()]
      .filter(({ followedId }) => !competitor_id || followedId === competitor_id)
      .filter((offer) => hasRequestedState(offer, state))
      .filter((offer) => !newWithinDays || isNew(offer, newWithinDays))
      .map((offer) => toProductResponse(member, offer));
    const matches = searchItems(products, q, ({ asin, title, brand }) => [asin, title, brand]);
    // The response is a plain list, so the total count goes into a header.
    const headers = { "x-total": String(matches.length) };
    // Sorting comes before the cut, so the limit keeps the top of the requested order. With 320
    // matches and a limit of 200, the list has 200 items while `x-total` says 320.
    return Response.json(sortByKey(matches, SORT_KEYS, sort).slice(0, limit), { headers });
  }),

  get(
    "/competitors/:id/products/:asin/history",
    "member",
    ({ workspace, params }): OfferWatchObservation[] => {
      // `params.id` is the followed entry's id, as in `competitor_id`. A pair with no stored offer
      // gives an empty list instead of an error. Here `is_buy_box` tells what was true at each
      // sighting, not what is true now.
      const history = getOfferWatch(workspace).offers.get(getOfferKey(params.id, params.asin))?.history ?? [];
      return history.map(({ at, price, fulfillment, buyBox, offerCount }) => ({
        observed_at: toIsoString(at),
        price: price.toFixed(2),
        fulfillment,
        is_buy_box: buyBox,
        total_offers: offerCount,
      }));
    },
  ),
];
