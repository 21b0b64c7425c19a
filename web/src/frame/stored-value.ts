import { useSyncExternalStore } from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

interface StoredValue<T> {
  read(): T;
  /** Changes the value, even if it can't be stored. */
  write(value: T, text: string): void;
  subscribe(listener: () => void): () => void;
}

/** A value that is read from local storage once. Changes in other windows don't affect it. */
export function createStoredValue<T>(key: string, parse: (text: string) => T, fallback: T): StoredValue<T> {
  const kept = createStore<{ value: T } | null>(null);

  function load(): T {
    const text = readStorage(key);
    try {
      return text === null ? fallback : parse(text);
    } catch {
      return fallback;
    }
  }

  return {
    read() {
      if (!kept.get()) kept.set({ value: load() });
      return kept.get()!.value;
    },
    write(value, text) {
      writeStorage(key, text);
      kept.set({ value });
    },
    subscribe: kept.subscribe,
  };
}

export const useStoredValue = <T>(stored: StoredValue<T>): T =>
  useSyncExternalStore(stored.subscribe, stored.read);
