import { LAST_WORK_MS } from "#shared/limits.ts";
import { writesUnderWay } from "../api/client.ts";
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
  text: string;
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
  return !work || ask(`You have unsaved changes to ${work.what}. Leave without saving them?`);
}

function ask(text: string): Promise<boolean> {
  leaveQuestion.get()?.answer(false);
  return new Promise((resolve) => {
    leaveQuestion.set({
      text,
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

/** A save may take several requests; the next one starts well within this time. */
const NEXT_REQUEST_MS = 50;
/** Whoever waits longer is told what for. */
const PATIENCE_MS = 1000;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

async function areWritesTaken(): Promise<boolean> {
  let writes = writesUnderWay();
  do {
    const answers = await Promise.allSettled(writes);
    if (answers.some(({ status }) => status === "rejected")) return false;
    await sleep(NEXT_REQUEST_MS);
    writes = writesUnderWay();
  } while (writes.length > 0);
  return true;
}

/** Waits for what is being saved. False when the service refuses some of it or takes too long. */
export async function lastWritesArrive(): Promise<boolean> {
  const toast = import("sonner").then((module) => module.toast);
  const id = "last-writes";
  const patience = setTimeout(async () => {
    (await toast)("You'll be signed out once your last changes are saved", { id, duration: LAST_WORK_MS });
  }, PATIENCE_MS);
  const areTaken = await Promise.race([areWritesTaken(), sleep(LAST_WORK_MS).then(() => false)]);
  clearTimeout(patience);
  (await toast).dismiss(id);
  return areTaken;
}

export const mayLoseLastWrites = (): Promise<boolean> =>
  ask("Your last changes couldn't be saved. Sign out without saving them?");
