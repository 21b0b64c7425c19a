import { stateOf } from "./state.ts";
import type { Workspace } from "./workspace.ts";

/** Work that has fallen due is told the moment it was due at, which may lie well before now. */
type Run<Data> = (workspace: Workspace, data: Data, at: number) => void;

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
 * Of the turns that were missed, the last `most` are made up for.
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

/** Catches up with the clock: runs what has fallen due, oldest first, including what that brings about. */
export function settle(workspace: Workspace): void {
  const now = workspace.clock.now();
  for (const [name, { every, most }] of routines) {
    const turn = Math.floor(now / every);
    const last = lastTurns(workspace).get(name) ?? turn;
    for (let missed = Math.max(last + 1, turn - most + 1); missed <= turn; missed++) {
      plan(workspace, name, missed * every, undefined);
    }
    lastTurns(workspace).set(name, Math.max(last, turn));
  }
  const due = agenda(workspace);
  while (due[0] && due[0].at <= now) {
    const { task, at, data } = due.shift()!;
    tasks.get(task)?.(workspace, data as never, at);
  }
}
