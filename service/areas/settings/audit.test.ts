import { expect, test } from "vitest";
import type { ListPage } from "#core/api/records/common.ts";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import type { Lead, LeadTag } from "#core/api/records/sourcing.ts";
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
  await ask("PUT /integrations/discord", { webhook_url: "https://discord.com/api/webhooks/1/hush" });
  expect(await ask("GET /audit-logs/export.csv")).not.toContain("hush");

  const { items } = await log(`since=${TEST_TIME}`);
  expect(items.map(({ actor, action, target }) => [actor.split("@")[0], action, target])).toEqual([
    ["owner", "audit_log.export", null],
    ["owner", "integration.connect", "Discord"],
    ["owner", "lead_tag.delete", "New"],
    ["analyst", "lead_tag.create", "New"],
    ["analyst", "auth.sign_in", null],
  ]);
});

test("what is typed with pauses is one event, and an old one outlasts a busy time", async () => {
  const [lead] = (await ask<{ items: Lead[] }>("GET /leads")).items;
  for (const minutes of [0, 2, 4, 12]) {
    control.advance(minutes * MINUTE);
    await ask(`PATCH /leads/${lead!.id}`, { notes: `Ask again in ${minutes}` });
  }
  const updates = await log(`action=lead.update&since=${TEST_TIME}`);
  expect(updates.items.map(({ details }) => details)).toEqual(Array(2).fill({ fields: ["notes"] }));

  const now = control.service.clock.now();
  for (let i = 0; i < 12_000; i++)
    recordEvent({ workspace: workspace(), user: null, now }, "lead_tag.create");
  control.restart();
  expect((await log(`since=${TEST_TIME}`)).total).toBe(12_002);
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
