import { useEffect, useSyncExternalStore } from "react";
import { isRecord } from "#core/api/api-error.ts";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

export interface RecentProduct {
  asin: string;
  title: string | null;
  brand: string | null;
  /** When it was last opened, in milliseconds since the epoch. */
  at: number;
}

const KEY = "zq-recent-products";
const MOST = 8;

const isRecentProduct = (entry: unknown): entry is RecentProduct =>
  isRecord(entry) && typeof entry.asin === "string" && typeof entry.at === "number";

function parse(text: string | null): readonly RecentProduct[] {
  try {
    const stored: unknown = JSON.parse(text ?? "[]");
    return Array.isArray(stored) ? stored.filter(isRecentProduct).slice(0, MOST) : [];
  } catch {
    return [];
  }
}

let last: { text: string | null; list: readonly RecentProduct[] } = { text: null, list: [] };

/** Returns the same array until the stored text changes, because `useSyncExternalStore` requires it. */
function read(): readonly RecentProduct[] {
  const text = readStorage(KEY);
  if (text !== last.text) last = { text, list: parse(text) };
  return last.list;
}

const writes = createStore(0);

function write(list: readonly RecentProduct[] | null): void {
  writeStorage(KEY, list && JSON.stringify(list));
  writes.set(writes.get() + 1);
}

const clear = () => write(null);

/** Returns the products opened on this device, newest first, and a function that clears them. */
export const useRecentProducts = (): [list: readonly RecentProduct[], clear: () => void] => [
  useSyncExternalStore(writes.subscribe, read),
  clear,
];

/** Adds the current page's product to the recent products, once it has loaded. */
export function useRecordRecentProduct(product: Omit<RecentProduct, "at"> | null | undefined): void {
  const { asin = "", title = null, brand = null } = product ?? {};
  useEffect(() => {
    if (!asin) return;
    const others = read().filter((entry) => entry.asin !== asin);
    write([{ asin, title, brand, at: Date.now() }, ...others].slice(0, MOST));
  }, [asin, title, brand]);
}
