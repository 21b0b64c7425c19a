/*
 * Checks through requests who may delete a workspace or an account, and what is left afterwards.
 * The tests sign in for a bearer token, send the deletion, and then look at the service again with
 * the old token or a new one.
 */
import { expect, test } from "vitest";
import type { MeRecord, OrganizationDeletionResult } from "#core/api/records/account.ts";
import { signInDeveloper } from "#service/identity/identity.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, sendRequest, control } = testService();

const getDeletionRequest = (name: string) => `DELETE /organization?confirm=${encodeURIComponent(name)}`;
const createSignInOptions = (email: string) => ({
  headers: {
    authorization: `Bearer ${signInDeveloper(control.service, { email }).access_token}`,
    "x-organization-id": "",
  },
});

test("only an owner can delete a workspace, after typing its name", async () => {
  const { name } = WORKSPACES.live;
  // A missing confirmation fails the query's schema, so the answer is 422 and not the 400 for a
  // wrong name.
  expect((await sendRequest("DELETE /organization")).status).toBe(422);
  // The comparison is exact: the same name in lower case is refused.
  expect((await sendRequest(getDeletionRequest(name.toLowerCase()))).status).toBe(400);
  expect((await sendRequest(getDeletionRequest(name), { as: "admin" })).status).toBe(403);
  expect(await fetchBody(getDeletionRequest(name))).toMatchObject({
    provisioned: false,
    next_organization_id: WORKSPACES.quiet.id,
  });
  // The deletion has to outlast a restart: the workspace's viewer still gets no access.
  control.restart();
  expect((await sendRequest("GET /me", { as: "viewer" })).status).toBe(403);
});

test("deleting the last workspace creates a new one", async () => {
  const how = createSignInOptions("kim@example.com");
  const me = await fetchBody<MeRecord>("GET /me", how);
  const next = await fetchBody<OrganizationDeletionResult>(getDeletionRequest(me.organization_name!), how);
  expect(next.provisioned).toBe(true);
  expect(next.next_organization_id).not.toBe(me.organization_id);
});

test("deletes an account with the workspaces that only it owned, and signing in again creates a new account", async () => {
  const how = createSignInOptions(PEOPLE.owner.email);
  const { user_id } = await fetchBody<MeRecord>("GET /me", how);
  // Without delete_workspaces=true, the request is refused while the user is the only owner of a
  // workspace.
  expect((await sendRequest("DELETE /me", how)).status).toBe(409);
  await fetchBody("DELETE /me?delete_workspaces=true", how);
  expect(control.service.workspaces.size).toBe(0);
  const again = createSignInOptions(PEOPLE.owner.email);
  // The token from before the deletion belongs to a user who no longer exists.
  expect((await sendRequest("GET /me", how)).status).toBe(401);
  const me = await fetchBody<MeRecord>("GET /me", again);
  expect([me.data_mode, me.user_id === user_id]).toEqual(["setup", false]);
  // A further sign-in finds the account that the previous one created, and doesn't create another.
  expect(await fetchBody<MeRecord>("GET /me", createSignInOptions(PEOPLE.owner.email))).toEqual(me);
});
