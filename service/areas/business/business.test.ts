/*
 * Checks that the profit views, reports, exports, overview, repricer and inventory agree with each
 * other. Most tests send requests to a test service and compare the answers, in whole cents where
 * amounts are added up. They rely on its sample data, in which the last posted day lies before the
 * current day and some sold units have no buy cost. Other tests call the period, figure and
 * workbook functions directly, with small inputs whose results can be worked out by hand.
 */
import { parse } from "csv-parse/sync";
import { strFromU8, unzipSync } from "fflate";
import { readSheet } from "read-excel-file/node";
import { expect, onTestFinished, test, vi } from "vitest";
import type {
  BusinessAnalytics,
  BusinessOverview,
  ProductProfitRow,
  ProfitAndLoss,
  Report,
  ReportSection,
} from "#core/api/records/business.ts";
import type {
  ProfitBreakdown,
  ProfitComparison,
  ProfitDashboard,
  ProfitSales,
  ProfitTrend,
} from "#core/api/records/business-analytics.ts";
import type { RepricerAnalytics } from "#core/api/records/repricer.ts";
import { REPORT_TYPE_FIELDS } from "#features/business/report-definition.ts";
import type { Inventory } from "#service/areas/inventory/inventory.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import { FIRST_DAY, formatDay, parseDay } from "#service/shop/days.ts";
import { addSums, calculateFigures } from "#service/shop/sums.ts";
import { testService } from "#service/testing.ts";
import { formatDate } from "#shared/format.ts";
import type { ChartStep } from "#ui/money/profit-period.ts";
import { evaluatePreviousMeasure, MEASURES, type Measure } from "./figures.ts";
import {
  createBuckets,
  createComparisonBuckets,
  getComparisonSpan,
  type Preset,
  resolveSpan,
} from "./periods.ts";
import { createReportWorkbook } from "./reports/files.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

/**
 * Rounds each amount to cents before adding, so 0.1 and 0.2 give exactly 30. Null counts as 0, but
 * undefined makes the whole sum NaN, so a missing field doesn't pass as zero.
 */
const sumCents = (...amounts: unknown[]) =>
  amounts.reduce((sum: number, it) => sum + Math.round(Number(it) * 100), 0);
const fetchProfit = <Answer>(view: string, query: string) =>
  fetchBody<Answer>(`GET /analytics/profit/${view}?${query}`);
/**
 * `bom` strips the byte order mark, which would otherwise become part of the first column's name.
 * `columns` turns each row into a record with the headings as keys.
 */
const parseCsv = (text: string) => parse<Record<string, string>>(text, { bom: true, columns: true });

/**
 * The endpoints name the custom period differently: the profit views expect `preset=custom`,
 * others `period=custom` or just the two dates. The days are therefore kept apart from the preset.
 */
const DAYS = "start=2025-07-01&end=2025-09-30";
const QUARTER = `preset=custom&${DAYS}`;

test("all views and exports of a period add up to exactly the same amounts", async () => {
  const { totals, kpis } = await fetchProfit<ProfitDashboard>("dashboard", QUARTER);
  const expected = { revenue: sumCents(totals.revenue), profit: sumCents(totals.net_profit_partial) };
  // The quarter has to contain units without a buy cost. Otherwise, the partial profit would equal
  // the net profit, and the test wouldn't notice a view that mixes them up.
  expect(totals).toMatchObject({ net_profit: null, cogs_complete: false });
  expect(kpis.find(({ key }) => key === "net_profit")).toMatchObject({
    value: totals.net_profit_partial,
    status: "partial",
  });
  const sumRows = (rows: { revenue?: unknown; net_profit_partial?: unknown }[]) => ({
    revenue: sumCents(...rows.map((row) => row.revenue)),
    profit: sumCents(...rows.map((row) => row.net_profit_partial)),
  });

  // The quarter has 92 days, which isn't a multiple of seven. The weekly trend therefore can't
  // consist of full weeks only, and still mustn't lose or repeat a day.
  for (const step of ["day", "week", "month"]) {
    expect(
      sumRows((await fetchProfit<ProfitTrend>("trend", `${QUARTER}&granularity=${step}`)).points),
    ).toEqual(expected);
  }
  // Amounts that belong to the account rather than to a SKU also have to appear in some row,
  // whatever the dimension. Otherwise, the rows would add up to less or more than the dashboard.
  for (const dimension of ["sku", "asin", "category", "brand", "channel", "marketplace"]) {
    expect(
      sumRows((await fetchProfit<ProfitBreakdown>("breakdown", `${QUARTER}&dimension=${dimension}`)).rows),
    ).toEqual(expected);
  }
  for (const table of ["trend", "breakdown"]) {
    const rows = parseCsv(await fetchProfit<string>("export.csv", `table=${table}&${QUARTER}`));
    const lines = ["revenue", "refunds", "fees", "advertising", "promotions", "reimbursements", "other"];
    expect(sumRows(rows)).toEqual(expected);
    // The export has the cost of goods as a positive number, so it's subtracted. The other lines
    // already carry their sign and can simply be added.
    expect(sumCents(...rows.flatMap((row) => [...lines.map((line) => row[line]), -row.cost_of_goods!]))).toBe(
      expected.profit,
    );
  }

  const pnl = await fetchBody<ProfitAndLoss>(`GET /finance/pnl?${DAYS}`);
  const { revenue, refunds, amazon_fees, advertising, promotions, reimbursements, other, cogs } = pnl;
  // Unlike in the CSV export above, the cost of goods already has its sign here, so all lines are
  // added.
  expect(sumCents(revenue, refunds, amazon_fees, advertising, promotions, reimbursements, other, cogs)).toBe(
    expected.profit,
  );
  expect(sumCents(pnl.accrual_profit)).toBe(expected.profit);
  // Cash flow counts what was spent on stock, instead of the cost of the units that were sold.
  // That's why it's checked against the purchases and not against the profit.
  expect(sumCents(pnl.posted_net_movement, pnl.inventory_purchases)).toBe(sumCents(pnl.cash_flow));

  const overview = await fetchBody<BusinessOverview>(`GET /business/overview?period=custom&${DAYS}`);
  expect(sumCents(overview.metrics.find(({ key }) => key === "net_profit")?.value)).toBe(expected.profit);
  expect(sumCents(...Object.values(overview.fee_breakdown!))).toBe(sumCents(amazon_fees));
  const { series } = await fetchBody<BusinessAnalytics>(`GET /business/analytics?period=custom&${DAYS}`);
  expect(sumCents(...series.map((day) => day.profit_partial))).toBe(expected.profit);

  const period = { period: "custom", start: "2025-07-01", end: "2025-09-30" };
  const report = parseCsv(
    await fetchBody<string>("POST /reports/product_profitability/export?format=csv", { body: period }),
  );
  const columns = ["Revenue", "Refunds", "Amazon fees", "Ads and other", "Cost of goods"];
  // The columns are looked up by their headings. A renamed heading gives undefined, which turns
  // the sum into NaN and fails the test.
  expect(sumCents(...report.flatMap((row) => columns.map((column) => row[column])))).toBe(expected.profit);
  expect(sumCents(...report.map((row) => row["Profit at known costs"]))).toBe(expected.profit);
});

test.each(["seller_performance", "product_profitability"])(
  "the columns of %s keep their positions if a buy cost is missing",
  async (type) => {
    const columnsUntil = async (end: string) => {
      const options = { period: "custom", start: "2025-07-01", end };
      const { sections } = await fetchBody<Report>(`POST /reports/${type}`, { body: options });
      return sections.map(({ columns }) => columns ?? []);
    };
    // Both reports start on the same day. The whole quarter has units without a buy cost, while
    // July 1 alone has none, so only the longer report needs the additional columns.
    const [lacking, complete] = [await columnsUntil("2025-09-30"), await columnsUntil("2025-07-01")];
    expect(lacking.flat().length).toBeGreaterThan(complete.flat().length);
    // The shorter list has to be the beginning of the longer one in each section. This means that
    // additional columns may only be appended, so that a spreadsheet referring to a column by its
    // position keeps working.
    expect(lacking.map((columns, i) => columns.slice(0, complete[i]!.length))).toEqual(complete);
  },
);

test.each(["periods", "trend"])(
  "the export of %s has empty cells for days that aren't posted yet",
  async (table) => {
    const rows = parseCsv(
      await fetchBody<string>(`GET /analytics/profit/export.csv?table=${table}&preset=30d`, { in: "quiet" }),
    );
    // The unposted day is in the last row of the trend, but in the first row of the periods. An
    // empty cell tells it apart from a day with 0 sales.
    const { revenue, units } = rows[table === "trend" ? rows.length - 1 : 0]!;
    expect([revenue, units]).toEqual(["", ""]);
    // Without this, an export in which all cells are empty would pass too.
    expect(rows.some((row) => Number(row.revenue) > 0)).toBe(true);
  },
);

test("sales by period end with the last posted day", async () => {
  const { periods } = await fetchBody<ProfitSales>("GET /analytics/profit/sales");
  const { today, lastPostedDay } = getAccount(getWorkspace());
  const getEnd = (preset: string) => periods.find((it) => it.preset === preset)?.end;
  expect(lastPostedDay).toBeLessThan(today);
  // A period that is cut at the last posted day ends there, as for 7d. Today lies entirely after
  // that day and keeps its own date, and last year was over before it.
  expect([getEnd("today"), getEnd("7d"), getEnd("last_year")]).toEqual([
    formatDay(today),
    formatDay(lastPostedDay),
    "2025-12-31",
  ]);
});

test("a business in two marketplaces only adds up amounts in the same currency", async () => {
  const { provenance, rows } = await fetchBody<ProfitBreakdown>(
    `GET /analytics/profit/breakdown?dimension=marketplace&${QUARTER}`,
    { in: "europe" },
  );
  expect(rows.filter(({ kind }) => kind === "item")).toHaveLength(2);
  expect(Object.keys(provenance.currencies ?? {})).toEqual(["EUR"]);
});

test("compares the current period with as many earlier days as it has posted", async () => {
  const { today, lastPostedDay } = getAccount(getWorkspace());
  // With March 1 as the current day and February 26 as the last posted one, 30d starts on January
  // 31 and has 27 posted days. The comparison must then be January 1 to 27: 59 days before today,
  // up to 30 days before the last posted day.
  const posted = `preset=custom&start=${formatDay(today - 59)}&end=${formatDay(lastPostedDay - 30)}`;
  const { totals } = await fetchProfit<ProfitDashboard>("dashboard", posted);
  const { previous_totals, comparison } = await fetchProfit<ProfitDashboard>("dashboard", "preset=30d");
  expect(lastPostedDay).toBeLessThan(today);
  expect(previous_totals).toEqual(totals);
  expect((await fetchProfit<ProfitSales>("sales", "preset=30d")).comparison).toEqual(comparison);
  // The note should only appear if the requested days go beyond the last posted one, so the same
  // start is tried with an end after it and an end exactly on it.
  const fetchNotes = async (end: number) =>
    (await fetchBody<ProfitAndLoss>(`GET /finance/pnl?start=2025-12-01&end=${formatDay(end)}`)).notes.join();
  expect(await fetchNotes(today - 1)).toContain(`Posted up to ${formatDate(formatDay(lastPostedDay))}:`);
  expect(await fetchNotes(lastPostedDay)).not.toContain("Posted up to");
});

test("shows no drops for a period that Amazon hasn't posted yet", async () => {
  const { today, lastPostedDay } = getAccount(getWorkspace());
  const fetchDrops = async (start: number) =>
    (
      await fetchProfit<ProfitSales>(
        "sales",
        `preset=custom&start=${formatDay(start)}&end=${formatDay(today)}`,
      )
    ).decliners;
  expect(await fetchDrops(lastPostedDay + 1)).toEqual([]);
  // A single posted day is enough for a comparison. This also proves that the list above is empty
  // because of the dates, and not because the products never drop.
  expect(await fetchDrops(lastPostedDay)).not.toEqual([]);
});

test("the repricer has the same revenue as the analytics, except for the SKUs that it leaves out", async () => {
  const { totals, notes } = await fetchBody<RepricerAnalytics>(
    `GET /repricer/analytics?period=custom&${DAYS}`,
  );
  // The amount is only available in the text of a note. Its thousands separators have to go,
  // because `Number("1,234.50")` is NaN. If the note is missing, the sum becomes NaN as well and
  // the test fails.
  const excludedRevenue = /another \$([\d,.]+), /.exec(notes.join())?.[1]?.replaceAll(",", "");
  const whole = await fetchProfit<ProfitDashboard>("dashboard", QUARTER);
  expect(sumCents(totals.revenue, excludedRevenue)).toBe(sumCents(whole.totals.revenue));
});

test("the repricer's revenue, fees, COGS and notes add up to its profit", async () => {
  control.advance(60 * DAY);
  const { totals, notes } = await fetchBody<RepricerAnalytics>("GET /repricer/analytics?period=30d");
  const { revenue, fees, cogs, net_profit } = totals;
  // Joining with line breaks lets `$` match at the end of any note, thanks to the `m` flag. The
  // pattern leaves out the minus sign, so the amount is positive, and adding it to profit, cost
  // and fees leads back to the revenue.
  const others = /in total -\$([\d,.]+)\.$/m.exec(notes.join("\n"))?.[1]?.replaceAll(",", "");
  expect(sumCents(net_profit, others, cogs, fees)).toBe(sumCents(revenue));
});

test("caches a response for two minutes, unless a new buy cost changes the profit", async () => {
  const fetchDashboard = () => fetchProfit<ProfitDashboard>("dashboard", QUARTER);
  await fetchDashboard();
  expect((await fetchDashboard()).provenance.cached).toBe(true);
  // Goes past the two minutes, so the next request has to calculate the answer again. That request
  // also fills the cache anew, which the last step of this test depends on.
  control.advance(3 * MINUTE);
  expect((await fetchDashboard()).provenance.cached).toBe(false);

  const { missing_costs } = await fetchProfit<ProfitSales>("sales", QUARTER);
  // The lots are dated to the first day and have plenty of units, so they cover all earlier sales
  // of these SKUs. No cost is missing afterwards, and the net profit must equal the partial one.
  getAccount(getWorkspace()).addLots(
    missing_costs.map(({ sku }) => ({
      sku,
      day: FIRST_DAY,
      units: 9999,
      landed: 100,
      extra: 0,
      supplier: null,
    })),
  );
  // The clock hasn't moved since the last dashboard request, so only the new lots can be the
  // reason for a fresh answer.
  const { totals, provenance } = await fetchDashboard();
  expect([totals.net_profit, provenance.cached]).toEqual([totals.net_profit_partial, false]);
});

// The shares may differ by at most 0.02. From 0 to 7 of 100 units it's 0.07, so the previous
// profit is unknown. From 6 to 7 it's 0.01, so the profit stays, although costs are missing in
// both periods.
test.each([
  [0, 7, null],
  [6, 7, 1000],
])(
  "with %i of 100 units without a cost before, and %i now, the previous profit is %j",
  (before, now, profit) => {
    // `lines` must not be 0, because the figures would then count as not posted and even the
    // revenue would be unknown. As there are no costs or fees, the partial profit equals the
    // revenue of 1000.
    const createFigures = (withoutCost: number) =>
      calculateFigures({
        ...addSums([]),
        lines: 1,
        revenue: 1000,
        units: 100,
        unitsWithoutCost: withoutCost,
      });
    const getPreviousValue = (measure: Measure) =>
      evaluatePreviousMeasure(measure, createFigures(before), createFigures(now)).value;
    expect([getPreviousValue(MEASURES.revenue), getPreviousValue(MEASURES.net_profit)]).toEqual([
      1000,
      profit,
    ]);
  },
);

// From March 1, 90 days go back to December 2, but the title ends with the last posted day,
// February 26, and the subtitle gives the reason. October is posted completely, so its subtitle
// only has the name.
test.each([
  [
    "seller_performance",
    { period: "90d" },
    "Seller performance: Dec 2, 2025 – Feb 26, 2026",
    "Harbor & Lane · Up to the last day Amazon has posted",
  ],
  [
    "product_profitability",
    { period: "custom", start: "2025-10-01", end: "2025-10-31" },
    "Product profitability: Oct 1 – Oct 31, 2025",
    "Harbor & Lane",
  ],
])(
  "the title of %s contains the dates, and the subtitle doesn't repeat them",
  async (type, body, ...texts) => {
    const { title, subtitle } = await fetchBody<Report>(`POST /reports/${type}`, { body });
    expect([title, subtitle]).toEqual(texts);
  },
);

test("a report mentions missing buy costs in either period", async () => {
  const fetchReportNotes = async (start: string, end: string) => {
    const { sections } = await fetchBody<Report>("POST /reports/seller_performance", {
      body: { period: "custom", start, end },
    });
    return sections[0]!.notes;
  };
  const [before] = (await fetchReportNotes("2025-07-01", "2025-09-30"))!;
  expect(before).toMatch(/^\d+ sold units have no buy cost/);
  // October to December has 92 days, just like July to September, so the previous period is
  // exactly the quarter from above. Its note has to reappear word for word after the prefix.
  expect((await fetchReportNotes("2025-10-01", "2025-12-31"))?.at(-1)).toBe(`Previous period: ${before}`);
});

test("returns an empty report and an empty comparison for days that Amazon hasn't posted yet", async () => {
  const { sections } = await fetchBody<Report>("POST /reports/seller_performance", {
    body: { period: "yesterday" },
  });
  expect(sections.find(({ title }) => title === "Daily trend")).toMatchObject({
    rows: [],
    empty_message: "Amazon posted nothing in this period.",
  });
  const { items } = await fetchProfit<ProfitComparison>(
    "compare",
    "preset=today&dimension=channel&keys=FBA&keys=FBM",
  );
  // Each requested key keeps its item even without any points, so the answer still matches the
  // selection.
  expect(items.map(({ points }) => points)).toEqual([[], []]);
});

test("shows no growth if the comparison period starts before the data", async () => {
  const since = getAccount(getWorkspace()).firstPostedDay!;
  // These 30 days are compared with the 30 before them, which begin 10 days before the first
  // posting. Only 2% may be missing, which is 0.6 days here, so the previous figures have to be
  // unknown.
  const days = `start=${formatDay(since + 20)}&end=${formatDay(since + 49)}`;
  const { comparison, kpis, previous_totals } = await fetchProfit<ProfitDashboard>(
    "dashboard",
    `preset=custom&${days}`,
  );
  expect(comparison!.label).toMatch(/^Previous period, from Jan \d$/);
  // Collects the key figures that break the rule, so a failure shows them: the current value must
  // be known and the previous one must not.
  expect(kpis.filter(({ value, previous }) => value === null || previous !== null)).toEqual([]);
  expect(previous_totals).toBeNull();
});

test("compares a year with the previous one, even if that one's data only starts on January 4", async () => {
  // A few missing days at the start are within the 2% for a year, which is about 7.3 days. The
  // label still names the day on which the data starts.
  const { comparison, previous_totals } = await fetchProfit<ProfitDashboard>("dashboard", "preset=last_year");
  expect(comparison!.label).toBe("Previous period, from Jan 4");
  expect(previous_totals).not.toBeNull();
});

test("only says that buy costs are used up if no units are left", async () => {
  const account = getAccount(getWorkspace());
  const findSkuByStory = (name: string) => account.skus.find(({ story }) => story === name)!.name;
  const day = parseDay("2025-09-30");
  // The lot is dated to the last day of the quarter, so it counts as bought, but the earlier sales
  // still have no cost. The product stays in the list with units left, which must not be reported
  // as used up.
  account.addLots([
    { sku: findSkuByStory("no-cost"), day, units: 999, landed: 100, extra: 0, supplier: null },
  ]);
  const { missing_costs } = await fetchProfit<ProfitSales>("sales", QUARTER);
  const isUsedUp = new Map(missing_costs.map(({ sku, has_any_lot }) => [sku, has_any_lot]));
  expect(["used-up", "no-cost"].map((name) => isUsedUp.get(findSkuByStory(name)))).toEqual([true, false]);
});

test("the overview compares the current week with the same days as the analytics", async () => {
  const { metrics } = await fetchBody<BusinessOverview>("GET /business/overview?period=7d");
  const { kpis } = await fetchBody<ProfitDashboard>(
    "GET /analytics/profit/dashboard?preset=7d&compare=previous",
  );
  const getPreviousRevenue = (rows: { key: string; previous: unknown }[]) =>
    Number(rows.find(({ key }) => key === "revenue")!.previous);
  // `Number(null)` is 0, so two unknown values would otherwise count as equal.
  expect(getPreviousRevenue(metrics)).toBeGreaterThan(0);
  expect(getPreviousRevenue(metrics)).toBe(getPreviousRevenue(kpis));
});

test("products that were only refunded are listed with their loss, but not ranked", async () => {
  const days = "period=custom&start=2026-01-11&end=2026-01-11";
  const products = await fetchBody<ProductProfitRow[]>(`GET /business/products?${days}`);
  // Makes sure that the chosen day really has a product with refunds but no sales. Otherwise, the
  // checks below would pass on empty lists.
  const refunded = products.filter(({ units }) => units === 0);
  expect(refunded.length).toBeGreaterThan(0);
  expect(refunded.filter(({ net_profit }) => Number(net_profit) >= 0)).toEqual([]);
  const { top_products, worst_products } = await fetchBody<BusinessOverview>(
    `GET /business/overview?${days}`,
  );
  expect([...top_products, ...worst_products].filter(({ units }) => units === 0)).toEqual([]);
});

test("the overview shows the same stock figures as the inventory", async () => {
  const { metrics } = await fetchBody<BusinessOverview>("GET /business/overview");
  const value = Object.fromEntries(metrics.map((it) => [it.key, Number(it.value)]));
  const { kpis, rows } = await fetchBody<Inventory>("GET /inventory/overview");
  expect(value.active_listings! - value.in_stock!).toBe(kpis.out_of_stock);
  // The overview's low stock includes products that have run out. The inventory gives these a
  // separate count, so they are added to the rows with status "low", without the hidden ones.
  expect(value.low_stock).toBe(
    kpis.out_of_stock + rows.filter((row) => row.status === "low" && !row.hidden).length,
  );
  expect(value.reorder_now).toBe(kpis.reorder_now);
  expect(value.inventory_value).toBe(Number(kpis.value_at_cost.value));
});

// February 29 has no counterpart in 2023, so the month to date ends on February 28 there. The
// quarter to date has 31 + 29 = 60 days, and the 60 days before it start on November 2.
test.each<[Preset, "previous" | "last_year", string, string]>([
  ["7d", "previous", "2024-02-23 2024-02-29", "2024-02-16 2024-02-22"],
  ["mtd", "last_year", "2024-02-01 2024-02-29", "2023-02-01 2023-02-28"],
  ["qtd", "previous", "2024-01-01 2024-02-29", "2023-11-02 2023-12-31"],
  ["last_year", "last_year", "2023-01-01 2023-12-31", "2022-01-01 2022-12-31"],
])("on a leap day, compares %s with %s", (period, compare, ...expected) => {
  const span = resolveSpan({ period }, parseDay("2024-02-29"));
  expect(
    [span, getComparisonSpan(span, compare)].map(({ from, to }) => `${formatDay(from)} ${formatDay(to)}`),
  ).toEqual(expected);
});

// The pieces follow the lengths in the period itself, not the calendar. December and January have
// 31 days each, so the 62 days before them are split into 31 and 31. March 4, 2026 is a Wednesday,
// so its week has 5 days left and the next one 7, and the comparison is cut into 5 and 7 days too.
test.each<[start: string, end: string, compare: "previous" | "last_year", step: ChartStep, pieces: string[]]>(
  [
    ["2025-12-01", "2025-12-31", "previous", "month", ["Oct 31 – Nov 30, 2025"]],
    ["2025-12-01", "2026-01-31", "previous", "month", ["Sep 30 – Oct 30, 2025", "Oct 31 – Nov 30, 2025"]],
    ["2025-02-01", "2025-03-31", "last_year", "month", ["Feb 2024", "Mar 2024"]],
    ["2026-03-04", "2026-03-15", "previous", "week", ["Feb 20 5", "Feb 25 7"]],
  ],
)(
  "splits the comparison for %s to %s (%s) by %s, to match the period itself",
  (start, end, compare, step, pieces) => {
    const span = { from: parseDay(start), to: parseDay(end), label: "" };
    const buckets = createComparisonBuckets(span, compare, step);
    // The label of a week only names its first day, so the number of days is added to check the
    // length as well.
    expect(
      buckets.map(({ label, from, to }) => (step === "week" ? `${label} ${to - from + 1}` : label)),
    ).toEqual(pieces);
  },
);

// From 366 days on, a month and day occur twice: January 1, 2025 and January 1, 2026. Labels then
// need more than these two to stay different.
test.each([365, 366, 800])("all labels for %i days are different", (days) => {
  const from = parseDay("2025-01-01");
  expect(new Set(createBuckets({ from, to: from + days - 1 }, "day").map(({ label }) => label)).size).toBe(
    days,
  );
});

test.each(Object.keys(REPORT_TYPE_FIELDS))("a viewer can create and export the report %s", async (type) => {
  const [product] = getObservations(getWorkspace()).getProducts();
  // The lowercase brand checks that the filter ignores case. Brand and ASIN come from the same
  // product, so together they can't exclude everything.
  const options = { brand: product!.brand.toLowerCase(), asins: [product!.asin] };
  const { sections } = await fetchBody<Report>(`POST /reports/${type}`, { body: options, as: "viewer" });
  expect(sections[0]!.rows!.length).toBeGreaterThan(0);
  for (const { columns, rows } of sections)
    for (const row of rows ?? []) expect(row).toHaveLength(columns!.length);
  const workbook = await fetchBody<Blob>(`POST /reports/${type}/export?format=xlsx`, {
    body: options,
    as: "viewer",
  });
  // An XLSX file is a ZIP archive, and these start with the letters PK.
  expect(await workbook.slice(0, 2).text()).toBe("PK");
});

test.each([
  ["America/Los_Angeles", "Mar 1, 2026"],
  ["Asia/Tokyo", "Mar 2, 2026"],
])("a workbook has the same dates as the page in %s", async (zone, shown) => {
  vi.stubEnv("TZ", zone);
  // Registered before the first assertion, so the time zone is also reset if the test fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  // Half past eleven in the evening in UTC is still March 1 in Los Angeles, but already March 2 in
  // Tokyo. The plain day in the table has no time and must not move in either zone.
  const saved = "2026-03-01T23:30:00Z";
  const table: ReportSection = {
    title: "Leads",
    kind: "table",
    currency: "EUR",
    columns: ["Paid", "Saved", "Day", "Observed"],
    column_types: ["usd", "date", "date", "datetime"],
    rows: [["1250.5", saved, "2026-03-02", saved]],
  };
  const report = { ...(await fetchBody<Report>("POST /reports/inventory", { body: {} })), sections: [table] };
  const workbook = Buffer.from(await (await createReportWorkbook("r.xlsx", report)).arrayBuffer());
  const [, cells = []] = await readSheet(workbook);
  // Dates in a workbook have no time zone, and the reader returns them as UTC. Formatting them in
  // the stubbed zone would shift them again and hide a wrong cell.
  const inUtc = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });
  expect(cells.map((cell) => (cell instanceof Date ? inUtc.format(cell) : cell))).toEqual([
    1250.5,
    shown,
    "Mar 2, 2026",
    shown,
  ]);
  expect(formatDate(saved)).toBe(shown);
  // The column type is "usd", but the number format has to use the currency of the section.
  expect(strFromU8(unzipSync(workbook)["xl/styles.xml"]!)).toContain("[$€]#,##0.00");
});

test("rejects a half-typed year with a clear message", async () => {
  // The year 0202 is a valid date, so the period is only rejected because it spans more than 1,800
  // years.
  expect(
    await sendRequest("GET /analytics/profit/dashboard?preset=custom&start=0202-01-01&end=2026-01-01"),
  ).toMatchObject({
    status: 422,
    body: { detail: "A custom period can be at most twenty years." },
  });
});

// The 51 ASINs run from B000000010 to B000000060. They are all different and ten characters long,
// so it's their number that causes the error and not their form.
test.each([
  ["seller_performance", { period: "custom", start: "2023-01-01", end: "2025-01-01" }, "end"],
  ["comparison", { asins: Array.from({ length: 51 }, (_, i) => `B0000000${10 + i}`) }, "asins"],
  ["brand", { brand: "No Such Brand" }, "brand"],
])("shows the error for %s at its field", async (type, options, field) => {
  expect(await sendRequest(`POST /reports/${type}`, { body: options })).toMatchObject({
    status: 422,
    body: { detail: [{ loc: ["body", field] }] },
  });
});
