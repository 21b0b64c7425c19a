import { z } from "zod";
import type { Notification, NotificationPage, NotificationSummary } from "#core/api/records/notifications.ts";
import { offerWatchOf } from "#service/areas/alerts/offer-watch/state.ts";
import { rulesOf } from "#service/areas/alerts/rules/rules.ts";
import { trackingOf } from "#service/areas/seller-tracking/tracked.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { cursorPage, cursorQuery, newestFirst } from "#service/kernel/lists.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { derivedOf, memberStateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { notices } from "./notify.ts";
import { popsUp, showsInApp } from "./preferences.ts";
import { sampleNews } from "./sample-news.ts";

const GROUPS: Record<string, readonly string[]> = {
  deals: ["sourcing", "watchlist"],
  tracking: ["competitors"],
  alerts: ["price", "inventory", "profitability", "restrictions"],
  account: ["account", "security"],
  updates: ["announcements", "product_updates", "summary"],
};

/** These areas create their past notifications when their state is first loaded. */
const SOURCES = [sampleNews, rulesOf, offerWatchOf, trackingOf];

/**
 * Loads each state only once. Loading a state makes the next save check it for changes, and the notification bell polls
 * all day.
 */
const pastOf = derivedOf((workspace: Workspace) => SOURCES.map((source) => source(workspace)));

function noticesOf(workspace: Workspace) {
  pastOf(workspace);
  return notices(workspace);
}

/** The time at which a member read each notification. Old notifications start out as read. */
const reads = memberStateOf("notifications.reads", (workspace) => {
  const old = iso(workspace.clock.now() - 2 * DAY);
  return new Map(
    noticesOf(workspace).flatMap(({ id, created_at }) =>
      created_at < old ? [[id, created_at] as const] : [],
    ),
  );
});

function forgetGone(read: Map<string, string>, all: readonly { id: string }[]): void {
  const present = new Set(all.map(({ id }) => id));
  for (const id of read.keys()) if (!present.has(id)) read.delete(id);
}

function inbox(member: Context): Notification[] {
  const read = reads(member);
  const all = noticesOf(member.workspace);
  if (read.size > all.length) forgetGone(read, all);
  return all
    .filter(({ plane, category }) => plane === member.plane && showsInApp(member, category))
    .filter(({ to }) => !to || to.includes(member.user.id))
    .map(({ plane: _, to: _to, ...it }) => ({
      ...it,
      read_at: read.get(it.id) ?? null,
      severity: it.severity ?? "info",
      desktop: it.desktop !== false && popsUp(member, it.category),
      ...(member.workspace.mode === "demo" && { payload: { ...it.payload, source: "sample" } }),
    }));
}

const count = (items: { read_at: string | null }[]) => ({
  total: items.length,
  unread: items.filter(({ read_at }) => !read_at).length,
});

const listQuery = cursorQuery.extend({
  unread_only: flag,
  group: z.string().optional(),
});

export const inboxRoutes = [
  get("[/keepa]/notifications", "member", (member): NotificationPage => {
    const query = member.query(listQuery);
    const items = inbox(member).filter(
      ({ category, read_at }) =>
        (!query.group || GROUPS[query.group]?.includes(category)) && !(query.unread_only && read_at),
    );
    return { ...cursorPage(items, query, newestFirst), unread: count(items).unread };
  }),
  get("[/keepa]/notifications/summary", "member", (member): NotificationSummary => {
    const items = inbox(member);
    const groups = Object.entries(GROUPS).map(([group, categories]) => [
      group,
      count(items.filter(({ category }) => categories.includes(category))),
    ]);
    return { all: count(items), groups: Object.fromEntries(groups) };
  }),
  post("[/keepa]/notifications/:id/read", { right: "member", audit: false }, (member) => {
    const { id } = found(inbox(member).find(({ id }) => id === member.params.id));
    reads(member).set(id, iso(member.now));
  }),
  post("[/keepa]/notifications/:id/unread", { right: "member", audit: false }, (member) => {
    reads(member).delete(found(inbox(member).find(({ id }) => id === member.params.id)).id);
  }),
  post("[/keepa]/notifications/read-all", { right: "member", audit: false }, (member) => {
    for (const { id, read_at } of inbox(member)) if (!read_at) reads(member).set(id, iso(member.now));
  }),
];
