import { stateOf } from "./state.ts";
import type { Workspace } from "./workspace.ts";

/**
 * Runs due work as if it were still `at`, the time it was planned for. The clock, the account and the world are set to
 * that time too. `now` is the actual time, which can be months later. Use `now` only to skip work that nobody would
 * miss.
 */
type Run<Data> = (workspace: Workspace, data: Data, at: number, now: number) => void;

const tasks = new Map<string, Run<never>>();
const routines = new Map<string, { every: number; most: number }>();

export interface Due {
  task: string;
  at: number;
  data: unknown;
}

/** All scheduled work of a workspace, earliest first. */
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
 * Defines a task that runs once, at a scheduled time. Its data is saved, so it must be plain.
 * `const arrive = task("shipments.arrive", (workspace, id: string, at) => …)`, then `arrive(workspace, now + DAY, id)`.
 */
export function task<Data = void>(name: string, run: Run<Data>) {
  define(name, run);
  return (workspace: Workspace, at: number, data: Data) => plan(workspace, name, at, data);
}

/**
 * Defines a routine that runs in every workspace each time the clock passes a multiple of `every`. After a long
 * absence, it only makes up for the last `most` missed runs. If `most` is low, events that were due on a particular day
 * can be skipped. If it's high, expensive routines slow down the service's start.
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

/** Schedules the missed runs of all routines, and returns the earliest scheduled work. */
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

/** Returns the time up to which all scheduled work has run. */
export function settledUntil(workspace: Workspace): number {
  const now = workspace.clock.now();
  return Math.min(now, next(workspace, now)?.at ?? now);
}

/** Runs the earliest work that is due. Returns false if there is none. */
export function settleOne(workspace: Workspace): boolean {
  const now = workspace.clock.now();
  const due = next(workspace, now);
  if (!due || due.at > now) return false;
  agenda(workspace).shift();
  workspace.clock.during(due.at, () => tasks.get(due.task)?.(workspace, due.data as never, due.at, now));
  return true;
}

/** Runs all work that is due, earliest first, including work that is scheduled along the way. */
export function settle(workspace: Workspace): void {
  while (settleOne(workspace));
}
