import { expect, test } from "vitest";
import type {
  BrandListPage,
  BrandResearchResult,
  KeepaBrandProfile,
  KeepaBrandSummary,
  ObservedBrand,
} from "#core/api/records/brands.ts";
import { type ObservedProduct, weeklyTrends } from "#service/areas/research/observed-groups.ts";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { NEWCOMER } from "#service/world/brands.ts";
import { RUNS_A_DAY } from "./catalog-research.ts";

const { ask, call, control } = testService();
const pageOf = (brand: string) => `GET /brands/${encodeURIComponent(brand)}`;

test("a brand's row matches its page, and the rows add up", async () => {
  const { items, observed_products } = await ask<BrandListPage>("GET /brands?sort=products&page_size=500");
  const { summary, products, subcategories } = await ask<ObservedBrand>(
    pageOf(items[0]!.brand.toUpperCase()),
  );
  const count = (rows: { products: number | null }[]) =>
    rows.reduce((sum, row) => sum + Number(row.products), 0);
  expect(summary).toEqual(items[0]);
  expect([products.length, count(subcategories), count(items)]).toEqual([
    summary.products,
    summary.products,
    observed_products,
  ]);
});

test("a brand with only one or two listings has no score, and isn't first in the list", async () => {
  const { items } = await ask<BrandListPage>("GET /brands?page_size=500");
  const thin = items.filter(({ products }) => Number(products) < 3);
  expect(new Set(thin.map(({ opportunity }) => opportunity))).toEqual(new Set([null]));
  expect(items[0]?.products).toBeGreaterThanOrEqual(3);
});

test("the newest brand has one month of history", async () => {
  const { trends } = await ask<KeepaBrandProfile>(`GET /keepa/discover/brands/${NEWCOMER}`);
  expect(trends.offers_median?.filter((value) => value !== null)).toHaveLength(1);
});

test("research adds observations, a second week starts a trend, and the number of daily runs is limited", async () => {
  const brand = "Kitchen/Craft Co.";
  // Make the workspace's original observations too old for a trend.
  await ask("GET /brands");
  control.advance(100 * DAY);
  const { brand_matches } = await ask<BrandResearchResult>("POST /brands/research", { brand });
  const first = await ask<ObservedBrand>(pageOf(brand));
  expect([first.products.length, first.price_trend.length]).toEqual([brand_matches, 1]);

  for (let run = 1; run < RUNS_A_DAY; run++) await ask("POST /brands/research", { brand: "Nobody" });
  expect((await call(pageOf("Nobody"))).status).toBe(404);
  expect((await call("POST /brands/research", { brand })).status).toBe(429);

  control.advance(7 * DAY);
  await ask("POST /brands/research", { brand });
  expect((await ask<ObservedBrand>(pageOf(brand))).price_trend).toHaveLength(2);
});

test("a trend includes every product each week, not just those observed that week", async () => {
  const [dear, cheap] = [40, 10].map((price, i) => ({
    days: [{ at: (100 + 7 * i) * DAY, price, offerCount: 1 }],
  })) as ObservedProduct[];
  expect(weeklyTrends([dear!, cheap!]).price_trend.map(({ value }) => value)).toEqual([25, 25]);
});

test("Keepa research provides a starred brand's figures for 30 days", async () => {
  const path = "/keepa/discover/brands";
  const starred = async () =>
    (await ask<KeepaBrandSummary[]>(`GET ${path}/watchlist`)).filter(({ brand }) => brand === "Otter & Pine");
  expect(await ask(`GET ${path}/recent`)).not.toEqual([]);
  control.advance(31 * DAY);
  for (const brand of ["otter  & pine", "Otter & Pine"]) await ask(`POST ${path}/watchlist`, { brand });
  expect(await starred()).toMatchObject([{ score: null, researched_at: null }]);

  const { score } = await ask<KeepaBrandProfile>(`POST ${path}/research`, {
    brand: "OTTER & PINE",
    confirm: true,
  });
  expect(await starred()).toMatchObject([{ score: score.score ?? "a score" }]);

  control.advance(30 * DAY);
  expect((await call(`GET ${path}/Otter%20%26%20Pine`)).status).toBe(404);
  expect(await ask(`GET ${path}/recent`)).toEqual([]);
});
