import { expect, test } from "vitest";
import type {
  ProductAnalysis,
  ProductAssistantAnswer,
  ProductHistory,
  ProductNote,
} from "#core/api/records/research.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { salePriceSourceNote } from "#features/profit/product-helpers.ts";
import { featuredOfferHolder } from "#features/research/product/product-words.ts";
import { isOnComplaintsList } from "#service/areas/ip-risk/complaints.ts";
import { buyBoxShares, lastDays } from "#service/areas/keepa/days.ts";
import { DAY } from "#service/kernel/clock.ts";
import { accountOf } from "#service/shop/account.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import { testService } from "#service/testing.ts";
import { primePrice } from "#service/world/market.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { formatCurrency } from "#shared/format.ts";
import { observationsOf } from "./observations.ts";
import { quirkOf } from "./quirks.ts";

const { ask, call, workspace } = testService();
const PRODUCT = `/products/${EXAMPLE.asin}`;

const analyse = (asin = EXAMPLE.asin, body = {}) =>
  ask<ProductAnalysis>(`POST /products/${asin}/analyze`, body);
const withQuirk = (quirk: ReturnType<typeof quirkOf>) => {
  const { world } = workspace();
  return world.products.find((product) => quirkOf(product) === quirk && world.market(product).price)!.asin;
};
const change = async (changes: Partial<SourcingSettings>) =>
  ask("PUT /settings/sourcing", { ...(await ask<SourcingSettings>("GET /settings/sourcing")), ...changes });

test("an analysis is recorded, checks eligibility, and saves the cost for the next one", async () => {
  const checks = (await ask<unknown[]>(`GET ${PRODUCT}/eligibility-history`)).length;
  await analyse(EXAMPLE.asin, { cost: "4" });
  const { quick_info, offers } = await analyse(EXAMPLE.asin, { cost: null });
  expect(quick_info.cost_price).toBe("4");
  expect(observationsOf(workspace()).of(EXAMPLE.asin, "analysis")).toHaveLength(2);
  expect(await ask(`GET ${PRODUCT}/eligibility-history`)).toHaveLength(checks + 2);

  const { series } = await ask<ProductHistory>(`GET ${PRODUCT}/history?days=30`);
  expect([series.buy_box_price?.at(-1)?.v, series.offer_count?.at(-1)?.v, series.bsr?.at(-1)?.v]).toEqual([
    offers?.featured_offer_price,
    offers?.new_offer_count,
    quick_info.bsr,
  ]);
});

test("marks your own offer, and doesn't treat it as competition for the Buy Box", async () => {
  const ownId = sellerIdOf(workspace());
  const reader = { workspace: workspace(), now: workspace().clock.now() };
  const { asin } = accountOf(workspace()).skus.find(({ product }) => {
    const [top] = product ? buyBoxShares(lastDays(reader, product, 90)) : [];
    return top?.seller_id === ownId && top.share_pct >= 80 && workspace().world.offers(product!)[0]?.buyBox;
  })!;
  const { offers, risk_analysis } = await analyse(asin!);
  expect(featuredOfferHolder(offers!)).toBe("you");
  expect(risk_analysis.featured_offer).toMatchObject({ label: "You hold it", tone: "info" });
});

test("tells sellers in other marketplaces that the prices are from Amazon.com", async () => {
  const told = async (workspace: "live" | "europe") =>
    (await ask<ProductAnalysis>(`POST ${PRODUCT}/analyze`, {}, { in: workspace })).profit.warnings.join();
  expect([await told("live"), await told("europe")]).toEqual([
    "",
    "These prices and fees are for Amazon.com, in dollars. You sell on Amazon.de.",
  ]);
});

test("an analysis saves the fulfillment method, and a viewer can't change the team's cost", async () => {
  await analyse(EXAMPLE.asin, { cost: "4", fulfillment: "FBM" });
  await ask(`POST ${PRODUCT}/analyze`, { cost: "1" }, { as: "viewer" });
  expect(await ask(`GET ${PRODUCT}`)).toMatchObject({ fulfillment: "FBM", quick_info: { cost_price: "4" } });
});

test("a product uses the default fulfillment method until someone chooses one for it", async () => {
  const shown = async () => (await ask<ProductAnalysis>(`GET ${PRODUCT}`)).fulfillment;
  await change({ default_fulfillment: "FBM" });
  await analyse();
  expect(await shown()).toBe("FBM");
  await change({ default_fulfillment: "FBA" });
  expect(await shown()).toBe("FBA");
});

test.each(["1", "9"])("at the break-even price for a cost of %s, the profit is zero", async (cost) => {
  const { profit } = await analyse(EXAMPLE.asin, { cost });
  const there = await ask<ProductAnalysis>(`POST ${PRODUCT}/fees`, {
    sale_price: profit.breakeven_sale_price,
  });
  expect(["0.00", "0.01"]).toContain(there.profit.net_profit);
});

test("the assistant quotes the same profit as the page after a price was typed", async () => {
  await analyse();
  const typed = { cost: "2", sale_price: "9.50" };
  const { profit } = await ask<ProductAnalysis>(`POST ${PRODUCT}/fees`, typed);
  const kept = await ask<ProductAnalysis>(`GET ${PRODUCT}?${new URLSearchParams(typed)}`);
  expect(profit.net_profit).not.toBe(kept.profit.net_profit);
  const question = { ...typed, question: "Is it worth it?" };
  const { answer } = await ask<ProductAssistantAnswer>(`POST ${PRODUCT}/assistant`, question);
  expect(answer).toContain(`**${formatCurrency(profit.net_profit)}**`);
});

test("a brand with reported complaints is a critical risk", async () => {
  const { risk_flags } = await analyse(
    workspace().world.products.find((it) => isOnComplaintsList(it) && !quirkOf(it))!.asin,
  );
  expect(risk_flags).toContainEqual(
    expect.objectContaining({ code: "ip_risk_reported", severity: "critical" }),
  );
});

test("the fees next to the verdict match the breakdown", async () => {
  await change({ storage_months: "6", inbound_placement: "minimal" });
  const { fees, profit } = await analyse();
  expect(fees?.total_fees).toBe(profit.amazon_fees_total);
});

test("sample products with a past analysis open without a new one, and have an eligibility check from that time", async () => {
  const seeded = observationsOf(workspace()).products("analysis");
  expect(seeded.length).toBeGreaterThan(5);
  for (const { asin } of seeded) {
    const { retrieved_at } = await ask<ProductAnalysis>(`GET /products/${asin}`);
    expect(await ask(`GET /products/${asin}/eligibility-history`)).toContainEqual(
      expect.objectContaining({ checked_at: retrieved_at }),
    );
  }
});

test.each<Partial<SourcingSettings>>([
  { storage_months: "6" },
  { storage_fee_per_unit: "1" },
  { use_peak_storage: true },
  { inbound_placement: "partial" },
  { inbound_placement_fee_per_unit: "0.4" },
  { enable_cep_storage: true },
  { european_fulfillment: "PAN_EU" },
  { ranks_prices_timeframe: "avg180" },
])("%j changes the profit", async (changes) => {
  const before = await analyse(EXAMPLE.asin, { cost: "4" });
  await change(changes);
  expect((await ask<ProductAnalysis>(`GET ${PRODUCT}`)).profit.net_profit).not.toBe(before.profit.net_profit);
});

test("some products have no fees, offers or history, or can't be analyzed", async () => {
  expect(await analyse(withQuirk("no-fees"), { cost: "1" })).toMatchObject({
    fees: null,
    opportunity: { withheld_reason: "needs_fees" },
  });
  expect(await analyse(withQuirk("no-offers"))).toMatchObject({
    offers: null,
    offers_error: expect.any(String),
    opportunity: { missing: expect.arrayContaining(["competition"]) },
  });
  expect(await analyse(withQuirk("no-history"))).toMatchObject({
    sales_estimate: { method: "unavailable" },
    opportunity: { missing: expect.arrayContaining(["price_stability"]) },
  });
  expect((await call(`POST /products/${withQuirk("fails")}/analyze`, {})).status).toBe(502);
});

test("uses the Prime-exclusive price if the settings say so", async () => {
  await change({ sale_price_prime_exclusive: true });
  const { world } = workspace();
  const product = world.products.find((it) => !quirkOf(it) && primePrice(it, world.market(it).price));
  const { quick_info: quick, offers } = await analyse(product?.asin);
  expect(quick.sale_price).toBe(quick.prime_exclusive_price);
  expect(Number(quick.regular_sale_price)).toBe(offers?.featured_offer_price);
});

test("in used condition, only used offers determine a product's price", async () => {
  await change({ analysis_condition: "used" });
  const { world } = workspace();
  const having = (count: number) =>
    world.products.find((it) => !quirkOf(it) && world.price(it) && world.usedOffers(it).length === count)!;
  const used = await analyse(having(2).asin);
  const { price } = world.usedOffers(having(2))[0]!;
  expect([Number(used.quick_info.sale_price), used.offers?.featured_offer_price]).toEqual([price, price]);
  expect(salePriceSourceNote(used.quick_info, "").text).toContain("(featured used offer)");
  const { series } = await ask<ProductHistory>(`GET /products/${having(2).asin}/history`);
  expect(series.buy_box_price?.at(-1)?.v).toBe(price);
  expect((await analyse(having(0).asin, { cost: "1" })).quick_info).toMatchObject({
    sale_price: null,
    profit: null,
  });
});

test("warns about unstable prices of used copies, even if new ones have a stable price", async () => {
  const { world, clock } = workspace();
  const before = clock.now() - 90 * DAY;
  const book = world.products.find((it) => {
    const usedThen = world.usedOffers(it, before)[0]?.price ?? Infinity;
    const usedNow = world.usedOffers(it)[0]?.price ?? 0;
    const stood = Math.abs(world.price(it, before)! / world.price(it)! - 1) < 0.1;
    return !quirkOf(it) && stood && usedNow > 1.4 * usedThen;
  })!;
  const isTold = async () =>
    JSON.stringify((await analyse(book.asin)).risk_flags).includes("price_volatility");
  expect(await isTold()).toBe(false);
  await change({ analysis_condition: "used" });
  expect(await isTold()).toBe(true);
});

test("compares and finds analyzed products without asking Amazon", async () => {
  const compare = () => call("POST /products/compare", { asins: [EXAMPLE.asin] });
  expect((await compare()).status).toBe(404);
  const { quick_info, offers } = await analyse();
  expect((await compare()).body).toMatchObject({ items: [{ quick_info }] });
  const find = (max_price: number) => ask("POST /products/finder", { q: EXAMPLE.upc, max_price });
  expect(await find(offers!.featured_offer_price!)).toMatchObject({ items: [{ asin: EXAMPLE.asin }] });
  expect(await find(offers!.featured_offer_price! - 1)).toMatchObject({ total: 0 });
});

test("only the author or an admin can delete a note, and viewers can't write any", async () => {
  const { id } = await ask<ProductNote>(`POST ${PRODUCT}/notes`, { body: "Quote" }, { as: "analyst" });
  expect(await ask(`GET ${PRODUCT}/notes`, undefined, { as: "nameless" })).toMatchObject([
    { mine: false, can_delete: false },
  ]);
  expect((await call(`DELETE ${PRODUCT}/notes/${id}`, undefined, { as: "nameless" })).status).toBe(403);
  expect((await call(`POST ${PRODUCT}/notes`, { body: "x" }, { as: "viewer" })).status).toBe(403);
  expect((await call(`DELETE ${PRODUCT}/notes/${id}`, undefined, { as: "admin" })).status).toBe(204);
});
