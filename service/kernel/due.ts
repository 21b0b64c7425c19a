import { stateOf } from "./state.ts";
import type { Workspace } from "./workspace.ts";

/**
 * Work that has fallen due is done as if it were the moment `at` for which it was planned: the clock, the account and
 * the world stand there. `now`, which may be months later, is only for leaving out what nobody would miss.
 */
type Run<Data> = (workspace: Workspace, data: Data, at: number, now: number) => void;

const tasks = new Map<string, Run<never>>();
const routines = new Map<string, { every: number; most: number }>();

export interface Due {
  task: string;
  at: number;
  data: unknown;
}

/** What is still to happen in a workspace, the earliest first. */
const agenda = stateOf("kernel.due", (_: Workspace): Due[] => []);

function define(name: string, run: Run<never>): void {
  if (tasks.has(name)) throw new Error(`Two tasks are named "${name}".`);
  tasks.set(name, run);
}

function plan(workspace: Workspace, task: string, at: number, data: unknown): void {
  const due = agenda(workspace);
  due.splice(due.findLastIndex((it) => it.at <= at) + 1, 0, { task, at, data });
}

/**
 * Something that happens later, once. What is planned is plain data, so it outlives a restart.
 * `const arrive = task("shipments.arrive", (workspace, id: string, at) => …)`, then `arrive(workspace, now + DAY, id)`.
 */
export function task<Data = void>(name: string, run: Run<Data>) {
  define(name, run);
  return (workspace: Workspace, at: number, data: Data) => plan(workspace, name, at, data);
}

/**
 * Something that happens in every workspace whenever the clock passes a multiple of `every`, whichever page is open.
 * Of the turns that were missed, the last `most` are made up for. With few, what was due on one day of a long absence
 * never happens; with many, costly ones hold up the start.
 */
export function routine(
  name: string,
  { every, most = 50 }: { every: number; most?: number },
  run: (workspace: Workspace, at: number) => void,
): void {
  define(name, (workspace, _, at) => run(workspace, at));
  routines.set(name, { every, most });
}

const lastTurns = stateOf("kernel.routines", (_: Workspace) => new Map<string, number>());

/** The earliest that is still to happen, with the routines' turns up to now. */
function next(workspace: Workspace, now: number): Due | undefined {
  for (const [name, { every, most }] of routines) {
    const turn = Math.floor(now / every);
    const last = lastTurns(workspace).get(name) ?? turn;
    for (let missed = Math.max(last + 1, turn - most + 1); missed <= turn; missed++) {
      plan(workspace, name, missed * every, undefined);
    }
    lastTurns(workspace).set(name, Math.max(last, turn));
  }
  return agenda(workspace)[0];
}

/** The moment up to which all has happened that was planned. */
export function settledUntil(workspace: Workspace): number {
  const now = workspace.clock.now();
  return Math.min(now, next(workspace, now)?.at ?? now);
}

/** Does the earliest thing that has fallen due. False when there is none. */
export function settleOne(workspace: Workspace): boolean {
  const now = workspace.clock.now();
  const due = next(workspace, now);
  if (!due || due.at > now) return false;
  agenda(workspace).shift();
  workspace.clock.during(due.at, () => tasks.get(due.task)?.(workspace, due.data as never, due.at, now));
  return true;
}

/** Catches up with the clock: runs what has fallen due, oldest first, including what that brings about. */
export function settle(workspace: Workspace): void {
  while (settleOne(workspace));
}
