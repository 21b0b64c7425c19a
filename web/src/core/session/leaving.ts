import { LAST_WORK_MS } from "#shared/limits.ts";
import { hasUnsent, savesUnderWay } from "../api/write-line.ts";
import { createStore } from "./store.ts";

const unsaved = new Set<{ what: string }>();
/** What the person gave up, for as long as it is still on its page. */
const givenUp = new Set<{ what: string }>();

/** Notes unsaved work until the returned function is called. */
export function guardLeaving(what: string): () => void {
  const work = { what };
  unsaved.add(work);
  return () => {
    unsaved.delete(work);
    givenUp.delete(work);
  };
}

export const hasUnsavedWork = (): boolean => unsaved.size > 0;
export const listUnsavedWork = (): string[] => [...new Set([...unsaved].map(({ what }) => what))];

/** For work that can't be kept any more: nothing asks about it. */
export function giveUpUnsavedWork(): void {
  for (const work of unsaved) givenUp.add(work);
  unsaved.clear();
}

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
  if (unsaved.size === 0) return true;
  // It may be just what is being saved: then the question comes late, and goes by itself.
  const saving = savesUnderWay().length > 0 && areSaved();
  if (saving) await Promise.race([saving, sleep(PATIENCE_MS)]);
  const [work] = unsaved;
  if (!work) return true;
  const answer = ask(`You have unsaved changes to ${work.what}. Leave without saving them?`);
  const question = leaveQuestion.get();
  if (saving)
    void saving.then(() => {
      if (unsaved.size === 0 && leaveQuestion.get() === question) question?.answer(true);
    });
  return answer;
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

/** Until the returned function is called, `send` runs right before the window, the workspace or the session is left. */
export function beforeLeaving(send: () => void): () => void {
  lastWrites.add(send);
  return () => void lastWrites.delete(send);
}

export function sendLastWrites(): void {
  for (const send of lastWrites) send();
}

window.addEventListener("pagehide", sendLastWrites);
window.addEventListener("beforeunload", (event) => {
  sendLastWrites();
  if (hasUnsent()) event.preventDefault();
});

const PARTINGS = {
  session: {
    waits: "You'll be signed out once your last changes are saved",
    loses: "Your last changes couldn't be saved. Sign out without saving them?",
  },
  workspace: {
    waits: "The workspace changes once your last changes are saved",
    loses: "Your last changes couldn't be saved. Change the workspace without saving them?",
  },
};
type Parting = keyof typeof PARTINGS;

/** A save may take several requests; the next one starts well within this time. */
const NEXT_REQUEST_MS = 50;
/** Whoever waits longer is told what for. */
const PATIENCE_MS = 1000;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

async function areSaved(): Promise<boolean> {
  do {
    const ends = await Promise.all(savesUnderWay());
    if (ends.includes(false)) return false;
    await sleep(NEXT_REQUEST_MS);
  } while (savesUnderWay().length > 0);
  return true;
}

/** Waits for what is being saved. False when the service refuses some of it or takes too long. */
async function lastWritesArrive(waits: string): Promise<boolean> {
  const toast = import("sonner").then((module) => module.toast);
  const id = "last-writes";
  const patience = setTimeout(async () => {
    (await toast)(waits, { id, duration: LAST_WORK_MS });
  }, PATIENCE_MS);
  const areTaken = await Promise.race([areSaved(), sleep(LAST_WORK_MS).then(() => false)]);
  clearTimeout(patience);
  (await toast).dismiss(id);
  return areTaken;
}

/** `mayLeave` for the session or the workspace, which end only when the service has what is still being saved. */
export async function mayPartFrom(what: Parting, isSignedIn: () => boolean): Promise<boolean> {
  if (!(await mayLeave())) return false;
  sendLastWrites();
  if (savesUnderWay().length === 0) return true;
  const { waits, loses } = PARTINGS[what];
  const areTaken = await lastWritesArrive(waits);
  if (!isSignedIn()) return true;
  // The person may have gone on working meanwhile.
  const leaves = (await mayLeave()) && (areTaken || (await ask(loses)));
  if (!leaves) {
    for (const work of givenUp) unsaved.add(work);
    givenUp.clear();
  }
  return leaves;
}
