import { expect, test } from "vitest";
import type { NotificationPage } from "#core/api/records/notifications.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import { startService } from "#service/server.ts";
import { isNavPath } from "#shared/app-routes.ts";

test("every notification leads to a page of the application", async () => {
  const service = await startService({ port: 0 });
  const signIn = { method: "POST", body: JSON.stringify({ email: PEOPLE.viewer.email }) };
  const { access_token } = await (await fetch(`${service.origin}/api/v1/auth/dev-token`, signIn)).json();
  const headers = { authorization: `Bearer ${access_token}`, "x-organization-id": WORKSPACES.live.id };
  const answer = await fetch(`${service.origin}/api/v1/notifications?limit=100`, { headers });
  const { items } = (await answer.json()) as NotificationPage;
  await service.close();
  expect(items.length).toBeGreaterThan(50);
  expect(items.filter(({ link }) => !isNavPath(link?.split("?")[0]))).toEqual([]);
});
