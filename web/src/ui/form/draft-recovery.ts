/** If the session ends while the user is typing, keeps the text in memory until the same user signs in again. */
import { useEffect, useLayoutEffect, useState } from "react";
import { toast } from "sonner";
import { createStore } from "#core/page/store.ts";
import { describeUnsavedChanges } from "#core/session/leaving.ts";
import { getActiveWorkspaceId, sessionStore, wasSessionCutOff } from "#core/session/session-store.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useLeaveGuard, useWindowGuard } from "../hooks/use-leave-guard.ts";
import { isSame } from "./values.ts";

interface SavedDraft {
  origin: { email?: string | null; path: string };
  workspaceId: string | null;
  /** Distinguishes this work from everything else that was typed on the page. */
  key: unknown;
  draft: unknown;
  /** The name of this work in the prompt about unsaved changes, such as "your alert". */
  unsavedName?: string;
}

const savedDrafts = createStore<readonly SavedDraft[]>([]);

/** Identifies the user and the page. The workspace isn't part of this, because it may not have loaded yet. */
const getOrigin = () => ({ email: sessionStore.get().authState?.email, path: location.pathname });

/**
 * Keeps `getDraft` if the session ends, and passes it to `restore` once the same user is back on the same page. Return
 * undefined from `getDraft` if there is nothing to keep. Forms with `useForm` already do this.
 */
export function useDraftRecovery<Draft>(
  getKey: () => unknown,
  getDraft: () => Draft | undefined,
  restore: (draft: Draft) => void,
  unsavedName?: string,
): void {
  const [origin] = useState(getOrigin);
  const saveDraft = useLatestCallback(() => {
    const unsavedDraft = wasSessionCutOff() ? getDraft() : undefined;
    if (unsavedDraft === undefined) return;
    const workspaceId = getActiveWorkspaceId();
    savedDrafts.set([
      ...savedDrafts.get(),
      { origin, workspaceId, key: getKey(), draft: unsavedDraft, unsavedName },
    ]);
  });
  // Save the draft when the component unmounts.
  useLayoutEffect(() => saveDraft, [saveDraft]);
  useEffect(() => {
    const savedDraft = savedDrafts
      .get()
      .find(
        (it) =>
          isSame(it.origin, origin) && it.workspaceId === getActiveWorkspaceId() && isSame(it.key, getKey()),
      );
    if (!savedDraft) return;
    savedDrafts.set(savedDrafts.get().filter((it) => it !== savedDraft));
    restore(savedDraft.draft as Draft);
  });
}

/**
 * Protects typed text in an editor that doesn't use `useForm`. The user is asked before leaving the page. If the
 * session ends, the text is restored after the next sign-in. With a `recordId`, it is only restored in the editor of
 * the same record.
 */
export function useDraftGuard<Draft>(
  unsavedName: string,
  draft: Draft | undefined,
  restore: (restoredDraft: Draft) => void,
  recordId?: string,
): () => void {
  const release = useLeaveGuard(draft !== undefined, unsavedName);
  useDraftRecovery(
    () => [unsavedName, recordId],
    () => draft,
    restore,
    unsavedName,
  );
  return release;
}

const TOAST_ID = "kept-work";
/** Gives open editors time to restore their own text first. */
const NOTICE_DELAY_MS = 3000;

/**
 * Reminds the user of unsaved text whose editor closed when the session ended. Until the editor is open again, the user
 * is also asked before closing the window.
 */
export function useSavedDraftNotice(): void {
  const { authState } = sessionStore.use();
  const unsavedNames = savedDrafts
    .use()
    .filter(
      ({ origin, workspaceId }) =>
        !authState?.signedIn || (origin.email === authState.email && workspaceId === getActiveWorkspaceId()),
    )
    .map(({ unsavedName }) => unsavedName)
    .filter((name) => name !== undefined);
  useWindowGuard(unsavedNames.length > 0);
  const message =
    authState?.signedIn && unsavedNames.length > 0
      ? describeUnsavedChanges(new Set(unsavedNames))
      : undefined;
  useEffect(() => {
    if (!message) return;
    const timer = setTimeout(() => {
      toast.info(message, {
        id: TOAST_ID,
        description: "They were kept when your session ended. Open the form again to continue.",
        duration: Number.POSITIVE_INFINITY,
      });
    }, NOTICE_DELAY_MS);
    return () => {
      clearTimeout(timer);
      toast.dismiss(TOAST_ID);
    };
  }, [message]);
}
