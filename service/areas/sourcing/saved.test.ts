/*
 * Tests Saved Research and saved searches through requests to a test service: repeated saves,
 * sharing and permissions, deleted folders and replaced searches.
 */
import { expect, test } from "vitest";
import type { SavedFolder, SavedItem, SavedSearch } from "#core/api/records/sourcing.ts";
import type { Person } from "#service/kernel/samples.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, sendRequest, control } = testService();

const item = { entity_type: "asin", entity_key: "B0TEST0001", label: "Test", data: {}, shared: false };
/**
 * Looks the item up in the list that this person gets, so undefined means that they can't see it.
 */
const findItem = async (as: Person) =>
  (await fetchBody<SavedItem[]>("GET /saved?entity_type=asin", { as })).find(
    (it) => it.entity_key === item.entity_key,
  );

test("saving an item twice in one folder keeps one entry with the original date", async () => {
  const first = await sendRequest<SavedItem>("POST /saved", { body: item });
  // Moves the clock so that a rewritten date would differ from the first one.
  control.advance(60_000);
  // The lowercase key must match too, because ASINs are compared without regard to case.
  const again = await sendRequest("POST /saved", { body: { ...item, entity_key: "b0test0001" } });
  expect([first.status, again.status]).toEqual([201, 200]);
  expect(again.body).toMatchObject({ id: first.body.id, created_at: first.body.created_at });
});

test("colleagues see shared items, but only the owner and admins can change them", async () => {
  const { id } = await fetchBody<SavedItem>("POST /saved", { body: item });
  expect(await findItem("analyst")).toBeUndefined();
  await sendRequest(`PATCH /saved/${id}`, { body: { shared: true } });
  expect(await findItem("analyst")).toMatchObject({ id, mine: false });
  // The analyst can see the item by now, so the refusal is about permission.
  expect((await sendRequest(`DELETE /saved/${id}`, { as: "analyst" })).status).toBe(403);
  expect((await sendRequest(`PATCH /saved/${id}`, { body: { notes: "Good" }, as: "admin" })).status).toBe(
    200,
  );
});

test("deleting a folder keeps its items, without a folder", async () => {
  const { id } = await fetchBody<SavedItem>("POST /saved", { body: item });
  const folder = (
    await sendRequest<SavedFolder>("POST /workspaces", {
      body: { name: " Gifts ", description: null, shared: false },
    })
  ).body;
  expect(folder.name).toBe("Gifts");
  await sendRequest(`PATCH /saved/${id}`, { body: { workspace_id: folder.id } });
  expect((await sendRequest("GET /saved/workspace-counts")).body).toContainEqual({
    workspace_id: folder.id,
    items: 1,
    others_private: 0,
  });
  await sendRequest(`DELETE /workspaces/${folder.id}`);
  // The item must still be there, with its folder cleared.
  expect(await findItem("owner")).toMatchObject({ workspace_id: null });
});

test("saving a search under an existing name replaces its filters and keeps its id", async () => {
  const save = (kind: string, filters: object) =>
    fetchBody<SavedSearch>("POST /saved-searches", { body: { kind, name: "Mine", filters } });
  // Both searches are called "Mine", but their kinds differ, so the second must not replace the
  // first.
  const [first, other] = [await save("leads", { q: "a" }), await save("sellers", {})];
  await save("leads", { q: "b" });
  // Comparing the whole list also checks that the replaced search keeps its place.
  expect(await fetchBody("GET /saved-searches")).toEqual([{ ...first, filters: { q: "b" } }, other]);
});
