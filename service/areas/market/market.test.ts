import { expect, test } from "vitest";
import type { KeepaCategoryLevel, KeepaOffersAnswer } from "#core/api/records/keepa.ts";
import type {
  CompetitionResult,
  ListingKeywordAnalysis,
  SearchTermReport,
  SubcategoryResearch,
} from "#core/api/records/market.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import { usedToday } from "#service/kernel/tokens.ts";
import { testService } from "#service/testing.ts";
import { searchTermsOf } from "./listing-text.ts";

const { ask, call, control, world, workspace } = testService();
const EXAMPLE = "B0SB000001";

test("stores each check of a listing, and adds it to the history and the researched categories", async () => {
  const path = `/market/competition/${EXAMPLE}`;
  const researched = async () => {
    const { children } = await ask<SubcategoryResearch>("GET /subcategories");
    return children.reduce((sum, { products }) => sum + products, 0);
  };
  const before = await researched();
  expect(await call(`GET ${path}`)).toMatchObject({ status: 404, body: { detail: { code: "not_run" } } });
  const first = await ask<CompetitionResult>(`POST ${path}`, undefined, { as: "viewer" });
  control.advance(8 * DAY);
  expect(await ask(`GET ${path}`)).toEqual(first);

  const second = await ask<CompetitionResult>(`POST ${path}`);
  expect(second.featured_history).toEqual([
    ...first.featured_history,
    expect.objectContaining({ seller_id: second.featured_seller_id }),
  ]);
  expect(second.offers_trend).toHaveLength(2);
  expect(await researched()).toBe(before + 1);
});

test("returns the latest offers, even if they come from an analysis of the product", async () => {
  await ask(`POST /market/competition/${EXAMPLE}`);
  control.advance(30 * DAY);
  const { offers } = await ask<ProductAnalysis>(`POST /products/${EXAMPLE}/analyze`, {});
  expect(await ask(`GET /market/competition/${EXAMPLE}`)).toMatchObject({
    featured_offer_price: offers!.featured_offer_price,
    total_offers: offers!.new_offer_count,
  });
});

test("a truncated list has the 20 cheapest of Keepa's offers", async () => {
  const { asin } = world().products.find((it) => world().offers(it).length > 100 && !quirkOf(it))!;
  const look = await ask<CompetitionResult>(`POST /market/competition/${asin}`);
  const all = await ask<KeepaOffersAnswer>(`GET /keepa/research/${asin}?offers_count=100&confirm=true`);
  expect(look.offers_complete).toBe(false);
  expect(look.offers.map((it) => [it.seller_id, it.landed_price])).toEqual(
    all.offers!.slice(0, 20).map((it) => [it.seller_id, it.total_price]),
  );
  expect(look.price_distribution.reduce((sum, { count }) => sum + count, 0)).toBe(20);
});

test("the counts of a researched category match the level below it", async () => {
  const level = (query = {}) => ask<SubcategoryResearch>(`GET /subcategories?${new URLSearchParams(query)}`);
  const total = (rows: { products: number }[]) => rows.reduce((sum, { products }) => sum + products, 0);
  const category = (await level()).children[0]!;
  const { children, score } = await level({ category: category.name });
  expect([total(children), score?.score]).toEqual([category.products, category.opportunity]);
  const { brands } = await level({ category: category.name, subcategory: children[0]!.name });
  expect([total(brands), brands.length]).toEqual([children[0]!.products, children[0]!.brands]);
});

test("checks each keyword once against the listing's text", async () => {
  const keywords = ["Water Bottle", "water bottle", " ", "spatula"];
  expect(await ask<ListingKeywordAnalysis>(`POST /keywords/analyze/${EXAMPLE}`, { keywords })).toMatchObject({
    keywords_analyzed: 2,
    keywords_dropped: 2,
    coverage_pct: 50,
    coverage: [
      { keyword: "Water Bottle", in_title: true },
      { keyword: "spatula", in_title: false, in_bullets: false, in_description: false },
    ],
  });
  expect(world().products.flatMap(searchTermsOf)).not.toContain("");
});

test("a report takes a minute, and is refused if the account has no brand", async () => {
  const request = (where?: "quiet") =>
    ask<SearchTermReport>("POST /keywords/reports", { kind: "search_terms" }, { in: where });
  expect((await request("quiet")).status).toBe("not_eligible");
  expect((await request()).status).toBe("requested");
  control.advance(MINUTE);
  const reports = await ask<SearchTermReport[]>("GET /keywords/reports");
  expect(reports.map(({ status, truncated }) => (truncated ? "truncated" : status))).toEqual([
    "done",
    "done",
    "done",
    "truncated",
    "failed",
  ]);
  const shares = reports.flatMap(({ rows = [] }) =>
    rows.map((row) => row.click_share ?? row.impression_share!),
  );
  expect(Math.max(...shares)).toBeLessThan(1);
});

test("loading a category level costs one token per ten categories, once a week", async () => {
  const used = () =>
    usedToday({ workspace: workspace(), user: null, now: workspace().clock.now() }).organization;
  const before = used();
  const { children } = await ask<KeepaCategoryLevel>("GET /keepa/categories/tree");
  await ask("GET /keepa/categories/tree");
  expect(used() - before).toBe(Math.ceil(children.length / 10));
});
