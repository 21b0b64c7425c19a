/*
 * Exercises membership through the service's routes: inviting, joining, changing roles, removal
 * and the limits on each. The helpers invite one sample address and sign in as that person, and
 * the order matters, because signing in is what accepts an open invitation. Tests that need an
 * invitation to lapse or a daily limit to reset move the service's clock instead of waiting.
 */
import { expect, test } from "vitest";
import type { MeRecord } from "#core/api/records/account.ts";
import type { ListPage } from "#core/api/records/common.ts";
import type { SheetsTarget } from "#core/api/records/integrations.ts";
import type { AuditLogEntry, WorkspaceInvitation } from "#core/api/records/settings.ts";
import { signInDeveloper } from "#service/identity/identity.ts";
import { DAY } from "#service/kernel/clock.ts";
import { PEOPLE, type Person, WORKSPACES } from "#service/kernel/samples.ts";
import { findUserByEmail } from "#service/kernel/service.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, sendRequest, control } = testService();

/**
 * The capital letter is deliberate input: invitations store the address in lower case, and the
 * person must still be matched when they sign in.
 */
const NEW_EMAIL = "Kim@example.com";
const invite = (role: string, email = NEW_EMAIL) =>
  sendRequest<WorkspaceInvitation>("POST /organization/invitations", { body: { email, role } });
/**
 * Each call signs in again, so a test that calls it after `invite` also accepts the invitation.
 */
const createAuthHeaders = () => ({
  authorization: `Bearer ${signInDeveloper(control.service, { email: NEW_EMAIL }).access_token}`,
});
const getUserId = (email: string) => findUserByEmail(control.service, email)!.id;

test("a colleague joins with the invited role, can do only what it allows, and loses access immediately when removed", async () => {
  await invite("viewer");
  // The same token is kept for the whole test, which shows that role changes and removal take
  // effect without a new sign-in.
  const how = { headers: createAuthHeaders() };
  expect(await fetchBody<MeRecord>("GET /me", how)).toMatchObject({
    role: "viewer",
    organizations: [{ id: WORKSPACES.live.id }],
  });
  const addTag = async () =>
    (await sendRequest("POST /lead-tags", { body: { name: "Kim's", color: null }, ...how })).status;
  // A viewer may not add tags. The same request succeeds below once the role is analyst.
  expect(await addTag()).toBe(403);
  await fetchBody(`PATCH /organization/members/${getUserId(NEW_EMAIL)}`, { body: { role: "analyst" } });
  expect(await addTag()).toBe(201);
  await fetchBody(`DELETE /organization/members/${getUserId(NEW_EMAIL)}`);
  expect((await sendRequest("GET /me", how)).status).toBe(403);

  // The log lists the newest entry first, hence the `reverse`. The refused tag request is not
  // among the six entries, so only the successful one was recorded.
  const { items } = await fetchBody<ListPage<AuditLogEntry>>("GET /audit-logs?limit=6");
  expect(items.map(({ action }) => action).reverse()).toEqual([
    "invitation.create",
    "invitation.accept",
    "auth.sign_in",
    "member.update",
    "lead_tag.create",
    "member.remove",
  ]);
});

// Each row prepares a case in which no usable invitation is left by the time the person signs in.
// The second row goes one millisecond past fourteen days.
test.each<[string, () => unknown]>([
  ["never invited", () => {}],
  ["invited too long ago", () => invite("viewer").then(() => control.advance(14 * DAY + 1))],
  [
    "whose invitation was revoked",
    () => invite("viewer").then(({ body }) => fetchBody(`DELETE /organization/invitations/${body.id}`)),
  ],
])("someone %s only gets their own workspace", async (_, before) => {
  await before();
  const me = await fetchBody<MeRecord>("GET /me", {
    headers: { ...createAuthHeaders(), "x-organization-id": "" },
  });
  expect(me.organizations.map(({ name }) => name)).toEqual(["My workspace"]);
});

test("an invited user stays in the workspace where they last worked until they lose access to it", async () => {
  const startsIn = async () => {
    const how = { headers: { ...createAuthHeaders(), "x-organization-id": "" } };
    return (await fetchBody<MeRecord>("GET /me", how)).organization_name;
  };
  expect(await startsIn()).toBe("My workspace");
  await invite("admin");
  // Accepting an invitation doesn't move the person. Only the request to the shared workspace on
  // the next line makes it the place where they start.
  expect(await startsIn()).toBe("My workspace");
  await fetchBody("GET /me", { headers: createAuthHeaders() });
  expect(await startsIn()).toBe(WORKSPACES.live.name);
  await fetchBody(`DELETE /organization/members/${getUserId(NEW_EMAIL)}`);
  expect(await startsIn()).toBe("My workspace");
});

test("a sheet accepts no more leads after the person who added it has left", async () => {
  const sheet = { name: "Buying", scope: "workspace", mode: "create", sheet_name: "Leads" };
  const { id } = await fetchBody<SheetsTarget>("POST /sheets/targets", { body: sheet, as: "analyst" });
  const send = async () => (await sendRequest(`POST /sheets/targets/${id}/sync-leads`, { body: {} })).status;
  // Sending works first, so the 409 after the removal can only come from the analyst's departure.
  expect(await send()).toBe(200);
  await fetchBody(`DELETE /organization/members/${getUserId(PEOPLE.analyst.email)}`);
  expect(await send()).toBe(409);
});

// The columns are who acts, whose role changes, the new role and the expected status. The first
// row is a person changing their own role. An admin is refused both when the colleague is an owner
// and when the new role is admin, since the present and the new role are checked separately.
test.each<[Person, Person, string, number]>([
  ["owner", "owner", "viewer", 403],
  ["owner", "admin", "owner", 200],
  ["admin", "owner", "viewer", 403],
  ["admin", "analyst", "admin", 403],
  ["admin", "analyst", "viewer", 200],
  ["analyst", "viewer", "analyst", 403],
])("when the %s changes the %s's role to %s, the status is %i", async (as, who, role, status) => {
  const path = `/organization/members/${getUserId(PEOPLE[who].email)}`;
  expect((await sendRequest(`PATCH ${path}`, { body: { role }, as })).status).toBe(status);
});

test("refuses to invite members, to invite above an admin's rights, and to send more than 20 invitations a day", async () => {
  expect((await invite("viewer", PEOPLE.admin.email)).status).toBe(409);
  expect(
    (
      await sendRequest("POST /organization/invitations", {
        body: { email: NEW_EMAIL, role: "admin" },
        as: "admin",
      })
    ).status,
  ).toBe(403);
  // All twenty go to the same address, and each one revokes the one before. The next is still
  // refused, because revoked invitations count towards the limit, while the two refused requests
  // above don't.
  for (let sent = 0; sent < 20; sent++) expect((await invite("viewer")).status).toBe(201);
  expect((await invite("viewer")).body).toEqual({ detail: expect.stringContaining("20 invitations a day") });
  // An invitation that is exactly one day old no longer counts, so a full day is enough.
  control.advance(DAY);
  expect((await invite("viewer")).status).toBe(201);
});
