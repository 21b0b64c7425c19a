import { hasUnsent, savesUnderWay } from "#core/api/save-queue.ts";
import { createStore } from "#core/page/store.ts";
import { LAST_WORK_MS } from "#shared/limits.ts";

/**
 * A part of the page that can close on its own, such as a sheet or the details beside a list. Unsaved work in it would
 * be lost.
 */
export interface ClosingPart {
  /** The part that contains this one. */
  outer?: ClosingPart;
  /** Whether this part closes when a link only changes the page's query string to `query`. */
  closesAt(query: URLSearchParams): boolean;
}

interface Work {
  what: string;
  part?: ClosingPart;
  /** Whether the current text is already being saved. */
  isSent?: () => boolean;
}
/** Whether a part is closing. */
type Going = (part: ClosingPart) => boolean;

const unsaved = new Set<Work>();
/** Work that the user has agreed to lose. It counts as unsaved again if the user stays after all. */
const givenUp = new Set<Work>();

/**
 * Registers unsaved work, and the part of the page that contains it. Returns a function that removes the work again.
 */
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

/** Returns the unsaved work of the whole page, or only of the parts that are closing. */
const workIn = (goes?: Going) => [...unsaved].filter(({ part }) => !goes || isWithin(part, goes));
const namesOf = (works: readonly Work[]) => [...new Set(works.map(({ what }) => what))];
export const listUnsavedWork = (goes?: Going): string[] => namesOf(workIn(goes));
export const listUnsentWork = (): string[] => namesOf(workIn().filter(({ isSent }) => !isSent?.()));

/** Discards work that can't be kept, so that the user isn't asked about it. */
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

/** The current prompt about unsaved work. The frame shows it. */
export const leaveQuestion = createStore<LeaveQuestion | null>(null);

const inWords = new Intl.ListFormat("en-US");
export const unsavedChangesTo = (works: Iterable<string>) =>
  `You have unsaved changes to ${inWords.format(works)}`;

/**
 * Returns whether the user can leave the page. If unsaved work would be lost, asks the user first. With `goes`, this
 * only applies to the parts of the page for which `goes` returns true. If the user navigates elsewhere while the dialog
 * is open, the dialog applies to the new destination.
 */
export async function mayLeave(goes?: Going): Promise<boolean> {
  if (workIn(goes).length === 0) return true;
  // Wait a moment for running saves, because they may include this work. If no unsaved work is left once they finish,
  // the dialog closes by itself.
  const saving = savesUnderWay().length > 0 ? areSaved() : undefined;
  if (saving) await Promise.race([saving, sleep(PATIENCE_MS)]);
  const works = listUnsavedWork(goes);
  if (works.length === 0) return true;
  const answer = ask(`${unsavedChangesTo(works)}. Leave without saving them?`, goes);
  const question = leaveQuestion.get();
  void saving?.then(() => {
    if (leaveQuestion.get() === question && workIn(goes).length === 0) question?.answer(true);
  });
  return answer;
}

/** Like `mayLeave`, but for closing one part of the page or replacing its content. */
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

/**
 * Calls `send` right before the user leaves the window, the workspace or the session. Returns a function that cancels
 * this.
 */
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
    waits: "You'll switch workspaces once your last changes are saved",
    loses: "Your last changes couldn't be saved. Switch workspaces without saving them?",
  },
};
type Parting = keyof typeof PARTINGS;

/** Names the kinds of changes that stay on this computer, because other changes that couldn't be saved will be lost. */
const WAITING_EDITS =
  "Some of your changes couldn't be saved. Changes to leads and boxes stay on this computer: Zanquill saves leads when you next sign in here, and boxes when you open their shipment. Sign out now?";

/** A save can need several requests. The next request starts within this time. */
const NEXT_REQUEST_MS = 50;
/** How long the user waits before a message appears. */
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

/** Waits for the running saves. Returns false if one of them fails or takes too long. */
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

/** Waits until the stored edits are being sent. This takes a moment, because each record is read first. */
async function keptEditsSetOut(keepsEdits: () => boolean): Promise<void> {
  const until = Date.now() + PATIENCE_MS;
  while (keepsEdits() && savesUnderWay().length === 0 && Date.now() < until) await sleep(NEXT_REQUEST_MS);
}

/**
 * Like `mayLeave`, but for leaving the session or the workspace. Also waits for running saves. `keepsEdits` returns
 * whether edits are stored on this computer for the next session.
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
  // Ask again, because the user may have continued working in the meantime.
  const leaves =
    (await mayLeave()) && (keepsEdits() ? await ask(WAITING_EDITS) : areTaken || (await ask(loses)));
  if (!leaves) {
    for (const work of givenUp) unsaved.add(work);
    givenUp.clear();
  }
  return leaves;
}
