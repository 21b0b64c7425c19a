import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { DAY, SECOND } from "./kernel/clock.ts";
import { file } from "./kernel/files.ts";
import { PEOPLE, WORKSPACES } from "./kernel/service.ts";
import type { Role } from "./kernel/workspace.ts";
import { type RunningService, startService } from "./server.ts";

let service: RunningService;
beforeAll(async () => {
  service = await startService({ port: 0, clock: "2026-03-01T12:00:00Z" });
});
beforeEach(() => service.control.reset());
afterAll(() => service.close());

async function call(
  request: string,
  { as = "owner", body, headers }: { as?: Role; body?: unknown; headers?: Record<string, string> } = {},
) {
  const [method = "", path = ""] = request.split(" ");
  const signIn = { method: "POST", body: JSON.stringify({ email: PEOPLE[as].email }) };
  const { access_token } = await (await fetch(`${service.origin}/api/v1/auth/dev-token`, signIn)).json();
  const response = await fetch(`${service.origin}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${access_token}`, ...headers },
    ...(body !== undefined && { body: body instanceof FormData ? body : JSON.stringify(body) }),
  });
  const text = await response.text();
  return { status: response.status, headers: response.headers, body: text ? JSON.parse(text) : undefined };
}

const inWorkspace = (id: string) => ({ "x-organization-id": id });

test("workspaces are apart: their mode, their data, and who may enter", async () => {
  const tag = { name: "Only here", color: null };
  await call("POST /lead-tags", { body: tag, headers: inWorkspace(WORKSPACES.live.id) });
  for (const { id, mode } of Object.values(WORKSPACES)) {
    const { headers, body } = await call("GET /lead-tags", { headers: inWorkspace(id) });
    expect(headers.get("x-zanquill-data-mode")).toBe(mode);
    expect(body.some(({ name }: { name: string }) => name === tag.name)).toBe(id === WORKSPACES.live.id);
  }

  service.control.service.workspaces.get(WORKSPACES.demo.id)!.members.clear();
  expect((await call("GET /me", { headers: inWorkspace(WORKSPACES.demo.id) })).status).toBe(403);
});

test("a role may do what its rank allows", async () => {
  const body = { name: "New", color: "teal" };
  expect((await call("POST /lead-tags", { as: "viewer", body })).status).toBe(403);
  expect((await call("POST /lead-tags", { as: "analyst", body })).status).toBe(201);
});

test("a repeated idempotency key gives the first answer again, and does nothing", async () => {
  const headers = { "idempotency-key": "k1" };
  const body = { name: "Once", color: null };
  const first = await call("POST /lead-tags", { body, headers });
  const second = await call("POST /lead-tags", { body, headers });
  expect(second).toMatchObject({ status: 201, body: first.body });
  expect([first, second].map((it) => it.headers.get("x-zq-replayed"))).toEqual([null, "true"]);
  expect((await call("POST /lead-tags", { body: { ...body, name: "Other" }, headers })).status).toBe(422);
  expect((await call("POST /lead-tags", { as: "admin", body, headers })).status).toBe(409);
});

test("a write whose answer got lost was carried out, and its key finds the answer", async () => {
  service.control.fault({ path: "/lead-tags", method: "POST", status: 502, afterwards: true, times: 1 });
  const request = { body: { name: "Lost", color: null }, headers: { "idempotency-key": "k2" } };
  expect((await call("POST /lead-tags", request)).status).toBe(502);
  const again = await call("POST /lead-tags", request);
  expect([again.status, again.headers.get("x-zq-replayed")]).toEqual([201, "true"]);
});

test("a deferred job ends when its time has come, well or badly", async () => {
  const state = async (workspace: string) => {
    const headers = inWorkspace(workspace);
    const { status, body } = await call("POST /integrations/amazon_spapi/check", { headers });
    expect(status).toBe(202);
    const poll = () => call(`GET ${body.status_url.replace("/api/v1", "")}`, { headers });
    expect((await poll()).body.status).toBe("running");
    service.control.advance(3 * SECOND);
    return (await poll()).body;
  };
  expect(await state(WORKSPACES.live.id)).toMatchObject({
    status: "succeeded",
    result: { report: { ready: true } },
  });
  expect(await state(WORKSPACES.setup.id)).toMatchObject({
    status: "failed",
    result_status: 409,
    result: { detail: "Connect your Amazon seller account first." },
  });
});

test("a large file goes to the object storage first", async () => {
  const bytes = new Uint8Array(5_000_000);
  const about = { filename: "report.csv", content_type: "text/csv", size: bytes.length };
  const { body } = await call("POST /uploads/presign", { body: about });
  const form = new FormData();
  for (const [name, value] of Object.entries<string>(body.fields)) form.set(name, value);
  form.set("file", new File([bytes], "report.csv"));
  const store = () => fetch(`${service.origin}/storage/`, { method: "POST", body: form });
  expect((await store()).status).toBe(204);
  const second = await store();
  expect([second.status, await second.text()]).toEqual([
    403,
    expect.stringContaining("<Code>AccessDenied</Code>"),
  ]);
});

test("notifications arrive as the clock moves on, and paging by cursor misses none", async () => {
  const before = (await call("GET /notifications/summary")).body.all.total;
  service.control.advance(2 * DAY);
  const total = (await call("GET /notifications/summary")).body.all.total;
  expect(total).toBeGreaterThan(before);

  const seen = new Set<string>();
  let cursor: string | null = "";
  while (cursor !== null) {
    const { body } = await call(`GET /notifications?limit=25${cursor && `&cursor=${cursor}`}`);
    for (const { id } of body.items) seen.add(id);
    cursor = body.next_cursor;
  }
  expect(seen.size).toBe(total);
});

test("faults are set over the wire, for a number of requests", async () => {
  const order = (name: string, body: unknown, type = "application/json") =>
    fetch(`${service.origin}/__control/${name}`, {
      method: "POST",
      headers: { "content-type": type },
      body: JSON.stringify(body),
    });
  const fault = {
    path: "/saved-*",
    status: 429,
    headers: { "retry-after": "30" },
    body: { detail: "Slow down" },
    times: 1,
  };
  expect((await order("fault", fault, "text/plain")).status).toBe(415);
  expect((await order("fault", { path: "no slash" })).status).toBe(422);
  expect((await order("fault", fault)).status).toBe(204);
  const hit = await call("GET /saved-searches");
  expect([hit.status, hit.headers.get("retry-after"), hit.body]).toEqual([429, "30", fault.body]);
  expect((await call("GET /saved-searches")).status).toBe(200);

  await order("fault", { path: "/me", silent: true });
  const silent = fetch(`${service.origin}/api/v1/me`, { signal: AbortSignal.timeout(100) });
  await expect(silent).rejects.toThrow("timeout");
});

test("a file keeps its name", () => {
  expect(file('Café "1".csv', "", "text/csv").headers.get("content-disposition")).toBe(
    `attachment; filename="Caf_ _1_.csv"; filename*=UTF-8''Caf%C3%A9%20%221%22.csv`,
  );
});
