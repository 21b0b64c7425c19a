import { afterAll, beforeAll, expect, test } from "vitest";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import { type RunningService, startService } from "#service/server.ts";

let service: RunningService;
beforeAll(async () => {
  service = await startService({ port: 0, clock: "2026-03-01T12:00:00Z" });
});
afterAll(() => service.close());

async function search(method: "GET" | "POST", q: string, id_type = "AUTO", workspace = WORKSPACES.live.id) {
  const signIn = { method: "POST", body: JSON.stringify({ email: PEOPLE.viewer.email }) };
  const { access_token } = await (await fetch(`${service.origin}/api/v1/auth/dev-token`, signIn)).json();
  const query = method === "GET" ? `?${new URLSearchParams({ q, id_type })}` : "";
  const response = await fetch(`${service.origin}/api/v1/products/search${query}`, {
    method,
    headers: { authorization: `Bearer ${access_token}`, "x-organization-id": workspace },
    ...(method === "POST" && { body: JSON.stringify({ q, id_type }) }),
  });
  return { status: response.status, body: await response.json() };
}

test("a search is kept under its words and type", async () => {
  expect(await search("GET", "lamp")).toMatchObject({ status: 404, body: { detail: { code: "not_run" } } });
  const made = await search("POST", "lamp");
  expect(made.body.items.length).toBeGreaterThan(1);
  expect(await search("GET", "lamp")).toEqual(made);
  expect((await search("GET", "lamp", "KEYWORD")).status).toBe(404);
});

test("a text is taken for what it looks like", async () => {
  const { asin, upc, ean } = service.control.service.world.products[0]!;
  const printed = `${upc.slice(0, 1)} ${upc.slice(1, 6)}-${upc.slice(6)}`;
  for (const [text, type, normalized] of [
    [printed, "UPC", upc],
    [ean, "EAN", ean],
    [asin.toLowerCase(), "ASIN", asin],
  ] as const) {
    const { body } = await search("POST", text);
    expect(body).toMatchObject({ detected_type: type, normalized, items: [{ asin }] });
  }
  // The example of the ISBN standard.
  expect((await search("POST", "0-306-40615-2")).body).toMatchObject({
    detected_type: "ISBN",
    normalized: "9780306406157",
  });
  expect((await search("POST", "lamp", "UPC")).status).toBe(422);
});

test("without a seller account there is no catalog", async () => {
  expect((await search("POST", "lamp", "AUTO", WORKSPACES.setup.id)).status).toBe(424);
});
