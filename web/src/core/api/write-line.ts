/**
 * Keeps the two rules in "The way of a save" (ARCHITECTURE.md).
 *
 * A record is known by its path, and a list's path stands for all of its records. A save takes its turn as it is
 * pressed and keeps it to its last request. It waits only for turns before its own, so no two can wait for each other.
 */
import { ApiError, stopUnless } from "./api-error.ts";
import { path } from "./operations/path.ts";

/** Which way a save turns its record: "whole" stands for one that is sent whole, and is on. */
export type Switch = "on" | "off" | "whole";

interface Turn {
  /** The records that its requests are about. */
  about: Set<string>;
  /** Only a switch that is on its way holds back what turns off. */
  switches?: Switch;
  /** Why what acts on what is stored isn't sent any more. */
  refusal?: ApiError;
  /** Its requests that have no answer yet. */
  requests: number;
  hasWritten?: true;
  /** It reads first, or sends several requests. */
  hasSteps?: true;
  hasJoined?: true;
  /** Whether person and workspace are those of the press. */
  isCurrent: () => boolean;
  since: number;
  /** Tells whether it was saved. */
  ended: Promise<boolean>;
  end(isSaved: boolean): void;
}

interface LinedRequest {
  about: readonly string[];
  /** A command acts on what is stored. */
  kind: "read" | "save" | "command";
}

/** From one answer to the next request a save needs moments. */
const IDLE_MS = 1000;
const OUTSIDE = "A save went on outside its turn: all that follows an answer is sent through `next`.";

let line: readonly Turn[] = [];
let current: Turn | undefined;
/** Those that a list is read for. */
let entries: readonly string[] | undefined;
const watchers = new Set<() => void>();
let getGeneration = (): number | undefined => undefined;

/** `get` gives another number whenever person or workspace change. */
export function setGeneration(get: typeof getGeneration): void {
  getGeneration = get;
}

function setLine(turns: readonly Turn[]): void {
  line = turns;
  for (const notify of watchers) notify();
}

function openTurn({ about = new Set(), switches }: Partial<Pick<Turn, "about" | "switches">> = {}): Turn {
  const { promise: ended, resolve } = Promise.withResolvers<boolean>();
  const pressedIn = getGeneration();
  const turn: Turn = {
    about,
    switches,
    requests: 0,
    isCurrent: () => getGeneration() === pressedIn,
    since: Date.now(),
    ended,
    end(isSaved) {
      if (line.includes(turn)) setLine(line.filter((other) => other !== turn));
      resolve(isSaved);
    },
  };
  return turn;
}

function within<Result>(turn: Turn | undefined, act: () => Result, ids = entries): Result {
  const outer = [current, entries] as const;
  [current, entries] = [turn, ids];
  try {
    return act();
  } finally {
    [current, entries] = outer;
  }
}

/** A press. What `send` asks for before its first answer belongs to its turn. */
export async function takeTurn<Answer>(
  send: () => Promise<Answer>,
  press?: Parameters<typeof openTurn>[0],
): Promise<Answer> {
  // Part of the save that presses it.
  if (current) return send();
  const turn = openTurn(press);
  try {
    const answer = await within(turn, send);
    turn.end(true);
    return answer;
  } catch (error) {
    turn.end(false);
    throw error;
  }
}

/** A save that reads first or sends several requests. All that follows an answer is sent through `next`. */
export const inSteps = <Answer>(
  save: (next: <Result>(send: () => Result) => Result) => Promise<Answer>,
): Promise<Answer> =>
  takeTurn(() => {
    const turn = current!;
    turn.hasSteps = true;
    return save((send) => within(turn, send));
  });

/** Whether what is read now is for a save, and so has to wait for one's own earlier ones. */
export const readsToSave = (): boolean => current?.hasSteps === true;

const refused = (message: string) => new ApiError("conflict", 409, message);

/** The records of the save that asks, by their paths. */
export function recordsInTurn(): string[] {
  if (!current) throw new Error(OUTSIDE);
  return [...current.about];
}

/** What `read` asks lists for is about these of their entries alone. */
export const aboutEntries = <Result>(ids: readonly string[], read: () => Result): Result =>
  within(current, read, ids);

/** What "goes on" has reached the service, which takes its time: nobody waits for that. */
type Leave = (how: "saved" | "failed" | "goes on") => void;

export const outsideLine: Leave = () => {};

/** Comes back when it is the request's turn, with what to call once that is answered. */
export async function joinLine({ about, kind }: LinedRequest): Promise<Leave> {
  const isPressed = current !== undefined;
  const turn = current ?? openTurn();
  for (const record of about)
    for (const part of entries?.map((id) => record + path`/${id}`.url) ?? [record]) turn.about.add(part);
  if (!turn.hasJoined) {
    turn.hasJoined = true;
    setLine([...line, turn]);
  }
  turn.requests++;
  let hasLeft = false;
  const leave: Leave = (how) => {
    if (hasLeft) return;
    hasLeft = true;
    turn.requests--;
    if (how === "goes on" || !isPressed) turn.end(how !== "failed");
  };

  if (turn.switches === "off")
    for (const earlier of turnsBefore(turn))
      if (earlier.switches !== "off")
        earlier.refusal ??= refused("This was turned off meanwhile, so nothing was sent.");
  try {
    stopUnless(turn.isCurrent);
    for (let earlier = heldBackBy(turn); earlier; earlier = heldBackBy(turn)) {
      const isSaved = await endOf(earlier);
      stopUnless(turn.isCurrent);
      if (!isSaved && turn.switches !== "off" && turn.switches !== "whole")
        turn.refusal ??= refused(
          "An earlier change here couldn't be saved, so nothing was sent. Check it, then press again.",
        );
    }
    if (turn.refusal && (kind === "command" || (kind === "save" && turn.switches))) throw turn.refusal;
  } catch (error) {
    leave("failed");
    throw error;
  }
  if (kind !== "read") turn.hasWritten = true;
  return leave;
}

/** The record that is made in a list: an entry of its own, each time. */
export const newEntryOf = (list: string) => `${list}/`;

/** Whether one of two records is the other, or a list that holds it. */
export const touch = (a: string, b: string) =>
  (a === b && !a.endsWith("/")) || a.startsWith(`${b}/`) || b.startsWith(`${a}/`);
export const isAboutSame = (a: { about: ReadonlySet<string> }, b: { about: ReadonlySet<string> }) =>
  [...a.about].some((one) => [...b.about].some((other) => touch(one, other)));
const turnsBefore = (turn: Turn) =>
  line.slice(0, Math.max(0, line.indexOf(turn))).filter((earlier) => isAboutSame(earlier, turn));

const heldBackBy = (turn: Turn) =>
  turnsBefore(turn).find(
    (earlier) => earlier.isCurrent() && (turn.switches !== "off" || (earlier.switches && earlier.hasWritten)),
  );

function endOf(turn: Turn): Promise<boolean> {
  const timer = setTimeout(() => void endIfStuck(turn), IDLE_MS);
  return turn.ended.finally(() => clearTimeout(timer));
}

/** A request that should have gone through `next` would wait for its own turn for ever. */
async function endIfStuck(turn: Turn): Promise<void> {
  if (turn.requests > 0 || !line.includes(turn)) return;
  turn.end(true);
  throw new Error(OUTSIDE);
}

/** The ends of all saves under way. */
export const savesUnderWay = (): Promise<boolean>[] => line.map(({ ended }) => ended);

/** Whether something would be lost if the page went now, as it waits or follows an answer. */
export const hasUnsent = (): boolean => line.some(({ hasSteps, hasWritten }) => hasSteps || !hasWritten);

/** Since when the oldest save under way has been pressed. */
export const savingSince = (): number | undefined => line[0]?.since;

export function watchLine(notify: () => void): () => void {
  watchers.add(notify);
  return () => void watchers.delete(notify);
}

export const clearLine = (): void => setLine([]);
