import { z } from "zod";
import { iso } from "#service/kernel/clock.ts";
import { amount, decimal, moment } from "#service/kernel/fields.ts";
import { offsetPage, offsetQuery, sorted } from "#service/kernel/lists.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, get, patch, post } from "#service/kernel/route.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import { typedBody, typedMoney } from "#service/kernel/typed-values.ts";
import { change, cost, costCents, fixPrice, noteText, objection, priceCents } from "./changes.ts";
import { findListing, type Listing, listingAt, listingsOf } from "./listings.ts";
import { demandMarketplace, recalculate, submit } from "./pricing/decisions.ts";
import { previewLimits } from "./pricing/limits.ts";
import { decisionRecord, decisionsOf } from "./pricing/log.ts";
import { competitionOf, lastEventAt } from "./pricing/market.ts";
import { detailOf, settingsRecord } from "./records.ts";

const TARGETS = ["roi", "margin", "profit"] as const;

const rule = z.object({
  min_kind: z.enum(TARGETS),
  min_value: decimal.nullable(),
  max_kind: z.enum([...TARGETS, "multiple_of_min", "none"]),
  max_value: amount.nullable(),
  reduced_kind: z.literal("breakeven"),
});

const fee = typedMoney(cost).nullable().default(null);

const fees = z.object({
  referral_pct: amount
    .refine((text) => !(Number(text) >= 100), "Enter less than 100")
    .nullable()
    .default(null),
  fba_fee: fee,
  fba_fee_low_price: fee,
  fbm_shipping_cost: fee,
});

const limit = typedMoney(priceCents).nullable();
const unitCost = typedMoney(costCents).nullable();

const listingChanges = z
  .object({
    min_price: limit,
    max_price: limit,
    map_price: limit,
    buy_cost_override: unitCost,
    additional_costs_override: unitCost,
    cost_overrides: fees.nullable(),
    limit_rule: rule.nullable(),
    strategy_id: z.string().nullable(),
    enabled: z.boolean(),
    hyperdrive: z.boolean(),
    notes: noteText.nullable(),
  })
  .partial()
  .transform((sent) => ({
    min: sent.min_price,
    max: sent.max_price,
    map: sent.map_price,
    buyCost: sent.buy_cost_override,
    additionalCosts: sent.additional_costs_override,
    fees: sent.cost_overrides,
    rule: sent.limit_rule,
    strategyId: sent.strategy_id,
    enabled: sent.enabled,
    priority: sent.hyperdrive,
    notes: sent.notes,
  }));

const limitsQuestion = z.object({
  rule,
  costs: fees.extend({
    buy_cost: typedMoney(costCents).optional(),
    additional_costs: typedMoney(costCents).optional(),
  }),
});

/** Creates the route for a command on one listing, and adds the listing's SKU to the audit log entry. */
const command = (path: string, verb: string, handle: (listing: Listing, context: Context) => unknown) =>
  post(path, { right: "repricer.change_prices", audit: `repricer.${verb}` }, (context) => {
    const listing = listingAt({ ...context, params: z.object({ id: z.string() }).parse(context.params) });
    context.note({ target: listing.settings.sku });
    return handle(listing, context);
  });

function readMarket(listing: Listing, { workspace, now }: Context) {
  demandMarketplace(listing);
  if (listing.own) sendToAmazon(workspace, "Pricing");
  const competition = competitionOf(listing);
  if (!competition)
    return { event: null, reason: "Amazon reports no offers for this condition and marketplace." };
  listing.settings.readAt = now;
  return { event: { observed_at: iso(now), offers: competition.rivals.length }, reason: null };
}

const replay = (listing: Listing, { now }: Context) => decisionRecord(recalculate(listing, "replay", now));

export const listingRoutes = [
  get("/repricer/listings/:id", "repricer.see", (context) => settingsRecord(listingAt(context), context.now)),
  get("/repricer/listings/:id/detail", "repricer.see", (context) =>
    detailOf(listingAt(context), context.now),
  ),
  patch(
    "/repricer/listings/:id",
    { right: "repricer.configure", audit: "repricer.listing_update" },
    (context) => {
      const listing = listingAt(context);
      const changes = typedBody(context, listingChanges);
      const reason = objection(listing, changes);
      if (reason) refuse(422, reason);
      const changed = Object.keys(change(listing, changes, context.now));
      context.note({ target: listing.settings.sku, details: { changed } });
      return settingsRecord(listing, context.now);
    },
  ),
  post("/repricer/listings/:id/limits-preview", { right: "repricer.preview", audit: false }, (context) => {
    const listing = listingAt(context);
    const asked = typedBody(context, limitsQuestion);
    const { buy_cost, additional_costs, ...fees } = asked.costs;
    const { buyCost, additionalCosts } = listing.settings;
    return previewLimits(listing, asked.rule, {
      buyCost: buy_cost ?? buyCost,
      additionalCosts: additional_costs ?? additionalCosts,
      fees,
    });
  }),

  command("/repricer/listings/:id/manual-price", "fix_price", (listing, { body, now }) => {
    const fixed = typedBody(
      { body },
      z.object({ price: typedMoney(priceCents), until: moment.nullable().default(null) }),
    );
    if (fixed.until !== null && fixed.until <= now) refuse(422, "Choose a time in the future.");
    return decisionRecord(fixPrice(listing, fixed, now, "manual"));
  }),
  command("/repricer/listings/:id/resume", "resume", (listing, { now }) =>
    decisionRecord(fixPrice(listing, null, now, "manual")),
  ),
  command("/repricer/listings/:id/recompute", "recompute", replay),
  command("/repricer/listings/:id/replay", "replay", replay),
  command("/repricer/listings/:id/replay/submit", "submit_price", (listing, { now }) => {
    demandMarketplace(listing);
    const decision = recalculate(listing, "replay", now);
    return decisionRecord(decision.price === null ? decision : submit(listing, decision, now));
  }),
  command("/repricer/listings/:id/market-read", "read_offers", readMarket),
  command("/repricer/walmart/listings/:id/insights", "read_offers", readMarket),
  post(
    "/repricer/decisions/:id/submit",
    { right: "repricer.change_prices", audit: "repricer.submit_price" },
    ({ workspace, params, now, note }) => {
      const unknown = "That decision doesn't exist.";
      const listing = found(findListing(workspace, params.id.split(".")[0]!), unknown);
      demandMarketplace(listing);
      const decision = found(
        decisionsOf(listing).find(({ id }) => id === params.id),
        unknown,
      );
      note({ target: listing.settings.sku });
      return decisionRecord(submit(listing, decision, now));
    },
  ),

  get("/repricer/decisions", "repricer.see", ({ workspace, query }) => {
    const page = offsetPage(
      sorted(listingsOf(workspace).flatMap(decisionsOf), ({ at }) => at, "desc"),
      query(offsetQuery),
    );
    return { ...page, items: page.items.map(decisionRecord) };
  }),
  get("/repricer/events", "repricer.see", ({ workspace, query, now }) => {
    const events = listingsOf(workspace).flatMap((listing) => {
      const at = lastEventAt(listing, now);
      return at ? { settings_id: listing.settings.id, at: iso(at) } : [];
    });
    return offsetPage(
      sorted(events, ({ at }) => at, "desc"),
      query(offsetQuery),
    );
  }),
];
