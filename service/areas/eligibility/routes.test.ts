import { expect, test } from "vitest";
import type {
  ApprovalDocument,
  ApprovalRecord,
  ApprovalWorkflowResult,
  ChunkResult,
  EligibilityBatchDetail,
  EligibilityBatchPage,
  EligibilityCheckResult,
  InventoryEligibilityList,
} from "#core/api/records/eligibility.ts";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import type { NotificationPage } from "#core/api/records/notifications.ts";
import { ELIGIBILITY_STATES } from "#features/eligibility/vocabulary.ts";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { eligibilityOf } from "./eligibility.ts";
import { regatingOf } from "./regating.ts";

const { ask, call, control, workspace, world } = testService();

const CHECK = "POST /products/eligibility/check";
const inventory = async () => (await ask<InventoryEligibilityList>("GET /ungating/inventory")).items;
const saveList = (items: object[], how?: { in: "setup" }) =>
  ask<EligibilityBatchDetail>("POST /ungating/batches", { source: "paste", label: "List", items }, how);

test("the sample data has all five states, and workspaces get different results", () => {
  const states = (name: "live" | "quiet") =>
    world().products.map(({ asin }) => eligibilityOf(workspace(name)).stored(asin).state);
  expect(new Set(states("live"))).toEqual(new Set(ELIGIBILITY_STATES));
  expect(states("quiet")).not.toEqual(states("live"));
});

test("an account can sell nearly everything in its inventory, and most other products", async () => {
  const { atAmazon } = eligibilityOf(workspace());
  const openShare = (items: readonly { asin: string }[]) =>
    items.filter(({ asin }) => atAmazon(asin).state === "eligible").length / items.length;
  expect(openShare(await inventory())).toBeGreaterThan(0.94);
  expect(openShare(world().products)).toBeGreaterThan(0.8);
});

test("stores a viewer's check, and uses it again on the same day", async () => {
  const { stored, atAmazon, history } = eligibilityOf(workspace());
  const { asin } = world().products.find(
    ({ asin }) => stored(asin).state === "not_checked" && atAmazon(asin).state === "eligible",
  )!;
  const read = () => ask<EligibilityCheckResult>(`GET /products/eligibility?asins=${asin.toLowerCase()}`);
  const checked = await ask<EligibilityCheckResult>(CHECK, { asins: [asin] }, { as: "viewer" });
  expect(checked.items).toMatchObject([{ state: "eligible", fresh: true }]);
  expect(await read()).toEqual(checked);
  await ask(CHECK, { asins: [asin] });
  await ask(CHECK, { asins: [asin], fresh: true });
  expect(history(asin).map(({ source }) => source)).toEqual(["Recheck", "Product table"]);
  control.advance(DAY);
  expect((await read()).items[0]?.fresh).toBe(false);
});

test("checks a list in chunks, updates the inventory, and rejects invalid chunks", async () => {
  const unchecked = (await inventory()).filter(({ state }) => state === "not_checked").slice(0, 26);
  const asins = unchecked.map(({ asin }) => asin);
  const { id } = await saveList([...asins, "B0NOWHERE1"].map((asin) => ({ asin, seller_sku: "=1+1" })));
  const chunk = `POST /ungating/batches/${id}/check`;
  await ask(chunk, { asins: [asins[0]] });
  const { items, batch } = await ask<ChunkResult>(chunk, { asins: [asins[0], "B0NOWHERE1"] });
  expect(batch.checked).toBe(2);
  expect(items[1]).toMatchObject({ state: "unknown", reason: expect.any(String) });
  expect(await inventory()).toContainEqual(expect.objectContaining(items[0]));
  expect(await ask(`GET /ungating/batches/${id}/export.csv`)).toContain("B0NOWHERE1,'=1+1,,Unknown");

  expect((await call(chunk, { asins })).status).toBe(422);
  expect((await call(chunk, { asins: ["B0STRANGER"] })).status).toBe(422);
  expect((await call(chunk, { asins: [asins[1]] }, { as: "viewer" })).status).toBe(403);
  control.flip({ jobs: ["always", "always", "failing"] });
  expect((await call(chunk, { asins: [asins[1]] })).body).toMatchObject({ batch: { checked: 3 } });
  expect((await call(chunk, { asins: [asins[2]] })).status).toBe(424);
  await ask(`DELETE /ungating/batches/${id}`);
  expect((await call(`DELETE /ungating/batches/${id}`)).status).toBe(404);
});

test("the history keeps the newest hundred checks", async () => {
  const ids: string[] = [];
  for (let n = 0; n < 101; n++) ids.unshift((await saveList([{ asin: "B0SB000001" }], { in: "setup" })).id);
  const read = (query: string) =>
    ask<EligibilityBatchPage>(`GET /ungating/batches${query}`, undefined, { in: "setup" });
  const first = await read("");
  const second = await read(`?cursor=${first.next_cursor}`);
  expect([...first.items, ...second.items].map(({ id }) => id)).toEqual(ids.slice(0, 100));
  expect(second).toMatchObject({ total: 100, next_cursor: null });
});

test("an inventory item shows the state of its approval record until the record is deleted", async () => {
  const { asin } = (await inventory()).find((item) => !item.approval_record_id)!;
  const item = async () => (await inventory()).find((it) => it.asin === asin);
  const open = () => ask<ApprovalWorkflowResult>("POST /ungating/approval-workflow", { asin });
  const { record_id, created } = await open();
  expect([created, await open()]).toEqual([true, { record_id, created: false }]);
  await ask(`PATCH /approvals/${record_id}`, { state: "submitted" });
  expect(await item()).toMatchObject({ approval_record_id: record_id, approval_state: "submitted" });
  await ask(`DELETE /approvals/${record_id}`);
  expect(await item()).toMatchObject({ approval_record_id: null, approval_state: null });
});

test("a brand's products can be listed while its record is marked as approved", async () => {
  const { atAmazon } = eligibilityOf(workspace());
  const { asin, brand } = world().products.find(
    ({ asin, brand }) => atAmazon(asin).reason === `You need approval to list ${brand} products.`,
  )!;
  const { id } = await ask<ApprovalRecord>("POST /approvals", {
    scope: "brand",
    scope_value: brand.toUpperCase(),
  });
  const offer = async () =>
    (await ask<ListingSubmission>("POST /listings/offers", { asin, price: "9.99", mode: "validate" }))
      .preview_status;
  const answers: unknown[] = [];
  for (const state of ["submitted", "approved", "expired"]) {
    await ask(`PATCH /approvals/${id}`, { state });
    const { items } = await ask<EligibilityCheckResult>(CHECK, { asins: [asin] });
    answers.push([items[0]?.state, await offer()]);
  }
  expect(answers).toEqual([
    ["approval_required", "INVALID"],
    ["eligible", "VALID"],
    ["approval_required", "INVALID"],
  ]);
});

test("a downloaded document is identical to the uploaded one, even after a restart", async () => {
  const records = await ask<ApprovalRecord[]>("GET /approvals");
  expect(new Set(records.map(({ state }) => state)).size).toBe(6);
  const documents = `/approvals/${records[0]?.id}/documents`;
  const form = new FormData();
  form.set("kind", "invoice");
  form.set("file", new File(["abc"], "Rechnung März.PDF"));
  const { id, ...document } = await ask<ApprovalDocument>(`POST ${documents}`, form);
  // The example hash from the SHA-256 standard.
  expect(document).toMatchObject({ size_bytes: 3, sha256: expect.stringMatching(/^ba7816bf8f01cfea/) });
  control.restart();
  expect(await (await ask<Blob>(`GET ${documents}/${id}`)).text()).toBe("abc");
});

test.each([
  [["restricted", "unknown"], "Not enough checks"],
  [["eligible", "restricted"], "None observed"],
  [["eligible", "restricted", "eligible"], "Re-gated quickly"],
  [["restricted", "unknown", "eligible"], "Re-gated"],
])("summarizes checks that are 20 days apart, newest first: %j, %s", (statuses, label) => {
  const history = statuses.map((status, n) => ({
    status,
    source: "",
    checked_at: new Date(-n * 20 * DAY).toISOString(),
  }));
  expect(regatingOf(history).label).toBe(label);
});

test.each(["expires_on", "remind_on"])("rejects a two-digit year in %s", async (field) => {
  const record = { scope: "brand", scope_value: "Lumen Trail", [field]: "0027-11-30" };
  const { status, body } = await call("POST /approvals", record);
  expect([status, JSON.stringify(body)]).toEqual([422, expect.stringContaining("Check the year")]);
});

test.each([
  ["on the chosen day", { remind_on: "2026-03-09", expires_on: "2026-04-20" }, 1],
  ["a week before it expires", { expires_on: "2026-03-16" }, 60],
])("sends one reminder %s, and another one after a renewal", async (_, dates, daysToRenewal) => {
  const reminders = async () => {
    const { items } = await ask<NotificationPage>("GET /notifications?group=alerts&limit=200");
    return items.filter(({ title }) => title.includes("Lumen Trail"));
  };
  const record = { scope: "brand", scope_value: "Lumen Trail" };
  const { id } = await ask<ApprovalRecord>("POST /approvals", { ...record, ...dates });
  await ask("POST /approvals", record);
  control.advance(7 * DAY);
  expect(await reminders()).toEqual([]);
  control.advance(daysToRenewal * DAY);
  const told = await reminders();
  expect(told).toMatchObject([{ category: "restrictions", link: `/ungating?record=${id}` }]);
  expect(told[0]!.created_at).toMatch(/^2026-03-09/);
  await ask(`PATCH /approvals/${id}`, { ...dates, expires_on: "2026-07-20" });
  control.advance(130 * DAY);
  expect((await reminders()).map((it) => it.created_at.slice(0, 10))).toEqual(["2026-07-13", "2026-03-09"]);
});
