import { expect, test } from "vitest";
import type { MeRecord, OrganizationDeletionResult } from "#core/api/records/account.ts";
import { devToken } from "#service/identity/identity.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { testService } from "#service/testing.ts";

const { ask, call, control } = testService();

const deletion = (name: string) => `DELETE /organization?confirm=${encodeURIComponent(name)}`;
const signIn = (email: string) => ({
  headers: {
    authorization: `Bearer ${devToken(control.service, { email }).access_token}`,
    "x-organization-id": "",
  },
});

test("only an owner can delete a workspace, after typing its name", async () => {
  const { name } = WORKSPACES.live;
  expect((await call("DELETE /organization")).status).toBe(422);
  expect((await call(deletion(name.toLowerCase()))).status).toBe(400);
  expect((await call(deletion(name), undefined, { as: "admin" })).status).toBe(403);
  expect(await ask(deletion(name))).toMatchObject({
    provisioned: false,
    next_organization_id: WORKSPACES.quiet.id,
  });
  control.restart();
  expect((await call("GET /me", undefined, { as: "viewer" })).status).toBe(403);
});

test("deleting the last workspace creates a new one", async () => {
  const how = signIn("kim@example.com");
  const me = await ask<MeRecord>("GET /me", undefined, how);
  const next = await ask<OrganizationDeletionResult>(deletion(me.organization_name!), undefined, how);
  expect(next.provisioned).toBe(true);
  expect(next.next_organization_id).not.toBe(me.organization_id);
});

test("deletes an account with the workspaces that only it owned, and signing in again creates a new account", async () => {
  const how = signIn(PEOPLE.owner.email);
  const { user_id } = await ask<MeRecord>("GET /me", undefined, how);
  expect((await call("DELETE /me", undefined, how)).status).toBe(409);
  await ask("DELETE /me?delete_workspaces=true", undefined, how);
  expect(control.service.workspaces.size).toBe(0);
  const again = signIn(PEOPLE.owner.email);
  expect((await call("GET /me", undefined, how)).status).toBe(401);
  const me = await ask<MeRecord>("GET /me", undefined, again);
  expect([me.data_mode, me.user_id === user_id]).toEqual(["setup", false]);
  expect(await ask<MeRecord>("GET /me", undefined, signIn(PEOPLE.owner.email))).toEqual(me);
});
