import { useSyncExternalStore } from "react";
import { readSessionJson, writeSessionItem } from "#core/session/storage.ts";

export const COMPARE_BASKET_LIMIT = 6;
const KEY = "zq.compare.v1";

let kept: readonly string[] | null = null;
const listeners = new Set<() => void>();

function load(): readonly string[] {
  const stored = readSessionJson(KEY);
  return Array.isArray(stored) ? stored.filter((asin) => typeof asin === "string") : [];
}

function read(): readonly string[] {
  kept ??= load();
  return kept;
}

function write(asins: readonly string[]): void {
  kept = asins;
  writeSessionItem(KEY, JSON.stringify(asins));
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** The products, by ASIN, to set side by side; kept until the window closes. */
export const compareBasket = {
  /** False when the product is in it already, or the basket is full. */
  add(asin: string): boolean {
    const asins = read();
    if (asins.includes(asin) || asins.length >= COMPARE_BASKET_LIMIT) return false;
    write([...asins, asin]);
    return true;
  },
  remove: (asin: string): void => write(read().filter((it) => it !== asin)),
  clear: (): void => write([]),
};

export const useCompareBasket = (): readonly string[] => useSyncExternalStore(subscribe, read);
