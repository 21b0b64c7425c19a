import { useSyncExternalStore } from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

interface StoredState<T> {
  get(): T;
  /** Makes the value active here and stores it for the other windows; a failing write is skipped. */
  set(value: T): void;
  use(): T;
}

interface StoredStateOptions<T> {
  key: string;
  /** The value behind the stored text; never fails. */
  read(text: string | null): T;
  /** The text to store, or null to remove the key. */
  write(value: T): string | null;
  same?(a: T, b: T): boolean;
  /** Runs before the subscribers hear of a new value. */
  onChange?(value: T): void;
  /** Whether clearing the whole storage in another window resets the value. */
  followsClear?: boolean;
}

/** A value kept in local storage and shared by every window of the page. */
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
