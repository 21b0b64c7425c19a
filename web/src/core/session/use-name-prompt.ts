import { useCallback, useReducer } from "react";
import { textsIn } from "#core/api/api-error.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { useAuthOrNull } from "./desktop-auth-context.tsx";
import { readPendingProfile } from "./pending-profile.ts";
import { useDisplayName } from "./use-display-name.ts";

const KEY = "zq.name-prompt.dismissed.v1";
const KEPT = 20;

function dismissedIds(): string[] {
  return textsIn(readStorageJson(KEY));
}

function rememberDismissal(userId: string): void {
  const ids = [...new Set([...dismissedIds(), userId])];
  writeStorage(KEY, JSON.stringify(ids.slice(-KEPT)));
}

/**
 * Users who have dismissed the prompt since the page started. This is needed if the browser's storage isn't available.
 */
const dismissedHere = new Set<string>();

/** The prompt on the home page for users without a name. */
export function useNamePrompt() {
  const userId = useAuthOrNull()?.me?.user_id;
  const { missing } = useDisplayName();
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  const open =
    missing &&
    !!userId &&
    !dismissedHere.has(userId) &&
    !dismissedIds().includes(userId) &&
    !readPendingProfile();

  const dismiss = useCallback(() => {
    if (!userId) return;
    rememberDismissal(userId);
    dismissedHere.add(userId);
    redraw();
  }, [userId]);

  return { open, dismiss };
}
