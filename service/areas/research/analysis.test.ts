/*
 * Runs the product analysis routes through the test service and compares their responses with each
 * other and with the simulated world behind the workspace. Most tests first post an analysis, then
 * read it back, often after changing the sourcing settings, to show which values are saved and
 * which are worked out on reading. Expected prices and sellers come from the workspace's world
 * rather than from fixed numbers, and suitable products are searched for by their properties.
 * State must not carry over between tests: one expects a 404 for the example product before
 * analyzing it, though earlier tests analyze the same product.
 */
import { expect, test } from "vitest";
import type {
  ProductAnalysis,
  ProductAssistantAnswer,
  ProductHistory,
  ProductNote,
} from "#core/api/records/research.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { salePriceSourceNote } from "#features/profit/product-helpers.ts";
import { featuredOfferHolder } from "#features/research/product/product-format.ts";
import { isOnComplaintsList } from "#service/areas/ip-risk/complaints.ts";
import { getBuyBoxShares, getLastDays } from "#service/areas/keepa/days.ts";
import { DAY } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import { getSellerId } from "#service/shop/offers.ts";
import { testService } from "#service/testing.ts";
import { getPrimePrice } from "#service/world/market.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { formatCurrency } from "#shared/format.ts";
import { getObservations } from "./observations.ts";
import { getSimulatedFault } from "./simulated-faults.ts";

/**
 * `fetchBody` gives the response body directly, while `sendRequest` also gives the status, so
 * tests that expect a refusal use the latter.
 */
const { fetchBody, sendRequest, getWorkspace } = testService();
const PRODUCT_PATH = `/products/${EXAMPLE_PRODUCT.asin}`;

/**
 * An undefined ASIN falls back to the example product, and the empty default body leaves cost,
 * price and fulfillment to saved values and settings.
 */
const analyze = (asin = EXAMPLE_PRODUCT.asin, body = {}) =>
  fetchBody<ProductAnalysis>(`POST /products/${asin}/analyze`, { body });
/**
 * Requires a market price as well as the fault. Without a price there would be no fee quote
 * either, and a test couldn't tell which of the two caused the empty result.
 */
const findFaultyAsin = (fault: ReturnType<typeof getSimulatedFault>) => {
  const { world } = getWorkspace();
  return world.products.find(
    (product) => getSimulatedFault(product) === fault && world.getMarket(product).price,
  )!.asin;
};
/**
 * Reads the current settings and sends them back whole with the changes on top, so a test names
 * just the fields it is about and the others keep their values.
 */
const changeSettings = async (changes: Partial<SourcingSettings>) =>
  fetchBody("PUT /settings/sourcing", {
    body: { ...(await fetchBody<SourcingSettings>("GET /settings/sourcing")), ...changes },
  });

test("an analysis is recorded, checks eligibility, and saves the cost for the next one", async () => {
  // The product may already have eligibility checks, so the test counts from here instead of from
  // zero.
  const checks = (await fetchBody<unknown[]>(`GET ${PRODUCT_PATH}/eligibility-history`)).length;
  await analyze(EXAMPLE_PRODUCT.asin, { cost: "4" });
  // A null cost means "no new cost", so the analysis falls back to the "4" saved by the one
  // before.
  const { quick_info, offers } = await analyze(EXAMPLE_PRODUCT.asin, { cost: null });
  expect(quick_info.cost_price).toBe("4");
  expect(getObservations(getWorkspace()).getByAsin(EXAMPLE_PRODUCT.asin, "analysis")).toHaveLength(2);
  expect(await fetchBody(`GET ${PRODUCT_PATH}/eligibility-history`)).toHaveLength(checks + 2);

  // The newest point of each series must equal what the analysis reported, so the chart and the
  // page agree on price, offer count and rank.
  const { series } = await fetchBody<ProductHistory>(`GET ${PRODUCT_PATH}/history?days=30`);
  expect([series.buy_box_price?.at(-1)?.v, series.offer_count?.at(-1)?.v, series.bsr?.at(-1)?.v]).toEqual([
    offers?.featured_offer_price,
    offers?.new_offer_count,
    quick_info.bsr,
  ]);
});

test("marks your own offer, and doesn't treat it as competition for the Buy Box", async () => {
  const ownId = getSellerId(getWorkspace());
  const reader = { workspace: getWorkspace(), now: getWorkspace().clock.now() };
  // Looks for a listing where the workspace's own seller ID leads the Buy Box with at least 80%
  // over 90 days. A SKU without a product gets an empty list, so `top` is undefined and the
  // condition stops before `product!` is used.
  const { asin } = getAccount(getWorkspace()).skus.find(({ product }) => {
    const [top] = product ? getBuyBoxShares(getLastDays(reader, product, 90)) : [];
    return (
      top?.seller_id === ownId && top.share_pct >= 80 && getWorkspace().world.getOffers(product!)[0]?.buyBox
    );
  })!;
  const { offers, risk_analysis } = await analyze(asin!);
  expect(featuredOfferHolder(offers!)).toBe("you");
  expect(risk_analysis.featured_offer).toMatchObject({ label: "You hold it", tone: "info" });
});

test("tells sellers in other marketplaces that the prices are from Amazon.com", async () => {
  // Joining the warnings into one string makes the comparison cover the whole list, so an extra
  // warning would fail the test too.
  const fetchWarnings = async (workspace: "live" | "europe") =>
    (
      await fetchBody<ProductAnalysis>(`POST ${PRODUCT_PATH}/analyze`, { body: {}, in: workspace })
    ).profit.warnings.join();
  expect([await fetchWarnings("live"), await fetchWarnings("europe")]).toEqual([
    "",
    "These prices and fees are for Amazon.com, in dollars. You sell on Amazon.de.",
  ]);
});

test("an analysis saves the fulfillment method, and a viewer can't change the team's cost", async () => {
  await analyze(EXAMPLE_PRODUCT.asin, { cost: "4", fulfillment: "FBM" });
  // The viewer's request succeeds, but its cost is ignored in favor of the saved "4". It names no
  // fulfillment method, so the saved "FBM" is kept as well.
  await fetchBody(`POST ${PRODUCT_PATH}/analyze`, { body: { cost: "1" }, as: "viewer" });
  expect(await fetchBody(`GET ${PRODUCT_PATH}`)).toMatchObject({
    fulfillment: "FBM",
    quick_info: { cost_price: "4" },
  });
});

// When nobody has chosen a method, the analysis saves null instead of the default. The default is
// looked up on each read, which is why the second change shows without a new analysis.
test("a product uses the default fulfillment method until someone chooses one for it", async () => {
  const fetchFulfillment = async () => (await fetchBody<ProductAnalysis>(`GET ${PRODUCT_PATH}`)).fulfillment;
  await changeSettings({ default_fulfillment: "FBM" });
  await analyze();
  expect(await fetchFulfillment()).toBe("FBM");
  await changeSettings({ default_fulfillment: "FBA" });
  expect(await fetchFulfillment()).toBe("FBA");
});

test.each(["1", "9"])("at the break-even price for a cost of %s, the profit is zero", async (cost) => {
  const { profit } = await analyze(EXAMPLE_PRODUCT.asin, { cost });
  // Requests fees for the break-even price itself, because the referral and other fees must belong
  // to the price being tested. The cost isn't sent and comes from the saved analysis. A remainder
  // of one cent is accepted.
  const breakEvenAnalysis = await fetchBody<ProductAnalysis>(`POST ${PRODUCT_PATH}/fees`, {
    body: { sale_price: profit.breakeven_sale_price },
  });
  expect(["0.00", "0.01"]).toContain(breakEvenAnalysis.profit.net_profit);
});

test("the assistant quotes the same profit as the page after a price was typed", async () => {
  await analyze();
  const typed = { cost: "2", sale_price: "9.50" };
  const { profit } = await fetchBody<ProductAnalysis>(`POST ${PRODUCT_PATH}/fees`, { body: typed });
  const storedAnalysis = await fetchBody<ProductAnalysis>(
    `GET ${PRODUCT_PATH}?${new URLSearchParams(typed)}`,
  );
  // Makes sure that new fees and stored fees lead to different profits here. If they were equal,
  // the last assertion couldn't show which of them the assistant quotes.
  expect(profit.net_profit).not.toBe(storedAnalysis.profit.net_profit);
  const question = { ...typed, question: "Is it worth it?" };
  const { answer } = await fetchBody<ProductAssistantAnswer>(`POST ${PRODUCT_PATH}/assistant`, {
    body: question,
  });
  expect(answer).toContain(`**${formatCurrency(profit.net_profit)}**`);
});

test("a brand with reported complaints is a critical risk", async () => {
  const { risk_flags } = await analyze(
    getWorkspace().world.products.find((it) => isOnComplaintsList(it) && !getSimulatedFault(it))!.asin,
  );
  expect(risk_flags).toContainEqual(
    expect.objectContaining({ code: "ip_risk_reported", severity: "critical" }),
  );
});

test("the fees next to the verdict match the breakdown", async () => {
  await changeSettings({ storage_months: "6", inbound_placement: "minimal" });
  // `buildFees` adds storage and inbound placement lines to the quoted fees, and the sum must
  // equal the breakdown's own total as text, including its two decimals.
  const { fees, profit } = await analyze();
  expect(fees?.total_fees).toBe(profit.amazon_fees_total);
});

test("sample products with a past analysis open without a new one, and have an eligibility check from that time", async () => {
  const seeded = getObservations(getWorkspace()).getProducts("analysis");
  // Keeps the loop below from passing without checking anything if the sample data had no
  // analyses.
  expect(seeded.length).toBeGreaterThan(5);
  for (const { asin } of seeded) {
    const { retrieved_at } = await fetchBody<ProductAnalysis>(`GET /products/${asin}`);
    expect(await fetchBody(`GET /products/${asin}/eligibility-history`)).toContainEqual(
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
  // The saved analysis stays the same between the two readings, so a different profit can come
  // only from settings that are applied on reading.
  const before = await analyze(EXAMPLE_PRODUCT.asin, { cost: "4" });
  await changeSettings(changes);
  expect((await fetchBody<ProductAnalysis>(`GET ${PRODUCT_PATH}`)).profit.net_profit).not.toBe(
    before.profit.net_profit,
  );
});

test("some products have no fees, offers or history, or can't be analyzed", async () => {
  expect(await analyze(findFaultyAsin("no-fees"), { cost: "1" })).toMatchObject({
    fees: null,
    opportunity: { withheld_reason: "needs_fees" },
  });
  expect(await analyze(findFaultyAsin("no-offers"))).toMatchObject({
    offers: null,
    offers_error: expect.any(String),
    opportunity: { missing: expect.arrayContaining(["competition"]) },
  });
  expect(await analyze(findFaultyAsin("no-history"))).toMatchObject({
    sales_estimate: { method: "unavailable" },
    opportunity: { missing: expect.arrayContaining(["price_stability"]) },
  });
  // This fault rejects the request before anything is saved, so the test looks at the status
  // instead of a body.
  expect((await sendRequest(`POST /products/${findFaultyAsin("fails")}/analyze`, { body: {} })).status).toBe(
    502,
  );
});

test("uses the Prime-exclusive price if the settings say so", async () => {
  await changeSettings({ sale_price_prime_exclusive: true });
  const { world } = getWorkspace();
  // The product needs a Prime price at its current market price, or the setting would have nothing
  // to switch to. The regular price must still be reported next to it.
  const product = world.products.find(
    (it) => !getSimulatedFault(it) && getPrimePrice(it, world.getMarket(it).price),
  );
  const { quick_info: quick, offers } = await analyze(product?.asin);
  expect(quick.sale_price).toBe(quick.prime_exclusive_price);
  expect(Number(quick.regular_sale_price)).toBe(offers?.featured_offer_price);
});

test("in used condition, only used offers determine a product's price", async () => {
  await changeSettings({ analysis_condition: "used" });
  const { world } = getWorkspace();
  // The product must also have a regular price. With zero used offers, this proves that the price
  // of new copies isn't used as a fallback and that sale price and profit stay null.
  const findProductWithUsedOffers = (count: number) =>
    world.products.find(
      (it) => !getSimulatedFault(it) && world.getPrice(it) && world.getUsedOffers(it).length === count,
    )!;
  const used = await analyze(findProductWithUsedOffers(2).asin);
  const { price } = world.getUsedOffers(findProductWithUsedOffers(2))[0]!;
  expect([Number(used.quick_info.sale_price), used.offers?.featured_offer_price]).toEqual([price, price]);
  expect(salePriceSourceNote(used.quick_info, "").text).toContain("(featured used offer)");
  const { series } = await fetchBody<ProductHistory>(
    `GET /products/${findProductWithUsedOffers(2).asin}/history`,
  );
  expect(series.buy_box_price?.at(-1)?.v).toBe(price);
  expect((await analyze(findProductWithUsedOffers(0).asin, { cost: "1" })).quick_info).toMatchObject({
    sale_price: null,
    profit: null,
  });
});

test("warns about unstable prices of used copies, even if new ones have a stable price", async () => {
  const { world, clock } = getWorkspace();
  const before = clock.now() - 90 * DAY;
  // Finds a product whose used price rose by more than 40% in 90 days while the new price stayed
  // within 10%. Used copies going from 10 to 15 qualify, since 15 is above 14. A used offer
  // lacking then counts as Infinity and one lacking now as 0, so both fail the comparison.
  const book = world.products.find((it) => {
    const usedThen = world.getUsedOffers(it, before)[0]?.price ?? Infinity;
    const usedNow = world.getUsedOffers(it)[0]?.price ?? 0;
    const isNewPriceStable = Math.abs(world.getPrice(it, before)! / world.getPrice(it)! - 1) < 0.1;
    return !getSimulatedFault(it) && isNewPriceStable && usedNow > 1.4 * usedThen;
  })!;
  const warnsAboutPrice = async () =>
    JSON.stringify((await analyze(book.asin)).risk_flags).includes("price_volatility");
  expect(await warnsAboutPrice()).toBe(false);
  await changeSettings({ analysis_condition: "used" });
  expect(await warnsAboutPrice()).toBe(true);
});

test("compares and finds analyzed products without asking Amazon", async () => {
  const compare = () => sendRequest("POST /products/compare", { body: { asins: [EXAMPLE_PRODUCT.asin] } });
  expect((await compare()).status).toBe(404);
  const { quick_info, offers } = await analyze();
  expect((await compare()).body).toMatchObject({ items: [{ quick_info }] });
  // The price limit is inclusive: the product is found at exactly its featured price and no longer
  // at one dollar less.
  const find = (max_price: number) =>
    fetchBody("POST /products/finder", { body: { q: EXAMPLE_PRODUCT.upc, max_price } });
  expect(await find(offers!.featured_offer_price!)).toMatchObject({
    items: [{ asin: EXAMPLE_PRODUCT.asin }],
  });
  expect(await find(offers!.featured_offer_price! - 1)).toMatchObject({ total: 0 });
});

test("only the author or an admin can delete a note, and viewers can't write any", async () => {
  const { id } = await fetchBody<ProductNote>(`POST ${PRODUCT_PATH}/notes`, {
    body: { body: "Quote" },
    as: "analyst",
  });
  expect(await fetchBody(`GET ${PRODUCT_PATH}/notes`, { as: "nameless" })).toMatchObject([
    { mine: false, can_delete: false },
  ]);
  // The refused deletion comes before the admin's, whose 204 then shows that the note was still
  // there.
  expect((await sendRequest(`DELETE ${PRODUCT_PATH}/notes/${id}`, { as: "nameless" })).status).toBe(403);
  expect(
    (await sendRequest(`POST ${PRODUCT_PATH}/notes`, { body: { body: "x" }, as: "viewer" })).status,
  ).toBe(403);
  expect((await sendRequest(`DELETE ${PRODUCT_PATH}/notes/${id}`, { as: "admin" })).status).toBe(204);
});
