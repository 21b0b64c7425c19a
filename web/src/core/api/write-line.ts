/**
 * Saves of one record reach the service one after another, in the order in which they were pressed; those of different
 * records go side by side. A record is known by its path, and a list's path stands for all of its records.
 *
 * A save takes its turn as it is pressed and keeps it to its last request. It waits only for turns before its own, so
 * no two can wait for each other.
 */
import { ApiError, stopUnless } from "./api-error.ts";

interface Turn {
  /** The records that its requests are about. */
  about: Set<string>;
  /** Whether it turns something on or off. Nothing holds back what turns off. */
  switches?: boolean;
  /** Why its commands aren't sent any more. */
  refusal?: ApiError;
  /** Its requests that have no answer yet. */
  requests: number;
  hasWritten?: true;
  /** It reads first, or sends several requests. */
  hasSteps?: true;
  /** What was stored when it wrote. */
  found?: unknown;
  isCurrent?: () => boolean;
  since: number;
  /** Tells whether it was saved. */
  ended: Promise<boolean>;
  end(isSaved: boolean): void;
}

interface LinedRequest {
  about: readonly string[];
  kind: "read" | "value" | "command";
  /** Values of one name replace each other. */
  name: string;
  /** Whether person and workspace are those of the press. */
  isCurrent: () => boolean;
}

/** From one answer to the next request a save needs moments. */
const IDLE_MS = 1000;

let line: readonly Turn[] = [];
let current: Turn | undefined;
const waiting = new Set<{ name?: string; goNow: () => void }>();
const watchers = new Set<() => void>();

function setLine(turns: readonly Turn[]): void {
  line = turns;
  for (const notify of watchers) notify();
}

function openTurn({ about = new Set(), switches }: Partial<Pick<Turn, "about" | "switches">> = {}): Turn {
  const { promise: ended, resolve } = Promise.withResolvers<boolean>();
  const turn: Turn = {
    about,
    switches,
    requests: 0,
    since: Date.now(),
    ended,
    end(isSaved) {
      if (line.includes(turn)) setLine(line.filter((other) => other !== turn));
      resolve(isSaved);
    },
  };
  return turn;
}

function within<Result>(turn: Turn, act: () => Result): Result {
  const outer = current;
  current = turn;
  try {
    return act();
  } finally {
    current = outer;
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

/** For a save that commands nothing itself, but is there for a command that follows. */
export function refuseAsCommand(): void {
  if (current?.refusal) throw current.refusal;
}

/** The records of the save that asks, by their paths. */
export const recordsInTurn = (): string[] => [...(current?.about ?? [])];

/** Notes what was stored as the save that asks writes: in that lies what it changes. */
export function noteFound(stored: unknown): void {
  if (current) current.found = stored;
}

export const foundInTurn = (): unknown => current?.found;

/** What "goes on" has reached the service, which takes its time: nobody waits for that. */
type Leave = (how: "saved" | "failed" | "goes on") => void;

export const outsideLine: Leave = () => {};

/** Comes back when it is the request's turn, with what to call once that is answered. */
export async function joinLine({ about, kind, name, isCurrent }: LinedRequest): Promise<Leave> {
  const isPressed = current !== undefined;
  const turn = current ?? openTurn();
  for (const record of about) turn.about.add(record);
  if (!turn.isCurrent) {
    turn.isCurrent = isCurrent;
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

  if (turn.switches === false)
    for (const earlier of turnsBefore(turn))
      if (earlier.switches !== false)
        earlier.refusal ??= refused("This was turned off meanwhile, so nothing was sent.");
  try {
    stopUnless(turn.isCurrent);
    const hasWaited = await comesUp(turn, kind === "value" ? name : undefined);
    if (hasWaited) stopUnless(turn.isCurrent);
    if (turn.refusal && (kind === "command" || (kind === "value" && turn.switches))) throw turn.refusal;
  } catch (error) {
    leave("failed");
    throw error;
  }
  if (kind !== "read") turn.hasWritten = true;
  return leave;
}

/** Whether one of two records is the other, or a list that holds it. */
export const touch = (a: string, b: string) => a === b || a.startsWith(`${b}/`) || b.startsWith(`${a}/`);
export const isAboutSame = (a: { about: ReadonlySet<string> }, b: { about: ReadonlySet<string> }) =>
  [...a.about].some((one) => [...b.about].some((other) => touch(one, other)));
const turnsBefore = (turn: Turn) =>
  line.slice(0, Math.max(0, line.indexOf(turn))).filter((earlier) => isAboutSame(earlier, turn));

/** Waits for the turns before, unless the page goes sooner: then what is sent belongs to the session that ends. */
async function comesUp(turn: Turn, name?: string): Promise<boolean> {
  const mustPass = (earlier: Turn) =>
    earlier.isCurrent!() &&
    (turn.switches !== false || (earlier.switches !== undefined && earlier.hasWritten));
  const { promise: isGoing, resolve } = Promise.withResolvers<"going">();
  const self = { name, goNow: () => resolve("going") };
  let hasWaited = false;
  waiting.add(self);
  try {
    for (;;) {
      const earlier = turnsBefore(turn).find(mustPass);
      if (!earlier) return hasWaited;
      hasWaited = true;
      const timer = setTimeout(() => void endIfStuck(earlier), IDLE_MS);
      const end = await Promise.race([earlier.ended, isGoing]);
      clearTimeout(timer);
      if (end === "going") return false;
      if (!end && turn.switches !== false)
        turn.refusal ??= refused(
          "An earlier change here couldn't be saved, so nothing was sent. Check it, then press again.",
        );
    }
  } finally {
    waiting.delete(self);
  }
}

/** A request that should have gone through `next` would wait for its own turn for ever. */
async function endIfStuck(turn: Turn): Promise<void> {
  if (turn.requests > 0 || !line.includes(turn)) return;
  turn.end(true);
  throw new Error("A save went on outside its turn: all that follows an answer is sent through `next`.");
}

/** For a page that goes: of each value that waits the newest is sent, and no command. */
export function sendWhatWaits(): void {
  const newest = new Map([...waiting].map((it) => [it.name, it]));
  for (const [name, { goNow }] of newest) if (name) goNow();
}

/** The ends of all saves under way. */
export const savesUnderWay = (): Promise<boolean>[] => line.map(({ ended }) => ended);

/** Whether something would be lost if the page went now, as it waits or follows an answer. */
export const hasUnsent = (): boolean => waiting.size > 0 || line.some(({ hasSteps }) => hasSteps);

/** Since when the oldest save under way has been pressed. */
export const savingSince = (): number | undefined => line[0]?.since;

export function watchLine(notify: () => void): () => void {
  watchers.add(notify);
  return () => void watchers.delete(notify);
}

export function clearLine(): void {
  waiting.clear();
  setLine([]);
}
