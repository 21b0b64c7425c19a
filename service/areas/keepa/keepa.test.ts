import { expect, it } from "vitest";
import type {
  KeepaFinderFields,
  KeepaFinderResult,
  KeepaFinderValidation,
  KeepaParsedFilters,
  KeepaPriceDropScan,
  KeepaProductAnalysis,
  KeepaRowList,
  KeepaSimulation,
  KeepaStorefrontReport,
} from "#core/api/records/keepa.ts";
import type { ProductHistory } from "#core/api/records/research.ts";
import { seriesStats } from "#features/research/product/history/history-stats.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { DAY, dayOf } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { wasRead } from "#service/world/readings.ts";
import { formatCurrency } from "#shared/format.ts";

const service = testService();
const { ask, call, control } = service;

const find = (selection: object, confirm = false) =>
  ask<KeepaFinderResult>("POST /keepa/finder/run", { selection, confirm });

it("filters, sorts and pages products for the estimated tokens, and repeats a search for free", async () => {
  const selection = {
    current_BUY_BOX_SHIPPING_gte: 2000,
    avg90_BUY_BOX_SHIPPING_lte: 6000,
    availabilityAmazon: [-1],
    sort: [["current_BUY_BOX_SHIPPING", "desc"]],
  };
  const estimate = await ask<KeepaFinderValidation>("POST /keepa/finder/validate", { selection });
  const first = await find(selection);
  const rows = [...first.rows, ...(await find({ ...selection, page: 1 })).rows];
  const prices = rows.map(({ buy_box }) => buy_box!);

  expect(new Set(rows.map(({ asin }) => asin)).size).toBe(100);
  expect(prices).toEqual(prices.toSorted((a, b) => b - a));
  expect(rows.filter((row) => row.buy_box! < 20 || row.buy_box_avg_90d! > 60)).toEqual([]);
  expect(first.meta?.finder?.tokens_consumed).toBe(
    estimate.token_estimate! + estimate.details_token_estimate!,
  );
  expect((await find(selection)).meta?.finder).toMatchObject({ cached: true, tokens_consumed: 0 });
});

it("can filter by every field of the catalog", async () => {
  const { groups, field_count } = await ask<KeepaFinderFields>("GET /keepa/finder/fields");
  const fields = groups.flatMap((group) => group.fields);
  const ranges = fields.filter(({ kind, name }) => kind === "range" && !/AMAZON|PRIME|FBM/.test(name));
  expect(fields).toHaveLength(field_count);
  const found = await find({
    asins: [EXAMPLE.asin],
    ...Object.fromEntries(ranges.map(({ name }) => [`${name}_gte`, -1e9])),
  });
  expect(found.asins).toEqual([EXAMPLE.asin]);
});

it("finds a product code even if a spreadsheet has dropped its leading zeros", async () => {
  expect((await find({ eanList: [String(Number(EXAMPLE.upc))] })).asins).toEqual([EXAMPLE.asin]);
});

it.each([
  [{ nothing_gte: 1 }, "Keepa has no filter “nothing_gte”"],
  [{ current_SALES_gte: 9, current_SALES_lte: 1 }, "Sales rank: the minimum is above the maximum"],
  [{ isHazMat: "yes" }, "Hazardous material must be yes or no"],
  [{ isHazMat: true, perPage: 500, page: 20 }, "A search can only show its first 10,000 results"],
])("refuses the search %j", async (selection, error) => {
  expect(await ask("POST /keepa/finder/validate", { selection })).toMatchObject({
    valid: false,
    errors: [error],
  });
  expect((await call("POST /keepa/finder/run", { selection })).status).toBe(422);
});

it.each([
  [
    "Buy Box $\nCurrent\n≥ 10\n≤ $1,200",
    { current_BUY_BOX_SHIPPING_gte: 1000, current_BUY_BOX_SHIPPING_lte: 120_000 },
    0,
  ],
  ["Buy Box $\n30 days drop %\n≥ 15", { deltaPercent30_BUY_BOX_SHIPPING_lte: -15 }, 0],
  [
    "Sales Rank: 90 days avg.: 1 - 100,000\nBrand\nAcme",
    { avg90_SALES_gte: 1, avg90_SALES_lte: 100_000, brand: ["Acme"] },
    0,
  ],
  ["Rating ≥ 4.5\nMoon\n≤ 3", { current_RATING_gte: 45 }, 1],
  ["Good morning", null, 1],
])("reads the pasted list %j", async (text, selection, errors) => {
  const read = await ask<KeepaParsedFilters>("POST /keepa/finder/parse-filters", { text });
  expect([read.selection, read.errors.length]).toEqual([selection, errors]);
});

it("shows the same figures in a product's row, analysis and history", async () => {
  const { rows } = await ask<KeepaRowList>("POST /keepa/products/summary", {
    asins: [EXAMPLE.asin, "B0NOTHING0"],
  });
  const analysis = await ask<KeepaProductAnalysis>(`GET /keepa/products/${EXAMPLE.asin}`);
  const { price, rank } = service.workspace().world.market(service.world().product(EXAMPLE.asin)!);
  expect(rows).toMatchObject([
    { buy_box: price, bsr: rank, buy_box_avg_90d: analysis.price.BUY_BOX_SHIPPING!.history["90d"]!.average },
  ]);
  expect(analysis.series.BUY_BOX_SHIPPING!.points.at(-1)![1]).toBe(price);
  expect(analysis.series.COUNT_NEW!.points.at(-1)![1]).toBe(rows[0]!.offers);
});

it("shows the same 90-day average as the product's own page, even with gaps in the history", async () => {
  const asins = service
    .world()
    .products.filter((it) => !quirkOf(it))
    .slice(0, 40)
    .map(({ asin }) => asin);
  const { rows } = await ask<KeepaRowList>("POST /keepa/products/summary", { asins, confirm: true });
  expect(rows).toHaveLength(40);
  for (const { asin, buy_box_avg_90d } of rows) {
    const shown = seriesStats(await ask<ProductHistory>(`GET /products/${asin}/history`), "buy_box_price");
    expect(formatCurrency(buy_box_avg_90d)).toBe(formatCurrency(shown?.average));
  }
});

it("only leaves gaps in the history for days on which Keepa didn't read the product", async () => {
  const today = dayOf(service.workspace().clock.now());
  const days = Array.from({ length: 60 }, (_, ago) => today - 1 - ago);
  const product = service
    .world()
    .products.find((it) => dayOf(it.listedAt) < today - 90 && days.some((day) => !wasRead(it, day)))!;
  const { series } = await ask<KeepaProductAnalysis>(`GET /keepa/products/${product.asin}`);
  for (const key of ["COUNT_NEW", "COUNT_NEW_FBA"]) {
    const lastValueOn = (day: number) =>
      series[key]!.points.findLast(([at]) => dayOf(Date.parse(at)) <= day)![1];
    expect(days.map((day) => lastValueOn(day) !== null)).toEqual(days.map((day) => wasRead(product, day)));
  }
});

it("only finds price drops that match the minimum drop and price", async () => {
  const { rows } = await ask<KeepaPriceDropScan>("POST /keepa/deals", {
    price_type: 18,
    min_drop_pct: 15,
    min_price: "$20",
  });
  expect(rows.length).toBeGreaterThan(0);
  expect(rows.filter((row) => row.drop_pct! < 15 || row.current_price! < 20)).toEqual([]);
});

it("uses the prices of used offers if the member buys used products", async () => {
  const world = service.world();
  const { asin } = world.products.find((it) => world.price(it) && world.usedOffers(it).length > 4)!;
  const simulated = () => ask<KeepaSimulation>(`POST /keepa/products/${asin}/simulate`, { cost: "5" });
  const { scenarios } = await simulated();
  await ask("PUT /settings/sourcing", {
    ...(await ask<object>("GET /settings/sourcing")),
    analysis_condition: "used",
  });
  expect((await simulated()).scenarios.optimistic!.price).toBeLessThan(scenarios.expected!.price!);
});

it.each([
  ["/keepa/products/B0SB000001/simulate", { cost: "5", other_costs: "x" }, "Other costs: Enter a number."],
  ["/keepa/deals", { min_price: "x" }, "Min price: Enter a number."],
])("%s names the invalid field in its error", async (path, typed, detail) => {
  expect((await service.call(`POST ${path}`, typed)).body).toEqual({ detail });
});

it("shows a storefront's new and removed products since the last analysis, and which ones are leads", async () => {
  const seller = `https://www.amazon.com/sp?seller=${service.world().sellers[1]!.id}`;
  const look = () => ask<KeepaStorefrontReport>("POST /keepa/storefronts", { seller });
  const first = await look();
  expect(first.changes).toBeNull();
  const open = first.rows.filter((row) => !row.in_leads);
  await ask("POST /leads", { asin: open[0]!.asin, status: "rejected" });
  expect((await look()).rows.filter((row) => !row.in_leads)).toHaveLength(open.length - 1);
  expect(await ask("POST /keepa/leads", { rows: first.rows, tag: "storefront" })).toMatchObject({
    added: open.length - 1,
  });
  expect((await look()).rows.every(({ in_leads }) => in_leads)).toBe(true);

  control.advance(30 * DAY);
  const { changes, total_listed } = await look();
  expect(changes!.new.length).toBeGreaterThan(0);
  expect(first.total_listed! + changes!.new.length - changes!.removed.length).toBe(total_listed);
});
