import { defineState } from "./state.ts";
import type { Workspace } from "./workspace.ts";

/**
 * Runs due work as if it were still `scheduledAt`, the time it was planned for. The clock, the account and the world
 * are set to that time too. `now` is the actual time, which can be months later. Use `now` only to skip work that
 * nobody would miss.
 */
type TaskHandler<Data> = (workspace: Workspace, data: Data, scheduledAt: number, now: number) => void;

const handlers = new Map<string, TaskHandler<never>>();
const routines = new Map<string, { every: number; maxMissedRuns: number }>();

export interface ScheduledTask {
  task: string;
  at: number;
  data: unknown;
}

/** All scheduled work of a workspace, earliest first. */
const getScheduledTasks = defineState("kernel.due", (_: Workspace): ScheduledTask[] => []);

function registerTask(name: string, handler: TaskHandler<never>): void {
  if (handlers.has(name)) throw new Error(`Two tasks are named "${name}".`);
  handlers.set(name, handler);
}

function schedule(workspace: Workspace, task: string, at: number, data: unknown): void {
  const scheduledTasks = getScheduledTasks(workspace);
  scheduledTasks.splice(scheduledTasks.findLastIndex((it) => it.at <= at) + 1, 0, { task, at, data });
}

/**
 * Defines a task that runs once, at a scheduled time. Its data is saved, so it must be plain. `const arrive =
 * defineTask("shipments.arrive", (workspace, id: string, at) => …)`, then `arrive(workspace, now + DAY, id)`.
 */
export function defineTask<Data = void>(name: string, handler: TaskHandler<Data>) {
  registerTask(name, handler);
  return (workspace: Workspace, at: number, data: Data) => schedule(workspace, name, at, data);
}

/**
 * Defines a routine that runs in every workspace each time the clock passes a multiple of `every`. After a long
 * absence, it only makes up for the last `maxMissedRuns` missed runs. If `maxMissedRuns` is low, events that were due
 * on a particular day can be skipped. If it's high, expensive routines slow down the service's start.
 */
export function defineRoutine(
  name: string,
  { every, maxMissedRuns = 50 }: { every: number; maxMissedRuns?: number },
  handler: (workspace: Workspace, at: number) => void,
): void {
  registerTask(name, (workspace, _, at) => handler(workspace, at));
  routines.set(name, { every, maxMissedRuns });
}

const getLastRuns = defineState("kernel.routines", (_: Workspace) => new Map<string, number>());

/** Returns the earliest scheduled work. Schedules the missed runs of all routines first. */
function findNextTask(workspace: Workspace, now: number): ScheduledTask | undefined {
  for (const [name, { every, maxMissedRuns }] of routines) {
    const currentRun = Math.floor(now / every);
    const lastRun = getLastRuns(workspace).get(name) ?? currentRun;
    for (let run = Math.max(lastRun + 1, currentRun - maxMissedRuns + 1); run <= currentRun; run++) {
      schedule(workspace, name, run * every, undefined);
    }
    getLastRuns(workspace).set(name, Math.max(lastRun, currentRun));
  }
  return getScheduledTasks(workspace)[0];
}

/** Returns the time up to which all scheduled work has run. */
export function getCaughtUpTime(workspace: Workspace): number {
  const now = workspace.clock.now();
  return Math.min(now, findNextTask(workspace, now)?.at ?? now);
}

/** Runs the earliest work that is due. Returns false if there is none. */
export function runNextTask(workspace: Workspace): boolean {
  const now = workspace.clock.now();
  const nextTask = findNextTask(workspace, now);
  if (!nextTask || nextTask.at > now) return false;
  getScheduledTasks(workspace).shift();
  workspace.clock.runAt(nextTask.at, () =>
    handlers.get(nextTask.task)?.(workspace, nextTask.data as never, nextTask.at, now),
  );
  return true;
}

/** Runs all work that is due, earliest first, including work that is scheduled along the way. */
export function runDueTasks(workspace: Workspace): void {
  while (runNextTask(workspace));
}
