/** What was being typed when the session ended under it. It waits in memory for the same person to come back. */
import { useEffect, useLayoutEffect, useState } from "react";
import { sessionStore, wasSessionCutOff, workspaceInUse } from "#core/session/session-store.ts";
import { createStore } from "#core/session/store.ts";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { useLeaveGuard } from "../hooks/use-leave-guard.ts";
import { isSame } from "./values.ts";

interface CutOffWork {
  place: string;
  workspaceId: string | null;
  /** Tells it from the page's other work. */
  what: unknown;
  work: unknown;
}

const cutOff = createStore<readonly CutOffWork[]>([]);

/** Person and page. The workspace may be known only later. */
const placeOfWork = () => JSON.stringify([sessionStore.get().host?.email, location.pathname]);

/**
 * Keeps `work` if the session ends under it, and gives it to `restore` once the person is back at the same thing.
 * Undefined is nothing to keep. What stands in a `useForm` is kept already.
 */
export function useCutOffWork<Work>(
  what: () => unknown,
  work: () => Work | undefined,
  restore: (work: Work) => void,
): void {
  const [place] = useState(placeOfWork);
  const keep = useLatestCallback(() => {
    const left = wasSessionCutOff() ? work() : undefined;
    if (left === undefined) return;
    const { workspaceId, given } = sessionStore.get();
    const entry = { place, workspaceId: workspaceId ?? given?.workspaceId ?? null, what: what(), work: left };
    cutOff.set([...cutOff.get(), entry]);
  });
  useLayoutEffect(() => keep, [keep]);
  useEffect(() => {
    const found = cutOff
      .get()
      .find((it) => it.place === place && it.workspaceId === workspaceInUse() && isSame(it.what, what()));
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
  );
}
