/*
 * Sends a read-all request to each plane at once and sums up the outcomes in one success, error or
 * warning toast.
 */
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { PLANES } from "#core/api/plane.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { planesText } from "./feed.ts";

export const useReadAll = () =>
  useWrite({
    // Waits for every plane, even if one fails early, so the toast can name both groups.
    send: () => Promise.allSettled(PLANES.map((plane) => endpoints.readAllNotifications(plane))),
    refreshes: [qk.notifications],
    onSuccess(outcomes) {
      // Matches planes to outcomes by index, which works because `allSettled` keeps the input
      // order.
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
