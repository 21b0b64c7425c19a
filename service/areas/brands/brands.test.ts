/*
 * Checks the two kinds of brand data: listings observed in Amazon's catalog under /brands, and
 * Keepa figures under /keepa/discover/brands. The tests compare lists with detail pages, then move
 * the service's clock forward to see weekly trends appear, daily limits reset and old research
 * expire. Their steps depend on each other, since each request adds data that later ones read.
 */
import { expect, test } from "vitest";
import type {
  BrandListPage,
  BrandResearchResult,
  KeepaBrandProfile,
  KeepaBrandSummary,
  ObservedBrand,
} from "#core/api/records/brands.ts";
import { getWeeklyTrends, type ObservedProduct } from "#service/areas/research/observed-groups.ts";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { NEW_BRAND } from "#service/world/brands.ts";
import { MAX_DAILY_RUNS } from "./catalog-research.ts";

const { fetchBody, sendRequest, control } = testService();
/**
 * Encodes the name because brands can contain slashes and spaces, as "Kitchen/Craft Co." does. An
 * unencoded slash would change the path.
 */
const getBrandPath = (brand: string) => `GET /brands/${encodeURIComponent(brand)}`;

test("a brand's row matches its page, and the rows add up", async () => {
  const { items, observed_products } = await fetchBody<BrandListPage>(
    "GET /brands?sort=products&page_size=500",
  );
  // Asks for the name in capitals, so the test also fails if the lookup depends on upper and lower
  // case.
  const { summary, products, subcategories } = await fetchBody<ObservedBrand>(
    getBrandPath(items[0]!.brand.toUpperCase()),
  );
  const countProducts = (rows: { products: number | null }[]) =>
    rows.reduce((sum, row) => sum + Number(row.products), 0);
  expect(summary).toEqual(items[0]);
  expect([products.length, countProducts(subcategories), countProducts(items)]).toEqual([
    summary.products,
    summary.products,
    observed_products,
  ]);
});

test("a brand with only one or two listings has no score, and isn't first in the list", async () => {
  const { items } = await fetchBody<BrandListPage>("GET /brands?page_size=500");
  const smallBrands = items.filter(({ products }) => Number(products) < 3);
  // Comparing sets also catches an empty list: without any small brand the first set would be
  // empty and not equal to the one with null.
  expect(new Set(smallBrands.map(({ opportunity }) => opportunity))).toEqual(new Set([null]));
  expect(items[0]?.products).toBeGreaterThanOrEqual(3);
});

test("the newest brand has one month of history", async () => {
  const { trends } = await fetchBody<KeepaBrandProfile>(`GET /keepa/discover/brands/${NEW_BRAND}`);
  // The other months have to be present as null or be missing, not filled with zeros, which would
  // count as values here.
  expect(trends.offers_median?.filter((value) => value !== null)).toHaveLength(1);
});

test("research adds observations, a second week starts a trend, and the number of daily runs is limited", async () => {
  const brand = "Kitchen/Craft Co.";
  // Make the workspace's original observations too old for a trend.
  await fetchBody("GET /brands");
  control.advance(100 * DAY);
  const { brand_matches } = await fetchBody<BrandResearchResult>("POST /brands/research", {
    body: { brand },
  });
  const first = await fetchBody<ObservedBrand>(getBrandPath(brand));
  expect([first.products.length, first.price_trend.length]).toEqual([brand_matches, 1]);

  // Starts at 1 because the research above was the first run of the day. The nine runs here bring
  // the total to ten.
  for (let run = 1; run < MAX_DAILY_RUNS; run++)
    await fetchBody("POST /brands/research", { body: { brand: "Nobody" } });
  // Those nine runs found no listings, so the brand still has no page, yet they count towards the
  // limit.
  expect((await sendRequest(getBrandPath("Nobody"))).status).toBe(404);
  expect((await sendRequest("POST /brands/research", { body: { brand } })).status).toBe(429);

  // Seven days later the observations fall in another week, and the daily limit has started again.
  control.advance(7 * DAY);
  await fetchBody("POST /brands/research", { body: { brand } });
  expect((await fetchBody<ObservedBrand>(getBrandPath(brand))).price_trend).toHaveLength(2);
});

test("a trend includes every product each week, not just those observed that week", async () => {
  // One product is observed on day 100 at 40, the other on day 107 at 10. If each week used only
  // its own observations, the trend would be 40 and then 10. With both products in both weeks it
  // is 25 each time.
  const [expensive, cheap] = [40, 10].map((price, i) => ({
    days: [{ at: (100 + 7 * i) * DAY, price, offerCount: 1 }],
  })) as ObservedProduct[];
  expect(getWeeklyTrends([expensive!, cheap!]).price_trend.map(({ value }) => value)).toEqual([25, 25]);
});

test("Keepa research provides a starred brand's figures for 30 days", async () => {
  const path = "/keepa/discover/brands";
  const fetchStarred = async () =>
    (await fetchBody<KeepaBrandSummary[]>(`GET ${path}/watchlist`)).filter(
      ({ brand }) => brand === "Otter & Pine",
    );
  // Makes sure that there is recent research to begin with, so the empty list at the end shows
  // that it has expired.
  expect(await fetchBody(`GET ${path}/recent`)).not.toEqual([]);
  control.advance(31 * DAY);
  // The two spellings differ in case and spacing but mean the same brand, so starring both must
  // leave one entry under its usual name.
  for (const brand of ["otter  & pine", "Otter & Pine"])
    await fetchBody(`POST ${path}/watchlist`, { body: { brand } });
  expect(await fetchStarred()).toMatchObject([{ score: null, researched_at: null }]);

  const { score } = await fetchBody<KeepaBrandProfile>(`POST ${path}/research`, {
    body: { brand: "OTTER & PINE", confirm: true },
  });
  // If the research gave no score, the text "a score" takes its place. It can't equal the null in
  // the list, so the test fails instead of comparing null with null.
  expect(await fetchStarred()).toMatchObject([{ score: score.score ?? "a score" }]);

  // Exactly 30 days after the research its figures must be gone, so the limit itself already
  // counts as expired.
  control.advance(30 * DAY);
  expect((await sendRequest(`GET ${path}/Otter%20%26%20Pine`)).status).toBe(404);
  expect(await fetchBody(`GET ${path}/recent`)).toEqual([]);
});
