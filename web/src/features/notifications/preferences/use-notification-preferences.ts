/*
 * Loads the settings and offers a `save` that takes just the changed fields. While a write is
 * pending, its edited record is shown instead of the query's data. Nothing has to be rolled back
 * by hand: once the write is no longer pending, the query's data shows again.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { notificationPrefsQuery } from "#core/api/queries.ts";
import type { NotificationPreferences } from "#core/api/records/notifications.ts";
import { type Edit, sendEdit } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

export interface PreferencesState {
  savedPreferences: NotificationPreferences;
  /** Includes the change that is being saved. */
  preferences: NotificationPreferences;
  isSaving: boolean;
  save: (changes: Partial<NotificationPreferences>) => void;
}

/** The member's notification settings. Changes are shown immediately, and undone if they can't be saved. */
export function useNotificationPreferences() {
  const query = useQuery(notificationPrefsQuery);
  const write = useWrite({
    key: qk.notificationPrefs,
    send: (edit: Edit<NotificationPreferences>) =>
      sendEdit(
        "/me/notifications",
        edit,
        async () => (await endpoints.notificationPrefs()).preferences,
        endpoints.putNotificationPrefs,
      ),
    updatesQuery: qk.notificationPrefs,
    invalidates: [qk.notifications, qk.notificationPrefs],
    successMessage: "Notification settings saved",
    errorMessage: "Couldn't save notification settings",
  });
  const savedPreferences = query.data?.preferences;
  if (!savedPreferences) return { query };
  // The newest pending edit is enough, because each edit is a complete record built on the
  // preferences shown at the time.
  const preferences = write.pendingInputs.at(-1)?.edited ?? savedPreferences;
  const state: PreferencesState = {
    savedPreferences,
    preferences,
    isSaving: write.pending,
    // `save({ desktop_enabled: false })` therefore carries all other fields along unchanged, next
    // to the record it started from.
    save: (changes) => write.run({ edited: { ...preferences, ...changes }, original: preferences }),
  };
  return { query, state };
}
