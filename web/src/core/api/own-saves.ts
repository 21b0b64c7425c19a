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
    const latest = sent
      .map(({ method, body, answer }) => {
        const typed = isRecord(body) && name in body ? [body[name]] : [];
        // What is removed goes from the other lists too, such as a product from its boxes.
        const isFollowing = method === "DELETE" && Array.isArray(value) && !areEntries(value);
        if (!isFollowing && typed.length === 0) return [];
        const answered = recordsOf(answer).flatMap((it) => [
          it,
          ...Object.values(it).filter(areEntries).flat(),
        ]);
        const one = id === undefined ? answered[0] : answered.find((it) => it.id === id);
        // An amount comes back as the service writes it.
        return one && name in one ? [...typed, one[name]] : typed;
      })
      .findLast((values) => values.length > 0);
    return latest?.some((whole) => holds(whole, value)) ?? false;
  }

  function isOwnList(now: Fields[], before: Fields[]): boolean {
    const isRemoved = ({ id }: Fields) => savesOf(id).some(({ method }) => method === "DELETE");
    const isAdded = (entry: Fields) =>
      own.some(({ method, body, answer }) => {
        const shared = (it: Fields) => Object.keys(it).filter((name) => name in entry);
        const isIt = (it: Fields) =>
          shared(it).length > 0 && shared(it).every((name) => isSame(it[name], entry[name]));
        return (
          method === "POST" &&
          (recordsOf(answer).some(({ id }) => id === entry.id) || recordsOf(body).some(isIt))
        );
      });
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
