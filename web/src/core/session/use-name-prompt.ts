import { useCallback, useReducer } from "react";
import { useAuthOrNull } from "./desktop-auth-context.tsx";
import { readPendingProfile } from "./pending-profile.ts";
import { useDisplayName, useUpdateDisplayName } from "./use-display-name.ts";

const KEY = "zq.name-prompt.dismissed.v1";
const KEPT = 20;

function dismissedIds(): string[] {
  const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? "[]");
  return (stored as unknown[]).filter((id) => typeof id === "string");
}

function isDismissed(userId: string): boolean {
  try {
    return dismissedIds().includes(userId);
  } catch {
    return false;
  }
}

function rememberDismissal(userId: string): void {
  try {
    const ids = [...new Set([...dismissedIds(), userId])];
    localStorage.setItem(KEY, JSON.stringify(ids.slice(-KEPT)));
  } catch {
    // Then it holds until the page ends.
  }
}

/** People who dismissed the prompt since the page started. */
const dismissedHere = new Set<string>();

interface SubmitCallbacks {
  onSuccess?: (name: string | null) => void;
  onError?: (error: Error) => void;
}

/** The question for a name that the home page asks of people without one. */
export function useNamePrompt() {
  const userId = useAuthOrNull()?.me?.user_id;
  const { missing } = useDisplayName();
  const save = useUpdateDisplayName();
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  const open =
    missing && !!userId && !dismissedHere.has(userId) && !isDismissed(userId) && !readPendingProfile();

  const submit = useCallback(
    (name: string, { onSuccess, onError }: SubmitCallbacks = {}) =>
      save.mutate(name, { onSuccess: ({ display_name }) => onSuccess?.(display_name), onError }),
    [save.mutate],
  );
  const dismiss = useCallback(() => {
    if (!userId) return;
    rememberDismissal(userId);
    dismissedHere.add(userId);
    redraw();
  }, [userId]);

  return { open, save, submit, dismiss };
}
