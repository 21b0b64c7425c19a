/*
 * Runs the notifications page against a simulated service, whose clock, faults and held responses
 * the tests control, and checks what the user sees and where the focus is. Tests open the page,
 * act by mouse or key and let it settle before they look at the rows, requests or address.
 */
import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { MeRecord } from "#core/api/records/account.ts";
import type { NotificationPage } from "#core/api/records/notifications.ts";
import { DAY_MS } from "#shared/durations.ts";
import { type OpenPage, openPage, type PageOptions } from "#testing/open-page.tsx";

/**
 * Returns the rows in document order as live elements, so a test can hold on to one and see later
 * whether it was replaced or removed.
 */
const getRows = () => [...document.querySelectorAll<HTMLElement>("[data-feed-row]")];
const getButton = (name: string) => screen.getByText(name, { selector: "button" });

/**
 * A threshold of 0 with the operator "gt" lets any positive value fire the rule, and the
 * evaluation then creates the notification without waiting for a schedule.
 */
async function createNotification({ callService }: OpenPage) {
  const rule = { name: "Newer", asin: "B0SB000001", metric: "bsr", operator: "gt", threshold: 0 };
  await callService("POST /alerts/rules", rule);
  await callService("POST /alerts/evaluate");
}

test("pressing e repeatedly clears unread notifications one after another, without waiting for responses", async () => {
  const page = await openPage("/notifications");
  await page.user.click(getButton("Unread"));
  await page.waitUntilSettled();
  const initialRows = getRows();
  // The first j focuses row 0, and the second moves to row 1.
  await page.user.keyboard("jj");
  const heldResponses = page.holdResponse("POST */notifications/*");
  // With responses held, each e marks a row and moves on at once: rows 1, 2 and 3, leaving the
  // focus on row 4.
  await page.user.keyboard("eee");
  await heldResponses.release();
  await page.waitUntilSettled();
  expect(document.activeElement).toBe(initialRows[4]);
  expect(initialRows.filter((row) => !row.isConnected)).toEqual(initialRows.slice(1, 4));
});

test("pressing e marks the focused notification, even after a newer one has arrived above it", async () => {
  const page = await openPage("/notifications");
  const row = getRows()[1]!;
  act(() => row.focus());
  await createNotification(page);
  await page.advanceTime(60_000);
  await page.main.findByText("Newer");
  await page.user.keyboard("e");
  await page.waitUntilSettled();
  // Of the first five rows just the focused one may be read; a mark applied by position would hit
  // another row.
  expect(
    getRows()
      .slice(0, 5)
      .filter((it) => !it.dataset.unread),
  ).toEqual([row]);
});

/** Creates enough notifications for several pages. */
const AFTER_A_MONTH: PageOptions = {
  async beforeRender({ callService, control }) {
    await callService("GET /notifications");
    control.advance(30 * DAY_MS);
  },
};

test("fills a later page from both planes without gaps or duplicates, and a tab returns to the first page", async () => {
  // An unknown tab falls back to all groups, and page 4 at 25 per page covers rows 76 to 100, as 3
  // × 25 + 1 = 76.
  const page = await openPage("/notifications?tab=bogus&page=4&keep=1", AFTER_A_MONTH);
  const planes = await Promise.all(
    ["", "/keepa"].map((prefix) =>
      page.callService<NotificationPage>(`GET ${prefix}/notifications?limit=200`),
    ),
  );
  // ISO times sort as text, so reversing the sorted list gives newest first across both planes.
  const times = planes
    .flatMap(({ items }) => items.map(({ created_at }) => created_at))
    .sort()
    .reverse();
  await page.main.findByText(`76–100 of ${times.length}`);
  expect(getRows().map((row) => row.querySelector("time")?.dateTime)).toEqual(times.slice(75, 100));

  await page.user.click(page.main.getByText("Sourcing", { selector: "[role=tab]" }));
  await page.user.keyboard("{ArrowDown}");
  await page.waitUntilSettled();
  // Choosing a tab drops the page from the address but keeps the unrelated parameter.
  expect(page.getAddress()).toBe("/notifications?keep=1&tab=tracking");
});

test("stops loading older notifications after a plane has failed, until the user retries", async () => {
  const page = await openPage("/notifications", AFTER_A_MONTH);
  page.control.fault({ path: "/notifications", status: 400, times: 1 });
  await page.user.click(page.main.getByLabelText("Page 3"));
  await page.main.findByText(/^Amazon account notifications couldn't be loaded/);
  await page.waitUntilSettled();
  expect(
    page.getRequests("GET */notifications").filter(({ query }) => query.cursor).length,
  ).toBeLessThanOrEqual(2);
  await page.user.click(getButton("Try again"));
  await page.main.findByText(/^51–\d+ of/);
});

test("marking all as read says which plane failed", async () => {
  const page = await openPage("/notifications");
  page.control.fault({ path: "/keepa/notifications/read-all", status: 400 });
  await page.user.click(getButton("Mark all read"));
  await screen.findByText(
    "Marked Amazon account notifications as read; Keepa notifications couldn't be updated. Try again.",
  );
});

test("retrying a failed plane keeps the other plane's rows", async () => {
  const page = await openPage("/notifications", {
    beforeRender: ({ control }) => control.fault({ path: "/keepa/notifications", status: 400 }),
  });
  const [first] = getRows();
  // Holding this response keeps the retry unfinished while the other plane's row is focused and
  // marked.
  const keepa = page.holdResponse("GET /keepa/notifications");
  await page.user.keyboard("je");
  await expect.poll(() => first!.dataset.unread).toBeUndefined();
  page.main.getByText(/^Keepa notifications couldn't be loaded/);
  await keepa.release();
  expect(document.activeElement).toBe(first);
});

test("doesn't say that the user is caught up if a plane couldn't load", async () => {
  const page = await openPage("/notifications", {
    async beforeRender({ callService, control }) {
      // Leaves nothing unread in the plane that does load, so the Unread filter finds no rows.
      await callService("POST /notifications/read-all");
      control.fault({ path: "/keepa/notifications", status: 400 });
    },
  });
  await page.user.click(getButton("Unread"));
  await page.main.findByText("No unread notifications");
  expect(page.main.queryAllByText(/all caught up/i)).toEqual([]);
});

test("opening a notification about the user's new role applies that role", async () => {
  const page = await openPage("/notifications", { role: "analyst" });
  const { user_id } = await page.callService<MeRecord>("GET /me");
  // The change is made as the owner, while the page's user is still an analyst.
  await page.callService(`PATCH /organization/members/${user_id}`, { role: "admin" }, { role: "owner" });
  await page.advanceTime(60_000);
  await page.user.click(page.main.getByLabelText("Open: A member's role was changed"));
  await page.waitUntilSettled();
  // getByLabelText throws if the field is missing, so this call is itself the check.
  page.main.getByLabelText("Invite by email");
});
