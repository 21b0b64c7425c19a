/** If the session ends while the user is typing, keeps the text in memory until the same user signs in again. */
import { useEffect, useLayoutEffect, useState } from "react";
import { toast } from "sonner";
import { createStore } from "#core/page/store.ts";
import { unsavedChangesTo } from "#core/session/leaving.ts";
import { sessionStore, wasSessionCutOff, workspaceInUse } from "#core/session/session-store.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useHeldWindow, useLeaveGuard } from "../hooks/use-leave-guard.ts";
import { isSame } from "./values.ts";

interface CutOffWork {
  place: { email?: string | null; path: string };
  workspaceId: string | null;
  /** Distinguishes this work from everything else that was typed on the page. */
  what: unknown;
  work: unknown;
  /** The name of this work in the prompt about unsaved changes, such as "your alert". */
  unsaved?: string;
}

const cutOff = createStore<readonly CutOffWork[]>([]);

/** Identifies the user and the page. The workspace isn't part of this, because it may not have loaded yet. */
const placeOfWork = () => ({ email: sessionStore.get().host?.email, path: location.pathname });

/**
 * Keeps `work` if the session ends, and passes it to `restore` once the same user is back on the same page. Return
 * undefined from `work` if there is nothing to keep. Forms with `useForm` already do this.
 */
export function useCutOffWork<Work>(
  what: () => unknown,
  work: () => Work | undefined,
  restore: (work: Work) => void,
  unsaved?: string,
): void {
  const [place] = useState(placeOfWork);
  const keep = useLatestCallback(() => {
    const left = wasSessionCutOff() ? work() : undefined;
    if (left === undefined) return;
    const workspaceId = workspaceInUse();
    cutOff.set([...cutOff.get(), { place, workspaceId, what: what(), work: left, unsaved }]);
  });
  useLayoutEffect(() => keep, [keep]);
  useEffect(() => {
    const found = cutOff
      .get()
      .find(
        (it) => isSame(it.place, place) && it.workspaceId === workspaceInUse() && isSame(it.what, what()),
      );
    if (!found) return;
    cutOff.set(cutOff.get().filter((it) => it !== found));
    restore(found.work as Work);
  });
}

/**
 * Protects typed text in an editor that doesn't use `useForm`. The user is asked before leaving the page. If the
 * session ends, the text is restored after the next sign-in. With a `record`, it is only restored in the editor of the
 * same record.
 */
export function useTypedWork<Work>(
  what: string,
  work: Work | undefined,
  restore: (work: Work) => void,
  record?: string,
): () => void {
  const release = useLeaveGuard(work !== undefined, what);
  useCutOffWork(
    () => [what, record],
    () => work,
    restore,
    what,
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
export function useKeptWorkNotice(): void {
  const { host } = sessionStore.use();
  const works = cutOff
    .use()
    .filter(
      ({ place, workspaceId }) =>
        !host?.signedIn || (place.email === host.email && workspaceId === workspaceInUse()),
    )
    .flatMap(({ unsaved }) => unsaved ?? []);
  useHeldWindow(works.length > 0);
  const told = host?.signedIn && works.length > 0 ? unsavedChangesTo(new Set(works)) : undefined;
  useEffect(() => {
    if (!told) return;
    const timer = setTimeout(() => {
      toast.info(told, {
        id: TOAST_ID,
        description: "They were kept when your session ended. Open the form again to continue.",
        duration: Number.POSITIVE_INFINITY,
      });
    }, NOTICE_DELAY_MS);
    return () => {
      clearTimeout(timer);
      toast.dismiss(TOAST_ID);
    };
  }, [told]);
}
