/*
 * Defines the routes for a single listing and for the decision and event lists. Request bodies are
 * parsed by schemas that translate API field names into settings names, and the actual work is
 * passed on to the changes and pricing modules. Price commands go through createCommandRoute,
 * which finds the listing and records its SKU before the handler runs. Recalculating only logs a
 * decision; sending a price is a separate step that needs a marketplace connection and a decision
 * with a price.
 */
import { z } from "zod";
import { toIsoString } from "#service/kernel/clock.ts";
import { amount, decimal, timestamp } from "#service/kernel/fields.ts";
import { getOffsetPage, offsetQuery, sortBy } from "#service/kernel/lists.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, patch, post } from "#service/kernel/route.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import { createTypedAmountSchema, parseTypedBody } from "#service/kernel/typed-values.ts";
import {
  applyChanges,
  clearFixedPrice,
  costCentsSchema,
  costSchema,
  findObjection,
  noteSchema,
  priceCentsSchema,
  setFixedPrice,
} from "./changes.ts";
import { findListing, getRepricedListings, type Listing, requireListing } from "./listings.ts";
import { recalculatePrice, requireMarketplaceConnection, submit } from "./pricing/decisions.ts";
import { previewLimits } from "./pricing/limits.ts";
import { getDecisions, toDecisionRecord } from "./pricing/log.ts";
import { getCompetition, getLastEventTime } from "./pricing/market.ts";
import { toListingDetail, toSettingsRecord } from "./records.ts";

const TARGET_KINDS = ["roi", "margin", "profit"] as const;

/**
 * The maximum can use the same targets as the minimum, or be a multiple of the minimum, or be
 * absent.
 */
const ruleFields = z.object({
  min_kind: z.enum(TARGET_KINDS),
  min_value: decimal.nullable(),
  max_kind: z.enum([...TARGET_KINDS, "multiple_of_min", "none"]),
  max_value: amount.nullable(),
  reduced_kind: z.literal("breakeven"),
});

const feeField = createTypedAmountSchema(costSchema).nullable().default(null);

/**
 * An omitted fee becomes null instead of staying undefined. A body with only `fba_fee` therefore
 * yields an object in which the other three fees are null.
 */
const feeFields = z.object({
  referral_pct: amount
    .refine((text) => !(Number(text) >= 100), "Enter less than 100")
    .nullable()
    .default(null),
  fba_fee: feeField,
  fba_fee_low_price: feeField,
  fbm_shipping_cost: feeField,
});

const limitField = createTypedAmountSchema(priceCentsSchema).nullable();
const costField = createTypedAmountSchema(costCentsSchema).nullable();

/**
 * Fields left out come through as undefined, while an explicit null stays null, so "don't change"
 * and "clear" can be told apart. The transform gives the fields the names used in the settings,
 * for example `hyperdrive` becomes `priority`.
 */
const listingFields = z
  .object({
    min_price: limitField,
    max_price: limitField,
    map_price: limitField,
    buy_cost_override: costField,
    additional_costs_override: costField,
    cost_overrides: feeFields.nullable(),
    limit_rule: ruleFields.nullable(),
    strategy_id: z.string().nullable(),
    enabled: z.boolean(),
    hyperdrive: z.boolean(),
    notes: noteSchema.nullable(),
  })
  .partial()
  .transform((body) => ({
    min: body.min_price,
    max: body.max_price,
    map: body.map_price,
    buyCost: body.buy_cost_override,
    additionalCosts: body.additional_costs_override,
    fees: body.cost_overrides,
    rule: body.limit_rule,
    strategyId: body.strategy_id,
    enabled: body.enabled,
    priority: body.hyperdrive,
    notes: body.notes,
  }));

/**
 * The two costs are optional but not nullable: leaving one out means that the listing's saved cost
 * is used.
 */
const previewFields = z.object({
  rule: ruleFields,
  costs: feeFields.extend({
    buy_cost: createTypedAmountSchema(costCentsSchema).optional(),
    additional_costs: createTypedAmountSchema(costCentsSchema).optional(),
  }),
});

/** Creates the route for a command on one listing, and adds the listing's SKU to the audit log entry. */
const createCommandRoute = (
  path: string,
  verb: string,
  handler: (listing: Listing, context: Context) => unknown,
) =>
  post(path, { permission: "repricer.change_prices", audit: `repricer.${verb}` }, (context) => {
    // The path is a plain string here, so the type of `params` doesn't include `id`. Parsing it
    // provides the type and checks that the id is there.
    const listing = requireListing({
      ...context,
      params: z.object({ id: z.string() }).parse(context.params),
    });
    context.addAuditDetails({ target: listing.settings.sku });
    return handler(listing, context);
  });

/**
 * Reads the current offers and reports how many rivals there are. If there is no competition, it
 * returns a null event with a reason, and `readAt` keeps its earlier value.
 */
function readMarket(listing: Listing, { workspace, now }: Context) {
  requireMarketplaceConnection(listing);
  if (listing.amazonSku) sendToAmazon(workspace, "Pricing");
  const competition = getCompetition(listing);
  if (!competition)
    return { event: null, reason: "Amazon reports no offers for this condition and marketplace." };
  listing.settings.readAt = now;
  return { event: { observed_at: toIsoString(now), offers: competition.rivals.length }, reason: null };
}

/**
 * Calculates and logs a new decision without sending a price. The `recompute` and `replay`
 * commands both use it, so their decisions carry the same trigger.
 */
const replay = (listing: Listing, { now }: Context) =>
  toDecisionRecord(recalculatePrice(listing, "replay", now));

export const listingRoutes = [
  get("/repricer/listings/:id", "repricer.see", (context) =>
    toSettingsRecord(requireListing(context), context.now),
  ),
  get("/repricer/listings/:id/detail", "repricer.see", (context) =>
    toListingDetail(requireListing(context), context.now),
  ),
  patch(
    "/repricer/listings/:id",
    { permission: "repricer.configure", audit: "repricer.listing_update" },
    (context) => {
      const listing = requireListing(context);
      const changes = parseTypedBody(context, listingFields);
      // Objections are looked for before anything is applied, so a refused request changes no
      // settings.
      const reason = findObjection(listing, changes);
      if (reason) rejectRequest(422, reason);
      // These are the names of the changed settings, such as `buyCost`, and not the API names from
      // the body.
      const changed = Object.keys(applyChanges(listing, changes, context.now));
      context.addAuditDetails({ target: listing.settings.sku, details: { changed } });
      return toSettingsRecord(listing, context.now);
    },
  ),
  post(
    "/repricer/listings/:id/limits-preview",
    { permission: "repricer.preview", audit: false },
    (context) => {
      const listing = requireListing(context);
      const request = parseTypedBody(context, previewFields);
      // Splits off the two costs, so that `fees` holds just the four fee fields that previewLimits
      // takes as a group.
      const { buy_cost, additional_costs, ...fees } = request.costs;
      const { buyCost, additionalCosts } = listing.settings;
      // `??` keeps a cost of 0 from the request and falls back to the saved cost only if none was
      // sent. The fees have no such fallback: a fee that wasn't sent is previewed as null.
      return previewLimits(listing, request.rule, {
        buyCost: buy_cost ?? buyCost,
        additionalCosts: additional_costs ?? additionalCosts,
        fees,
      });
    },
  ),

  createCommandRoute("/repricer/listings/:id/manual-price", "fix_price", (listing, { parseBody, now }) => {
    const fixedPrice = parseTypedBody(
      { parseBody },
      z.object({
        price: createTypedAmountSchema(priceCentsSchema),
        until: timestamp.nullable().default(null),
      }),
    );
    // The end must be after the current time, so an end equal to `now` is refused too. Null means
    // that the price has no end.
    if (fixedPrice.until !== null && fixedPrice.until <= now)
      rejectRequest(422, "Choose a time in the future.");
    return toDecisionRecord(setFixedPrice(listing, fixedPrice, now, "manual"));
  }),
  createCommandRoute("/repricer/listings/:id/resume", "resume", (listing, { now }) =>
    toDecisionRecord(clearFixedPrice(listing, now)),
  ),
  createCommandRoute("/repricer/listings/:id/recompute", "recompute", replay),
  createCommandRoute("/repricer/listings/:id/replay", "replay", replay),
  createCommandRoute("/repricer/listings/:id/replay/submit", "submit_price", (listing, { now }) => {
    // Checked before recalculating, so that a refused request doesn't log a decision.
    requireMarketplaceConnection(listing);
    const decision = recalculatePrice(listing, "replay", now);
    // A decision without a price is a valid result here, for example when the price is already
    // right. It is returned as it is, because `submit` would reject it.
    return toDecisionRecord(decision.price === null ? decision : submit(listing, decision, now));
  }),
  createCommandRoute("/repricer/listings/:id/market-read", "read_offers", readMarket),
  createCommandRoute("/repricer/walmart/listings/:id/insights", "read_offers", readMarket),
  post(
    "/repricer/decisions/:id/submit",
    { permission: "repricer.change_prices", audit: "repricer.submit_price" },
    ({ workspace, params, now, addAuditDetails }) => {
      const notFoundMessage = "That decision doesn't exist.";
      // A decision id is the listing's settings id, a dot and a random part, so "abc.1f2e3d4c"
      // leads to the listing "abc". This works only as long as settings ids contain no dot.
      const [listingId = ""] = params.id.split(".");
      const listing = requireFound(findListing(workspace, listingId), notFoundMessage);
      requireMarketplaceConnection(listing);
      const decision = requireFound(
        getDecisions(listing).find(({ id }) => id === params.id),
        notFoundMessage,
      );
      addAuditDetails({ target: listing.settings.sku });
      return toDecisionRecord(submit(listing, decision, now));
    },
  ),

  get("/repricer/decisions", "repricer.see", ({ workspace, parseQuery }) => {
    // Decisions of all listings are merged and sorted before paging, so the first page holds the
    // newest ones overall. Only the decisions on the page are converted to records.
    const page = getOffsetPage(
      sortBy(getRepricedListings(workspace).flatMap(getDecisions), ({ at }) => at, "desc"),
      parseQuery(offsetQuery),
    );
    return { ...page, items: page.items.map(toDecisionRecord) };
  }),
  get("/repricer/events", "repricer.see", ({ workspace, parseQuery, now }) => {
    // Holds at most one entry per listing, the time of its last event. Listings without an event
    // are left out. The sort below compares text, which relies on ISO times in one format sorting
    // chronologically.
    const events: { settings_id: string; at: string }[] = [];
    for (const listing of getRepricedListings(workspace)) {
      const at = getLastEventTime(listing, now);
      if (at !== null) events.push({ settings_id: listing.settings.id, at: toIsoString(at) });
    }
    return getOffsetPage(
      sortBy(events, ({ at }) => at, "desc"),
      parseQuery(offsetQuery),
    );
  }),
];
