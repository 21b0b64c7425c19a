import { createStore } from "./store.ts";

const unsaved = new Set<{ what: string }>();

/** Notes unsaved work until the returned function is called. */
export function guardLeaving(what: string): () => void {
  const work = { what };
  unsaved.add(work);
  return () => void unsaved.delete(work);
}

export const hasUnsavedWork = (): boolean => unsaved.size > 0;

/** For work that can't be kept any more: nothing asks about it. */
export const giveUpUnsavedWork = (): void => unsaved.clear();

interface LeaveQuestion {
  what: string;
  answer(leave: boolean): void;
}

/** The question that waits for the person, which the frame draws. */
export const leaveQuestion = createStore<LeaveQuestion | null>(null);

/**
 * Whether the page may go. Asks the person when unsaved work would go with it. Whoever wants to leave for somewhere
 * else meanwhile takes the question over.
 */
export async function mayLeave(): Promise<boolean> {
  const [work] = unsaved;
  if (!work) return true;
  leaveQuestion.get()?.answer(false);
  return new Promise((resolve) => {
    leaveQuestion.set({
      what: work.what,
      answer(leave) {
        leaveQuestion.set(null);
        if (leave) giveUpUnsavedWork();
        resolve(leave);
      },
    });
  });
}

const lastWrites = new Set<() => void>();

export function sendLastWrites(): void {
  for (const send of lastWrites) send();
}

/** Until the returned function is called, `send` runs right before the window, the workspace or the session is left. */
export function beforeLeaving(send: () => void): () => void {
  lastWrites.add(send);
  window.addEventListener("beforeunload", sendLastWrites);
  window.addEventListener("pagehide", sendLastWrites);
  return () => void lastWrites.delete(send);
}
