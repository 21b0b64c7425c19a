/*
 * Checks which requests leave an event in the audit log, what those events reveal, and how the log
 * is filtered and exported. Most tests act through the API and then read the log back, newest
 * event first. Sample workspaces also have made-up past events, so tests either start at
 * `TEST_TIME`, ask for the newest few, or pick an action that the samples lack.
 */
import { expect, test } from "vitest";
import type { ListPage } from "#core/api/records/common.ts";
import type { SheetsTarget } from "#core/api/records/integrations.ts";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import type { Lead, LeadTag } from "#core/api/records/sourcing.ts";
import { signInDeveloper } from "#service/identity/identity.ts";
import { recordAuditEvent } from "#service/kernel/audit.ts";
import { PEOPLE } from "#service/kernel/samples.ts";
import { findUserByEmail } from "#service/kernel/service.ts";
import { TEST_TIME, testService } from "#service/testing.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const fetchAuditLog = (query: string) => fetchBody<ListPage<AuditLogEntry>>(`GET /audit-logs?${query}`);

test("records sign-ins, changes and exports once, but nothing that was refused or had no effect", async () => {
  signInDeveloper(control.service, PEOPLE.analyst);
  // Both calls to `add` send the same idempotency key, so the second one repeats the first answer
  // and must not add a second event.
  const how = { as: "analyst", headers: { "idempotency-key": "k" } } as const;
  const add = () => fetchBody<LeadTag>("POST /lead-tags", { body: { name: "New", color: null }, ...how });
  await add();
  const { id } = await add();
  // None of these three steps may add an event except the middle one: a viewer isn't allowed to
  // delete a tag, and the last request finds it already gone.
  await sendRequest(`DELETE /lead-tags/${id}`, { as: "viewer" });
  await fetchBody(`DELETE /lead-tags/${id}`);
  await sendRequest(`DELETE /lead-tags/${id}`);
  // This is a POST that changes nothing, so it must stay out of the log.
  await fetchBody("POST /products/search", { body: { q: "lamp" } });
  const [lead] = (await fetchBody<{ items: Lead[] }>("GET /leads")).items;
  const exported = await fetchBody<string>("GET /leads/export.csv?status=approved", { as: "viewer" });
  const [sheet] = await fetchBody<[SheetsTarget]>("GET /sheets/targets");
  await fetchBody(`POST /sheets/targets/${sheet.id}/sync-leads`, { body: { lead_ids: [lead!.id] } });
  // The last part of a Discord webhook's URL is its token, so the log may name the integration but
  // must not contain `hush`.
  await fetchBody("PUT /integrations/discord", {
    body: { webhook_url: "https://discord.com/api/webhooks/1/hush" },
  });
  // This export is itself recorded, which is why it is the newest event below.
  expect(await fetchBody("GET /audit-logs/export.csv")).not.toContain("hush");

  const { items } = await fetchAuditLog(`since=${TEST_TIME}`);
  // Newest first, so this reads as the steps above in reverse.
  expect(items.map(({ actor, action, target }) => [actor.split("@")[0], action, target])).toEqual([
    ["owner", "audit_log.export", null],
    ["owner", "integration.connect", "Discord"],
    ["owner", "sheets_target.send", sheet.name],
    ["viewer", "lead.export", null],
    ["owner", "lead_tag.delete", "New"],
    ["analyst", "lead_tag.create", "New"],
    ["analyst", "auth.sign_in", null],
  ]);
  // Subtracts the header: a file of 4 lines has 3 leads. The event must report the rows of the
  // filtered export, not of the whole list.
  const rows = exported.trim().split("\r\n").length - 1;
  expect(items.slice(2, 4).map(({ details }) => details)).toEqual([{ rows: 1 }, { rows }]);
});

test("saving a colleague's lead again isn't recorded as finding it", async () => {
  const [lead] = (await fetchBody<{ items: Lead[] }>("GET /leads")).items;
  // The product is already a lead, so the event must say so with `existing`, or the analyst would
  // seem to have found it.
  await fetchBody("POST /leads", { body: { asin: lead!.asin }, as: "analyst" });
  expect((await fetchAuditLog("action=lead.create&limit=1")).items).toMatchObject([
    { target: lead!.asin, details: { existing: true } },
  ]);
});

test("doesn't name items that people save only for themselves", async () => {
  const brand = { entity_type: "brand", entity_key: "Acme", label: "Acme", data: {}, workspace_id: null };
  // The key differs between the two, "true" and "false", so the second isn't a duplicate of the
  // first. The shared one is saved first and therefore comes last in the log.
  for (const shared of [true, false])
    await fetchBody("POST /saved", { body: { ...brand, entity_key: `${shared}`, shared } });
  const { items } = await fetchAuditLog("action=saved_item.create&limit=2");
  expect(items.map(({ target }) => target)).toEqual([null, "Acme"]);
});

test("doesn't name personal sheets", async () => {
  const sheet = { name: "Hush", scope: "personal", mode: "create", sheet_name: "Leads" };
  const { id } = await fetchBody<SheetsTarget>("POST /sheets/targets", { body: sheet });
  await fetchBody(`POST /sheets/targets/${id}/sync-leads`, { body: {} });
  await fetchBody(`PATCH /sheets/targets/${id}`, { body: { name: "Hush again" } });
  await fetchBody(`DELETE /sheets/targets/${id}`);
  const { items, total } = await fetchAuditLog("action=sheets_target.");
  // One event each for creating, sending, renaming and deleting. The pattern below covers both
  // names of the sheet as well as its link.
  expect(total).toBe(4);
  expect(JSON.stringify(items)).not.toMatch(/Hush|docs\.google/);
});

test("keeps an event even if thousands follow", async () => {
  await fetchBody("POST /lead-tags", { body: { name: "New", color: null } });
  const now = control.service.clock.now();
  const user = findUserByEmail(control.service, PEOPLE.owner.email)!;
  // Records the events directly, which avoids 12,000 requests. With the tag's creation above, that
  // makes 12,001.
  for (let i = 0; i < 12_000; i++)
    recordAuditEvent({ workspace: getWorkspace(), user, now }, "lead_tag.create");
  // The count is read after a restart, so the events must also survive one.
  control.restart();
  expect((await fetchAuditLog(`since=${TEST_TIME}`)).total).toBe(12_001);
});

test("filters by category, by action and by time, including both ends of the period", async () => {
  // Its action starts with `lead_tag.`, so it must not turn up under `lead.`.
  await fetchBody("POST /lead-tags", { body: { name: "New", color: null } });
  // The limit must be large enough for all lead events, because their number serves as the
  // expected total below.
  const leads = await fetchAuditLog("action=lead.&limit=500");
  expect(new Set(leads.items.map(({ action }) => action))).toEqual(
    new Set(["lead.create", "lead.update", "lead.export"]),
  );
  // Without the final dot, an action must match exactly, and none is called just `lead`.
  expect((await fetchAuditLog("action=lead")).total).toBe(0);
  expect(await fetchAuditLog("action=lead.&offset=50&limit=2")).toEqual({
    items: leads.items.slice(50, 52),
    total: leads.items.length,
  });

  const [newer, older] = leads.items;
  // The period starts and ends exactly at the two events' times, so both are found only if both
  // ends count.
  const between = `action=lead.&since=${older!.created_at}&until=${newer!.created_at}`;
  expect((await fetchAuditLog(between)).items).toEqual([newer, older]);
  // The header and the two events.
  expect(
    (await fetchBody<string>(`GET /audit-logs/export.csv?${between}`)).trim().split("\r\n"),
  ).toHaveLength(3);
});
