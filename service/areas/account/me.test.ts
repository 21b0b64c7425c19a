/*
 * Checks that a user who has just signed up can open a demo workspace and finds leads in it.
 */
import { expect, test } from "vitest";
import type { Lead } from "#core/api/records/sourcing.ts";
import { signInDeveloper } from "#service/identity/identity.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, control } = testService();

test("a new user's demo workspace has sample leads", async () => {
  const authorization = `Bearer ${signInDeveloper(control.service, { email: "kim@example.com" }).access_token}`;
  const signedIn = (id: string) => ({ headers: { authorization, "x-organization-id": id } });
  const demo = await fetchBody<{ organization_id: string }>("POST /organizations/demo", signedIn(""));
  // The id from the previous answer goes into the header, so these leads are the demo workspace's
  // and not those of another workspace.
  const { items } = await fetchBody<{ items: Lead[] }>("GET /leads", signedIn(demo.organization_id));
  expect(items).not.toEqual([]);
});
