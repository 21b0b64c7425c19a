import { beforeLeaving } from "#core/session/leaving.ts";
import { createStore } from "#core/session/store.ts";

interface Entry {
  key: string;
  start(isEarly: boolean): void;
}

/** The unfinished tasks of all leads, in the order they came. */
const unfinished = createStore<readonly Entry[]>([]);

const startFirst = (key: string) =>
  unfinished
    .get()
    .find((entry) => entry.key === key)
    ?.start(false);

/**
 * Runs a task when every earlier one of the same lead has ended, however that went. When the window closes or the
 * workspace is left there is no later, so it starts at once and is told so.
 */
export function queueLeadTask<Result>(
  key: string,
  task: (isEarly: boolean) => Promise<Result>,
): Promise<Result> {
  return new Promise((resolve) => {
    let hasStarted = false;
    const stopWaiting = beforeLeaving(() => entry.start(true));
    const entry: Entry = {
      key,
      start(isEarly) {
        if (hasStarted) return;
        hasStarted = true;
        stopWaiting();
        resolve(
          task(isEarly).finally(() => {
            unfinished.set(unfinished.get().filter((other) => other !== entry));
            startFirst(key);
          }),
        );
      },
    };
    unfinished.set([...unfinished.get(), entry]);
    startFirst(key);
  });
}
