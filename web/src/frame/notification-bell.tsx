import { useQueries } from "@tanstack/react-query";
import { Bell } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { PLANES } from "#core/api/plane.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";

const POLL_MS = 60_000;

/** Returns the notification counts for Amazon and Keepa. Leaves out counts that haven't loaded. */
export const useNotificationSummaries = () =>
  useQueries({
    queries: PLANES.map((plane) => ({
      queryKey: qk.notificationSummary(plane),
      queryFn: () => endpoints.notificationSummary(plane),
      retry: false,
      // React Query pauses this while the window is hidden.
      refetchInterval: POLL_MS,
    })),
    combine: (results) => results.map(({ data }) => data).filter((summary) => summary !== undefined),
  });

/** Returns how many Amazon and Keepa notifications are unread, or null until one of the counts has loaded. */
export function useUnreadNotificationCount(): number | null {
  const summaries = useNotificationSummaries();
  return summaries.length > 0 ? sumBy(summaries, ({ all }) => all?.unread ?? 0) : null;
}

export function NotificationBell() {
  const unreadCount = useUnreadNotificationCount() ?? 0;
  const label = unreadCount > 0 ? `Notifications: ${unreadCount} unread` : "Notifications";
  return (
    <Button asChild variant="plain" size="icon" className="relative">
      <Link href="/notifications" aria-label={label} title={label}>
        <Bell aria-hidden="true" />
        {unreadCount > 0 && (
          <span
            aria-hidden="true"
            className="absolute top-0 -right-0.5 min-w-4 rounded-pill bg-accent px-1 text-center font-semibold text-[0.625rem] text-on-accent leading-4"
          >
            {unreadCount > 99 ? "99+" : unreadCount}
          </span>
        )}
      </Link>
    </Button>
  );
}
