import type { Notification } from "#core/api/records/notifications.ts";
import { isAppPath } from "#core/api/safe-redirect.ts";

export interface DesktopNotification {
  title: string;
  body: string;
  route: string;
}

/** If there are more new notifications than this, they are combined into one. */
const MAX_SEPARATE = 3;
/** The maximum number of notifications that each inbox returns. */
export const INBOX_PAGE_SIZE = 20;

const CATEGORY_PREFIXES: Record<string, string> = {
  inventory: "inventory ",
  price: "price ",
  sourcing: "sourcing ",
  profitability: "profitability ",
  watchlist: "watchlist ",
  competitors: "competitor ",
  restrictions: "product restriction ",
  account: "account ",
  announcements: "service ",
  product_updates: "product news ",
};

const formatShortBody = (category: string) =>
  category === "security" ? "New security notice" : `New ${CATEGORY_PREFIXES[category] ?? ""}notification`;

/**
 * Returns the desktop notifications to show for an inbox, newest first. Adds each unread notification to `handledIds`,
 * so that it isn't shown again.
 */
export function composeDesktopNotifications(
  notifications: Notification[],
  handledIds: Set<string>,
  showDetails: boolean,
): DesktopNotification[] {
  const unseenNotifications = notifications.filter(({ id, read_at }) => !read_at && !handledIds.has(id));
  for (const { id } of unseenNotifications) handledIds.add(id);
  const desktopItems = unseenNotifications.filter(({ desktop }) => desktop);

  if (desktopItems.length > MAX_SEPARATE) {
    const mayHaveMore =
      notifications.length >= INBOX_PAGE_SIZE && desktopItems.length === notifications.length;
    return [
      {
        title: "Zanquill",
        body: `${desktopItems.length}${mayHaveMore ? "+" : ""} new notifications`,
        route: "/notifications",
      },
    ];
  }
  return desktopItems.map(({ title, body, category, link }) => ({
    title: showDetails ? title.slice(0, 120) : "Zanquill",
    body: showDetails ? (body ?? "").slice(0, 500) : formatShortBody(category),
    route: isAppPath(link) ? link : "/notifications",
  }));
}
