import { useSyncExternalStore } from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

interface StoredState<T> {
  get(): T;
  /**
   * Changes the value, and stores it for the other windows. If storing it fails, the value still changes in this
   * window.
   */
  set(value: T): void;
  use(): T;
}

interface StoredStateOptions<T> {
  key: string;
  /** Parses the stored text. This must not throw. */
  parse(text: string | null): T;
  /** Returns the text to store, or null to remove the key. */
  serialize(value: T): string | null;
  isEqual?(a: T, b: T): boolean;
  /** Called before the subscribers are notified. */
  onChange?(value: T): void;
  /** Whether the value resets if another window clears the whole storage. */
  resetsOnClear?: boolean;
}

/** A value in local storage that all windows share. */
export function createStoredState<T>(options: StoredStateOptions<T>): StoredState<T> {
  const { key, parse, serialize, isEqual = Object.is, onChange, resetsOnClear = true } = options;
  const subscribers = new Set<() => void>();
  const store = createStore(parse(readStorage(key)));
  const { get } = store;

  function applyValue(value: T): void {
    store.set(value);
    onChange?.(value);
    for (const notify of subscribers) notify();
  }

  function handleStorageEvent(event: StorageEvent): void {
    if (event.key !== key && !(event.key === null && resetsOnClear)) return;
    const next = parse(readStorage(key));
    if (!isEqual(next, get())) applyValue(next);
  }

  function subscribe(notify: () => void): () => void {
    if (subscribers.size === 0) window.addEventListener("storage", handleStorageEvent);
    subscribers.add(notify);
    return () => {
      subscribers.delete(notify);
      if (subscribers.size === 0) window.removeEventListener("storage", handleStorageEvent);
    };
  }

  return {
    get,
    set(value) {
      writeStorage(key, serialize(value));
      applyValue(value);
    },
    use: () => useSyncExternalStore(subscribe, get),
  };
}
