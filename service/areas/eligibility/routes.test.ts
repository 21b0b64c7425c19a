/*
 * Tests eligibility from the simulated verdicts up to the routes for checks, saved lists,
 * approvals and reminders. Most tests send requests to a test service and compare the answers with
 * what the checker returns or with later requests. Where a test needs a product in a certain
 * state, it searches the generated world for one instead of naming an ASIN. The clock moves only
 * forward within a test, so the order of the steps matters.
 */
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
import { createEligibilityChecker } from "./eligibility.ts";
import { summarizeRegating } from "./regating.ts";

const { fetchBody, sendRequest, control, getWorkspace, getWorld } = testService();

const CHECK = "POST /products/eligibility/check";
const fetchInventory = async () =>
  (await fetchBody<InventoryEligibilityList>("GET /ungating/inventory")).items;
const saveList = (items: object[], options?: { in: "setup" }) =>
  fetchBody<EligibilityBatchDetail>("POST /ungating/batches", {
    body: { source: "paste", label: "List", items },
    ...options,
  });

test("the sample data has all five states, and workspaces get different results", () => {
  const getStates = (name: "live" | "quiet") =>
    getWorld().products.map(
      ({ asin }) => createEligibilityChecker(getWorkspace(name)).getStoredResult(asin).state,
    );
  // Comparing sets means that each state must occur at least once, and no other may occur.
  expect(new Set(getStates("live"))).toEqual(new Set(ELIGIBILITY_STATES));
  expect(getStates("quiet")).not.toEqual(getStates("live"));
});

test("an account can sell nearly everything in its inventory, and most other products", async () => {
  // Live results are used because products that were never checked have no stored verdict.
  const { getLiveResult } = createEligibilityChecker(getWorkspace());
  const getEligibleShare = (items: readonly { asin: string }[]) =>
    items.filter(({ asin }) => getLiveResult(asin).state === "eligible").length / items.length;
  // Of the products sold from the start, about 0.8% get no answer and 4.2% × 160/180 ≈ 3.7% have
  // become restricted by now. That leaves about 95.5%, just above the limit.
  expect(getEligibleShare(await fetchInventory())).toBeGreaterThan(0.94);
  // About 90% of brands and 95% of categories are open, which gives roughly 0.9 × 0.95 ≈ 86%
  // before silent and changed products are taken off.
  expect(getEligibleShare(getWorld().products)).toBeGreaterThan(0.8);
});

test("stores a viewer's check, and uses it again on the same day", async () => {
  const { getStoredResult, getLiveResult, getHistory } = createEligibilityChecker(getWorkspace());
  // The product needs an empty history, so that the sources below come from this test alone. It
  // must also be eligible, because an unknown result is never fresh and would be checked again.
  const { asin } = getWorld().products.find(
    ({ asin }) => getStoredResult(asin).state === "not_checked" && getLiveResult(asin).state === "eligible",
  )!;
  // The lowercase ASIN also tests that the query is converted to uppercase, which the checker
  // requires.
  const fetchStoredChecks = () =>
    fetchBody<EligibilityCheckResult>(`GET /products/eligibility?asins=${asin.toLowerCase()}`);
  const checked = await fetchBody<EligibilityCheckResult>(CHECK, { body: { asins: [asin] }, as: "viewer" });
  expect(checked.items).toMatchObject([{ state: "eligible", fresh: true }]);
  expect(await fetchStoredChecks()).toEqual(checked);
  // This request reuses the viewer's result and adds nothing to the history. The next one sets
  // `fresh` and adds "Recheck".
  await fetchBody(CHECK, { body: { asins: [asin] } });
  await fetchBody(CHECK, { body: { asins: [asin], fresh: true } });
  expect(getHistory(asin).map(({ source }) => source)).toEqual(["Recheck", "Product table"]);
  // The verdict is still stored after a day, but it belongs to an earlier calendar day.
  control.advance(DAY);
  expect((await fetchStoredChecks()).items[0]?.fresh).toBe(false);
});

test("checks a list in chunks, updates the inventory, and rejects invalid chunks", async () => {
  // 26 products are one more than a chunk may contain. The whole list is sent at once further down
  // to get a 422.
  const unchecked = (await fetchInventory()).filter(({ state }) => state === "not_checked").slice(0, 26);
  const asins = unchecked.map(({ asin }) => asin);
  // The added ASIN isn't in the world, so its verdict is "missing". The SKU looks like a
  // spreadsheet formula, and the export must put an apostrophe before it.
  const { id } = await saveList([...asins, "B0NOWHERE1"].map((asin) => ({ asin, seller_sku: "=1+1" })));
  const chunk = `POST /ungating/batches/${id}/check`;
  await fetchBody(chunk, { body: { asins: [asins[0]] } });
  const { items, batch } = await fetchBody<ChunkResult>(chunk, { body: { asins: [asins[0], "B0NOWHERE1"] } });
  // The first product was sent twice, but `checked` counts products, so the total is 2.
  expect(batch.checked).toBe(2);
  expect(items[1]).toMatchObject({ state: "unknown", reason: expect.any(String) });
  // The inventory reads the same stored checks, so a check from a list shows up there too.
  expect(await fetchInventory()).toContainEqual(expect.objectContaining(items[0]));
  expect(await fetchBody(`GET /ungating/batches/${id}/export.csv`)).toContain("B0NOWHERE1,'=1+1,,Unknown");

  expect((await sendRequest(chunk, { body: { asins } })).status).toBe(422);
  // This ASIN isn't part of the saved list.
  expect((await sendRequest(chunk, { body: { asins: ["B0STRANGER"] } })).status).toBe(422);
  expect((await sendRequest(chunk, { body: { asins: [asins[1]] }, as: "viewer" })).status).toBe(403);
  // With this setting, the next chunk still succeeds and the one after it fails.
  control.flip({ jobs: ["always", "always", "failing"] });
  expect((await sendRequest(chunk, { body: { asins: [asins[1]] } })).body).toMatchObject({
    batch: { checked: 3 },
  });
  expect((await sendRequest(chunk, { body: { asins: [asins[2]] } })).status).toBe(424);
  await fetchBody(`DELETE /ungating/batches/${id}`);
  expect((await sendRequest(`DELETE /ungating/batches/${id}`)).status).toBe(404);
});

test("the history keeps the newest hundred checks", async () => {
  const ids: string[] = [];
  // `unshift` puts the newest list first, in the order of the pages. The list created first ends
  // up at index 100 and must be gone.
  for (let n = 0; n < 101; n++) ids.unshift((await saveList([{ asin: "B0SB000001" }], { in: "setup" })).id);
  const fetchPage = (query: string) =>
    fetchBody<EligibilityBatchPage>(`GET /ungating/batches${query}`, { in: "setup" });
  const first = await fetchPage("");
  const second = await fetchPage(`?cursor=${first.next_cursor}`);
  expect([...first.items, ...second.items].map(({ id }) => id)).toEqual(ids.slice(0, 100));
  expect(second).toMatchObject({ total: 100, next_cursor: null });
});

test("an inventory item shows the state of its approval record until the record is deleted", async () => {
  const { asin } = (await fetchInventory()).find((item) => !item.approval_record_id)!;
  const fetchItem = async () => (await fetchInventory()).find((it) => it.asin === asin);
  const openRecord = () =>
    fetchBody<ApprovalWorkflowResult>("POST /ungating/approval-workflow", { body: { asin } });
  const { record_id, created } = await openRecord();
  // Opening a record again returns the existing one instead of creating a second.
  expect([created, await openRecord()]).toEqual([true, { record_id, created: false }]);
  await fetchBody(`PATCH /approvals/${record_id}`, { body: { state: "submitted" } });
  expect(await fetchItem()).toMatchObject({ approval_record_id: record_id, approval_state: "submitted" });
  await fetchBody(`DELETE /approvals/${record_id}`);
  expect(await fetchItem()).toMatchObject({ approval_record_id: null, approval_state: null });
});

test("a brand's products can be listed while its record is marked as approved", async () => {
  const { getLiveResult } = createEligibilityChecker(getWorkspace());
  // Brand and category restrictions share the state "approval_required", so only the reason shows
  // that the brand is the cause.
  const { asin, brand } = getWorld().products.find(
    ({ asin, brand }) => getLiveResult(asin).reason === `You need approval to list ${brand} products.`,
  )!;
  const { id } = await fetchBody<ApprovalRecord>("POST /approvals", {
    body: { scope: "brand", scope_value: brand.toUpperCase() },
  });
  const fetchPreviewStatus = async () =>
    (
      await fetchBody<ListingSubmission>("POST /listings/offers", {
        body: { asin, price: "9.99", mode: "validate" },
      })
    ).preview_status;
  const results: unknown[] = [];
  for (const state of ["submitted", "approved", "expired"]) {
    await fetchBody(`PATCH /approvals/${id}`, { body: { state } });
    // No `fresh` is needed although all checks happen on the same day. A stored verdict stops
    // being fresh as soon as the approvals lead to a different one.
    const { items } = await fetchBody<EligibilityCheckResult>(CHECK, { body: { asins: [asin] } });
    results.push([items[0]?.state, await fetchPreviewStatus()]);
  }
  expect(results).toEqual([
    ["approval_required", "INVALID"],
    ["eligible", "VALID"],
    ["approval_required", "INVALID"],
  ]);
});

test("a downloaded document is identical to the uploaded one, even after a restart", async () => {
  const records = await fetchBody<ApprovalRecord[]>("GET /approvals");
  expect(new Set(records.map(({ state }) => state)).size).toBe(6);
  const documents = `/approvals/${records[0]?.id}/documents`;
  const form = new FormData();
  form.set("kind", "invoice");
  // The name has a space, an umlaut and an uppercase extension, which the upload must accept.
  form.set("file", new File(["abc"], "Rechnung März.PDF"));
  const { id, ...document } = await fetchBody<ApprovalDocument>(`POST ${documents}`, { body: form });
  // The example hash from the SHA-256 standard.
  expect(document).toMatchObject({ size_bytes: 3, sha256: expect.stringMatching(/^ba7816bf8f01cfea/) });
  // After the restart, the file can't come from the memory of the running service.
  control.restart();
  expect(await (await fetchBody<Blob>(`GET ${documents}/${id}`)).text()).toBe("abc");
});

test.each([
  [["restricted", "unknown"], "Not enough checks"],
  [["eligible", "restricted"], "None observed"],
  [["eligible", "restricted", "eligible"], "Re-gated quickly"],
  [["restricted", "unknown", "eligible"], "Re-gated"],
])("summarizes checks that are 20 days apart, newest first: %j, %s", (statuses, label) => {
  // Check `n` lies 20 × `n` days before the epoch. In the third case, the change took 20 days,
  // within the default of 30. In the fourth, the unknown check is skipped, so it took 40.
  const history = statuses.map((status, n) => ({
    status,
    source: "",
    checked_at: new Date(-n * 20 * DAY).toISOString(),
  }));
  expect(summarizeRegating(history).label).toBe(label);
});

test.each(["expires_on", "remind_on"])("rejects a two-digit year in %s", async (field) => {
  // The date is well-formed, but its year is 27, as if only two digits had been typed.
  const record = { scope: "brand", scope_value: "Lumen Trail", [field]: "0027-11-30" };
  const { status, body } = await sendRequest("POST /approvals", { body: record });
  expect([status, JSON.stringify(body)]).toEqual([422, expect.stringContaining("Check the year")]);
});

test.each([
  ["on the chosen day", { remind_on: "2026-03-09", expires_on: "2026-04-20" }, 1],
  ["a week before it expires", { expires_on: "2026-03-16" }, 60],
])("sends one reminder %s, and another one after a renewal", async (_, dates, daysToRenewal) => {
  const fetchReminders = async () => {
    const { items } = await fetchBody<NotificationPage>("GET /notifications?group=alerts&limit=200");
    return items.filter(({ title }) => title.includes("Lumen Trail"));
  };
  const record = { scope: "brand", scope_value: "Lumen Trail" };
  const { id } = await fetchBody<ApprovalRecord>("POST /approvals", { body: { ...record, ...dates } });
  // The second record has the same brand but no dates, so it must not cause a reminder.
  await fetchBody("POST /approvals", { body: record });
  control.advance(7 * DAY);
  expect(await fetchReminders()).toEqual([]);
  control.advance(daysToRenewal * DAY);
  const sentReminders = await fetchReminders();
  expect(sentReminders).toMatchObject([{ category: "restrictions", link: `/ungating?record=${id}` }]);
  // In the second case, the clock is already far past this day, but the reminder still has the
  // date when it was due.
  expect(sentReminders[0]!.created_at).toMatch(/^2026-03-09/);
  // The first case keeps its old `remind_on`, so the second reminder comes from the new expiry
  // date: a week before July 20 is July 13.
  await fetchBody(`PATCH /approvals/${id}`, { body: { ...dates, expires_on: "2026-07-20" } });
  control.advance(130 * DAY);
  expect((await fetchReminders()).map((it) => it.created_at.slice(0, 10))).toEqual([
    "2026-07-13",
    "2026-03-09",
  ]);
});
