import { createStore } from "#core/session/store.ts";

/** The last task of each lead that has unfinished ones. */
const lastTasks = createStore<ReadonlyMap<string, Promise<unknown>>>(new Map());

/** Runs a task when every earlier one of the same lead has ended, however that went. */
export function queueLeadTask<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
  const run = lastTasks.get().get(key)?.then(task, task) ?? task();
  lastTasks.set(new Map([...lastTasks.get(), [key, run]]));
  const leave = () => {
    if (lastTasks.get().get(key) === run)
      lastTasks.set(new Map([...lastTasks.get()].filter(([other]) => other !== key)));
  };
  run.then(leave, leave);
  return run;
}
