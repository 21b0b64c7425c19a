/**
 * Sends the saves of one record one after another, in the order in which they were made. Saves of other records don't
 * wait for them. `client.ts` sends every request that changes something through `inOrder`.
 */
import { ApiError } from "./api-error.ts";

interface Save {
  /** The IDs of the records that this save changes, or a path if there is no ID. */
  records: readonly string[];
  since: number;
  /** Whether the request was sent. Until then, closing the window would lose the save. */
  isSent?: boolean;
  /** Resolves to true if the service has accepted the save. */
  ended: Promise<boolean>;
  end(isSaved: boolean): void;
}

/** The running saves, oldest first. */
let saves: readonly Save[] = [];
const watchers = new Set<() => void>();

function setSaves(next: readonly Save[]): void {
  saves = next;
  for (const notify of watchers) notify();
}

function addSave(records: readonly string[]): Save {
  const { promise: ended, resolve } = Promise.withResolvers<boolean>();
  const save: Save = {
    records,
    since: Date.now(),
    ended,
    end(isSaved) {
      setSaves(saves.filter((other) => other !== save));
      resolve(isSaved);
    },
  };
  setSaves([...saves, save]);
  return save;
}

/**
 * Records that `readThenWrite` is about to write. Their save has already waited for earlier ones, so the write doesn't
 * wait again.
 */
const writing = new Map<string, Save>();

/**
 * Sends a save once all earlier saves of its records have ended. With `needsEarlier`, the save fails if one of them has
 * failed.
 */
export async function inOrder<Answer>(
  records: readonly string[],
  send: (save: Save) => Promise<Answer>,
  needsEarlier = false,
): Promise<Answer> {
  const own = records.find((record) => writing.has(record));
  if (own !== undefined) {
    const save = writing.get(own)!;
    writing.delete(own);
    return send(save);
  }

  const earlier = saves.filter((save) => save.records.some((record) => records.includes(record)));
  const save = addSave(records);
  try {
    const areSaved =
      earlier.length === 0 || (await Promise.all(earlier.map((it) => it.ended))).every(Boolean);
    if (needsEarlier && !areSaved)
      throw new ApiError(
        "conflict",
        409,
        "An earlier change here couldn't be saved, so nothing was sent. Check it, then try again.",
      );
    const answer = await send(save);
    save.end(true);
    return answer;
  } catch (error) {
    save.end(false);
    throw error;
  }
}

/** Reads a record and writes it back, without another save in between. `write` must send only one request. */
export const readThenWrite = <Stored, Answer>(
  record: string,
  read: () => Promise<Stored>,
  write: (stored: Stored) => Promise<Answer>,
): Promise<Answer> =>
  inOrder([record], async (save) => {
    const stored = await read();
    writing.set(record, save);
    try {
      return await write(stored);
    } finally {
      writing.delete(record);
    }
  });

/** Returns a promise for each running save. It resolves to true if the save succeeds. */
export const savesUnderWay = (): Promise<boolean>[] => saves.map(({ ended }) => ended);

/** Whether any save hasn't been sent yet. Closing the window would lose it. */
export const hasUnsent = (): boolean => saves.some(({ isSent }) => !isSent);

/** When the oldest running save started. */
export const savingSince = (): number | undefined => saves[0]?.since;

export function watchSaves(notify: () => void): () => void {
  watchers.add(notify);
  return () => void watchers.delete(notify);
}

export const forgetSaves = (): void => setSaves([]);
