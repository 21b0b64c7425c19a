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
import { analysedAt } from "#service/areas/research/kept-analyses.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { accountOf } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";
import { describedFilters } from "./described.ts";
import { isLead } from "./leads.ts";

const { ask, call, control, workspace, world } = testService();
const asin = "B0SB000001";
const add = (more = {}) => ask<LeadCreated>("POST /leads", { asin, acquisition_cost: "6.5", ...more });
const list = (query = "") => ask<LeadListPage>(`GET /leads?limit=500&${query}`);

const analyse = (product: string, body = {}, how = {}) =>
  ask<ProductAnalysis>(`POST /products/${product}/analyze`, body, how);
const retype = (path: string, sale_price: string | null) => ask<Lead>(`PATCH ${path}/fields`, { sale_price });

/** New leads, each with something that happens to its product later. */
const COURSES: [lead: Partial<NewLead>, later?: (lead: Lead) => Promise<unknown>][] = [
  [{}],
  [{ fulfillment: "FBM" }],
  [{ sale_price: "9.50" }],
  [{ acquisition_cost: "500" }],
  [{}, (lead) => analyse(lead.asin, { cost: "1" }, { as: "analyst" })],
  [{}, (lead) => retype(`/leads/${lead.id}`, "31").then(() => analyse(lead.asin))],
  [{ sale_price: "60", fulfillment: "FBA" }, (lead) => analyse(lead.asin, { fulfillment: "FBM" })],
  [{ sale_price: "60" }, (lead) => retype(`/leads/${lead.id}`, null)],
  [{}, undercut],
];

/** Lowers the workspace's own price after the leads were loaded on the same day. */
async function undercut({ asin }: Lead) {
  const account = accountOf(workspace());
  account.list({ sku: asin, asin, channel: "FBM", condition: "new_new", price: 300, quantity: 9 });
  await analyse(asin);
  await list();
  account.setPrices(account.sku(asin)!, { price: 200 });
}

test("a lead shows the same figures as its product's page and a comparison, whatever happened since", async () => {
  const products = world().products.filter((it) => !isLead(workspace(), it.asin) && quirkOf(it) !== "fails");
  const later: (() => unknown)[] = [];
  const excluded_brands: string[] = [];
  for (const [i, { asin, basePrice }] of products.slice(0, 40).entries()) {
    const [own, happens] = COURSES[i % COURSES.length]!;
    const lead = await add({ asin, acquisition_cost: (basePrice / 4).toFixed(2), ...own });
    excluded_brands.push(lead.brand!);
    later.push(() => happens?.(lead));
  }
  const settings = await ask<SourcingSettings>("GET /settings/sourcing");
  await ask("PUT /settings/sourcing", { ...settings, prep_cost: "1.25", excluded_brands });
  control.advance(20 * DAY);
  for (const happens of later) await happens();

  const { items } = await list();
  const leads = items.filter((lead) => analysedAt(workspace(), lead.asin));
  expect(leads.length).toBeGreaterThan(40);
  expect(new Set(leads.map(({ eligibility }) => eligibility)).size).toBeGreaterThan(1);
  expect(leads.filter(({ profit }) => profit !== null).length).toBeGreaterThan(30);
  for (const lead of leads) {
    const given = {
      cost: lead.acquisition_cost,
      sale_price: lead.sale_price_is_override && lead.sale_price,
      fulfillment: lead.fulfillment,
    };
    const terms = Object.fromEntries(
      Object.entries(given).flatMap(([name, it]) => (it ? [[name, `${it}`]] : [])),
    );
    const asked = { asins: [lead.asin], ...terms };
    const compared = await ask<{ items: ProductAnalysis[] }>("POST /products/compare", asked);
    const page = await ask<ProductAnalysis>(`GET /products/${lead.asin}?${new URLSearchParams(terms)}`);
    const { refreshed_at, risk_flags } = lead;
    const { profit, roi_pct, max_cost, sale_price, eligibility, est_monthly_sales } = lead;
    for (const { quick_info, retrieved_at, risk_flags: flags } of [page, ...compared.items]) {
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
  const product = world().products.find((it) => it.size === size && !isLead(workspace(), it.asin))!;
  expect(await add({ asin: product.asin, pack_quantity: 1 })).toMatchObject({ pack_quantity });
});

test("entering a price clears a lead's figures until any page analyzes its product", async () => {
  const { id, profit } = await add();
  expect(await retype(`/leads/${id}`, "99")).toMatchObject({
    profit: null,
    max_cost: null,
    figures_stale: true,
  });
  await analyse(asin);
  expect(await ask(`GET /leads/${id}`)).toMatchObject({ sale_price: "99.00", figures_stale: false });
  await analyse(asin, { sale_price: "99" });
  expect(await retype(`/leads/${id}`, "98")).toMatchObject({ profit: null });
  // The fees for this price are already known.
  expect((await retype(`/leads/${id}`, "99")).profit).not.toBeNull();
  expect(await retype(`/leads/${id}`, null)).toMatchObject({ profit, sale_price_is_override: false });
});

test("a product takes the cost entered in its lead, and other edits don't overwrite a colleague's cost", async () => {
  const { id } = await add();
  const edit = async (changes: LeadChanges) => {
    await ask(`PATCH /leads/${id}/fields`, changes);
    return (await ask<ProductAnalysis>(`GET /products/${asin}`)).quick_info.cost_price;
  };
  expect(await edit({ acquisition_cost: "18.5" })).toBe("18.50");
  await analyse(asin, { cost: "9" }, { as: "analyst" });
  expect(await edit({ notes: "Call", acquisition_cost: "18.50" })).toBe("9");
  expect(await edit({ acquisition_cost: null })).toBe("9");
});

test("a Keepa research lead uses today's Keepa data, at any price", async () => {
  const { id, profit } = await ask<Lead>("POST /keepa/leads", { asin, acquisition_cost: "5" });
  const path = `/keepa/leads/${id}`;
  expect(Number((await retype(path, "99")).profit)).toBeGreaterThan(Number(profit));
  expect(await retype(path, null)).toMatchObject({ profit, figures_stale: false });
  control.advance(30 * DAY);
  const { quick_info } = await analyse(asin, { cost: "5" });
  const { eligibility, max_cost } = quick_info;
  expect(await ask(`GET ${path}`)).toMatchObject({ profit: quick_info.profit, eligibility, max_cost });
});

test("the CSV file has no numbers with three decimals, because German spreadsheets would read them as thousands", async () => {
  const file = await ask<string>("GET /leads/export.csv");
  expect(file).toMatch(/,\d+\.\d\d,/);
  expect(file).not.toMatch(/,-?\d+\.\d{3},/);
});

test.each(["GET /leads/export.csv", "POST /reports/sourcing/export"])(
  "%s includes the fulfillment method behind a lead's profit",
  async (request) => {
    await add({ fulfillment: "FBM" });
    const lines = (await ask<string>(request)).split("\r\n");
    expect(lines.find((line) => line.startsWith(asin))).toContain(",FBM");
  },
);

test("counts and the average ROI cover all matching leads, and stage counts ignore the stage filter", async () => {
  const { items } = await list("sort=roi_pct");
  const rois = items.flatMap(({ roi_pct }) => (roi_pct === null ? [] : Number(roi_pct)));
  expect(items.slice(0, rois.length).map(({ roi_pct }) => Number(roi_pct))).toEqual(
    rois.toSorted((a, b) => a - b),
  );
  const first = await ask<LeadListPage>("GET /leads?limit=1");
  expect(Number(first.avg_roi_pct)).toBeCloseTo(rois.reduce((sum, roi) => sum + roi) / rois.length);

  const some = await list("status=selling&status=rejected");
  expect(some.stage_counts).toEqual(first.stage_counts);
  expect(some.total).toBe(Number(some.stage_counts?.selling) + Number(some.stage_counts?.rejected));
});

test("saving the same Keepa row twice creates one lead", async () => {
  const rows = [{ asin }, { asin }, { asin: "B0NOTHERE0" }];
  expect(await ask("POST /keepa/leads", { rows, tag: "storefront" })).toMatchObject({
    added: 1,
    skipped: 1,
    rejected: [{}],
  });
  expect((await ask<LeadListPage>("GET /keepa/leads?tag=STOREFRONT")).items).toMatchObject([{ asin }]);
});

test("renaming a tag changes it on both planes, and leads keep a deleted tag", async () => {
  await ask("POST /keepa/leads", { asin, tags: ["ask SUPPLIER"] });
  const usage = async (prefix: string) => (await ask<LeadTag[]>(`GET ${prefix}/lead-tags`))[1]!;
  const before = [await usage(""), await usage("/keepa")];
  expect(before.every((tag) => tag.usage! > 0)).toBe(true);
  await ask(`PATCH /lead-tags/${before[0]!.id}`, { name: "Call" });
  expect([await usage(""), await usage("/keepa")]).toEqual(before.map((tag) => ({ ...tag, name: "Call" })));
  await ask(`DELETE /lead-tags/${before[0]!.id}`);
  expect((await list("tag=Call")).total).toBe(before[0]!.usage);
});

test("renaming a tag updates the workflows and saved searches that filter by it, including a colleague's", async () => {
  const [tag] = await ask<[LeadTag]>("GET /lead-tags");
  const [{ id, trigger, actions }] = await ask<[Workflow]>("GET /repricer/workflows");
  const tagged = { name: "Tagged", enabled: false, filters: { tags: [tag.name.toUpperCase(), "Other"] } };
  await ask(`PUT /repricer/workflows/${id}`, { ...tagged, trigger, actions });
  const search = { kind: "leads", name: "Mine", filters: { tag: tag.name, q: "" } };
  await ask("POST /saved-searches", search, { as: "analyst" });
  await ask(`PATCH /lead-tags/${tag.id}`, { name: "Call" });
  const [workflow] = await ask<[Workflow]>("GET /repricer/workflows");
  expect(workflow.filters.tags).toEqual(["Call", "Other"]);
  const saved = await ask("GET /saved-searches?kind=leads", undefined, { as: "analyst" });
  expect(saved).toMatchObject([{ filters: { tag: "Call", q: "" } }]);
});

test("sending leads to a sheet again updates their rows, and counts deleted leads", async () => {
  const [{ id }] = await ask<[SheetsTarget]>("GET /sheets/targets");
  const lead_ids = [(await add()).id, "gone"];
  const send = () => ask<SheetsSyncResult>(`POST /sheets/targets/${id}/sync-leads`, { lead_ids });
  expect(await send()).toMatchObject({ appended: 1, updated: 0, not_found: 1 });
  expect(await send()).toMatchObject({ appended: 0, updated: 1 });
  expect((await call("GET /sheets/targets", undefined, { in: "quiet" })).status).toBe(424);
});

test("a manually added product has no figures until the workspace analyzes it", async () => {
  const { id } = await ask<Watchlist>("POST /watchlists", { name: "New" });
  const watch = () => ask<WatchItem>(`POST /watchlists/${id}/items`, { asin });
  expect(await watch()).toMatchObject({ price: null, title: expect.any(String), figures_source: null });
  const { quick_info } = await ask<ProductAnalysis>(`POST /products/${asin}/analyze`, {});
  expect(await watch()).toMatchObject({
    price: Number(quick_info.sale_price),
    figures_source: "amazon_spapi",
  });
});

test.each(["", "/keepa"])(
  "a list under %s/watchlists shows Amazon's latest eligibility result",
  async (plane) => {
    await ask("POST /products/eligibility/check", { asins: [asin] });
    const { id } = await ask<Watchlist>(`POST ${plane}/watchlists`, { name: "New" });
    const watched = await ask<WatchItem>(`POST ${plane}/watchlists/${id}/items`, { asin });
    expect(watched.eligibility).toBe("eligible");
  },
);

test("a watched product shows the market's last price change, even if nobody checked for weeks", async () => {
  await ask("GET /keepa/watchlists");
  control.advance(14 * DAY);
  const items = (await ask<Watchlist[]>("GET /keepa/watchlists")).flatMap((it) => it.items);
  expect(items.length).toBeGreaterThan(0);
  for (const { asin, price, last_change } of items) {
    const known = workspace()
      .world.history(asin, 90)
      .filter((day) => day.price !== null);
    const before = known.findLast((day) => day.price !== price)!;
    const since = known[known.indexOf(before) + 1]!;
    expect(last_change).toEqual(price && { from_value: before.price, to_value: price, at: iso(since.at) });
  }
});

test("refuses a formula that fetches external data", async () => {
  const sheets_formulas = [{ header: "A", template: '=importxml("x")' }];
  expect((await call("PUT /settings/sourcing", { sheets_formulas })).status).toBe(422);
});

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
  expect(describedFilters(text, ["Ask supplier"])).toMatchObject({ leads, not_applied });
});
