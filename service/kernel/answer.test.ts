/*
 * Tests the rules that apply across routes: separate workspaces, roles, workspace requirements,
 * replayed writes, restarts and unknown fields. Most tests send requests through the test service,
 * choosing the person with "as" and the workspace with "in"; two call the kernel functions
 * directly. Restarts and faults are triggered through the control object.
 */
import { expect, test } from "vitest";
import type { LeadTag } from "#core/api/records/sourcing.ts";
import { testService } from "../testing.ts";
import { assertRequirements } from "./access.ts";
import { runOnce } from "./replay.ts";
import { PEOPLE, WORKSPACES } from "./samples.ts";
import { findUserByEmail } from "./service.ts";
import type { SampleName } from "./workspace.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const TAG = { name: "New", color: null };
const withKey = { headers: { "idempotency-key": "k1" } };

test("keeps workspaces separate: their mode, data and members", async () => {
  // Names no workspace, so the tag goes to "live", the only one where the loop expects to find it.
  await fetchBody("POST /lead-tags", { body: TAG });
  for (const name of Object.keys(WORKSPACES) as SampleName[]) {
    const { headers, body } = await sendRequest<LeadTag[]>("GET /lead-tags", { in: name });
    expect(headers.get("x-zanquill-data-mode")).toBe(WORKSPACES[name].mode);
    expect(body.some((tag) => tag.name === TAG.name)).toBe(name === "live");
  }
  expect((await sendRequest("GET /me", { as: "admin", in: "europe" })).status).toBe(403);
});

// Each row names a role that is too low and the lowest one that suffices. Testing both sides
// catches a minimum that is set too high as well as one set too low.
test.each([
  ["POST /lead-tags", TAG, "viewer", "analyst"],
  ["GET /audit-logs", undefined, "analyst", "admin"],
  ["PUT /settings/sourcing?scope=workspace", {}, "analyst", "admin"],
] as const)("%s is refused if the member's role is too low", async (request, body, below, least) => {
  expect((await sendRequest(request, { body, as: below })).status).toBe(403);
  expect((await sendRequest(request, { body, as: least })).status).toBeLessThan(300);
});

test.each([
  ["setup", "amazon", 424, { capability: "amazon_seller_account" }],
  ["quiet", "keepa", 424, { code: "keepa_unavailable" }],
  ["demo", "real", 403, { code: "demo_workspace" }],
] as const)("refuses the workspace “%s” if a route needs “%s”", (name, requirement, status, detail) => {
  // Any text passes as the reason, so its wording can change without breaking the test.
  const refusal = { status, detail: expect.objectContaining({ ...detail, reason: expect.any(String) }) };
  expect(() => assertRequirements(getWorkspace(name), requirement)).toThrow(expect.objectContaining(refusal));
  // "live" meets all three requirements. A throw here would fail the test.
  assertRequirements(getWorkspace("live"), requirement);
});

test("a repeated idempotency key returns the first response and changes nothing, even after a restart", async () => {
  // Both requests start together, so the second can arrive before the first has finished. It must
  // still get the replayed response.
  const [first, second] = await Promise.all(
    [1, 2].map(() => sendRequest("POST /lead-tags", { body: TAG, ...withKey })),
  );
  control.restart();
  const responses = [first!, second!, await sendRequest("POST /lead-tags", { body: TAG, ...withKey })];
  expect(responses).toMatchObject(Array(3).fill({ status: 201, body: first!.body }));
  // No header on the first response means that it came from the write itself.
  expect(responses.map((it) => it.headers.get("x-zq-replayed"))).toEqual([null, "true", "true"]);
  expect((await sendRequest("POST /lead-tags", { body: { ...TAG, name: "Other" }, ...withKey })).status).toBe(
    422,
  );
  expect((await sendRequest("POST /lead-tags", { body: TAG, ...withKey, as: "admin" })).status).toBe(409);
});

test("returns the response of a write if it got lost the first time", async () => {
  // The fault replaces the response after the write has run, and only once. The retry therefore
  // finds a stored 201 to replay.
  control.fault({ path: "/lead-tags", method: "POST", status: 502, afterwards: true, times: 1 });
  expect((await sendRequest("POST /lead-tags", { body: TAG, ...withKey })).status).toBe(502);
  const again = await sendRequest("POST /lead-tags", { body: TAG, ...withKey });
  expect([again.status, again.headers.get("x-zq-replayed")]).toEqual([201, "true"]);
});

test("keeps a response through a night of other saves by the same person and a colleague", async () => {
  const [own, colleague] = [PEOPLE.owner, PEOPLE.analyst].map(({ email }) => ({
    workspace: getWorkspace("live"),
    user: findUserByEmail(control.service, email)!,
  }));
  // 600 rows make each stored response about 20 kB, so the test also covers limits on size, not
  // just on count.
  const plan = Array.from({ length: 600 }, (_, i) => ({ seller_sku: `SKU-${i}`, units: (i * 7) % 13 }));
  const save = (member = own!, key = "evening") =>
    runOnce(member, key, key, async () => Response.json({ key, plan }));
  const first = await (await save()).text();
  // Puts 250 other saves between the two: 200 by the colleague and 50 by the same person, one at
  // every fourth step.
  for (let i = 0; i < 200; i++) {
    await save(colleague, `theirs ${i}`);
    if (i % 4 === 0) await save(own, `mine ${i}`);
  }
  const again = await save();
  expect([again.headers.get("x-zq-replayed"), await again.text()]).toEqual(["true", first]);
});

test("keeps changes to people and workspaces after a restart", async () => {
  await fetchBody("PATCH /me/profile", { body: { display_name: "Jo" }, as: "nameless" });
  // Revoking the connection puts the shared workspace back into "setup", so the one request after
  // the restart shows both the person's change and the workspace's.
  await fetchBody("POST /integrations/amazon_spapi/revoke");
  control.restart();
  expect(await fetchBody("GET /me", { as: "nameless" })).toMatchObject({
    display_name: "Jo",
    data_mode: "setup",
  });
});

test("refuses a change with an unknown field instead of silently dropping the field", async () => {
  const tag = await fetchBody<LeadTag>("POST /lead-tags", { body: TAG });
  // Sends a valid new name along with the unknown field. The last check finds the old tag, so the
  // valid part wasn't saved either.
  const { status, body } = await sendRequest(`PATCH /lead-tags/${tag.id}`, {
    body: { name: "Other", note: "New here" },
  });
  expect([status, body]).toMatchObject([422, { detail: [{ loc: ["body", "note"] }] }]);
  expect(await fetchBody("GET /lead-tags")).toContainEqual(expect.objectContaining(tag));
});
