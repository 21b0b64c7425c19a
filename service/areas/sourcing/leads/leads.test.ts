import { expect, test } from "vitest";
import type { SheetsSyncResult, SheetsTarget } from "#core/api/records/integrations.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type {
  Lead,
  LeadCreated,
  LeadListPage,
  LeadTag,
  SourcingSettings,
  WatchItem,
  Watchlist,
} from "#core/api/records/sourcing.ts";
import { testService } from "#service/testing.ts";
import { describedFilters } from "./described.ts";

const { ask, call, workspace } = testService();
const asin = "B0SB000001";
const add = (more = {}) => ask<LeadCreated>("POST /leads", { asin, acquisition_cost: "6.5", ...more });
const list = (query = "") => ask<LeadListPage>(`GET /leads?limit=500&${query}`);

test("a lead has the figures of the product's page, and new criteria with its next analysis", async () => {
  const lead = await add();
  const { quick_info: page } = await ask<ProductAnalysis>(`POST /products/${asin}/analyze`, { cost: "6.5" });
  expect(lead).toMatchObject({
    acquisition_cost: "6.50",
    sale_price: page.sale_price,
    profit: page.profit,
    roi_pct: page.roi_pct,
    max_cost: page.max_cost,
  });
  expect(await add({ acquisition_cost: "1" })).toMatchObject({
    id: lead.id,
    existing: true,
    profit: lead.profit,
  });

  const settings = await ask<SourcingSettings>("GET /settings/sourcing");
  await ask("PUT /settings/sourcing", { ...settings, prep_cost: Number(settings.prep_cost) + 1 });
  const cheaper = await ask<Lead>(`PATCH /leads/${lead.id}/fields`, { acquisition_cost: "4.50" });
  expect(Number(cheaper.profit)).toBeCloseTo(Number(lead.profit) + 2);
  expect(cheaper.updated_at! > lead.updated_at!).toBe(true);
  const again = await ask<Lead>(`PATCH /leads/${lead.id}?reanalyze=true`, {});
  expect(Number(again.profit)).toBeCloseTo(Number(lead.profit) + 1);
});

test.each([
  ["/leads", "manual", false],
  ["/keepa/leads", "keepa_research", true],
])("a new price clears the figures at %s", async (path, source, staysStale) => {
  const { id } = await ask<Lead>(`POST ${path}`, { asin, source, acquisition_cost: "5" });
  expect(await ask(`PATCH ${path}/${id}/fields`, { sale_price: "99" })).toMatchObject({
    profit: null,
    max_cost: null,
    figures_stale: true,
  });
  expect(await ask(`PATCH ${path}/${id}?reanalyze=true`, {})).toMatchObject({
    sale_price: "99.00",
    figures_stale: staysStale,
  });
});

test("the file has no three decimals, which a German spreadsheet takes for thousands", async () => {
  const file = await ask<string>("GET /leads/export.csv");
  expect(file).toMatch(/,\d+\.\d\d,/);
  expect(file).not.toMatch(/,-?\d+\.\d{3},/);
});

test("counts and the average cover all matches; the stages ignore their own filter", async () => {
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

test("rows of a Keepa list become leads once", async () => {
  const rows = [{ asin }, { asin }, { asin: "B0NOTHERE0" }];
  expect(await ask("POST /keepa/leads", { rows, tag: "storefront" })).toMatchObject({
    added: 1,
    skipped: 1,
    rejected: [{}],
  });
  expect((await ask<LeadListPage>("GET /keepa/leads?tag=STOREFRONT")).items).toMatchObject([{ asin }]);
});

test("a renamed tag changes on both planes, and a deleted one stays as a name", async () => {
  await ask("POST /keepa/leads", { asin, tags: ["ask SUPPLIER"] });
  const usage = async (prefix: string) => (await ask<LeadTag[]>(`GET ${prefix}/lead-tags`))[1]!;
  const before = [await usage(""), await usage("/keepa")];
  expect(before.every((tag) => tag.usage! > 0)).toBe(true);
  await ask(`PATCH /lead-tags/${before[0]!.id}`, { name: "Call" });
  expect([await usage(""), await usage("/keepa")]).toEqual(before.map((tag) => ({ ...tag, name: "Call" })));
  await ask(`DELETE /lead-tags/${before[0]!.id}`);
  expect((await list("tag=Call")).total).toBe(before[0]!.usage);
});

test("a second send updates the rows, and counts leads that are gone", async () => {
  const [{ id }] = await ask<[SheetsTarget]>("GET /sheets/targets");
  const lead_ids = [(await add()).id, "gone"];
  const send = () => ask<SheetsSyncResult>(`POST /sheets/targets/${id}/sync-leads`, { lead_ids });
  expect(await send()).toMatchObject({ appended: 1, updated: 0, not_found: 1 });
  expect(await send()).toMatchObject({ appended: 0, updated: 1 });
  expect((await call("GET /sheets/targets", undefined, { in: "quiet" })).status).toBe(424);
});

test("a shared sheet whose adder has left is an admin's to change", async () => {
  const [{ id }] = await ask<[SheetsTarget]>("GET /sheets/targets");
  const narrow = async (as: "admin" | "analyst") =>
    (await call(`PATCH /sheets/targets/${id}`, { scope: "personal" }, { as })).status;
  expect(await narrow("admin")).toBe(403);
  const { members } = workspace();
  for (const [member, role] of members) if (role === "owner") members.delete(member);
  expect([await narrow("analyst"), await narrow("admin")]).toEqual([403, 200]);
  expect(await ask("GET /sheets/targets", undefined, { as: "admin" })).toMatchObject([{ id, mine: true }]);
});

test("a typed-in product has figures only once the workspace has analysed it", async () => {
  const { id } = await ask<Watchlist>("POST /watchlists", { name: "New" });
  const watch = () => ask<WatchItem>(`POST /watchlists/${id}/items`, { asin });
  expect(await watch()).toMatchObject({ price: null, title: null, figures_source: null });
  const { quick_info } = await ask<ProductAnalysis>(`POST /products/${asin}/analyze`, {});
  expect(await watch()).toMatchObject({
    price: Number(quick_info.sale_price),
    figures_source: "amazon_spapi",
  });
});

test("a formula that fetches is refused", async () => {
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
])("describes %s", (text, leads, not_applied) => {
  expect(describedFilters(text, ["Ask supplier"])).toMatchObject({ leads, not_applied });
});
