/*
 * Checks which inbox entries become desktop notifications, how they read without details, and when
 * they are combined. The function records handled ids in the set it is given, so calls that share
 * a set affect each other.
 */
import { expect, test } from "vitest";
import type { Notification } from "#core/api/records/notifications.ts";
import { composeDesktopNotifications } from "./desktop-notifications.ts";

/**
 * Unread, meant for the desktop and linked to a path of the app, so it is shown unless a test
 * changes a field.
 */
const createNotification = (id: string, change: Partial<Notification> = {}): Notification => ({
  severity: "info",
  id,
  title: `Title ${id}`,
  body: null,
  category: "price",
  created_at: "2026-05-01T10:00:00Z",
  read_at: null,
  link: `/research/${id}`,
  desktop: true,
  ...change,
});

test("shows each unread notification once, with its title", () => {
  const handled = new Set(["old"]);
  const inbox = [
    createNotification("a"),
    createNotification("quiet", { desktop: false }),
    createNotification("read", { read_at: "2026-05-01T10:05:00Z" }),
    createNotification("old"),
  ];
  expect(composeDesktopNotifications(inbox, handled, true)).toEqual([
    { title: "Title a", body: "", route: "/research/a" },
  ]);
  // The quiet entry was recorded as handled by the first call although it wasn't shown, so
  // allowing it now brings nothing.
  const desktopInbox = inbox.map((entry) => ({ ...entry, desktop: true }));
  expect(composeDesktopNotifications(desktopInbox, handled, true)).toEqual([]);
});

test.each([
  ["competitors", "New competitor notification"],
  ["security", "New security notice"],
  ["something_new", "New notification"],
])("without details, a notification in the category %s reads %j", (category, body) => {
  // The link leads out of the app, so the route falls back to the inbox.
  const inbox = [createNotification("a", { category, link: "https://elsewhere.example" })];
  expect(composeDesktopNotifications(inbox, new Set(), false)).toEqual([
    { title: "Zanquill", body, route: "/notifications" },
  ]);
});

test.each([
  [5, "5 new notifications"],
  [20, "20+ new notifications"],
])("combines %i new notifications into one", (count, body) => {
  // Five exceeds the limit of three. Twenty fills a whole inbox page with new entries, so there
  // may be more, hence the plus sign.
  const inbox = Array.from({ length: count }, (_, i) => createNotification(String(i)));
  expect(composeDesktopNotifications(inbox, new Set(), true)).toEqual([
    { title: "Zanquill", body, route: "/notifications" },
  ]);
});
