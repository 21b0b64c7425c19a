import { useCallback, useReducer } from "react";
import { filterStrings } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { useAuthOrNull } from "./desktop-auth-context.tsx";
import { readPendingProfile } from "./pending-profile.ts";
import { useDisplayName } from "./use-display-name.ts";

const KEY = "zq.name-prompt.dismissed.v1";
const MAX_DISMISSED_IDS = 20;

function readDismissedIds(): string[] {
  return filterStrings(readStorageJson(KEY));
}

function saveDismissal(userId: string): void {
  const ids = [...new Set([...readDismissedIds(), userId])];
  writeStorage(KEY, JSON.stringify(ids.slice(-MAX_DISMISSED_IDS)));
}

/**
 * Users who have dismissed the prompt since the page started. This is needed if the browser's storage isn't available.
 */
const dismissedUserIds = new Set<string>();

/** The prompt on the home page for users without a name. */
export function useNamePrompt() {
  const userId = useAuthOrNull()?.me?.user_id;
  const { missing } = useDisplayName();
  const [, rerender] = useReducer((count: number) => count + 1, 0);

  const open =
    missing &&
    !!userId &&
    !dismissedUserIds.has(userId) &&
    !readDismissedIds().includes(userId) &&
    !readPendingProfile();

  const dismiss = useCallback(() => {
    if (!userId) return;
    saveDismissal(userId);
    dismissedUserIds.add(userId);
    rerender();
  }, [userId]);

  return { open, dismiss };
}
