/*
 * Sends the read-all write for both planes after a fresh count check. Unread counts are fetched
 * again and compared with the numbers on the page, taken from the feed and the cached summaries;
 * if either plane has more than that, nothing is sent. Otherwise the writes go out together, and a
 * toast reports the outcome by plane.
 */
import { useQueryClient } from "@tanstack/react-query";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { type DataPlane, PLANES } from "#core/api/plane.ts";
import type { NotificationSummary } from "#core/api/records/notifications.ts";
import { inSteps } from "#core/api/write-line.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { NOTIFICATION_GROUPS, type NotificationGroup, planesText, summedCount } from "./feed.ts";
import type { NotificationFeed } from "./use-notification-feed.ts";

/** Marks the notifications of both planes, unless some have come that the page hasn't shown yet. */
export function useReadAll({ unreadOn }: NotificationFeed, group: NotificationGroup) {
  const cache = useQueryClient();
  const unreadIn = (key: NotificationGroup, summary?: NotificationSummary) =>
    summary && summedCount([summary], key)?.unread;
  /** The list tells of its own group, and the tabs of the others. */
  function hasNewer(now: NotificationSummary, plane: DataPlane): boolean {
    const tabs = cache.getQueryData<NotificationSummary>(qk.notificationSummary(plane));
    // For "all" this leaves just that key, and for another group it leaves each key except "all".
    const keys = NOTIFICATION_GROUPS.map(({ key }) => key).filter(
      (key) => (group === "all") === (key === "all"),
    );
    return keys.some((key) => {
      const shown = key === group ? unreadOn(plane) : unreadIn(key, tabs);
      // An unknown shown count proves nothing, so it can't block the write. With 3 shown, a fresh
      // count of 4 blocks it and 2 doesn't.
      return shown !== undefined && (unreadIn(key, now) ?? 0) > shown;
    });
  }

  return useWrite({
    send: () =>
      inSteps(async (next) => {
        const reads = PLANES.map((plane) => endpoints.notificationSummary(plane));
        const counts = await Promise.allSettled(reads);
        if (counts.some((it, i) => it.status === "fulfilled" && hasNewer(it.value, PLANES[i]!))) return null;
        // A plane whose count couldn't be read returns its rejected promise again, so it ends up
        // as failed without a write, while the outcomes stay in the order of PLANES.
        return next(() =>
          Promise.allSettled(
            PLANES.map((plane, i) =>
              counts[i]?.status === "rejected" ? reads[i] : endpoints.readAllNotifications(plane),
            ),
          ),
        );
      }),
    refreshes: [qk.notifications],
    onSuccess(outcomes) {
      if (!outcomes) return toast("New notifications have come, so none were marked as read.");
      const those = (status: string) => planesText(PLANES.filter((_, i) => outcomes[i]?.status === status));
      const [done, failed] = [those("fulfilled"), those("rejected")];
      if (!failed) toast.success("All notifications marked as read");
      else if (!done) toast.error("Couldn't mark your notifications as read. Try again.");
      else
        toast.warning(
          `Marked ${done} notifications as read; ${failed} notifications couldn't be updated. Try again.`,
        );
    },
  });
}
