import { useSyncExternalStore } from "react";
import { readStorage, writeStorage } from "#core/session/storage.ts";

interface StoredValue<T> {
  read(): T;
  /** The value counts from now on, even where its text can't be stored. */
  write(value: T, text: string): void;
  subscribe(listener: () => void): () => void;
}

/** A value that is read from local storage once and belongs to this window from then on. */
export function createStoredValue<T>(key: string, parse: (text: string) => T, fallback: T): StoredValue<T> {
  const listeners = new Set<() => void>();
  let kept: { value: T } | undefined;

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
      kept ??= { value: load() };
      return kept.value;
    },
    write(value, text) {
      kept = { value };
      writeStorage(key, text);
      for (const listener of listeners) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

export const useStoredValue = <T>(stored: StoredValue<T>): T =>
  useSyncExternalStore(stored.subscribe, stored.read);
