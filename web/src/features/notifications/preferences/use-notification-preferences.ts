import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { notificationPrefsQuery } from "#core/api/queries.ts";
import type { NotificationPreferences } from "#core/api/records/notifications.ts";
import { type Edit, sendEdit } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

export interface PreferencesState {
  stored: NotificationPreferences;
  /** Includes the change that is being saved. */
  preferences: NotificationPreferences;
  saving: boolean;
  save: (changes: Partial<NotificationPreferences>) => void;
}

/** The member's notification settings. Changes are shown immediately, and undone if they can't be saved. */
export function useNotificationPreferences() {
  const read = useQuery(notificationPrefsQuery);
  const write = useWrite({
    key: qk.notificationPrefs,
    send: (edit: Edit<NotificationPreferences>) =>
      sendEdit(
        "/me/notifications",
        edit,
        async () => (await endpoints.notificationPrefs()).preferences,
        endpoints.putNotificationPrefs,
      ),
    stores: qk.notificationPrefs,
    refreshes: [qk.notifications, qk.notificationPrefs],
    says: "Notification settings saved",
    fails: "Couldn't save notification settings",
  });
  const stored = read.data?.preferences;
  if (!stored) return { read };
  const preferences = write.running.at(-1)?.edited ?? stored;
  const state: PreferencesState = {
    stored,
    preferences,
    saving: write.pending,
    save: (changes) => write.run({ edited: { ...preferences, ...changes }, before: preferences }),
  };
  return { read, state };
}
