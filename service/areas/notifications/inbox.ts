/*
 * Serves each member's view of the workspace's notifications. They are stored once per workspace,
 * while the times at which they were read are kept per member, and getInbox joins the two on each
 * request. It also drops what the member shouldn't see, so the list, the summary and the routes
 * that mark items all work on the same selection. Past notifications have to be loaded before the
 * store is read, which getNotifications takes care of.
 */
import { z } from "zod";
import type { Notification, NotificationPage, NotificationSummary } from "#core/api/records/notifications.ts";
import { getOfferWatch } from "#service/areas/alerts/offer-watch/state.ts";
import { getAlertRules } from "#service/areas/alerts/rules/rules.ts";
import { getTracking } from "#service/areas/seller-tracking/tracked.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { cursorQuery, getCursorPage, getNewestFirstKey } from "#service/kernel/lists.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { defineCache, defineMemberState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getStoredNotifications } from "./notify.ts";
import { canPopUp, canShowInApp } from "./preferences.ts";
import { ensureSampleNews } from "./sample-news.ts";

/**
 * The keys are both the values of the group filter and the groups of the summary. A category that
 * is missing here still counts in the summary's total, but in no group.
 */
const CATEGORIES_BY_GROUP: Record<string, readonly string[]> = {
  deals: ["sourcing", "watchlist"],
  tracking: ["competitors"],
  alerts: ["price", "inventory", "profitability", "restrictions"],
  account: ["account", "security"],
  updates: ["announcements", "product_updates", "summary"],
};

/** These areas create their past notifications when their state is first loaded. */
const NOTIFICATION_SOURCES = [ensureSampleNews, getAlertRules, getOfferWatch, getTracking];

/**
 * Loads each state only once. Loading a state makes the next save check it for changes, and the notification bell polls
 * all day.
 */
const loadPastNotifications = defineCache((workspace: Workspace) =>
  NOTIFICATION_SOURCES.map((source) => source(workspace)),
);

/**
 * The order matters: the sources add their past notifications while loading, so reading the store
 * first could miss them.
 */
function getNotifications(workspace: Workspace) {
  loadPastNotifications(workspace);
  return getStoredNotifications(workspace);
}

/** The time at which a member read each notification. Old notifications start out as read. */
const getReadTimes = defineMemberState("notifications.reads", (workspace) => {
  // Notifications from the last two days start out as unread. Older ones get their creation time
  // as the time they were read. This happens when the member's state is created, so later ones
  // stay unread until they are marked.
  const readBefore = toIsoString(workspace.clock.now() - 2 * DAY);
  const oldNotifications = getNotifications(workspace).filter(({ created_at }) => created_at < readBefore);
  return new Map(oldNotifications.map(({ id, created_at }) => [id, created_at]));
});

function deleteOldReadTimes(readTimes: Map<string, string>, notifications: readonly { id: string }[]): void {
  const currentIds = new Set(notifications.map(({ id }) => id));
  // JavaScript allows deleting from a map while going through its keys.
  for (const id of readTimes.keys()) if (!currentIds.has(id)) readTimes.delete(id);
}

function getInbox(context: Context): Notification[] {
  const readTimes = getReadTimes(context);
  const notifications = getNotifications(context.workspace);
  // More read times than notifications means that some belong to notifications that are gone, such
  // as 40 times for 38 notifications. The comparison avoids building a set of ids on each request,
  // at the price of keeping a few old entries for a while.
  if (readTimes.size > notifications.length) deleteOldReadTimes(readTimes, notifications);
  // A notification without recipients is for everyone. The plane and the recipients are removed
  // from the answer. It may pop up on the desktop unless the notification itself rules that out or
  // the member's preferences do.
  return notifications
    .filter(({ plane, category }) => plane === context.plane && canShowInApp(context, category))
    .filter(({ to }) => !to || to.includes(context.user.id))
    .map(({ plane: _, to: _to, ...notification }) => ({
      ...notification,
      read_at: readTimes.get(notification.id) ?? null,
      severity: notification.severity ?? "info",
      desktop: notification.desktop !== false && canPopUp(context, notification.category),
      ...(context.workspace.mode === "demo" && { payload: { ...notification.payload, source: "sample" } }),
    }));
}

const countNotifications = (items: { read_at: string | null }[]) => ({
  total: items.length,
  unread: items.filter(({ read_at }) => !read_at).length,
});

const listQuery = cursorQuery.extend({
  unread_only: flag,
  group: z.string().optional(),
});

export const inboxRoutes = [
  get("[/keepa]/notifications", "member", (member): NotificationPage => {
    const query = member.parseQuery(listQuery);
    // An unknown group matches nothing, so the answer is an empty list, not an error.
    const items = getInbox(member).filter(
      ({ category, read_at }) =>
        (!query.group || CATEGORIES_BY_GROUP[query.group]?.includes(category)) &&
        !(query.unread_only && read_at),
    );
    // The unread count covers all the items that match the filters, not just those on this page.
    return { ...getCursorPage(items, query, getNewestFirstKey), unread: countNotifications(items).unread };
  }),
  get("[/keepa]/notifications/summary", "member", (member): NotificationSummary => {
    const items = getInbox(member);
    const groups = Object.entries(CATEGORIES_BY_GROUP).map(([group, categories]) => [
      group,
      countNotifications(items.filter(({ category }) => categories.includes(category))),
    ]);
    return { all: countNotifications(items), groups: Object.fromEntries(groups) };
  }),
  post("[/keepa]/notifications/:id/read", { permission: "member", audit: false }, (member) => {
    // Searches the member's own inbox, so a notification addressed to someone else counts as not
    // found.
    const { id } = requireFound(getInbox(member).find(({ id }) => id === member.params.id));
    getReadTimes(member).set(id, toIsoString(member.now));
  }),
  post("[/keepa]/notifications/:id/unread", { permission: "member", audit: false }, (member) => {
    // Having no read time is what makes a notification unread, so removing the entry is enough.
    getReadTimes(member).delete(requireFound(getInbox(member).find(({ id }) => id === member.params.id)).id);
  }),
  post("[/keepa]/notifications/read-all", { permission: "member", audit: false }, (member) => {
    // Skips what was already read to keep the original times. Notifications that the member's
    // preferences hide aren't in the inbox and stay unread.
    for (const { id, read_at } of getInbox(member))
      if (!read_at) getReadTimes(member).set(id, toIsoString(member.now));
  }),
];
