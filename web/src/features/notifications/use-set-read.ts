import { endpoints, qk } from "#core/api/endpoints.ts";
import type { DataPlane } from "#core/api/plane.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

export const useSetRead = () =>
  useWrite({
    send: ({ id, plane, read }: { id: string; plane: DataPlane; read: boolean }) =>
      read ? endpoints.readNotification(id, plane) : endpoints.unreadNotification(id, plane),
    // Refetch the user's record too, because the notification may be about their own role.
    invalidates: [qk.notifications, qk.me],
    errorMessage: "Couldn't update the notification",
  });
