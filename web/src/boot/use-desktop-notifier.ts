import { useQuery } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { PLANES } from "#core/api/plane.ts";
import { notificationPrefsQuery } from "#core/api/queries.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { sessionStore } from "#core/session/session-store.ts";
import { composeDesktopNotifications } from "./desktop-notifications.ts";

const POLL_MS = 120_000;

/** Fetches the Amazon and Keepa notifications. If one of the two can't be loaded, returns only the other. */
async function readInboxes() {
  const answers = await Promise.allSettled(PLANES.map((plane) => endpoints.notifications(20, {}, plane)));
  return PLANES.flatMap((plane, i) => {
    const answer = answers[i]!;
    return answer.status === "fulfilled" ? [{ plane, items: answer.value.items }] : [];
  });
}

const freshMemory = (context: string | null) => ({
  context,
  handled: new Set<string>(),
  /** The inboxes that were fetched before. Notifications in an inbox's first response don't count as new. */
  known: new Set<string>(),
});

/** Shows new notifications on the desktop, even while the window is in the background. */
export function useDesktopNotifier(): void {
  const { session } = useAuth();
  const { generation } = sessionStore.use();
  const context = session && `${generation}|${session.email}|${session.organizationId ?? ""}`;
  const memory = useRef(freshMemory(null));

  const inboxes = useQuery({
    queryKey: ["desktop", "notifications", context],
    queryFn: async () => ({ context, planes: await readInboxes() }),
    enabled: context !== null,
    refetchInterval: POLL_MS,
    refetchIntervalInBackground: true,
  }).data;
  const settings = useQuery({
    ...notificationPrefsQuery,
    enabled: context !== null,
    staleTime: 300_000,
  }).data;
  const showDetails = settings?.preferences.desktop_show_details ?? false;

  useEffect(() => {
    if (!inboxes || inboxes.context !== context) return;
    if (memory.current.context !== context) memory.current = freshMemory(context);
    const { handled, known } = memory.current;

    const collected = inboxes.planes.flatMap(({ plane, items }) => {
      if (known.has(plane)) return items;
      known.add(plane);
      for (const { id } of items) handled.add(id);
      return [];
    });
    collected.sort((a, b) => (a.created_at < b.created_at ? 1 : a.created_at > b.created_at ? -1 : 0));
    for (const { title, body, route } of composeDesktopNotifications(collected, handled, showDetails)) {
      desktopBridge()
        .notify(title, body, route)
        .catch(() => {});
    }
  }, [inboxes, context, showDetails]);
}
