import { useSyncExternalStore } from "react";

/** Creates a value outside of React. Components that use it render again when it changes. */
export function createStore<T>(initial: T) {
  let current = initial;
  const subscribers = new Set<() => void>();
  const get = () => current;
  const subscribe = (notify: () => void) => {
    subscribers.add(notify);
    return () => {
      subscribers.delete(notify);
    };
  };
  return {
    get,
    subscribe,
    set(value: T) {
      current = value;
      for (const notify of subscribers) notify();
    },
    use: () => useSyncExternalStore(subscribe, get),
  };
}
