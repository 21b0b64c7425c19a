/*
 * Tests the Keepa endpoints from the outside, by sending requests to a test service and comparing
 * the answers. Expected figures come from the simulated world or from a second endpoint that must
 * agree, rather than from fixed numbers. The first half covers the finder, from its filters to
 * pasted text; the rest covers product rows and analyses, price drops, simulations and
 * storefronts. Some tests also change settings, leads or the clock between two identical requests,
 * to see what changes in the answer.
 */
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
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { DAY, toUtcDay } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { wasChecked } from "#service/world/readings.ts";
import { formatCurrency } from "#shared/format.ts";

const service = testService();
const { fetchBody, sendRequest, control } = service;

const runFinder = (selection: object, confirm = false) =>
  fetchBody<KeepaFinderResult>("POST /keepa/finder/run", { body: { selection, confirm } });

it("filters, sorts and pages products for the estimated tokens, and repeats a search for free", async () => {
  // Filters use cents but rows use dollars, so the limits 2000 and 6000 are checked as 20 and 60
  // below.
  const selection = {
    current_BUY_BOX_SHIPPING_gte: 2000,
    avg90_BUY_BOX_SHIPPING_lte: 6000,
    availabilityAmazon: [-1],
    sort: [["current_BUY_BOX_SHIPPING", "desc"]],
  };
  const estimate = await fetchBody<KeepaFinderValidation>("POST /keepa/finder/validate", {
    body: { selection },
  });
  const first = await runFinder(selection);
  // Pages count from 0, so `page: 1` is the second one. With the default of 50 per page, both
  // together have 100 rows.
  const rows = [...first.rows, ...(await runFinder({ ...selection, page: 1 })).rows];
  const prices = rows.map(({ buy_box }) => buy_box!);

  // 100 different ASINs prove that the second page doesn't repeat products of the first.
  expect(new Set(rows.map(({ asin }) => asin)).size).toBe(100);
  // The order must hold across both pages, so the search has to sort before it cuts out a page.
  expect(prices).toEqual(prices.toSorted((a, b) => b - a));
  expect(rows.filter((row) => row.buy_box! < 20 || row.buy_box_avg_90d! > 60)).toEqual([]);
  // The estimate for the details is an upper limit, so the two are only equal if none of these
  // rows was read shortly before.
  expect(first.meta?.finder?.tokens_consumed).toBe(
    estimate.token_estimate! + estimate.details_token_estimate!,
  );
  // Same filters, sorting and page as the first run, so it has the same key and costs nothing.
  expect((await runFinder(selection)).meta?.finder).toMatchObject({ cached: true, tokens_consumed: 0 });
});

it("can filter by every field of the catalog", async () => {
  const { groups, field_count } = await fetchBody<KeepaFinderFields>("GET /keepa/finder/fields");
  const fields = groups.flatMap((group) => group.fields);
  // A product without a value fails even a minimum of -1e9. The search below therefore only finds
  // the example product if it has a value for every one of these fields.
  const ranges = fields.filter(({ kind, name }) => kind === "range" && !/AMAZON|PRIME|FBM/.test(name));
  expect(fields).toHaveLength(field_count);
  const result = await runFinder({
    asins: [EXAMPLE_PRODUCT.asin],
    ...Object.fromEntries(ranges.map(({ name }) => [`${name}_gte`, -1e9])),
  });
  expect(result.asins).toEqual([EXAMPLE_PRODUCT.asin]);
});

it("finds a product code even if a spreadsheet has dropped its leading zeros", async () => {
  // Converting the code to a number drops its leading zeros, as a spreadsheet does. The match
  // depends on the finder removing them from the product's code too.
  expect((await runFinder({ eanList: [String(Number(EXAMPLE_PRODUCT.upc))] })).asins).toEqual([
    EXAMPLE_PRODUCT.asin,
  ]);
});

// Each search has exactly one mistake, and the list of errors must contain that message and no
// other. In the last one, page 20 with 500 per page would start at result 10,000.
it.each([
  [{ nothing_gte: 1 }, "Keepa has no filter “nothing_gte”"],
  [{ current_SALES_gte: 9, current_SALES_lte: 1 }, "Sales rank: the minimum is above the maximum"],
  [{ isHazMat: "yes" }, "Hazardous material must be yes or no"],
  [{ isHazMat: true, perPage: 500, page: 20 }, "A search can only show its first 10,000 results"],
])("refuses the search %j", async (selection, error) => {
  expect(await fetchBody("POST /keepa/finder/validate", { body: { selection } })).toMatchObject({
    valid: false,
    errors: [error],
  });
  // Checking a search reports its errors in a normal answer, while running the same search must
  // fail with the status 422.
  expect((await sendRequest("POST /keepa/finder/run", { body: { selection } })).status).toBe(422);
});

// Each case has the pasted text, the expected selection and the number of errors. Prices become
// cents, so $1,200 is 120,000, and a rating of 4.5 becomes 45. A drop of at least 15 percent turns
// into a maximum of -15, because drops are negative changes. The point in “100.000” separates
// thousands. An unknown name such as “Moon” costs one error, and the limit below it must not end
// up on another field. Text without any filter gives null instead of an empty selection.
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
  ["Sales Rank\n≤ 100.000", { current_SALES_lte: 100_000 }, 0],
  ["Rating ≥ 4.5\nMoon\n≤ 3", { current_RATING_gte: 45 }, 1],
  ["Good morning", null, 1],
])("reads the pasted list %j", async (text, selection, errors) => {
  const result = await fetchBody<KeepaParsedFilters>("POST /keepa/finder/parse-filters", { body: { text } });
  expect([result.selection, result.errors.length]).toEqual([selection, errors]);
});

it("shows the same figures in a product's row, analysis and history", async () => {
  // The second ASIN belongs to no product. The expected list below has a single row, so unknown
  // products must be left out without failing the request.
  const { rows } = await fetchBody<KeepaRowList>("POST /keepa/products/summary", {
    body: { asins: [EXAMPLE_PRODUCT.asin, "B0NOTHING0"] },
  });
  const analysis = await fetchBody<KeepaProductAnalysis>(`GET /keepa/products/${EXAMPLE_PRODUCT.asin}`);
  // Reads price and rank straight from the simulated market, as a source that doesn't depend on
  // either endpoint.
  const { price, rank } = service
    .getWorkspace()
    .world.getMarket(service.getWorld().findProduct(EXAMPLE_PRODUCT.asin)!);
  expect(rows).toMatchObject([
    { buy_box: price, bsr: rank, buy_box_avg_90d: analysis.price.BUY_BOX_SHIPPING!.history["90d"]!.average },
  ]);
  // Points are pairs of time and value, so this compares the value of the newest one.
  expect(analysis.series.BUY_BOX_SHIPPING!.points.at(-1)![1]).toBe(price);
  expect(analysis.series.COUNT_NEW!.points.at(-1)![1]).toBe(rows[0]!.offers);
});

it("shows the same 90-day average as the product's own page, even with gaps in the history", async () => {
  // Removes products with a simulated fault before taking 40, so the number of rows stays
  // predictable.
  const asins = service
    .getWorld()
    .products.filter((it) => !getSimulatedFault(it))
    .slice(0, 40)
    .map(({ asin }) => asin);
  const { rows } = await fetchBody<KeepaRowList>("POST /keepa/products/summary", {
    body: { asins, confirm: true },
  });
  // Without this check, an empty answer would skip the loop and pass.
  expect(rows).toHaveLength(40);
  for (const { asin, buy_box_avg_90d } of rows) {
    const statistics = seriesStats(
      await fetchBody<ProductHistory>(`GET /products/${asin}/history`),
      "buy_box_price",
    );
    // Compares the amounts as they are displayed, so differences too small to be shown don't
    // matter.
    expect(formatCurrency(buy_box_avg_90d)).toBe(formatCurrency(statistics?.average));
  }
});

it("only leaves gaps in the history for days on which Keepa didn't read the product", async () => {
  const today = toUtcDay(service.getWorkspace().clock.now());
  // The 60 days before today, newest first. Today itself is left out.
  const days = Array.from({ length: 60 }, (_, ago) => today - 1 - ago);
  // The product must have been listed for more than 90 days, so that none of the 60 days lies
  // before its listing. It also needs at least one day without a check, or there would be no gap
  // to test.
  const product = service
    .getWorld()
    .products.find((it) => toUtcDay(it.listedAt) < today - 90 && days.some((day) => !wasChecked(it, day)))!;
  const { series } = await fetchBody<KeepaProductAnalysis>(`GET /keepa/products/${product.asin}`);
  for (const key of ["COUNT_NEW", "COUNT_NEW_FBA"]) {
    // A point's value holds until the next point, so the value of a day is that of the last point
    // on or before it. Null there means a gap.
    const getLastValue = (day: number) =>
      series[key]!.points.findLast(([at]) => toUtcDay(Date.parse(at)) <= day)![1];
    expect(days.map((day) => getLastValue(day) !== null)).toEqual(
      days.map((day) => wasChecked(product, day)),
    );
  }
});

it("only finds price drops that match the minimum drop and price", async () => {
  const { rows } = await fetchBody<KeepaPriceDropScan>("POST /keepa/deals", {
    body: { price_type: 18, min_drop_pct: 15, min_price: "$20" },
  });
  // Makes sure that there are drops at all, since the next check also passes for an empty list.
  expect(rows.length).toBeGreaterThan(0);
  expect(rows.filter((row) => row.drop_pct! < 15 || row.current_price! < 20)).toEqual([]);
});

it("uses the prices of used offers if the member buys used products", async () => {
  const world = service.getWorld();
  // Needs a product with a current price and at least five used offers, so that both simulations
  // have prices to work with.
  const { asin } = world.products.find((it) => world.getPrice(it) && world.getUsedOffers(it).length > 4)!;
  const simulate = () =>
    fetchBody<KeepaSimulation>(`POST /keepa/products/${asin}/simulate`, { body: { cost: "5" } });
  // Must run before the setting changes, because its scenarios are the ones to compare with.
  const { scenarios } = await simulate();
  // Sends the current settings back with one of them changed, so the others keep their values.
  await fetchBody("PUT /settings/sourcing", {
    body: { ...(await fetchBody<object>("GET /settings/sourcing")), analysis_condition: "used" },
  });
  // Compares different scenarios on purpose: even the optimistic price for used products must be
  // below the expected price from before.
  expect((await simulate()).scenarios.optimistic!.price).toBeLessThan(scenarios.expected!.price!);
});

it.each([
  ["/keepa/products/B0SB000001/simulate", { cost: "5", other_costs: "x" }, "Other costs: Enter a number."],
  ["/keepa/deals", { min_price: "x" }, "Min price: Enter a number."],
])("%s names the invalid field in its error", async (path, body, detail) => {
  // The answer must consist of this message alone, which starts with the label of the invalid
  // field.
  expect((await service.sendRequest(`POST ${path}`, { body })).body).toEqual({ detail });
});

it("shows a storefront's new and removed products since the last analysis, and which ones are leads", async () => {
  const seller = `https://www.amazon.com/sp?seller=${service.getWorld().sellers[1]!.id}`;
  const analyzeStorefront = () =>
    fetchBody<KeepaStorefrontReport>("POST /keepa/storefronts", { body: { seller } });
  const first = await analyzeStorefront();
  // Null rather than empty lists, because there is no earlier analysis to compare with.
  expect(first.changes).toBeNull();
  const rowsNotInLeads = first.rows.filter((row) => !row.in_leads);
  // A rejected lead counts as a lead as well, so one row fewer is missing from the leads
  // afterwards.
  await fetchBody("POST /leads", { body: { asin: rowsNotInLeads[0]!.asin, status: "rejected" } });
  expect((await analyzeStorefront()).rows.filter((row) => !row.in_leads)).toHaveLength(
    rowsNotInLeads.length - 1,
  );
  // Sends all rows, including products that are leads already. Only the missing ones may be
  // counted as added, which excludes the one from above.
  expect(
    await fetchBody("POST /keepa/leads", { body: { rows: first.rows, tag: "storefront" } }),
  ).toMatchObject({
    added: rowsNotInLeads.length - 1,
  });
  expect((await analyzeStorefront()).rows.every(({ in_leads }) => in_leads)).toBe(true);

  control.advance(30 * DAY);
  const { changes, total_listed } = await analyzeStorefront();
  expect(changes!.new.length).toBeGreaterThan(0);
  // The products listed at first, plus the new and minus the removed ones, must give the current
  // total. This starts from `first` although later analyses ran before the clock moved, so it
  // relies on the listing being the same in all of them.
  expect(first.total_listed! + changes!.new.length - changes!.removed.length).toBe(total_listed);
});
