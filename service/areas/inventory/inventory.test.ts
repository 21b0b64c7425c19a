/*
 * Tests the inventory, buy costs, restock files, bundles, aging and settlement reports through
 * requests to a test service, so that routes, validation and calculations run together. Most tests
 * pick a suitable SKU from the current overview, change something by request or directly on the
 * account, and compare a newly fetched overview. Requests go to a default workspace unless "in"
 * names another, such as "bare", which has no Amazon connection. The fixed dates depend on the
 * test clock, which starts on 2026-03-01 and is moved with control.advance.
 */
import { expect, test } from "vitest";
import type { BusinessOverview } from "#core/api/records/business.ts";
import type {
  AgingReport,
  CostLot,
  InventoryImportResult,
  InventoryOverview,
} from "#core/api/records/inventory.ts";
import { inventoryCsvTemplate } from "#features/inventory/csv-templates.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";
import { getPostage } from "#service/world/fees.ts";
import type { Inventory } from "./inventory.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const fetchOverview = () => fetchBody<InventoryOverview & Inventory>("GET /inventory/overview");
/**
 * The result can be undefined despite the assertion, and the import test relies on that to show
 * that a SKU has no row.
 */
const fetchRow = async (sku: string) =>
  (await fetchOverview()).rows.find(({ seller_sku }) => seller_sku === sku)!;
/**
 * No buy costs means that a test's own costs decide the value. More than two units leave some
 * without a recorded cost after two purchases of one unit.
 */
const fetchStockedRow = async () =>
  (await fetchOverview()).rows.find((row) => row.lots === 0 && row.available! > 2)!;
/**
 * Takes the path without "/import", so the same helper serves buy costs and restock settings.
 */
const importCsv = (path: string, text: string) =>
  fetchBody<InventoryImportResult>(`POST ${path}/import`, { body: new File([text], "a.csv") });

test("values units from the newest buy cost backwards, and ignores costs dated in the future", async () => {
  const { seller_sku, available, inbound, reserved } = await fetchStockedRow();
  // Units at Amazon, on their way and reserved all count as held and are valued.
  const heldUnits = available! + inbound! + reserved!;
  const addBuyCost = (unit_cost: string, acquired_on: string) =>
    fetchBody("POST /finance/cost-lots", {
      body: { seller_sku, units: 1, unit_cost, acquired_on, extra_costs: { prep: "0.50" } },
    });
  // Each purchase covers one unit and adds 0.50 for prep, so the landed costs are 10.00 and 2.00.
  // The purchase for 99 is dated one day after the test's today, so it must not affect the value
  // yet.
  await addBuyCost("9.50", "2026-03-01");
  await addBuyCost("1.50", "2026-02-28");
  await addBuyCost("99", "2026-03-02");

  // The two purchases cover two units, and the rest are estimated at the newest cost of 10.00.
  // With 5 held units, the value is 2 + 4 * 10 = 42.00, and 3 units are estimated.
  expect(await fetchRow(seller_sku)).toMatchObject({
    landed_unit_cost: "10.00",
    value_at_cost: (2 + (heldUnits - 1) * 10).toFixed(2),
    value_estimated_units: heldUnits - 2,
  });
  expect((await fetchOverview()).future_lots).toBe(1);
  // The list does include the future purchase, newest first. Its unit costs leave out the 0.50 for
  // prep.
  const lots = await fetchBody<CostLot[]>(`GET /finance/cost-lots?seller_sku=${seller_sku}`);
  expect(lots.map(({ unit_cost }) => unit_cost)).toEqual(["99.00", "9.50", "1.50"]);
});

test("prefers a SKU's own settings, keeps missing ones and clears those set to null", async () => {
  const { rows } = await fetchOverview();
  // The busiest SKU has a high sales rate, so 500 days of sales exceed its stock and the reorder
  // quantity is positive.
  const [busiest] = rows.toSorted((a, b) => b.daily_rate! - a.daily_rate!);
  const { seller_sku, daily_rate, available, inbound } = busiest!;
  const saveSettings = (change: object) =>
    fetchBody("PUT /inventory/sku-settings", { body: { seller_sku, ...change } });
  await saveSettings({
    lead_days: 300,
    target_days: 200,
    source_price: "20",
    coupon_pct: "10",
    cashback_pct: "5",
    gift_card_pct: null,
  });
  // This change names only the notes. The expectations below show that the settings saved before
  // it are still in place.
  await saveSettings({ notes: "Ask for Sam" });
  // The quantity covers 300 days of lead time plus 200 target days, less the stock. The discounts
  // apply one after the other: 20 less 10% is 18, and 18 less 5% is 17.10. Adding them up to 15%
  // would give 17.00.
  expect(await fetchRow(seller_sku)).toMatchObject({
    reorder_now: true,
    reorder_qty: Math.ceil(daily_rate! * 500) - available! - inbound!,
    effective_source_cost: "17.10",
  });
  await saveSettings({ lead_days: null, source_price: "4.35", cashback_pct: null });
  // With its own lead time cleared, the SKU falls back to the plan's 21 days but keeps its 200
  // target days. The cashback is gone too, so 4.35 less 10% is 3.915, which is rounded up to 3.92.
  expect(await fetchRow(seller_sku)).toMatchObject({
    lead_days: 21,
    target_days: 200,
    notes: "Ask for Sam",
    effective_source_cost: "3.92",
  });
  // A source URL is shown as a link, so a script address must be refused like any other invalid
  // field.
  expect(
    (await sendRequest("PUT /inventory/sku-settings", { body: { seller_sku, source_url: "javascript:x" } }))
      .status,
  ).toBe(422);
});

test("doesn't round the pace of slow sellers when calculating their days left", async () => {
  const { rows } = await fetchOverview();
  // Number turns an unknown stock of null into 0, so such rows are left out.
  const slowRows = rows.filter((it) => it.units_90d === 1 && it.units_30d === 0 && Number(it.available) > 0);
  // Without any slow sellers, the next check would pass without testing anything.
  expect(slowRows.length).toBeGreaterThan(0);
  // Sales in the last 90 days count for 30% of the sales rate. With one sale in that time, a unit lasts 300 days.
  expect(slowRows.filter(({ days_left, available }) => days_left! > available! * 300)).toEqual([]);
});

test("doesn't suggest reordering SKUs that were deleted at Amazon, or count them as out of stock", async () => {
  const countActiveListings = async () => {
    const { metrics } = await fetchBody<BusinessOverview>("GET /business/overview");
    return Number(metrics.find(({ key }) => key === "active_listings")!.value);
  };
  // Both figures are read before any listing is removed, as the comparisons below are relative to
  // them.
  const [before, { kpis, rows }] = [await countActiveListings(), await fetchOverview()];
  const account = getAccount(getWorkspace());
  // Picks one SKU that is out of stock and one that isn't, both due for a reorder. Removing them
  // lowers the active listings by 2 but the out-of-stock count by only 1, so the two counts are
  // tested separately.
  const removedRows = [true, false].map(
    (isOut) =>
      rows.find((row) => !row.hidden && row.reorder_now && isOut === (row.status === "out_of_stock"))!,
  );
  for (const { seller_sku } of removedRows) account.endListing(account.findSku(seller_sku)!);
  for (const { seller_sku } of removedRows)
    expect(await fetchRow(seller_sku)).toMatchObject({
      status: "deleted",
      reorder_now: false,
      reorder_qty: 0,
    });
  expect(await countActiveListings()).toBe(before - 2);
  expect((await fetchOverview()).kpis.out_of_stock).toBe(kpis.out_of_stock - 1);
});

test("ignores units on their way to Amazon once the seller ships the SKU from home", async () => {
  // The SKU needs inbound units, or there would be nothing to ignore, and a sales rate, or no
  // quantity could be calculated.
  const { seller_sku, asin, price } = (await fetchOverview()).rows.find(
    (row) => row.inbound! > 0 && row.daily_rate !== null,
  )!;
  // saveListing takes the price in cents, while the row shows it as an amount.
  const offer = { sku: seller_sku, asin: asin!, condition: "new_new", price: Number(price) * 100 };
  getAccount(getWorkspace()).saveListing({ ...offer, channel: "FBM", quantity: 0 });
  const { daily_rate, reorder_qty, inbound } = await fetchRow(seller_sku);
  // The seller has 0 units at home and inbound is null, so nothing is subtracted from the
  // quantity.
  expect([inbound, reorder_qty]).toEqual([null, Math.ceil(daily_rate! * 81)]);
});

test("suggests a reorder until inbound units last beyond the reorder point", async () => {
  const { seller_sku, daily_rate, lead_days, alert_days, available, inbound } = (
    await fetchOverview()
  ).rows.find((row) => row.reorder_now && row.channel === "FBA")!;
  // The largest whole number of units that doesn't outlast the reorder point. At 1.3 a day with 21
  // lead days and 7 alert days, sales are 36.4 units, so 36 units still call for a reorder and 37
  // don't.
  const lastingUnits = Math.floor(daily_rate! * (lead_days + alert_days));
  const send = (units: number) => getAccount(getWorkspace()).sendShipment([{ sku: seller_sku, units }]);
  // Brings available and inbound units together to exactly that number. The single unit sent
  // afterwards crosses the limit.
  send(lastingUnits - available! - inbound!);
  expect(await fetchRow(seller_sku)).toMatchObject({ reorder_now: true });
  send(1);
  expect(await fetchRow(seller_sku)).toMatchObject({ reorder_now: false });
});

test("ignores prices in another currency", async () => {
  // The test data contains a SKU that is sold in another currency. Its price must be unknown, and
  // so must the figures that depend on it.
  const foreignSku = getAccount(getWorkspace()).skus.find(({ story }) => story === "abroad")!;
  expect(await fetchRow(foreignSku.name)).toMatchObject({
    price: null,
    profit_per_unit: null,
    expected_sales_value: null,
  });
});

test("keeps a hidden SKU in the rows, but not in the totals", async () => {
  const { kpis, rows } = await fetchOverview();
  // The row must have a value above 0, or hiding it wouldn't change the total.
  const row = rows.find((it) => !it.hidden && Number(it.value_at_cost) > 0)!;
  await fetchBody("POST /inventory/hide", { body: { skus: [row.seller_sku], hidden: true } });
  const after = await fetchOverview();
  expect(after.rows).toHaveLength(rows.length);
  expect(after.kpis.hidden_skus).toBe(kpis.hidden_skus + 1);
  // The subtraction uses floating-point numbers, so the last digits may differ slightly.
  expect(Number(after.kpis.value_at_cost.value)).toBeCloseTo(
    Number(kpis.value_at_cost.value) - Number(row.value_at_cost),
  );
});

test("reports missing buy costs only for SKUs with stock", async () => {
  const { asin } = await fetchStockedRow();
  const account = getAccount(getWorkspace());
  // Creates a new SKU without buy costs and returns how many SKUs then have an unknown value.
  const countUnvaluedSkus = async (sku: string, channel: "FBA" | "FBM", quantity?: number) => {
    account.saveListing({ sku, asin: asin!, channel, quantity, condition: "new_new", price: 2000 });
    return (await fetchOverview()).kpis.value_at_cost.unknown_skus;
  };
  const before = (await fetchOverview()).kpis.value_at_cost.unknown_skus;
  // This listing has no quantity and no delivery, so no value is missing. The next one has 3 units
  // on the shelf, so the count rises by one.
  expect(await countUnvaluedSkus("NOT-DELIVERED", "FBA")).toBe(before);
  expect(await countUnvaluedSkus("ON-THE-SHELF", "FBM", 3)).toBe(before + 1);
});

// Covers both views of the inventory export and the export of leads, which builds its file name
// elsewhere.
test.each(["/inventory/export.csv", "/inventory/export.csv?view=restock", "/leads/export.csv"])(
  "includes the seller's name in the file from %s",
  async (path) => {
    const { headers } = await sendRequest(`GET ${path}`, { in: "quiet" });
    expect(headers.get("content-disposition")).toContain("-alder-street-supply");
  },
);

test("imports an unchanged restock export without fixing SKUs to the current plan", async () => {
  const { seller_sku } = await fetchStockedRow();
  // The name starts with an equals sign and contains a comma, so it tests that both formula
  // protection and quoting can be undone on import. Without a lead time of its own, the SKU
  // follows the plan.
  await fetchBody("PUT /inventory/sku-settings", {
    body: { seller_sku, source_name: "=Depot, Inc", lead_days: null },
  });
  const before = await fetchOverview();
  const file = await fetchBody<string>("GET /inventory/export.csv?view=restock&include_hidden=true");
  // Makes sure that there is a surplus, because the next check would otherwise pass without one.
  expect(before.rows.some(({ reorder_qty }) => reorder_qty! < 0)).toBe(true);
  // reorder_now and reorder_qty are neighbors in the file, so a negative number after "yes" or
  // "no" would be a surplus that wasn't exported as 0.
  expect(file).not.toMatch(/,(yes|no),-\d/);
  // A cell such as 1.234 could also be read as a whole number with a thousands separator.
  expect(file).not.toMatch(/,\d+\.\d{3},/);
  // No heading is reported as ignored, although the file contains calculated figures that can't be
  // imported.
  expect(await importCsv("/inventory/restock", file)).toEqual({
    imported: before.rows.length,
    overtaken: [],
    unknown: [],
    ignored: [],
    errors: [],
  });
  expect(await fetchOverview()).toEqual(before);
  // Changing the plan shows what the unchanged overview can't: had the import saved the plan's
  // lead time for the SKU, it would not follow to 40 days.
  await fetchBody("PUT /inventory/preferences", { body: { ...before.preferences, lead_days: 40 } });
  expect((await fetchRow(seller_sku)).lead_days).toBe(40);
});

test("doesn't overwrite newer changes with an older restock file, unless they came from the same file", async () => {
  const { seller_sku } = await fetchStockedRow();
  const saveSettings = (change: object) =>
    fetchBody("PUT /inventory/sku-settings", { body: { seller_sku, ...change } });
  await saveSettings({ source_price: "80", coupon_pct: "5", source_name: "Depot" });
  // Taken after the first save and before the clock moves, so the next save is newer than the
  // file.
  const exported = control.service.clock.isoNow();
  const importSettings = async (price: number, coupon: number) => {
    const rows = `sku,source_price,coupon_pct,exported_at\n${seller_sku},${price},${coupon},${exported}`;
    const { overtaken } = await importCsv("/inventory/restock", rows);
    const { source_price, coupon_pct } = await fetchRow(seller_sku);
    return [Number(source_price), Number(coupon_pct), overtaken];
  };
  control.advance(MINUTE);
  // Only the price changes here. Saving the coupon again with the same value must not count as a
  // newer change.
  await saveSettings({ source_price: "99", coupon_pct: "5" });
  // Settings are judged one by one. The price stays at 99 because it changed after the export,
  // while the coupon from the same row is saved. The SKU is still reported as overtaken.
  expect(await importSettings(80, 10)).toEqual([99, 10, [seller_sku]]);
  control.advance(MINUTE);
  // The coupon was last changed after the export time, but by an import with that same export
  // time, so 15 may replace 10. The price now matches the stored one and isn't an edit.
  expect(await importSettings(99, 15)).toEqual([99, 15, []]);
});

test("imports both templates with a real SKU, and nothing if a row is invalid", async () => {
  const invalidFile = "sku\tunits\tunit_cost\nNEW\t2\t$1,250.00\nNEW\t0\t8 50\n\t1\t1";
  expect(await importCsv("/finance/cost-lots", invalidFile)).toEqual({
    imported: 0,
    errors: [
      { line: 3, error: "units: Enter a whole number from 1 to 1,000,000. unit_cost: Enter a number." },
      { line: 4, error: "sku is missing." },
    ],
  });
  expect(await fetchRow("NEW")).toBeUndefined();

  for (const [kind, path] of [
    ["restock", "/inventory/restock"],
    ["lots", "/finance/cost-lots"],
  ] as const) {
    const template = await inventoryCsvTemplate(kind).text();
    // The templates contain a sample SKU. The new name isn't listed at Amazon, so each import must
    // accept the row but report the SKU as unknown.
    const filled = template.replace("MY-SKU-001", "NEW");
    expect(await importCsv(path, filled)).toMatchObject({ imported: 1, unknown: ["NEW"], errors: [] });
  }
  // The row combines the results of both imports: the source name from the restock file and the
  // lot from the buy costs.
  expect(await fetchRow("NEW")).toMatchObject({ channel: "UNLISTED", source_name: "Retailer", lots: 1 });
});

test("names an import's unknown columns, and rejects a file with only SKUs", async () => {
  const { seller_sku } = await fetchStockedRow();
  // Supplier is a column of buy costs, not of restock settings, and "Lead time" isn't recognized.
  // That leaves only the SKU, so the file is rejected instead of reporting a success that changes
  // nothing.
  expect(await importCsv("/inventory/restock", `SKU,Supplier,Lead time\n${seller_sku},Cedar,14`)).toEqual({
    imported: 0,
    errors: [{ line: 1, error: expect.stringContaining("Only the SKUs can be read.") }],
  });
  // Here the required columns are present, so the row is imported, and the unknown heading is
  // reported.
  const cost = `SKU,Units,Unit cost,Shipping\n${seller_sku},1,5,2`;
  expect(await importCsv("/finance/cost-lots", cost)).toMatchObject({ imported: 1, ignored: ["Shipping"] });
});

// A text outcome is the expected purchase date, and a pattern is the expected error. If both
// "date" and "purchase_date" are present, the exact name wins. "expires" isn't a purchase date, so
// the lot gets today's date.
test.each([
  ["date", "2025-01-02", "2025-01-02"],
  ["Date Purchased", "1/20/2025", "2025-01-20"],
  ["acquired_on", "2025-01-02", "2025-01-02"],
  ["date,purchase_date", "2026-02-02,2025-01-02", "2025-01-02"],
  ["exported_at,purchase_date", "2026-02-02,2025-01-02", "2025-01-02"],
  ["expires", "2027-01-02", "2026-03-01"],
  ["purchase_date", "0206-01-02", /Check the year/],
  ["currency", "JPY", /in USD, and Zanquill doesn't convert/],
])("reads a buy cost with %s %s", async (headings, cells, outcome) => {
  const { errors } = await importCsv(
    "/finance/cost-lots",
    `sku,units,unit_cost,${headings}\nNEW,1,1,${cells}`,
  );
  // A rejected file leaves no lot, which is why the date is only compared for text outcomes.
  const [lot] = await fetchBody<CostLot[]>("GET /finance/cost-lots?seller_sku=NEW");
  if (outcome instanceof RegExp) expect(errors[0]?.error).toMatch(outcome);
  else expect(lot?.acquired_on).toBe(outcome);
});

// Without quotes, the comma in 1,250.00 splits the cost into two cells, giving the row one cell
// too many. The quoted case has its separators in the wrong places, and "8 50" could mean 8.50 or
// 850.
test.each([
  ["1,250.00", "More cells"],
  ['"1,25,000"', "Enter a number"],
  ["8 50", "Enter a number"],
])("rejects a cost written as %s instead of misreading it", async (cost, errorMessage) => {
  expect(await importCsv("/finance/cost-lots", `sku,units,unit_cost\nNEW,2,${cost}`)).toEqual({
    imported: 0,
    errors: [{ line: 2, error: expect.stringContaining(errorMessage) }],
  });
});

test("rejects a SKU that a spreadsheet has shortened, unless there is a SKU with this name", async () => {
  // Both rows have the same shortened SKU, but they may stand for different products with
  // different costs.
  const file = "sku,units,unit_cost\n8.50012E+11,2,5\n8.50012E+11,3,9";
  const error = expect.stringContaining("sku: A spreadsheet shortened this SKU.");
  expect(await importCsv("/finance/cost-lots", file)).toEqual({
    imported: 0,
    errors: [2, 3].map((line) => ({ line, error })),
  });
  const lot = { seller_sku: "8.50012E+11", units: 1, unit_cost: "1", acquired_on: "2026-02-01" };
  // A buy cost entered by hand makes the account know a SKU with exactly this name, so the same
  // file is accepted afterwards.
  await fetchBody("POST /finance/cost-lots", { body: lot });
  expect(await importCsv("/finance/cost-lots", file)).toMatchObject({ imported: 2, errors: [] });
});

/**
 * Two orders of 4 units each on 2025-02-10. They differ only in the SKU, so the date of the
 * purchase decides how much stock is left.
 */
const SETTLEMENT = [
  "settlement-id,transaction-type,amount-type,amount-description,amount,posted-date,sku,quantity-purchased",
  "7,Order,ItemPrice,Principal,40.00,2025-02-10,OLD,4",
  "7,Order,ItemPrice,Principal,40.00,2025-02-10,BOUGHT-LATER,4",
].join("\n");

test("builds the inventory from settlement reports if Amazon isn't connected", async () => {
  const createFile = (text: string) => new File([text], "a.csv");
  const emptyWorkspace = { in: "bare" } as const;
  await fetchBody("POST /finance/settlements/import", { body: createFile(SETTLEMENT), ...emptyWorkspace });
  await fetchBody("POST /finance/cost-lots/import", {
    body: createFile(
      "sku,units,unit_cost,purchase_date\nOLD,5,3,2025-01-01\nBOUGHT-LATER,5,3,2025-02-20\nNEW,5,3,2025-01-01",
    ),
    ...emptyWorkspace,
  });
  const { rows } = await fetchBody<Inventory>("GET /inventory/overview", emptyWorkspace);
  // OLD had 5 units before the sale of 4, so 1 is left, worth 3.00. BOUGHT-LATER was bought ten
  // days after its sale, so all 5 units remain, worth 15.00. The array must match in length, so
  // NEW, which has a buy cost but no sale, gets no row.
  expect(rows).toMatchObject([
    { seller_sku: "OLD", available: 1, value_at_cost: "3.00" },
    { seller_sku: "BOUGHT-LATER", available: 5, value_at_cost: "15.00" },
  ]);
});

test("reports the stock's value as unknown, not zero, if there are no buy costs", async () => {
  const emptyWorkspace = { in: "bare" } as const;
  await fetchBody("POST /finance/settlements/import", {
    body: new File([SETTLEMENT], "a.csv"),
    ...emptyWorkspace,
  });
  const { metrics } = await fetchBody<BusinessOverview>("GET /business/overview", emptyWorkspace);
  // A value of 0 would claim that the stock is worth nothing. The note tells the user what is
  // missing.
  expect(metrics.find(({ key }) => key === "inventory_value")).toMatchObject({
    value: null,
    note: "No buy costs recorded yet.",
  });
});

test("calculates a unit's fees from settlements, including fees in separate rows and postage", async () => {
  // Only the row with the price has a quantity. The fees come in separate rows without one, so
  // they have to be divided by the 4 units sold: (6.00 + 10.00) / 4 = 4.00.
  const lines = [
    ["ItemPrice,Principal,40.00", 4],
    ["ItemFees,Commission,-6.00", ""],
    ["ItemFees,FBAPerUnitFulfillmentFee,-10.00", ""],
  ].map(([amount, units]) => `7,Order,${amount},2026-02-10,UPLOADED,${units}`);
  const emptyWorkspace = { in: "bare" } as const;
  const report = new File([[SETTLEMENT, ...lines].join("\n")], "a.csv");
  await fetchBody("POST /finance/settlements/import", { body: report, ...emptyWorkspace });
  const { rows } = await fetchBody<Inventory>("GET /inventory/overview", emptyWorkspace);
  expect(rows.at(-1)).toMatchObject({ seller_sku: "UPLOADED", fees_per_unit: "4.00" });

  // A SKU shipped by the seller has postage on top of Amazon's fees.
  const sent = (await fetchOverview()).rows.find(
    (row) => row.channel === "FBM" && row.fees_per_unit !== null,
  )!;
  const postage = getPostage(getAccount(getWorkspace()).findSku(sent.seller_sku)!.product!) / 100;
  // What remains after postage must exceed 5% of the price. This shows that the fees contain more
  // than postage without fixing the exact rate.
  expect(Number(sent.fees_per_unit) - postage).toBeGreaterThan(Number(sent.price) * 0.05);
});

test("adds a row for a SKU that is only in a settlement report, and calculates its stock from buy costs", async () => {
  const { seller_sku } = await fetchStockedRow();
  // The report mixes SKUs that the account doesn't know with one that it already lists.
  const known = `${SETTLEMENT}\n7,Order,ItemPrice,Principal,40.00,2025-02-10,${seller_sku},1`;
  await fetchBody("POST /finance/settlements/import", { body: new File([known], "report.csv") });
  // A sale alone doesn't tell how many units are left, so the stock is unknown rather than 0, and
  // no reorder is suggested.
  expect(await fetchRow("OLD")).toMatchObject({
    channel: "UNLISTED",
    available: null,
    status: "unknown",
    reorder_now: false,
    lots: 0,
  });
  // With 5 units bought before the sale of 4, the stock can now be calculated as 1.
  await importCsv("/finance/cost-lots", "sku,units,unit_cost,purchase_date\nOLD,5,3,2025-01-01");
  expect(await fetchRow("OLD")).toMatchObject({ available: 1, value_at_cost: "3.00" });
});

test("keeps the stock's sync time up to date as days pass", async () => {
  // Fetches the overview once before the clock moves, so that there is an earlier state that could
  // become outdated.
  await fetchOverview();
  control.advance(30 * DAY);
  expect(control.service.clock.now() - Date.parse((await fetchOverview()).fba_as_of!)).toBeLessThan(DAY);
});

test("merges a part that is listed twice", async () => {
  // More than 6 units are enough for at least two bundles of 3, and a recorded lot gives the part
  // a cost.
  const part = (await fetchOverview()).rows.find((row) => row.available! > 6 && row.lots > 0)!;
  // The same SKU appears with quantities 1 and 2, which must become one component with 3. With 7
  // available units, 2 bundles can be built, whereas two separate components could give a wrong
  // number.
  const components = [1, 2].map((quantity) => ({ seller_sku: part.seller_sku, quantity }));
  await fetchBody("POST /inventory/bundles", { body: { bundle_sku: "TRIO", components } });
  expect((await fetchOverview()).bundles.at(-1)).toMatchObject({
    components: [{ quantity: 3 }],
    buildable_units: Math.floor(part.available! / 3),
    unit_cost: (Number(part.landed_unit_cost) * 3).toFixed(2),
  });
});

test("keeps the listings report pending until a check finds it", async () => {
  await fetchBody("POST /inventory/sync");
  // The passing of time isn't enough: the overview still says pending until the check request asks
  // for the report.
  control.advance(2 * MINUTE);
  expect((await fetchOverview()).listings_status).toBe("pending");
  expect(await fetchBody("POST /inventory/listings/check")).toEqual({ status: "ready" });
  expect((await fetchOverview()).listings_status).toBe("ready");
  // The demo workspace refuses to start a sync.
  expect((await sendRequest("POST /inventory/sync", { in: "demo" })).status).toBe(403);
});

test("reports ages that add up to the units, and keeps the last report if a new one fails", async () => {
  const report = await fetchBody<AgingReport>("GET /inventory/aging");
  const sum = (numbers: (number | null)[]) => numbers.reduce<number>((total, it) => total + (it ?? 0), 0);
  // Some rows have no ages. Their units can't be in the buckets, so they are left out of the sum.
  const aged = report.rows.filter((row) => row.age_0_90 !== null);
  // Confirms that there are rows without ages, so the filter above matters.
  expect(aged.length).toBeLessThan(report.rows.length);
  expect(sum(report.buckets.map(({ units }) => units))).toBe(sum(aged.map(({ available }) => available)));

  // Makes the next aging report fail. The refresh still answers with the old figures, marked as
  // pending, and the failure shows once the clock has moved. Only the status may differ from the
  // first report.
  control.flip({ "inventory.aging": "failed" });
  expect(await fetchBody("POST /inventory/aging/refresh")).toEqual({ ...report, status: "pending" });
  control.advance(2 * MINUTE);
  expect(await fetchBody("GET /inventory/aging")).toEqual({ ...report, status: "failed" });
});
