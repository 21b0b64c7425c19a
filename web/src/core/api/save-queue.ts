/**
 * Sends the saves of one record one after another, in the order in which they were made. Saves of other records don't
 * wait for them. `client.ts` sends every request that changes something through `sendInOrder`.
 */
import { ApiError } from "./api-error.ts";

interface Save {
  /** The IDs of the records that this save changes, or a path if there is no ID. */
  recordIds: readonly string[];
  startedAt: number;
  /** Whether the request was sent. Until then, closing the window would lose the save. */
  isSent?: boolean;
  /** Resolves to true if the service has accepted the save. */
  result: Promise<boolean>;
  succeed(): void;
  fail(): void;
}

/** The running saves, oldest first. */
let saves: readonly Save[] = [];
const subscribers = new Set<() => void>();

function setSaves(next: readonly Save[]): void {
  saves = next;
  for (const notify of subscribers) notify();
}

function addSave(recordIds: readonly string[]): Save {
  const { promise: result, resolve } = Promise.withResolvers<boolean>();
  const finish = (isSaved: boolean) => {
    setSaves(saves.filter((other) => other !== save));
    resolve(isSaved);
  };
  const save: Save = {
    recordIds,
    startedAt: Date.now(),
    result,
    succeed: () => finish(true),
    fail: () => finish(false),
  };
  setSaves([...saves, save]);
  return save;
}

/**
 * Records that `readThenWrite` is about to write. Their save has already waited for earlier ones, so the write doesn't
 * wait again.
 */
const readySaves = new Map<string, Save>();

/** Waits until these saves have ended. With `mustSucceed`, throws if one of them has failed. */
async function waitForEarlierSaves(earlierSaves: readonly Save[], mustSucceed: boolean): Promise<void> {
  const results = await Promise.all(earlierSaves.map(({ result }) => result));
  if (mustSucceed && results.includes(false))
    throw new ApiError(
      "conflict",
      409,
      "An earlier change here couldn't be saved, so nothing was sent. Check it, then try again.",
    );
}

/**
 * Sends a save once all earlier saves of its records have ended. With `requiresEarlierSaves`, the save fails if one of
 * them has failed.
 */
export async function sendInOrder<Result>(
  recordIds: readonly string[],
  send: (save: Save) => Promise<Result>,
  requiresEarlierSaves = false,
): Promise<Result> {
  // If `readThenWrite` has already waited for earlier saves, don't wait again.
  const readyId = recordIds.find((id) => readySaves.has(id));
  if (readyId !== undefined) {
    const save = readySaves.get(readyId)!;
    readySaves.delete(readyId);
    return send(save);
  }

  const earlierSaves = saves.filter((save) => save.recordIds.some((id) => recordIds.includes(id)));
  const save = addSave(recordIds);
  try {
    // If there are none, send it immediately, because the window may be closing.
    if (earlierSaves.length > 0) await waitForEarlierSaves(earlierSaves, requiresEarlierSaves);
    const result = await send(save);
    save.succeed();
    return result;
  } catch (error) {
    save.fail();
    throw error;
  }
}

/**
 * Reads a record and writes it back, without another save in between. `write` must send only one request. A second one
 * would wait for this save to end, which never happens, because the save waits for `write`.
 */
export const readThenWrite = <Stored, Result>(
  recordId: string,
  read: () => Promise<Stored>,
  write: (stored: Stored) => Promise<Result>,
): Promise<Result> =>
  sendInOrder([recordId], async (save) => {
    const stored = await read();
    readySaves.set(recordId, save);
    try {
      return await write(stored);
    } finally {
      readySaves.delete(recordId);
    }
  });

/** Returns a promise for each running save. It resolves to true if the save succeeds. */
export const getRunningSaves = (): Promise<boolean>[] => saves.map(({ result }) => result);

/** Whether any save hasn't been sent yet. Closing the window would lose it. */
export const hasUnsentSaves = (): boolean => saves.some(({ isSent }) => !isSent);

/** When the oldest running save started. */
export const getSaveStartTime = (): number | undefined => saves[0]?.startedAt;

export function subscribeToSaves(notify: () => void): () => void {
  subscribers.add(notify);
  return () => void subscribers.delete(notify);
}

export const clearSaves = (): void => setSaves([]);
