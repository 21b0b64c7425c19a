import { isRecord } from "./api-error.ts";
import { recordsInTurn, touch } from "./write-line.ts";

interface OwnSave {
  about: readonly string[];
  method: string;
  path: string;
  body: unknown;
  answer: unknown;
}

/** Within this time the page has read anew what its own save changed. */
const SHOWN_MS = 60_000;

let saves: readonly (OwnSave & { at: number })[] = [];

export function noteOwnSave(save: OwnSave): void {
  const now = Date.now();
  saves = [...saves.filter(({ at }) => now - at < SHOWN_MS), { ...save, at: now }];
}

type Fields = Record<string, unknown>;
type IsSame = (a: unknown, b: unknown) => boolean;

const isEntry = (value: unknown): value is Fields => isRecord(value) && value.id !== undefined;
const areEntries = (value: unknown): value is Fields[] => Array.isArray(value) && value.every(isEntry);
const recordsOf = (value: unknown) => [value].flat().filter(isRecord);

/** The record that a save has answered with, or the entry with this id of one of its lists. */
function answeredRecord(answer: unknown, id?: unknown): Fields | undefined {
  const records = recordsOf(answer).flatMap((it) => [it, ...Object.values(it).filter(areEntries).flat()]);
  return id === undefined ? records[0] : records.find((it) => it.id === id);
}

/**
 * Whether all in which a record differs from what was `seen` was saved here a moment ago: the page may not show it yet.
 * The values count, since a colleague may have changed the same fields after that, and the answer to a save tells of
 * other people's changes too. Both have the service's names, and the entries of their lists their ids.
 */
export function isOwnWork(stored: unknown, seen: unknown, isSame: IsSame): boolean {
  const asked = recordsInTurn();
  const own = saves.filter(
    ({ at, about }) =>
      Date.now() - at < SHOWN_MS && about.some((record) => asked.some((other) => touch(record, other))),
  );
  /** The saves of one entry of a list are those whose path ends with its id. */
  const savesOf = (id: unknown) =>
    own.filter(({ path }) => path.endsWith(`/${encodeURIComponent(String(id))}`));

  const holds = (whole: unknown, part: unknown): boolean =>
    isSame(whole, part) ||
    (isRecord(whole) &&
      isRecord(part) &&
      Object.keys(part).every((name) => holds(whole[name], part[name]))) ||
    (Array.isArray(whole) &&
      Array.isArray(part) &&
      whole.length === part.length &&
      part.every((entry, at) => holds(whole[at], entry)));

  /** The latest save of a field counts: a colleague may have put back what an earlier one replaced. */
  function wasSent(name: string, value: unknown, sent: readonly OwnSave[], id?: unknown): boolean {
    for (const { method, body, answer } of sent.toReversed()) {
      const typed = isRecord(body) && name in body ? [body[name]] : [];
      // An amount comes back as the service writes it.
      const record = answeredRecord(answer, id);
      const written = record && name in record ? [record[name]] : [];
      // What is removed goes from the other lists too, such as a product from its boxes.
      const hasFollowed = method === "DELETE" && Array.isArray(value) && !areEntries(value);
      if (typed.length > 0 || (hasFollowed && written.length > 0))
        return [...typed, ...written].some((whole) => holds(whole, value));
    }
    return false;
  }

  /** Whether the entry has all that somebody typed for a new one, as far as it shows that. */
  function isMadeOf(entry: Fields, typed: Fields): boolean {
    const shared = Object.keys(typed).filter((name) => name in entry);
    return shared.length > 0 && shared.every((name) => isSame(typed[name], entry[name]));
  }

  function isOwnList(now: Fields[], before: Fields[]): boolean {
    const isRemoved = ({ id }: Fields) => savesOf(id).some(({ method }) => method === "DELETE");
    const isAdded = (entry: Fields) =>
      own.some(
        ({ method, body, answer }) =>
          method === "POST" &&
          (recordsOf(answer).some(({ id }) => id === entry.id) ||
            recordsOf(body).some((typed) => isMadeOf(entry, typed))),
      );
    return (
      before.every((old) => now.some(({ id }) => id === old.id) || isRemoved(old)) &&
      now.every((entry) => {
        const old = before.find(({ id }) => id === entry.id);
        return old ? isOwnRecord(entry, old, savesOf(entry.id), entry.id) : isAdded(entry);
      })
    );
  }

  const isOwnRecord = (now: Fields, before: Fields, sent: readonly OwnSave[], id?: unknown): boolean =>
    Object.keys({ ...now, ...before }).every((name) => {
      const [value, old] = [now[name], before[name]];
      if (isSame(value, old) || wasSent(name, value, sent, id)) return true;
      return areEntries(value) && areEntries(old) && isOwnList(value, old);
    });

  if (isSame(stored, seen)) return true;
  return isRecord(stored) && isRecord(seen) && isOwnRecord(stored, seen, own);
}
