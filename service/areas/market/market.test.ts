/*
 * Checks the market endpoints by sending requests through the helpers of testService and comparing
 * the answers with each other, with the world's data or with fixed values. Tests that need time to
 * pass move the service's clock with control.advance instead of waiting. Several tests read the
 * same facts by two routes, such as a stored check and a fresh analysis, or a category row and the
 * level below it, because the two are computed separately and have to agree.
 */
import { expect, test } from "vitest";
import type { KeepaCategoryLevel, KeepaOffersAnswer } from "#core/api/records/keepa.ts";
import type {
  CompetitionResult,
  ListingKeywordAnalysis,
  SearchTermReport,
  SubcategoryResearch,
} from "#core/api/records/market.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import { getTokensUsedToday } from "#service/kernel/tokens.ts";
import { testService } from "#service/testing.ts";
import { getSearchTerms } from "./listing-text.ts";

const { fetchBody, sendRequest, control, getWorld, getWorkspace } = testService();
const EXAMPLE = "B0SB000001";

test("stores each check of a listing, and adds it to the history and the researched categories", async () => {
  const path = `/market/competition/${EXAMPLE}`;
  // Adds up the products of the top-level categories, so a newly observed listing raises the
  // result by one.
  const countResearched = async () => {
    const { children } = await fetchBody<SubcategoryResearch>("GET /subcategories");
    return children.reduce((sum, { products }) => sum + products, 0);
  };
  const before = await countResearched();
  // Reading doesn't start a check: until the first POST, the answer is a 404 with the code
  // not_run.
  expect(await sendRequest(`GET ${path}`)).toMatchObject({
    status: 404,
    body: { detail: { code: "not_run" } },
  });
  const first = await fetchBody<CompetitionResult>(`POST ${path}`, { as: "viewer" });
  control.advance(8 * DAY);
  // Even after eight days, GET has to return the stored result unchanged.
  expect(await fetchBody(`GET ${path}`)).toEqual(first);

  const second = await fetchBody<CompetitionResult>(`POST ${path}`);
  expect(second.featured_history).toEqual([
    ...first.featured_history,
    expect.objectContaining({ seller_id: second.featured_seller_id }),
  ]);
  expect(second.offers_trend).toHaveLength(2);
  // Two checks of one listing add a single product, not two.
  expect(await countResearched()).toBe(before + 1);
});

test("returns the latest offers, even if they come from an analysis of the product", async () => {
  await fetchBody(`POST /market/competition/${EXAMPLE}`);
  control.advance(30 * DAY);
  // This analysis is 30 days newer than the stored check, so its price and offer count have to
  // replace the older ones in the answer below.
  const { offers } = await fetchBody<ProductAnalysis>(`POST /products/${EXAMPLE}/analyze`, { body: {} });
  expect(await fetchBody(`GET /market/competition/${EXAMPLE}`)).toMatchObject({
    featured_offer_price: offers!.featured_offer_price,
    total_offers: offers!.new_offer_count,
  });
});

test("a truncated list has the 20 cheapest of Keepa's offers", async () => {
  // With more than 100 offers, the list of 20 is certain to be cut short, and the request for 100
  // can be filled.
  const { asin } = getWorld().products.find(
    (it) => getWorld().getOffers(it).length > 100 && !getSimulatedFault(it),
  )!;
  const competition = await fetchBody<CompetitionResult>(`POST /market/competition/${asin}`);
  const all = await fetchBody<KeepaOffersAnswer>(`GET /keepa/research/${asin}?offers_count=100&confirm=true`);
  expect(competition.offers_complete).toBe(false);
  expect(competition.offers.map((it) => [it.seller_id, it.landed_price])).toEqual(
    all.offers!.slice(0, 20).map((it) => [it.seller_id, it.total_price]),
  );
  // The distribution counts the 20 listed offers, not all the offers of the product.
  expect(competition.price_distribution.reduce((sum, { count }) => sum + count, 0)).toBe(20);
});

test("the counts of a researched category match the level below it", async () => {
  // Without names this loads the top level. Each name added to the query goes one level down.
  const fetchLevel = (query = {}) =>
    fetchBody<SubcategoryResearch>(`GET /subcategories?${new URLSearchParams(query)}`);
  const countProducts = (rows: { products: number }[]) =>
    rows.reduce((sum, { products }) => sum + products, 0);
  const category = (await fetchLevel()).children[0]!;
  const { children, score } = await fetchLevel({ category: category.name });
  expect([countProducts(children), score?.score]).toEqual([category.products, category.opportunity]);
  const { brands } = await fetchLevel({ category: category.name, subcategory: children[0]!.name });
  expect([countProducts(brands), brands.length]).toEqual([children[0]!.products, children[0]!.brands]);
});

test("checks each keyword once against the listing's text", async () => {
  // The two spellings of the bottle count as one keyword and the blank is ignored, so two are
  // analyzed and two dropped. One of the two remaining keywords is in the text, which makes 50
  // percent.
  const keywords = ["Water Bottle", "water bottle", " ", "spatula"];
  expect(
    await fetchBody<ListingKeywordAnalysis>(`POST /keywords/analyze/${EXAMPLE}`, { body: { keywords } }),
  ).toMatchObject({
    keywords_analyzed: 2,
    keywords_dropped: 2,
    coverage_pct: 50,
    coverage: [
      { keyword: "Water Bottle", in_title: true },
      { keyword: "spatula", in_title: false, in_bullets: false, in_description: false },
    ],
  });
  expect(getWorld().products.flatMap(getSearchTerms)).not.toContain("");
});

test("a report takes a minute, and is refused if the account has no brand", async () => {
  const requestReport = (where?: "quiet") =>
    fetchBody<SearchTermReport>("POST /keywords/reports", { body: { kind: "search_terms" }, in: where });
  expect((await requestReport("quiet")).status).toBe("not_eligible");
  expect((await requestReport()).status).toBe("requested");
  control.advance(MINUTE);
  const reports = await fetchBody<SearchTermReport[]>("GET /keywords/reports");
  // Newest first: the new request, then the four past ones. A truncated report also has the status
  // "done", so the flag is checked first.
  expect(reports.map(({ status, truncated }) => (truncated ? "truncated" : status))).toEqual([
    "done",
    "done",
    "done",
    "truncated",
    "failed",
  ]);
  // Search term rows have a click share, and performance rows have an impression share. The failed
  // report has no rows at all.
  const shares = reports.flatMap(({ rows = [] }) =>
    rows.map((row) => row.click_share ?? row.impression_share!),
  );
  expect(Math.max(...shares)).toBeLessThan(1);
});

test("loading a category level costs one token per ten categories, once a week", async () => {
  const getUsedTokens = () =>
    getTokensUsedToday({ workspace: getWorkspace(), user: null, now: getWorkspace().clock.now() })
      .organization;
  const before = getUsedTokens();
  const { children } = await fetchBody<KeepaCategoryLevel>("GET /keepa/categories/tree");
  // The difference below spans both requests, so it only matches if this repeated one is free.
  await fetchBody("GET /keepa/categories/tree");
  // A started group of ten costs a full token: 23 categories would cost 3.
  expect(getUsedTokens() - before).toBe(Math.ceil(children.length / 10));
});
