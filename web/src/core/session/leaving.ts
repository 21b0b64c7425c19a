import { hasUnsent, savesUnderWay } from "#core/api/save-queue.ts";
import { createStore } from "#core/page/store.ts";
import { LAST_WORK_MS } from "#shared/limits.ts";

/** A part of the page that closes alone, with the work in it: a sheet, or the details beside a list. */
export interface ClosingPart {
  /** The one that it stands in itself. */
  outer?: ClosingPart;
  /** Whether a link within its page, to this query, closes it. */
  closesAt(query: URLSearchParams): boolean;
}

interface Work {
  what: string;
  part?: ClosingPart;
  /** Whether it is being saved just as it stands. */
  isSent?: () => boolean;
}
/** Tells whether a part goes. */
type Going = (part: ClosingPart) => boolean;

const unsaved = new Set<Work>();
/** What the person gave up, for as long as it is still on its page. */
const givenUp = new Set<Work>();

/** Notes unsaved work, in the part that it stands in, until the returned function is called. */
export function guardLeaving(what: string, part?: ClosingPart, isSent?: Work["isSent"]): () => void {
  const work = { what, part, isSent };
  unsaved.add(work);
  return () => {
    unsaved.delete(work);
    givenUp.delete(work);
  };
}

const isWithin = (part: ClosingPart | undefined, goes: Going): boolean =>
  part !== undefined && (goes(part) || isWithin(part.outer, goes));

/** All of the page's, or what stands in the parts that go. */
const workIn = (goes?: Going) => [...unsaved].filter(({ part }) => !goes || isWithin(part, goes));
const namesOf = (works: readonly Work[]) => [...new Set(works.map(({ what }) => what))];
export const listUnsavedWork = (goes?: Going): string[] => namesOf(workIn(goes));
export const listUnsentWork = (): string[] => namesOf(workIn().filter(({ isSent }) => !isSent?.()));

/** For work that can't be kept any more: nothing asks about it. */
export function giveUpUnsavedWork(goes?: Going): void {
  for (const work of workIn(goes)) {
    unsaved.delete(work);
    givenUp.add(work);
  }
}

interface LeaveQuestion {
  text: string;
  answer(leave: boolean): void;
}

/** The question that waits for the person, which the frame draws. */
export const leaveQuestion = createStore<LeaveQuestion | null>(null);

const inWords = new Intl.ListFormat("en-US");
export const unsavedChangesTo = (works: Iterable<string>) =>
  `You have unsaved changes to ${inWords.format(works)}`;

/**
 * Whether the page, or only some parts of it, may go. Asks the person when unsaved work would go with it. Whoever
 * wants to leave for somewhere else meanwhile takes the question over.
 */
export async function mayLeave(goes?: Going): Promise<boolean> {
  if (workIn(goes).length === 0) return true;
  // It may be just what is being saved.
  if (savesUnderWay().length > 0) await Promise.race([areSaved(), sleep(PATIENCE_MS)]);
  const works = listUnsavedWork(goes);
  return works.length === 0 || ask(`${unsavedChangesTo(works)}. Leave without saving them?`, goes);
}

/** `mayLeave` for whoever closes a part of the page, or shows something else in it. */
export const mayClose = (closing: ClosingPart): Promise<boolean> => mayLeave((part) => part === closing);

function ask(text: string, goes?: Going): Promise<boolean> {
  leaveQuestion.get()?.answer(false);
  return new Promise((resolve) => {
    leaveQuestion.set({
      text,
      answer(leave) {
        leaveQuestion.set(null);
        if (leave) giveUpUnsavedWork(goes);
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

/** Beside these, something may have failed that isn't kept. */
const WAITING_EDITS =
  "Not all of your changes could be saved. Edits of leads and boxes wait on this computer: leads go out when you next sign in here, boxes when you open their shipment. Sign out without saving them now?";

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

/** An edit reads before it is saved, and until then no save under way tells of it. */
async function keptEditsSetOut(keepsEdits: () => boolean): Promise<void> {
  const until = Date.now() + PATIENCE_MS;
  while (keepsEdits() && savesUnderWay().length === 0 && Date.now() < until) await sleep(NEXT_REQUEST_MS);
}

/**
 * `mayLeave` for the session or the workspace, which end only when the service has what is still being saved.
 * `keepsEdits` tells of those that wait on this computer for the next session.
 */
export async function mayPartFrom(
  what: Parting,
  isSignedIn: () => boolean,
  keepsEdits = () => false,
): Promise<boolean> {
  if (!(await mayLeave())) return false;
  sendLastWrites();
  await keptEditsSetOut(keepsEdits);
  if (savesUnderWay().length === 0 && !keepsEdits()) return true;
  const { waits, loses } = PARTINGS[what];
  const areTaken = await lastWritesArrive(waits);
  if (!isSignedIn()) return true;
  // The person may have gone on working meanwhile.
  const leaves =
    (await mayLeave()) && (keepsEdits() ? await ask(WAITING_EDITS) : areTaken || (await ask(loses)));
  if (!leaves) {
    for (const work of givenUp) unsaved.add(work);
    givenUp.clear();
  }
  return leaves;
}
