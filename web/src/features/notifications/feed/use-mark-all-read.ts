/*
 * Marks the notifications of all planes as read in one write and reports the combined result in a
 * single toast.
 */
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { PLANES } from "#core/api/plane.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { formatPlanes } from "./feed.ts";

export const useMarkAllRead = () =>
  useWrite({
    // `allSettled` doesn't reject when a plane fails, so `onSuccess` also handles partial and
    // complete failures.
    send: () => Promise.allSettled(PLANES.map((plane) => endpoints.readAllNotifications(plane))),
    invalidates: [qk.notifications],
    onSuccess(outcomes) {
      // Outcomes have the order of `PLANES`, so the index links them. No match gives an empty
      // string, which the checks below rely on.
      const listPlanesWith = (status: string) =>
        formatPlanes(PLANES.filter((_, i) => outcomes[i]?.status === status));
      const updated = listPlanesWith("fulfilled");
      const failed = listPlanesWith("rejected");
      if (!failed) toast.success("All notifications marked as read");
      else if (!updated) toast.error("Couldn't mark your notifications as read. Try again.");
      else
        toast.warning(
          `Marked ${updated} notifications as read; ${failed} notifications couldn't be updated. Try again.`,
        );
    },
  });
