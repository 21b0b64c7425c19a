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
  read(text: string | null): T;
  /** Returns the text to store, or null to remove the key. */
  write(value: T): string | null;
  same?(a: T, b: T): boolean;
  /** Called before the subscribers are notified. */
  onChange?(value: T): void;
  /** Whether the value resets if another window clears the whole storage. */
  followsClear?: boolean;
}

/** A value in local storage that all windows share. */
export function storedState<T>(options: StoredStateOptions<T>): StoredState<T> {
  const { key, read, write, same = Object.is, onChange, followsClear = true } = options;
  const subscribers = new Set<() => void>();
  const current = createStore(read(readStorage(key)));
  const { get } = current;

  function activate(value: T): void {
    current.set(value);
    onChange?.(value);
    for (const notify of subscribers) notify();
  }

  function followOtherWindow(event: StorageEvent): void {
    if (event.key !== key && !(event.key === null && followsClear)) return;
    const next = read(readStorage(key));
    if (!same(next, get())) activate(next);
  }

  function subscribe(notify: () => void): () => void {
    if (subscribers.size === 0) window.addEventListener("storage", followOtherWindow);
    subscribers.add(notify);
    return () => {
      subscribers.delete(notify);
      if (subscribers.size === 0) window.removeEventListener("storage", followOtherWindow);
    };
  }

  return {
    get,
    set(value) {
      writeStorage(key, write(value));
      activate(value);
    },
    use: () => useSyncExternalStore(subscribe, get),
  };
}
