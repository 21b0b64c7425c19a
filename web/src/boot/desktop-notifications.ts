import type { Notification } from "#core/api/records/notifications.ts";
import { isOwnPath } from "#core/api/safe-redirect.ts";

export interface DesktopNotification {
  title: string;
  body: string;
  route: string;
}

/** If there are more new notifications than this, they are combined into one. */
const MOST_AT_ONCE = 3;
const PAGE_SIZE = 20;

const CATEGORY_WORDS: Record<string, string> = {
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

const shortForm = (category: string) =>
  category === "security" ? "New security notice" : `New ${CATEGORY_WORDS[category] ?? ""}notification`;

/**
 * Returns the desktop notifications to show for an inbox, newest first. Adds each unread notification to `handled`, so
 * that it isn't shown again.
 */
export function composeDesktopNotifications(
  collected: Notification[],
  handled: Set<string>,
  showDetails: boolean,
): DesktopNotification[] {
  const unseen = collected.filter(({ id, read_at }) => !read_at && !handled.has(id));
  for (const { id } of unseen) handled.add(id);
  const fresh = unseen.filter(({ desktop }) => desktop);

  if (fresh.length > MOST_AT_ONCE) {
    const more = collected.length >= PAGE_SIZE && fresh.length === collected.length ? "+" : "";
    return [{ title: "Zanquill", body: `${fresh.length}${more} new notifications`, route: "/notifications" }];
  }
  return fresh.map(({ title, body, category, link }) => ({
    title: showDetails ? title.slice(0, 120) : "Zanquill",
    body: showDetails ? (body ?? "").slice(0, 500) : shortForm(category),
    route: isOwnPath(link) ? link : "/notifications",
  }));
}
