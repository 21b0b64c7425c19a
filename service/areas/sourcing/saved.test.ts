import { afterAll, beforeAll, expect, test } from "vitest";
import type { SavedItem } from "#core/api/records/sourcing.ts";
import { PEOPLE } from "#service/kernel/service.ts";
import type { Role } from "#service/kernel/workspace.ts";
import { type RunningService, startService } from "#service/server.ts";

let service: RunningService;
beforeAll(async () => {
  service = await startService({ port: 0, clock: "2026-03-01T12:00:00Z" });
});
afterAll(() => service.close());

async function call(request: string, body?: unknown, as: Role = "owner") {
  const [method = "", path = ""] = request.split(" ");
  const signIn = { method: "POST", body: JSON.stringify({ email: PEOPLE[as].email }) };
  const { access_token } = await (await fetch(`${service.origin}/api/v1/auth/dev-token`, signIn)).json();
  const response = await fetch(`${service.origin}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${access_token}` },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  });
  const text = await response.text();
  return { status: response.status, body: text ? JSON.parse(text) : undefined };
}

const thing = { entity_type: "asin", entity_key: "B0TEST0001", label: "Test", data: {}, shared: false };
const find = async (as: Role): Promise<SavedItem | undefined> =>
  (await call("GET /saved?entity_type=asin", undefined, as)).body.find(
    (it: SavedItem) => it.entity_key === thing.entity_key,
  );

test("a thing saved twice in one folder is one entry with its first date", async () => {
  const first = await call("POST /saved", thing);
  service.control.advance(60_000);
  const again = await call("POST /saved", { ...thing, entity_key: "b0test0001" });
  expect([first.status, again.status]).toEqual([201, 200]);
  expect(again.body).toMatchObject({ id: first.body.id, created_at: first.body.created_at });
});

test("others see what is shared, and only its owner and admins change it", async () => {
  const { id } = (await find("owner"))!;
  expect(await find("analyst")).toBeUndefined();
  await call(`PATCH /saved/${id}`, { shared: true });
  expect(await find("analyst")).toMatchObject({ id, mine: false });
  expect((await call(`DELETE /saved/${id}`, undefined, "analyst")).status).toBe(403);
  expect((await call(`PATCH /saved/${id}`, { notes: "Good" }, "admin")).status).toBe(200);
});

test("what was in a deleted folder stays, without a folder", async () => {
  const { id } = (await find("owner"))!;
  const folder = (await call("POST /workspaces", { name: " Gifts ", description: null, shared: false })).body;
  expect(folder.name).toBe("Gifts");
  await call(`PATCH /saved/${id}`, { workspace_id: folder.id });
  expect((await call("GET /saved/workspace-counts")).body).toContainEqual({
    workspace_id: folder.id,
    items: 1,
    others_private: 0,
  });
  await call(`DELETE /workspaces/${folder.id}`);
  expect(await find("owner")).toMatchObject({ workspace_id: null });
});
