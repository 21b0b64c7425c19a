/*
 * Checks what stops when a member leaves or loses their role, and who hears about it. Each case
 * first sets up something that depends on that person, then ends their membership or role in one
 * of two ways, and finally reads the result as somebody who is still there.
 */
import { expect, test } from "vitest";
import type { Integration } from "#core/api/records/integrations.ts";
import type { NotificationPage } from "#core/api/records/notifications.ts";
import type { ReviewCampaign } from "#core/api/records/reviews.ts";
import { PEOPLE, type Person } from "#service/kernel/samples.ts";
import { userByEmail } from "#service/kernel/service.ts";
import { testService } from "#service/testing.ts";

const { ask, control } = testService();
const idOf = (person: Person) => userByEmail(control.service, PEOPLE[person].email)!.id;
/**
 * Read as the admin, because the owner no longer has access once they have left.
 */
const campaigns = () => ask<ReviewCampaign[]>("GET /reviews/campaigns", undefined, { as: "admin" });
const news = async () =>
  (await ask<NotificationPage>("GET /notifications", undefined, { as: "admin" })).items;

test.each<[string, () => unknown]>([
  ["is removed", () => ask(`DELETE /organization/members/${idOf("owner")}`, undefined, { as: "admin" })],
  ["deletes their account", () => ask("DELETE /me?delete_workspaces=true")],
])("what an owner runs ends when they %s, and who stays is told", async (_, leave) => {
  // The admin becomes an owner too, and is the one who stays.
  await ask(`PATCH /organization/members/${idOf("admin")}`, { role: "owner" });
  // Proves that authorized campaigns exist beforehand; otherwise the same check after leaving
  // would pass without anything having stopped.
  expect((await campaigns()).filter(({ authorized }) => authorized)).not.toEqual([]);
  await ask("GET /me/deletion-preview");
  await leave();

  expect((await campaigns()).filter(({ authorized }) => authorized)).toEqual([]);
  expect((await news()).map(({ body }) => body)).toContainEqual(expect.stringMatching(/^Stopped: .*Google/));

  const linked = await ask<Integration[]>("GET /integrations", undefined, { as: "admin" });
  // Back to `available`, so the Google connection ended with the person who leaves.
  expect(linked.find(({ key }) => key === "google_sheets")?.status).toBe("available");
});

test.each<[string, () => unknown]>([
  ["is removed", () => ask(`DELETE /organization/members/${idOf("admin")}`)],
  ["loses the right", () => ask(`PATCH /organization/members/${idOf("admin")}`, { role: "viewer" })],
])(
  "whose invitation ends as its sender %s is told to whoever did that, with the way to invite again",
  async (_, end) => {
    // Sent by the admin, whose removal or demotion must then end it.
    await ask(
      "POST /organization/invitations",
      { email: "jo@example.com", role: "analyst" },
      { as: "admin" },
    );
    await end();
    // Read without `as`, like the request that ended the invitation, so this is the same user's
    // own list.
    const { items } = await ask<NotificationPage>("GET /notifications?group=account");
    expect(items).toContainEqual(
      expect.objectContaining({
        body: expect.stringContaining("jo@example.com"),
        link: "/settings/workspace",
      }),
    );
  },
);
