/** What was being typed when the session ended under it. It waits in memory for the same person to come back. */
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
  /** Tells it from the page's other work. */
  what: unknown;
  work: unknown;
  /** What the question at leaving calls it, if it asks. */
  unsaved?: string;
}

const cutOff = createStore<readonly CutOffWork[]>([]);

/** Person and page. The workspace may be known only later. */
const placeOfWork = () => ({ email: sessionStore.get().host?.email, path: location.pathname });

/**
 * Keeps `work` if the session ends under it, and gives it to `restore` once the person is back at the same thing.
 * Undefined is nothing to keep. What stands in a `useForm` is kept already.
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
 * For an editor without a `useForm`: leaving asks about the `work`, and the session's end doesn't cost it. A `record`
 * tells it from the same work on another one.
 */
export function useTypedWork<Work>(
  what: string,
  work: Work | undefined,
  restore: (work: Work) => void,
  record?: string,
): void {
  useLeaveGuard(work !== undefined, what);
  useCutOffWork(
    () => [what, record],
    () => work,
    restore,
    what,
  );
}

const TOAST_ID = "kept-work";
/** By then the editors that are open after the new sign-in have taken up theirs. */
const PAGE_STANDS_MS = 3000;

/** Work whose editor was closed with the session waits until that is opened again. It is told of, and holds the window. */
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
        description: "They were kept as your session ended, and come back when you open it again.",
        duration: Number.POSITIVE_INFINITY,
      });
    }, PAGE_STANDS_MS);
    return () => {
      clearTimeout(timer);
      toast.dismiss(TOAST_ID);
    };
  }, [told]);
}
