/*
 * Polls the notification inboxes while a user is signed in and passes new entries to the desktop.
 * Each poll's result carries the key of its session, and an effect compares that key with the
 * current one before it uses the data. A ref keeps the handled IDs and the loaded inboxes between
 * polls. The first response of an inbox only fills that record, and later responses go through
 * `composeDesktopNotifications`.
 */
import { useQuery } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { type DataPlane, PLANES } from "#core/api/plane.ts";
import { notificationPrefsQuery } from "#core/api/queries.ts";
import type { Notification } from "#core/api/records/notifications.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { sessionStore } from "#core/session/session-store.ts";
import { composeDesktopNotifications, INBOX_PAGE_SIZE } from "./desktop-notifications.ts";

const POLL_MS = 120_000;

interface Inbox {
  plane: DataPlane;
  items: Notification[];
}

/** Fetches the Amazon and Keepa notifications. If one of the two can't be loaded, returns only the other. */
async function fetchInboxes(): Promise<Inbox[]> {
  // Each result keeps its plane, because positions shift when failed requests are filtered out.
  const requests = PLANES.map(async (plane) => {
    const { items } = await endpoints.notifications(INBOX_PAGE_SIZE, {}, plane);
    return { plane, items };
  });
  // `allSettled` doesn't reject, so if both requests fail, the query still succeeds with an empty
  // list.
  const results = await Promise.allSettled(requests);
  return results.filter((result) => result.status === "fulfilled").map(({ value }) => value);
}

const createNotifierState = (sessionKey: string | null) => ({
  sessionKey,
  handledIds: new Set<string>(),
  /** The inboxes that were fetched before. Notifications in an inbox's first response don't count as new. */
  loadedPlanes: new Set<string>(),
});

type NotifierState = ReturnType<typeof createNotifierState>;

/** Returns the notifications that may be new, newest first. Marks those in an inbox's first response as handled. */
function findNewNotifications(inboxes: Inbox[], { handledIds, loadedPlanes }: NotifierState): Notification[] {
  const newNotifications: Notification[] = [];
  for (const { plane, items } of inboxes) {
    // An inbox that failed in the first poll isn't in the set yet, so its first successful
    // response still counts as the starting point.
    if (loadedPlanes.has(plane)) {
      // Adds handled items too. The caller passes `handledIds` on together with this list.
      newNotifications.push(...items);
    } else {
      loadedPlanes.add(plane);
      for (const { id } of items) handledIds.add(id);
    }
  }
  return newNotifications.sort((a, b) => {
    if (a.created_at === b.created_at) return 0;
    return a.created_at < b.created_at ? 1 : -1;
  });
}

/** Shows new notifications on the desktop, even while the window is in the background. */
export function useDesktopNotifier(): void {
  const { session } = useAuth();
  const { generation } = sessionStore.use();
  // Changes with the session generation, the email or the organization. It is null while signed
  // out, which turns off both queries.
  const sessionKey = session && `${generation}|${session.email}|${session.organizationId ?? ""}`;
  // A ref, because changes to these sets must survive renders but shouldn't cause one.
  const notifierState = useRef(createNotifierState(null));

  const inboxData = useQuery({
    queryKey: ["desktop", "notifications", sessionKey],
    queryFn: async () => ({ sessionKey, inboxes: await fetchInboxes() }),
    enabled: sessionKey !== null,
    refetchInterval: POLL_MS,
    refetchIntervalInBackground: true,
  }).data;
  const settings = useQuery({
    ...notificationPrefsQuery,
    enabled: sessionKey !== null,
    staleTime: 300_000,
  }).data;
  const showDetails = settings?.preferences.desktop_show_details ?? false;

  useEffect(() => {
    // Without this check, data from a previous session could be recorded or shown under the
    // current one.
    if (!inboxData || inboxData.sessionKey !== sessionKey) return;
    // A new session starts with empty sets, so its existing notifications aren't announced as new.
    if (notifierState.current.sessionKey !== sessionKey)
      notifierState.current = createNotifierState(sessionKey);

    const newNotifications = findNewNotifications(inboxData.inboxes, notifierState.current);
    const { handledIds } = notifierState.current;
    const desktopNotifications = composeDesktopNotifications(newNotifications, handledIds, showDetails);
    for (const { title, body, route } of desktopNotifications) {
      // A failed call is ignored, and the loop doesn't wait for one notification before it sends
      // the next.
      desktopBridge()
        .notify(title, body, route)
        .catch(() => {});
    }
  }, [inboxData, sessionKey, showDetails]);
}
