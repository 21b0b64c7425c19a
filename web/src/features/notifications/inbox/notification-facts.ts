/*
 * Works out what the inbox displays about a notification from its raw fields: category label and
 * icon, usable link, sample flag and day group. The functions keep no state, and an unknown
 * category or a rejected link gets a fallback instead of an error.
 */
import {
  Bell,
  CircleUser,
  Eye,
  FileText,
  Lock,
  type LucideIcon,
  Megaphone,
  Package,
  Percent,
  Search,
  ShieldAlert,
  Sparkles,
  Store,
  Tag,
} from "lucide-react";
import type { Notification } from "#core/api/records/notifications.ts";
import { humanizeLabel } from "#shared/format.ts";
import { groupByDay } from "#ui/filter/day-groups.ts";

const CATEGORIES = new Map<string, [string, LucideIcon]>([
  ["inventory", ["Inventory", Package]],
  ["price", ["Price", Tag]],
  ["sourcing", ["Sourcing", Search]],
  ["profitability", ["Profitability", Percent]],
  ["watchlist", ["Watchlist", Eye]],
  ["competitors", ["Competitors", Store]],
  ["restrictions", ["Restrictions", Lock]],
  ["summary", ["Summary", FileText]],
  ["account", ["Account", CircleUser]],
  ["security", ["Security", ShieldAlert]],
  ["announcements", ["Announcement", Megaphone]],
  ["product_updates", ["Product news", Sparkles]],
]);

export function getCategory(key: string) {
  const [label, Icon] = CATEGORIES.get(key) ?? [humanizeLabel(key), Bell];
  return { label, Icon };
}

/**
 * Accepts one leading slash, then lower-case path characters and an optional query whose values
 * aren't empty. "/leads?status=Approved" matches; "//evil", "/Research" and "/a#b" don't.
 */
const IN_APP_LINK = /^\/(?!\/)[a-z\d/-]*(\?[a-z_]+=[\w.-]+(&[a-z_]+=[\w.-]+)*)?$/;

export const safeNotificationLink = (link: string | null) => (link && IN_APP_LINK.test(link) ? link : null);

export const isSample = ({ payload, body }: Notification) =>
  payload?.source === "sample" || /sample data/i.test(body ?? "");

/** Returns the heading for any day earlier than yesterday. */
function notificationDayLabel(day: string, now: Date): string {
  // Noon makes this a local time. A date without a time is parsed as UTC, which would show the
  // previous day west of Greenwich.
  const date = new Date(`${day}T12:00`);
  const year = date.getFullYear() === now.getFullYear() ? undefined : "numeric";
  return date.toLocaleDateString("en-US", { weekday: "short", month: "short", day: "numeric", year });
}

export const groupNotificationsByDay = <Row extends Pick<Notification, "created_at">>(
  rows: readonly Row[],
  now = new Date(),
) =>
  groupByDay(
    rows,
    ({ created_at }) => created_at,
    now,
    (day) => notificationDayLabel(day, now),
  );
