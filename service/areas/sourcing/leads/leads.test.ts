/*
 * Drives the sourcing endpoints through the request helpers of one `testService()` call and checks
 * that leads, product pages, watchlists, tags and CSV files agree with each other. Most tests
 * change something with one request and then read it back through another, often in a different
 * area or on the other plane. The tests also reach into the simulated world and clock directly, to
 * pick products, let days pass or compute an expected value. The last block calls
 * `parseDescription` without a request.
 */
import { expect, test } from "vitest";
import type { SheetsSyncResult, SheetsTarget } from "#core/api/records/integrations.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type {
  Lead,
  LeadChanges,
  LeadCreated,
  LeadListPage,
  LeadTag,
  NewLead,
  SourcingSettings,
  WatchItem,
  Watchlist,
} from "#core/api/records/sourcing.ts";
import { getAnalysisTime } from "#service/areas/research/saved-analyses.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { getAccount } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";
import { isLead } from "./leads.ts";
import { parseDescription } from "./parse-description.ts";

const { fetchBody, sendRequest, control, getWorkspace, getWorld } = testService();
const asin = "B0SB000001";
/**
 * Fields in `more` replace the defaults, so a test can pick another product or cost. A cost of
 * "6.5" has one decimal on purpose-neutral input; the service stores it as "6.50".
 */
const addLead = (more = {}) =>
  fetchBody<LeadCreated>("POST /leads", { body: { asin, acquisition_cost: "6.5", ...more } });
/**
 * The limit of 500 replaces the paging default, so that tests can treat `items` as the complete
 * list. `query` is appended as it is and must already be encoded.
 */
const fetchLeads = (query = "") => fetchBody<LeadListPage>(`GET /leads?limit=500&${query}`);

/**
 * `options` sits beside the body in the request, so `{ as: "analyst" }` runs the analysis as a
 * colleague.
 */
const analyzeProduct = (product: string, body = {}, options = {}) =>
  fetchBody<ProductAnalysis>(`POST /products/${product}/analyze`, { body, ...options });
/**
 * `path` includes the plane's prefix, so the same helper edits leads of both planes. A
 * `sale_price` of null removes the entered price.
 */
const changePrice = (path: string, sale_price: string | null) =>
  fetchBody<Lead>(`PATCH ${path}/fields`, { body: { sale_price } });

/** New leads, each with something that happens to its product later. */
const LEAD_SCENARIOS: [lead: Partial<NewLead>, later?: (lead: Lead) => Promise<unknown>][] = [
  [{}],
  [{ fulfillment: "FBM" }],
  [{ sale_price: "9.50" }],
  [{ acquisition_cost: "500" }],
  [{}, (lead) => analyzeProduct(lead.asin, { cost: "1" }, { as: "analyst" })],
  [{}, (lead) => changePrice(`/leads/${lead.id}`, "31").then(() => analyzeProduct(lead.asin))],
  [{ sale_price: "60", fulfillment: "FBA" }, (lead) => analyzeProduct(lead.asin, { fulfillment: "FBM" })],
  [{ sale_price: "60" }, (lead) => changePrice(`/leads/${lead.id}`, null)],
  [{}, lowerOwnPrice],
];

/** Lowers the workspace's own price after the leads were loaded on the same day. */
async function lowerOwnPrice({ asin }: Lead) {
  // The SKU equals the ASIN, which is why `findSku(asin)` finds this listing below. The price
  // drops from 300 to 200 after both the analysis and the list request, so figures kept from
  // either would no longer match a fresh calculation.
  const account = getAccount(getWorkspace());
  account.saveListing({ sku: asin, asin, channel: "FBM", condition: "new_new", price: 300, quantity: 9 });
  await analyzeProduct(asin);
  await fetchLeads();
  account.setPrices(account.findSku(asin)!, { price: 200 });
}

// Each lead is compared with two other routes to the same figures. The order matters: leads are
// added first, then the settings change, then 20 days pass, and only then do the later actions
// run. Figures frozen at any earlier step would differ from the product's page.
test("a lead shows the same figures as its product's page and a comparison, whatever happened since", async () => {
  // Existing leads are left out because adding one again returns it unchanged, which would ignore
  // the scenario's terms. Products whose simulated fault is "fails" are left out too.
  const products = getWorld().products.filter(
    (it) => !isLead(getWorkspace(), it.asin) && getSimulatedFault(it) !== "fails",
  );
  // The actions are collected as functions instead of run in the loop, so that they happen after
  // the settings change and the 20 days.
  const laterActions: (() => unknown)[] = [];
  const excluded_brands: string[] = [];
  // The scenarios repeat in turn: with 9 scenarios and 40 products, the first four run five times
  // and the other five run four times.
  for (const [i, { asin, basePrice }] of products.slice(0, 40).entries()) {
    const [leadInput, runLater] = LEAD_SCENARIOS[i % LEAD_SCENARIOS.length]!;
    // `leadInput` comes last, so a scenario's cost wins. A product with a base price of 40 gets a
    // cost of "10.00", except in the scenario that sets "500".
    const lead = await addLead({ asin, acquisition_cost: (basePrice / 4).toFixed(2), ...leadInput });
    excluded_brands.push(lead.brand!);
    laterActions.push(() => runLater?.(lead));
  }
  // The whole settings record is read and sent back with two changes, so the other settings keep
  // their values. Excluding the brands of the new leads gives the comparison of `risk_flags`
  // something that changed after the leads were analyzed.
  const settings = await fetchBody<SourcingSettings>("GET /settings/sourcing");
  await fetchBody("PUT /settings/sourcing", { body: { ...settings, prep_cost: "1.25", excluded_brands } });
  control.advance(20 * DAY);
  // Actions run one after another, because they change the same workspace.
  for (const runAction of laterActions) await runAction();

  const { items } = await fetchLeads();
  // Leads whose product has no saved analysis are skipped, as there is no analysis to compare them
  // with.
  const leads = items.filter((lead) => getAnalysisTime(getWorkspace(), lead.asin));
  // These three checks keep the loop below from passing on trivial data. They require more than
  // the 40 added leads, at least two different eligibility results, and over 30 leads with a
  // profit.
  expect(leads.length).toBeGreaterThan(40);
  expect(new Set(leads.map(({ eligibility }) => eligibility)).size).toBeGreaterThan(1);
  expect(leads.filter(({ profit }) => profit !== null).length).toBeGreaterThan(30);
  for (const lead of leads) {
    // Only terms entered by the user are passed on. A sale price that isn't an override becomes
    // false and is dropped below, so the page has to find the market price itself.
    const enteredTerms = {
      cost: lead.acquisition_cost,
      sale_price: lead.sale_price_is_override && lead.sale_price,
      fulfillment: lead.fulfillment,
    };
    // Drops null and false terms. Otherwise `URLSearchParams` would send them as the words "null"
    // and "false".
    const terms = Object.fromEntries(
      Object.entries(enteredTerms).flatMap(([name, it]) => (it ? [[name, `${it}`]] : [])),
    );
    const comparisonInput = { asins: [lead.asin], ...terms };
    const comparison = await fetchBody<{ items: ProductAnalysis[] }>("POST /products/compare", {
      body: comparisonInput,
    });
    const page = await fetchBody<ProductAnalysis>(`GET /products/${lead.asin}?${new URLSearchParams(terms)}`);
    const { refreshed_at, risk_flags } = lead;
    const { profit, roi_pct, max_cost, sale_price, eligibility, est_monthly_sales } = lead;
    // The page and the single comparison item must both match the lead, including the time of the
    // data and the warnings.
    for (const { quick_info, retrieved_at, risk_flags: flags } of [page, ...comparison.items]) {
      expect(quick_info).toMatchObject({
        profit,
        roi_pct,
        max_cost,
        sale_price,
        eligibility,
        est_monthly_sales,
      });
      expect([retrieved_at, flags]).toEqual([refreshed_at, risk_flags]);
    }
  }
});

test.each([
  ["Pack of 6", 6],
  ["24 Count", 1],
])("a listing of size %s becomes a lead with a pack quantity of %i", async (size, pack_quantity) => {
  // The entered quantity of 1 is only a minimum, since `addLead` takes the larger of it and the
  // product's pack size. "Pack of 6" gives max(1, 6) = 6, while "24 Count" describes the contents
  // of one unit and stays at 1.
  const product = getWorld().products.find((it) => it.size === size && !isLead(getWorkspace(), it.asin))!;
  expect(await addLead({ asin: product.asin, pack_quantity: 1 })).toMatchObject({ pack_quantity });
});

test("entering a price clears a lead's figures until any page analyzes its product", async () => {
  // Keeps the profit at the market price, to compare with it once the entered price is removed.
  const { id, profit } = await addLead();
  expect(await changePrice(`/leads/${id}`, "99")).toMatchObject({
    profit: null,
    max_cost: null,
    figures_stale: true,
  });
  // This analysis doesn't mention the lead or its price, yet it has to bring the lead's figures up
  // to date.
  await analyzeProduct(asin);
  expect(await fetchBody(`GET /leads/${id}`)).toMatchObject({ sale_price: "99.00", figures_stale: false });
  // Analyzing at 99 makes the fees for that price known. Moving to 98 still clears the profit, but
  // going back to 99 doesn't need another analysis.
  await analyzeProduct(asin, { sale_price: "99" });
  expect(await changePrice(`/leads/${id}`, "98")).toMatchObject({ profit: null });
  // The fees for this price are already known.
  expect((await changePrice(`/leads/${id}`, "99")).profit).not.toBeNull();
  expect(await changePrice(`/leads/${id}`, null)).toMatchObject({ profit, sale_price_is_override: false });
});

test("a product takes the cost entered in its lead, and other edits don't overwrite a colleague's cost", async () => {
  const { id } = await addLead();
  // Returns the cost on the product's page, not the one in the lead, because the test is about
  // what reaches the page.
  const edit = async (changes: LeadChanges) => {
    await fetchBody(`PATCH /leads/${id}/fields`, { body: changes });
    return (await fetchBody<ProductAnalysis>(`GET /products/${asin}`)).quick_info.cost_price;
  };
  expect(await edit({ acquisition_cost: "18.5" })).toBe("18.50");
  // From here the lead holds "18.50" and the product's page holds the colleague's "9".
  await analyzeProduct(asin, { cost: "9" }, { as: "analyst" });
  // The form sends the unchanged cost along with the note. `changeLead` saves a cost to the
  // product only if it differs from the lead's, so "18.50" against "18.50" leaves the "9" alone.
  // Clearing the cost isn't passed on either.
  expect(await edit({ notes: "Call", acquisition_cost: "18.50" })).toBe("9");
  expect(await edit({ acquisition_cost: null })).toBe("9");
});

test("a Keepa research lead uses today's Keepa data, at any price", async () => {
  const { id, profit } = await fetchBody<Lead>("POST /keepa/leads", {
    body: { asin, acquisition_cost: "5" },
  });
  const path = `/keepa/leads/${id}`;
  // Unlike a lead from Amazon research, this one has a profit right after the price change,
  // without an analysis in between.
  expect(Number((await changePrice(path, "99")).profit)).toBeGreaterThan(Number(profit));
  expect(await changePrice(path, null)).toMatchObject({ profit, figures_stale: false });
  // The lead isn't touched after the 30 days. Its figures must still equal those of an analysis
  // made now with the same cost of 5.
  control.advance(30 * DAY);
  const { quick_info } = await analyzeProduct(asin, { cost: "5" });
  const { eligibility, max_cost } = quick_info;
  expect(await fetchBody(`GET ${path}`)).toMatchObject({ profit: quick_info.profit, eligibility, max_cost });
});

test("the CSV file has no numbers with three decimals, because German spreadsheets would read them as thousands", async () => {
  const file = await fetchBody<string>("GET /leads/export.csv");
  // Proves that the file contains amounts with two decimals, so the next check can't pass on a
  // file without numbers. A cell such as 1.234 would fail it.
  expect(file).toMatch(/,\d+\.\d\d,/);
  expect(file).not.toMatch(/,-?\d+\.\d{3},/);
});

test.each(["GET /leads/export.csv", "POST /reports/sourcing/export"])(
  "%s includes the fulfillment method behind a lead's profit",
  async (request) => {
    await addLead({ fulfillment: "FBM" });
    const lines = (await fetchBody<string>(request)).split("\r\n");
    // The ASIN is the first column, so the start of a line identifies the lead's row.
    expect(lines.find((line) => line.startsWith(asin))).toContain(",FBM");
  },
);

test("counts and the average ROI cover all matching leads, and stage counts ignore the stage filter", async () => {
  // Leads without an ROI must come after all the others, even in ascending order. That is why the
  // first `rois.length` items are compared with the sorted numbers.
  const { items } = await fetchLeads("sort=roi_pct");
  const rois = items.flatMap(({ roi_pct }) => (roi_pct === null ? [] : Number(roi_pct)));
  expect(items.slice(0, rois.length).map(({ roi_pct }) => Number(roi_pct))).toEqual(
    rois.toSorted((a, b) => a - b),
  );
  // Only one lead is returned, but the average must match the one calculated from the full list.
  const first = await fetchBody<LeadListPage>("GET /leads?limit=1");
  expect(Number(first.avg_roi_pct)).toBeCloseTo(rois.reduce((sum, roi) => sum + roi) / rois.length);

  // Repeating `status` selects leads in either stage. The total follows that filter, while the
  // counts per stage stay the same as without it.
  const some = await fetchLeads("status=selling&status=rejected");
  expect(some.stage_counts).toEqual(first.stage_counts);
  expect(some.total).toBe(Number(some.stage_counts?.selling) + Number(some.stage_counts?.rejected));
});

test("saving the same Keepa row twice creates one lead", async () => {
  // The second row finds the lead that the first one created and is skipped. The third ASIN is
  // rejected without stopping the others. The tag is then searched in capitals, because tags match
  // regardless of case.
  const rows = [{ asin }, { asin }, { asin: "B0NOTHERE0" }];
  expect(await fetchBody("POST /keepa/leads", { body: { rows, tag: "storefront" } })).toMatchObject({
    added: 1,
    skipped: 1,
    rejected: [{}],
  });
  expect((await fetchBody<LeadListPage>("GET /keepa/leads?tag=STOREFRONT")).items).toMatchObject([{ asin }]);
});

test("renaming a tag changes it on both planes, and leads keep a deleted tag", async () => {
  // The added lead spells the tag differently, and must still count as a use of it on the Keepa
  // plane.
  await fetchBody("POST /keepa/leads", { body: { asin, tags: ["ask SUPPLIER"] } });
  const fetchTag = async (prefix: string) => (await fetchBody<LeadTag[]>(`GET ${prefix}/lead-tags`))[1]!;
  const before = [await fetchTag(""), await fetchTag("/keepa")];
  expect(before.every((tag) => tag.usage! > 0)).toBe(true);
  await fetchBody(`PATCH /lead-tags/${before[0]!.id}`, { body: { name: "Call" } });
  // Only the name may change. The ID and the usage count of both planes stay as they were,
  // although the request named just one plane.
  expect([await fetchTag(""), await fetchTag("/keepa")]).toEqual(
    before.map((tag) => ({ ...tag, name: "Call" })),
  );
  await fetchBody(`DELETE /lead-tags/${before[0]!.id}`);
  // The tag is gone from the list of tags, but filtering by its last name still finds as many
  // leads as used it before.
  expect((await fetchLeads("tag=Call")).total).toBe(before[0]!.usage);
});

test("renaming a tag updates the workflows and saved searches that filter by it, including a colleague's", async () => {
  const [tag] = await fetchBody<[LeadTag]>("GET /lead-tags");
  const [{ id, trigger, actions }] = await fetchBody<[Workflow]>("GET /repricer/workflows");
  // The filter holds the tag in capitals next to an unrelated one. The rename has to find it
  // regardless of case, keep "Other" and keep the order.
  const tagged = { name: "Tagged", enabled: false, filters: { tags: [tag.name.toUpperCase(), "Other"] } };
  await fetchBody(`PUT /repricer/workflows/${id}`, { body: { ...tagged, trigger, actions } });
  const search = { kind: "leads", name: "Mine", filters: { tag: tag.name, q: "" } };
  // The search belongs to the analyst, while the default user renames the tag. Its empty `q` must
  // survive the update.
  await fetchBody("POST /saved-searches", { body: search, as: "analyst" });
  await fetchBody(`PATCH /lead-tags/${tag.id}`, { body: { name: "Call" } });
  const [workflow] = await fetchBody<[Workflow]>("GET /repricer/workflows");
  expect(workflow.filters.tags).toEqual(["Call", "Other"]);
  const saved = await fetchBody("GET /saved-searches?kind=leads", { as: "analyst" });
  expect(saved).toMatchObject([{ filters: { tag: "Call", q: "" } }]);
});

test("sending leads to a sheet again updates their rows, and counts deleted leads", async () => {
  const [{ id }] = await fetchBody<[SheetsTarget]>("GET /sheets/targets");
  // "gone" matches no lead, and is counted in `not_found` instead of failing the whole request.
  const lead_ids = [(await addLead()).id, "gone"];
  const send = () =>
    fetchBody<SheetsSyncResult>(`POST /sheets/targets/${id}/sync-leads`, { body: { lead_ids } });
  expect(await send()).toMatchObject({ appended: 1, updated: 0, not_found: 1 });
  expect(await send()).toMatchObject({ appended: 0, updated: 1 });
  expect((await sendRequest("GET /sheets/targets", { in: "quiet" })).status).toBe(424);
});

test("a manually added product has no figures until the workspace analyzes it", async () => {
  const { id } = await fetchBody<Watchlist>("POST /watchlists", { body: { name: "New" } });
  // Called twice with the same product. The second call returns the item with the figures that the
  // analysis has made available since.
  const watch = () => fetchBody<WatchItem>(`POST /watchlists/${id}/items`, { body: { asin } });
  expect(await watch()).toMatchObject({ price: null, title: expect.any(String), figures_source: null });
  const { quick_info } = await fetchBody<ProductAnalysis>(`POST /products/${asin}/analyze`, { body: {} });
  expect(await watch()).toMatchObject({
    price: Number(quick_info.sale_price),
    figures_source: "amazon_spapi",
  });
});

test.each(["", "/keepa"])(
  "a list under %s/watchlists shows Amazon's latest eligibility result",
  async (plane) => {
    // The check runs without a plane prefix, and its result must also reach the list under
    // `/keepa`.
    await fetchBody("POST /products/eligibility/check", { body: { asins: [asin] } });
    const { id } = await fetchBody<Watchlist>(`POST ${plane}/watchlists`, { body: { name: "New" } });
    const watched = await fetchBody<WatchItem>(`POST ${plane}/watchlists/${id}/items`, { body: { asin } });
    expect(watched.eligibility).toBe("eligible");
  },
);

test("a watched product shows the market's last price change, even if nobody checked for weeks", async () => {
  // Loads the lists once before the two weeks pass, so a price remembered from this request would
  // be out of date in the next one.
  await fetchBody("GET /keepa/watchlists");
  control.advance(14 * DAY);
  const items = (await fetchBody<Watchlist[]>("GET /keepa/watchlists")).flatMap((it) => it.items);
  expect(items.length).toBeGreaterThan(0);
  for (const { asin, price, last_change } of items) {
    // Works out the expected change from the price history, ignoring days without a price. With
    // known prices of 10, 10, 12, 12 and a current price of 12, `before` is the second 10 and
    // `since` is the first 12.
    const known = getWorkspace()
      .world.getHistory(asin, 90)
      .filter((day) => day.price !== null);
    // An item with a price needs a different price within these 90 days, or reading `before.price`
    // throws. For an item without a price, `since` is undefined, but `price &&` stops before using
    // it and expects null.
    const before = known.findLast((day) => day.price !== price)!;
    const since = known[known.indexOf(before) + 1]!;
    expect(last_change).toEqual(
      price && { from_value: before.price, to_value: price, at: toIsoString(since.at) },
    );
  }
});

test("refuses a formula that fetches external data", async () => {
  // The function name is in lowercase, so the refusal can't depend on capitals.
  const sheets_formulas = [{ header: "A", template: '=importxml("x")' }];
  expect((await sendRequest("PUT /settings/sourcing", { body: { sheets_formulas } })).status).toBe(422);
});

// Each row lists the text, the expected filters and the conditions that can't be applied. "tagged
// ask" is completed to "Ask supplier", the only tag starting with that word, while "Q4" matches no
// tag and stays as typed. "not rejected" must be taken out before the stages are read, or it would
// select exactly the rejected leads.
test.each([
  [
    "approved leads with ROI over 40% tagged Q4",
    { status: ["approved"], min_roi: "40", tag: "Q4", q: "" },
    [],
  ],
  ["restricted leads still researching", { status: ["researching"], eligibility: "restricted", q: "" }, []],
  ["lamps tagged ask supplier, profit over $5", { tag: "Ask supplier", q: "lamps" }, ["profit over $5"]],
  ["tagged ask", { tag: "Ask supplier" }, []],
  ["not rejected, ROI under 10%", { status: [], min_roi: null }, ["not rejected", "ROI under 10%"]],
])('turns "%s" into filters', (text, leads, not_applied) => {
  expect(parseDescription(text, ["Ask supplier"])).toMatchObject({ leads, not_applied });
});
