import { getRunningSaves, hasUnsentSaves } from "#core/api/save-queue.ts";
import { createStore } from "#core/page/store.ts";
import { LAST_WRITES_TIMEOUT_MS } from "#shared/limits.ts";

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

interface UnsavedWork {
  label: string;
  part?: ClosingPart;
  /** Whether the current text is already being saved. */
  isSent?: () => boolean;
}
/** Whether a part is closing. */
type PartFilter = (part: ClosingPart) => boolean;

const unsavedWork = new Set<UnsavedWork>();
/** Work that the user has agreed to lose. It counts as unsaved again if the user stays after all. */
const discardedWork = new Set<UnsavedWork>();

/**
 * Registers unsaved work, and the part of the page that contains it. Returns a function that removes the work again.
 */
export function registerUnsavedWork(
  label: string,
  part?: ClosingPart,
  isSent?: UnsavedWork["isSent"],
): () => void {
  const work = { label, part, isSent };
  unsavedWork.add(work);
  return () => {
    unsavedWork.delete(work);
    discardedWork.delete(work);
  };
}

const isInMatchingPart = (part: ClosingPart | undefined, filter: PartFilter): boolean =>
  part !== undefined && (filter(part) || isInMatchingPart(part.outer, filter));

/** Returns the unsaved work of the whole page, or only of the parts that are closing. */
const findUnsavedWork = (filter?: PartFilter) =>
  [...unsavedWork].filter(({ part }) => !filter || isInMatchingPart(part, filter));
const getLabels = (works: readonly UnsavedWork[]) => [...new Set(works.map(({ label }) => label))];
export const listUnsavedWork = (filter?: PartFilter): string[] => getLabels(findUnsavedWork(filter));
export const listUnsentWork = (): string[] =>
  getLabels(findUnsavedWork().filter(({ isSent }) => !isSent?.()));

/** Discards work that can't be kept, so that the user isn't asked about it. */
export function discardUnsavedWork(filter?: PartFilter): void {
  for (const work of findUnsavedWork(filter)) {
    unsavedWork.delete(work);
    discardedWork.add(work);
  }
}

interface LeavePrompt {
  text: string;
  answer(shouldLeave: boolean): void;
}

/** The current prompt about unsaved work. The frame shows it. */
export const leavePrompt = createStore<LeavePrompt | null>(null);

const listFormatter = new Intl.ListFormat("en-US");
export const describeUnsavedChanges = (labels: Iterable<string>) =>
  `You have unsaved changes to ${listFormatter.format(labels)}`;

/**
 * Returns whether the user can leave the page. If unsaved work would be lost, asks the user first. With `filter`, this
 * only applies to the parts of the page for which `filter` returns true. If the user navigates elsewhere while the
 * dialog is open, the dialog applies to the new destination.
 */
export async function confirmLeave(filter?: PartFilter): Promise<boolean> {
  if (findUnsavedWork(filter).length === 0) return true;
  // Wait a moment for running saves, because they may include this work. If no unsaved work is left once they finish,
  // the dialog closes by itself.
  const pendingSaves = getRunningSaves().length > 0 ? waitForSaves() : undefined;
  if (pendingSaves) await Promise.race([pendingSaves, sleep(MESSAGE_DELAY_MS)]);
  const labels = listUnsavedWork(filter);
  if (labels.length === 0) return true;
  const decision = showLeavePrompt(`${describeUnsavedChanges(labels)}. Leave without saving them?`, filter);
  const prompt = leavePrompt.get();
  void pendingSaves?.then(() => {
    if (leavePrompt.get() === prompt && findUnsavedWork(filter).length === 0) prompt?.answer(true);
  });
  return decision;
}

/** Like `confirmLeave`, but for closing one part of the page or replacing its content. */
export const confirmClose = (closingPart: ClosingPart): Promise<boolean> =>
  confirmLeave((part) => part === closingPart);

function showLeavePrompt(text: string, filter?: PartFilter): Promise<boolean> {
  leavePrompt.get()?.answer(false);
  return new Promise((resolve) => {
    leavePrompt.set({
      text,
      answer(shouldLeave) {
        leavePrompt.set(null);
        if (shouldLeave) discardUnsavedWork(filter);
        resolve(shouldLeave);
      },
    });
  });
}

const lastWriteCallbacks = new Set<() => void>();

/**
 * Calls `send` right before the user leaves the window, the workspace or the session. Returns a function that cancels
 * this.
 */
export function onBeforeLeave(send: () => void): () => void {
  lastWriteCallbacks.add(send);
  return () => void lastWriteCallbacks.delete(send);
}

export function sendLastWrites(): void {
  for (const send of lastWriteCallbacks) send();
}

window.addEventListener("pagehide", sendLastWrites);
window.addEventListener("beforeunload", (event) => {
  sendLastWrites();
  if (hasUnsentSaves()) event.preventDefault();
});

const EXIT_MESSAGES = {
  session: {
    waitMessage: "You'll be signed out once your last changes are saved",
    lossMessage: "Your last changes couldn't be saved. Sign out without saving them?",
  },
  workspace: {
    waitMessage: "You'll switch workspaces once your last changes are saved",
    lossMessage: "Your last changes couldn't be saved. Switch workspaces without saving them?",
  },
};
type ExitKind = keyof typeof EXIT_MESSAGES;

/** Names the kinds of changes that stay on this computer, because other changes that couldn't be saved will be lost. */
const STORED_EDITS_MESSAGE =
  "Some of your changes couldn't be saved. Changes to leads and boxes stay on this computer: Zanquill saves leads when you next sign in here, and boxes when you open their shipment. Sign out now?";

/** A save can need several requests. The next request starts within this time. */
const NEXT_REQUEST_MS = 50;
/** How long the user waits before a message appears. */
const MESSAGE_DELAY_MS = 1000;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

async function waitForSaves(): Promise<boolean> {
  do {
    const results = await Promise.all(getRunningSaves());
    if (results.includes(false)) return false;
    await sleep(NEXT_REQUEST_MS);
  } while (getRunningSaves().length > 0);
  return true;
}

/** Waits for the running saves. Returns false if one of them fails or takes too long. */
async function waitForLastWrites(message: string): Promise<boolean> {
  const toast = import("sonner").then((module) => module.toast);
  const id = "last-writes";
  const timer = setTimeout(async () => {
    (await toast)(message, { id, duration: LAST_WRITES_TIMEOUT_MS });
  }, MESSAGE_DELAY_MS);
  const isSaved = await Promise.race([waitForSaves(), sleep(LAST_WRITES_TIMEOUT_MS).then(() => false)]);
  clearTimeout(timer);
  (await toast).dismiss(id);
  return isSaved;
}

/** Waits until the stored edits are being sent. This takes a moment, because each record is read first. */
async function waitUntilEditsAreSent(hasUnsentEdits: () => boolean): Promise<void> {
  const deadline = Date.now() + MESSAGE_DELAY_MS;
  while (hasUnsentEdits() && getRunningSaves().length === 0 && Date.now() < deadline)
    await sleep(NEXT_REQUEST_MS);
}

/**
 * Like `confirmLeave`, but for leaving the session or the workspace. Also waits for running saves. `hasUnsentEdits`
 * returns whether edits are stored on this computer for the next session.
 */
export async function confirmExit(
  kind: ExitKind,
  isSignedIn: () => boolean,
  hasUnsentEdits = () => false,
): Promise<boolean> {
  if (!(await confirmLeave())) return false;
  sendLastWrites();
  await waitUntilEditsAreSent(hasUnsentEdits);
  if (getRunningSaves().length === 0 && !hasUnsentEdits()) return true;
  const { waitMessage, lossMessage } = EXIT_MESSAGES[kind];
  const isSaved = await waitForLastWrites(waitMessage);
  if (!isSignedIn()) return true;
  // Ask again, because the user may have continued working in the meantime.
  let shouldLeave = await confirmLeave();
  if (shouldLeave && hasUnsentEdits()) shouldLeave = await showLeavePrompt(STORED_EDITS_MESSAGE);
  else if (shouldLeave && !isSaved) shouldLeave = await showLeavePrompt(lossMessage);
  if (!shouldLeave) {
    for (const work of discardedWork) unsavedWork.add(work);
    discardedWork.clear();
  }
  return shouldLeave;
}
