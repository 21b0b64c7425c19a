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
  const store = createStore<{ value: T } | null>(null);

  function readFromStorage(): T {
    const text = readStorage(key);
    try {
      return text === null ? fallback : parse(text);
    } catch {
      return fallback;
    }
  }

  return {
    read() {
      if (!store.get()) store.set({ value: readFromStorage() });
      return store.get()!.value;
    },
    write(value, text) {
      writeStorage(key, text);
      store.set({ value });
    },
    subscribe: store.subscribe,
  };
}

export const useStoredValue = <T>(storedValue: StoredValue<T>): T =>
  useSyncExternalStore(storedValue.subscribe, storedValue.read);
