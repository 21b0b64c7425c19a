import { z } from "zod";
import type { Notification, NotificationPage, NotificationSummary } from "#core/api/records/notifications.ts";
import { DAY, HOUR, iso } from "#service/kernel/clock.ts";
import { task } from "#service/kernel/due.ts";
import { flag } from "#service/kernel/fields.ts";
import { cursorPage, cursorQuery, newestFirst } from "#service/kernel/lists.ts";
import { type Random, random } from "#service/kernel/random.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { memberStateOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Notice, notices as told } from "./notify.ts";
import { popsUp } from "./preferences.ts";

const GROUPS: Record<string, readonly string[]> = {
  deals: ["sourcing", "profitability", "watchlist"],
  tracking: ["competitors"],
  alerts: ["price", "inventory"],
  account: ["account", "security", "restrictions"],
  updates: ["announcements", "product_updates", "summary"],
};

/** How long it takes until the next one comes. */
const pause = (dice: Random) => Math.round(dice.between(0.8, 3.2) * HOUR);

/** All notifications of a workspace, the newest first; more come as its clock moves on. */
const notices = stateOf("notifications.notices", (workspace: Workspace): Notice[] => {
  const dice = random(`${workspace.id} notifications`);
  const now = workspace.clock.now();
  const list = [welcome(dice, now - 20 * DAY)];
  if (workspace.mode !== "setup") {
    for (let at = now - 20 * DAY + pause(dice); at < now; at += pause(dice))
      list.unshift(notice(workspace, dice, at));
    arrive(workspace, now + pause(dice));
  }
  return list;
});

const arrive = task<void>("notifications.arrive", (workspace, _, at): void => {
  const dice = random(`${workspace.id} notification ${at}`);
  notices(workspace).unshift(notice(workspace, dice, at));
  arrive(workspace, at + pause(dice));
});

const welcome = (dice: Random, at: number): Notice => ({
  id: dice.uuid(),
  plane: "amazon",
  category: "announcements",
  severity: "info",
  title: "Welcome to Zanquill",
  body: "Connect your Amazon seller account to see your own figures.",
  link: "/integrations",
  created_at: iso(at),
});

/** Tells what really happened to some product of the marketplace that day. */
function notice({ world }: Workspace, dice: Random, at: number): Notice {
  const product = dice.pick(world.products);
  const today = world.market(product, at);
  const before = world.market(product, at - 7 * DAY);
  const link = `/research?q=${product.asin}`;
  const money = (value: number) => `$${value.toFixed(2)}`;
  const common = { id: dice.uuid(), plane: dice.pick(["amazon", "keepa"] as const), created_at: iso(at) };
  const about = (category: string, severity: Notice["severity"], title: string, body: string): Notice => ({
    ...common,
    category,
    severity,
    title,
    body,
    link,
  });

  if (today.price === null) return about("watchlist", "warning", "Nobody offers it now", product.title);
  if (before.price !== null && Math.abs(today.price - before.price) / before.price > 0.04) {
    const word = today.price < before.price ? "dropped" : "rose";
    return about(
      "price",
      "info",
      `Price ${word} to ${money(today.price)}`,
      `${product.title} was ${money(before.price)} a week ago.`,
    );
  }
  if (today.offerCount > before.offerCount) {
    const count = today.offerCount - before.offerCount;
    const title = `${count} more ${count === 1 ? "seller" : "sellers"} on a listing`;
    return about("competitors", "info", title, `${product.title} now has ${today.offerCount}.`);
  }
  const rank = today.rank?.toLocaleString("en-US") ?? "unknown";
  return about(
    "sourcing",
    "info",
    `Ranked ${rank} in ${product.category.name}`,
    `${product.title} sells at ${money(today.price)}.`,
  );
}

/** When a member read what; what was there long before counts as read. */
const reads = memberStateOf("notifications.reads", (workspace) => {
  const old = iso(workspace.clock.now() - 2 * DAY);
  return new Map(
    notices(workspace).flatMap(({ id, created_at }) => (created_at < old ? [[id, created_at] as const] : [])),
  );
});

function inbox(member: Context): Notification[] {
  const read = reads(member);
  return [...notices(member.workspace), ...told(member.workspace)]
    .filter(({ plane }) => plane === member.plane)
    .map(({ plane: _, ...it }) => ({
      ...it,
      read_at: read.get(it.id) ?? null,
      severity: it.severity ?? "info",
      desktop: it.desktop !== false && popsUp(member, it.category),
      ...(member.workspace.mode === "demo" && { payload: { source: "sample" } }),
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
