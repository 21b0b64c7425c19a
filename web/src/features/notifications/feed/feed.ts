import type { DataPlane } from "#core/api/plane.ts";
import type {
  Notification,
  NotificationCount,
  NotificationSummary,
} from "#core/api/records/notifications.ts";
import { compareCharacterCodes } from "#ui/table/sort-missing-last.ts";

export type FeedItem = Notification & { plane: DataPlane };

export const NOTIFICATION_GROUPS = [
  { key: "all", label: "All" },
  { key: "deals", label: "Sourcing" },
  { key: "tracking", label: "Seller Tracking" },
  { key: "alerts", label: "Price & stock alerts" },
  { key: "account", label: "Amazon & account" },
  { key: "updates", label: "Updates" },
] as const;

export type NotificationGroup = (typeof NOTIFICATION_GROUPS)[number]["key"];

export interface FeedFilter {
  show: "all" | "unread";
  group: NotificationGroup;
}

export const PAGE_SIZE = 25;

const INBOX_PLANE_LABELS: Record<DataPlane, string> = { amazon: "Amazon account", keepa: "Keepa" };

export const formatPlanes = (planes: readonly DataPlane[]) =>
  planes.map((plane) => INBOX_PLANE_LABELS[plane]).join(" and ");

export const getItemKey = ({ plane, id }: FeedItem) => `${plane} ${id}`;

const compareNotifications = (a: Notification, b: Notification) =>
  compareCharacterCodes(b.created_at, a.created_at) || compareCharacterCodes(String(b.id), String(a.id));

/**
 * Merges the planes' items, newest first. If a plane has more items to load, leaves out everything older than its last
 * loaded item, because the missing items could belong in between.
 */
export function mergePlanes(planes: readonly { items: readonly FeedItem[]; hasMore: boolean }[]) {
  const [cutoff] = planes
    .flatMap(({ items, hasMore }) => (hasMore ? items.slice(-1) : []))
    .sort(compareNotifications);
  const items = planes
    .flatMap((plane) => plane.items)
    .filter((item) => !cutoff || compareNotifications(item, cutoff) <= 0)
    .sort(compareNotifications);
  return { items, cutoffPlane: cutoff?.plane };
}

/** Adds up a group's counts on all planes. Returns undefined if no plane has a count for the group. */
export function sumCounts(
  summaries: readonly NotificationSummary[],
  group: NotificationGroup,
): NotificationCount | undefined {
  const counts = summaries.flatMap(
    (summary) => (group === "all" ? summary.all : summary.groups?.[group]) ?? [],
  );
  if (counts.length === 0) return undefined;
  return counts.reduce((sum, { total, unread }) => ({
    total: sum.total + total,
    unread: sum.unread + unread,
  }));
}

/**
 * Returns the requested page, or the last one if there are fewer. Pages start at 1. `knownTotal` is the total from the
 * service, if available.
 */
export function getFeedPage<Item>(
  items: readonly Item[],
  hasMore: boolean,
  requestedPage: number,
  knownTotal?: number,
) {
  const loadedPages = Math.max(1, Math.ceil(items.length / PAGE_SIZE));
  const expectedPages = knownTotal === undefined ? requestedPage : Math.ceil(knownTotal / PAGE_SIZE);
  const pages = hasMore ? Math.max(expectedPages, loadedPages + 1) : loadedPages;
  // If there are more items, a total that isn't higher than the number of loaded ones must be outdated.
  const plausibleTotal = knownTotal !== undefined && knownTotal > items.length ? knownTotal : undefined;
  const page = Math.min(requestedPage, pages);
  const offset = (page - 1) * PAGE_SIZE;
  const rows = items.slice(offset, offset + PAGE_SIZE);
  return {
    page,
    pages,
    rows,
    from: rows.length > 0 ? offset + 1 : 0,
    to: offset + rows.length,
    total: hasMore ? plausibleTotal : items.length,
    isShort: hasMore && items.length < page * PAGE_SIZE,
  };
}
