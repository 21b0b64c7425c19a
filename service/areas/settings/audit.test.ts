import { expect, test } from "vitest";
import type { OfferWatchSettings } from "#core/api/records/alerts.ts";
import type { ListPage } from "#core/api/records/common.ts";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { SheetsTarget } from "#core/api/records/integrations.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import type { Strategy } from "#core/api/records/repricer-strategies.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import type { ShipmentList, ShipmentPlan } from "#core/api/records/shipments.ts";
import type { Lead, LeadTag, SourcingSettings, Watchlist } from "#core/api/records/sourcing.ts";
import { devToken } from "#service/identity/identity.ts";
import { recordEvent } from "#service/kernel/audit.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { PEOPLE } from "#service/kernel/samples.ts";
import { TEST_TIME, testService } from "#service/testing.ts";

const { ask, call, control, workspace } = testService();

const log = (query: string) => ask<ListPage<AuditLogEntry>>(`GET /audit-logs?${query}`);

test("sign-ins, writes and exports are recorded once; what is refused or changes nothing is not", async () => {
  devToken(control.service, PEOPLE.analyst);
  const how = { as: "analyst", headers: { "idempotency-key": "k" } } as const;
  const add = () => ask<LeadTag>("POST /lead-tags", { name: "New", color: null }, how);
  await add();
  const { id } = await add();
  await call(`DELETE /lead-tags/${id}`, undefined, { as: "viewer" });
  await ask(`DELETE /lead-tags/${id}`);
  await call(`DELETE /lead-tags/${id}`);
  await ask("POST /products/search", { q: "lamp" });
  const [lead] = (await ask<{ items: Lead[] }>("GET /leads")).items;
  const exported = await ask<string>("GET /leads/export.csv?status=approved", undefined, { as: "viewer" });
  const [sheet] = await ask<[SheetsTarget]>("GET /sheets/targets");
  await ask(`POST /sheets/targets/${sheet.id}/sync-leads`, { lead_ids: [lead!.id] });
  await ask("PUT /integrations/discord", { webhook_url: "https://discord.com/api/webhooks/1/hush" });
  expect(await ask("GET /audit-logs/export.csv")).not.toContain("hush");

  const { items } = await log(`since=${TEST_TIME}`);
  expect(items.map(({ actor, action, target }) => [actor.split("@")[0], action, target])).toEqual([
    ["owner", "audit_log.export", null],
    ["owner", "integration.connect", "Discord"],
    ["owner", "sheets_target.send", sheet.name],
    ["viewer", "lead.export", null],
    ["owner", "lead_tag.delete", "New"],
    ["analyst", "lead_tag.create", "New"],
    ["analyst", "auth.sign_in", null],
  ]);
  const rows = exported.trim().split("\r\n").length - 1;
  expect(items.slice(2, 4).map(({ details }) => details)).toEqual([{ rows: 1 }, { rows }]);
});

test("who saves a colleague's lead again isn't taken for the one who found it", async () => {
  const [lead] = (await ask<{ items: Lead[] }>("GET /leads")).items;
  await ask("POST /leads", { asin: lead!.asin }, { as: "analyst" });
  expect((await log("action=lead.create&limit=1")).items).toMatchObject([
    { target: lead!.asin, details: { existing: true } },
  ]);
});

test("the log doesn't name what somebody saves for oneself", async () => {
  const brand = { entity_type: "brand", entity_key: "Acme", label: "Acme", data: {}, workspace_id: null };
  for (const shared of [true, false]) await ask("POST /saved", { ...brand, entity_key: `${shared}`, shared });
  const { items } = await log("action=saved_item.create&limit=2");
  expect(items.map(({ target }) => target)).toEqual([null, "Acme"]);
});

test("the log doesn't name a sheet of one's own", async () => {
  const sheet = { name: "Hush", scope: "personal", mode: "create", sheet_name: "Leads" };
  const { id } = await ask<SheetsTarget>("POST /sheets/targets", sheet);
  await ask(`POST /sheets/targets/${id}/sync-leads`, {});
  await ask(`PATCH /sheets/targets/${id}`, { name: "Hush again" });
  await ask(`DELETE /sheets/targets/${id}`);
  const { items, total } = await log("action=sheets_target.");
  expect(total).toBe(4);
  expect(JSON.stringify(items)).not.toMatch(/Hush|docs\.google/);
});

test("what is typed with pauses is one event, and an old one outlasts a busy time", async () => {
  const [lead] = (await ask<{ items: Lead[] }>("GET /leads")).items;
  for (const minutes of [0, 2, 4, 12]) {
    control.advance(minutes * MINUTE);
    await ask(`PATCH /leads/${lead!.id}`, { notes: `Ask again in ${minutes}` });
  }
  const updates = await log(`action=lead.update&since=${TEST_TIME}`);
  const from = [{ notes: "Ask again in 4" }, { notes: lead!.notes }];
  expect(updates.items.map(({ details }) => details)).toEqual(
    from.map((from) => ({ fields: ["notes"], from })),
  );

  const now = control.service.clock.now();
  for (let i = 0; i < 12_000; i++)
    recordEvent({ workspace: workspace(), user: null, now }, "lead_tag.create");
  control.restart();
  expect((await log(`since=${TEST_TIME}`)).total).toBe(12_002);
});

test("what a mistake overwrites or removes stays in the log", async () => {
  const latest = async () => (await log("limit=1")).items[0]!.details;
  const [lead, other] = (await ask<{ items: Lead[] }>("GET /leads")).items as [Lead, Lead];
  const status = lead.status === "rejected" ? "approved" : "rejected";
  await ask("POST /leads/bulk", { ids: [lead.id], status });
  expect(await latest()).toMatchObject({
    changes: [{ asin: lead.asin, from: { status: lead.status }, to: { status } }],
  });
  for (const cost of ["120", "130"]) await ask(`PATCH /leads/${lead.id}`, { acquisition_cost: cost });
  expect(await latest()).toMatchObject({ from: { acquisition_cost: lead.acquisition_cost } });
  await ask("POST /leads/bulk", { ids: [other.id], delete: true });
  expect(await latest()).toMatchObject({ changes: [{ asin: other.asin, from: { notes: other.notes } }] });

  const [{ id, name, items }] = (await ask<Watchlist[]>("GET /watchlists")) as [Watchlist];
  await ask(`DELETE /watchlists/${id}`);
  expect((await log("limit=1")).items[0]).toMatchObject({
    target: name,
    details: { removed: items.map(({ asin, target_buy_cost }) => ({ asin, target_buy_cost })) },
  });

  const alert = await ask<OfferWatchSettings>("GET /competitors/settings");
  await ask("PUT /competitors/settings", { ...alert, enabled: false, price_change_pct: "50" });
  expect(await latest()).toMatchObject({ from: { enabled: true, price_change_pct: alert.price_change_pct } });

  const criteria = await ask<SourcingSettings>("GET /settings/sourcing");
  await ask("PUT /settings/sourcing", { ...criteria, min_roi_pct: "50" });
  expect(await latest()).toEqual({ from: { min_roi_pct: criteria.min_roi_pct }, to: { min_roi_pct: "50" } });
  await ask("DELETE /settings/sourcing/personal");
  expect(await latest()).toMatchObject({ from: { min_roi_pct: "50" } });

  const [format] = (await ask<SkuTemplate[]>("GET /listings/sku-templates")) as [SkuTemplate];
  const { name: called, pattern, is_default } = format;
  await ask(`PUT /listings/sku-templates/${format.id}`, { name: called, pattern: "X-{SEQ}", is_default });
  expect(await latest()).toEqual({ from: { pattern }, to: { pattern: "X-{SEQ}" } });

  const [approval] = (await ask<ApprovalRecord[]>("GET /approvals")) as [ApprovalRecord];
  await ask(`PATCH /approvals/${approval.id}`, { notes: "Slip" });
  expect(await latest()).toEqual({ from: { notes: approval.notes }, to: { notes: "Slip" } });
  await ask(`DELETE /approvals/${approval.id}`);
  expect(await latest()).toMatchObject({ removed: { notes: "Slip", checklist: approval.checklist } });

  const { plans } = await ask<ShipmentList>("GET /shipments");
  const draft = `/shipments/${plans.find(({ stage }) => stage === "draft")!.id}`;
  const { items: packed } = await ask<ShipmentPlan>(`GET ${draft}`);
  await ask(`DELETE ${draft}`);
  expect(await latest()).toMatchObject({
    removed: { items: packed.map(({ seller_sku, quantity }) => ({ seller_sku, quantity })) },
  });

  const [seller] = await ask<TrackedSeller[]>("GET /keepa/competitors");
  await ask(`PATCH /keepa/competitors/${seller!.id}`, { tags: ["slip"] });
  expect(await latest()).toEqual({ from: { tags: seller!.tags }, to: { tags: ["slip"] } });
  await ask("POST /keepa/competitors/bulk", { ids: [seller!.id], action: "remove" });
  expect(await latest()).toMatchObject({
    changes: [{ seller: seller!.seller_id, from: { notes: seller!.notes } }],
  });

  const { rows = [] } = await ask<InventoryOverview>("GET /inventory/overview");
  const { seller_sku: sku, source_price } = rows.find((row) => row.source_price)!;
  await ask("POST /inventory/restock/import", new File([`sku,source_price\n${sku},1.11`], "wrong.csv"));
  expect(await latest()).toEqual({
    imported: 1,
    refused: 0,
    changes: [{ sku, from: { source_price }, to: { source_price: "1.11" } }],
  });

  const bought = `sku,units,unit_cost,purchase_date\n${sku},7,99,2026-02-03`;
  await ask("POST /finance/cost-lots/import", new File([bought], "per-case.csv"));
  expect(await latest()).toMatchObject({
    changes: [{ sku, to: { units: 7, unit_cost: "99.00", acquired_on: "2026-02-03" } }],
  });

  const plan = await ask<ShipmentPlan>("POST /shipments", {});
  const products = rows.slice(0, 2).map((row) => ({ seller_sku: row.seller_sku, quantity: 3 }));
  const { items: bare } = await ask<ShipmentPlan>(`POST /shipments/${plan.id}/items`, products);
  const costs = async (unit_cost: string) => {
    for (const item of bare) await ask(`PATCH /shipments/${plan.id}/items/${item.id}`, { unit_cost });
  };
  await costs("70");
  await ask(`POST /shipments/${plan.id}/cost-lots`);
  await costs("7");
  expect((await log("action=shipment.update&limit=4")).items).toMatchObject(
    ["7", "70"].flatMap((unit_cost) =>
      products.toReversed().map((it) => ({ details: { sku: it.seller_sku, to: { unit_cost } } })),
    ),
  );
  await ask(`POST /shipments/${plan.id}/cost-lots/sync`);
  expect(await latest()).toMatchObject({
    changes: products.map((it) => ({
      sku: it.seller_sku,
      from: { unit_cost: "70.00" },
      to: { unit_cost: "7.00" },
    })),
  });

  const { items: repriced } = await ask<RepricerDashboard>("GET /repricer/dashboard?limit=1");
  const fix = (price: string) =>
    ask(`POST /repricer/listings/${repriced[0]!.settings_id}/manual-price`, { price });
  await fix("1.50");
  await fix("30.00");
  expect(await latest()).toMatchObject({
    changes: [{ sku: repriced[0]!.sku, from: { fixed_price: "1.50" }, to: { fixed_price: "30.00" } }],
  });

  const [strategy] = (await ask<Strategy[]>("GET /repricer/strategies")) as [Strategy];
  const { name: title, description } = strategy;
  const config = { ...strategy.config, cooldown_seconds: 77 };
  await ask(`PATCH /repricer/strategies/${strategy.id}`, { name: title, description, config });
  expect(await latest()).toMatchObject({ from: { config: strategy.config }, to: { config } });
});

test("a category matches by its beginning, an action as a whole, and both ends of a time count", async () => {
  await ask("POST /lead-tags", { name: "New", color: null });
  const leads = await log("action=lead.&limit=500");
  expect(new Set(leads.items.map(({ action }) => action))).toEqual(
    new Set(["lead.create", "lead.update", "lead.export"]),
  );
  expect((await log("action=lead")).total).toBe(0);
  expect(await log("action=lead.&offset=50&limit=2")).toEqual({
    items: leads.items.slice(50, 52),
    total: leads.items.length,
  });

  const [newer, older] = leads.items;
  const between = `action=lead.&since=${older!.created_at}&until=${newer!.created_at}`;
  expect((await log(between)).items).toEqual([newer, older]);
  expect((await ask<string>(`GET /audit-logs/export.csv?${between}`)).trim().split("\r\n")).toHaveLength(3);
});
