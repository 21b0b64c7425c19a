/** The routes for the seller activity alert's checks and their results. */
import { z } from "zod";
import type { OfferWatchChange, OfferWatchObservation, OfferWatchProduct } from "#core/api/records/alerts.ts";
import { eligibilityOf } from "#service/areas/eligibility/eligibility.ts";
import { offersOf } from "#service/areas/research/offers.ts";
import { findLead } from "#service/areas/sourcing/leads/leads.ts";
import { isWatched } from "#service/areas/sourcing/watchlists.ts";
import { DAY, iso, isoOrNull } from "#service/kernel/clock.ts";
import { listOf } from "#service/kernel/fields.ts";
import { pageSize, searched, sortedByKey } from "#service/kernel/lists.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { checkNow, runsOf, statusOf } from "./checks.ts";
import { type OfferWatch, offerKey, type SeenOffer, watchedOf } from "./records.ts";
import { offerWatchOf } from "./state.ts";

const days = z.coerce.number().int().min(1).max(365);
const changesQuery = z.object({
  kind: listOf(z.string()),
  competitor_id: z.string().optional(),
  days: days.default(30),
});
const productsQuery = z.object({
  competitor_id: z.string().optional(),
  state: z.enum(["current", "observed", "missing", "not_observed", "all"]).default("current"),
  newly_observed_days: days.optional(),
  q: z.string().optional(),
  sort: z.string().default("last_observed"),
  limit: pageSize(500, 200),
});

const ORDERS = {
  last_observed: ({ last_observed_at }: OfferWatchProduct) => -Date.parse(last_observed_at),
  first_observed: ({ first_observed_at }: OfferWatchProduct) => -Date.parse(first_observed_at),
  price: ({ price }: OfferWatchProduct) => Number(price),
  offers: ({ total_offers }: OfferWatchProduct) => total_offers && -total_offers,
  title: ({ title }: OfferWatchProduct) => title,
};

function nameOf({ sellers }: OfferWatch, followedId: string): string {
  const { display_name, seller_id } = sellers.find(({ id }) => id === followedId)!;
  return display_name || seller_id;
}

function productAnswer({ workspace, world }: Context, offer: SeenOffer): OfferWatchProduct {
  const { asin, followedId, state, history, removedAt } = offer;
  const watch = offerWatchOf(workspace);
  const product = world.product(asin)!;
  const { checkedAt, status } = watchedOf(watch, asin);
  const listing = offersOf(workspace, product, checkedAt!);
  const [{ at, price, fulfillment, buyBox }] = history;
  const eligibility = eligibilityOf(workspace);
  const checked = eligibility.latest(asin);
  return {
    competitor_id: followedId,
    competitor_name: nameOf(watch, followedId),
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
    is_buy_box: buyBox && at === checkedAt,
    buy_box_price: listing.featured_offer_price,
    total_offers: listing.new_offer_count,
    fba_offers: listing.fba_offer_count,
    fbm_offers: listing.fbm_offer_count,
    amazon_on_listing: listing.amazon_is_seller,
    first_observed_at: iso(offer.firstAt),
    last_observed_at: iso(at),
    removed_at: isoOrNull(removedAt),
    last_checked_at: iso(checkedAt!),
    last_check_status: status,
    research: {
      lead_status: findLead(workspace, asin)?.status ?? null,
      in_watchlist: isWatched(workspace, asin),
      eligibility: checked ? eligibility.status(asin) : null,
      eligibility_checked_at: isoOrNull(checked?.at),
    },
  };
}

export const activityRoutes = [
  get("/competitors/status", "member", statusOf),
  get("/competitors/checks", "member", runsOf),
  post("/competitors/check", { right: "work", needs: ["amazon"], audit: "seller_alert.check" }, checkNow),

  get("/competitors/events", "member", ({ workspace, world, now, query }): OfferWatchChange[] => {
    const asked = query(changesQuery);
    const watch = offerWatchOf(workspace);
    return watch.changes
      .filter(({ kind }) => asked.kind.length === 0 || asked.kind.includes(kind))
      .filter(({ followedId }) => !asked.competitor_id || followedId === asked.competitor_id)
      .filter(({ at }) => at > now - asked.days * DAY)
      .map(({ followedId, at, alert, ...change }) => ({
        ...change,
        title: world.product(change.asin)?.title ?? null,
        competitor_name: followedId && nameOf(watch, followedId),
        notified: alert === "sent",
        occurred_at: iso(at),
      }));
  }),

  get("/competitors/products", "member", (member) => {
    const { competitor_id, state, newly_observed_days: newly, q, sort, limit } = member.query(productsQuery);
    const products = [...offerWatchOf(member.workspace).offers.values()]
      .filter(({ followedId }) => !competitor_id || followedId === competitor_id)
      .filter(
        (it) => state === "all" || (state === "current" ? it.state !== "not_observed" : it.state === state),
      )
      .filter(({ inBaseline, firstAt }) => !newly || (!inBaseline && firstAt > member.now - newly * DAY))
      .map((offer) => productAnswer(member, offer));
    const matches = searched(products, q, ({ asin, title, brand }) => [asin, title, brand]);
    // The response is a plain list, so the total count goes into a header.
    const headers = { "x-total": String(matches.length) };
    return Response.json(sortedByKey(matches, ORDERS, sort).slice(0, limit), { headers });
  }),

  get(
    "/competitors/:id/products/:asin/history",
    "member",
    ({ workspace, params }): OfferWatchObservation[] => {
      const history = offerWatchOf(workspace).offers.get(offerKey(params.id, params.asin))?.history ?? [];
      return history.map(({ at, price, fulfillment, buyBox, offerCount }) => ({
        observed_at: iso(at),
        price: price.toFixed(2),
        fulfillment,
        is_buy_box: buyBox,
        total_offers: offerCount,
      }));
    },
  ),
];
