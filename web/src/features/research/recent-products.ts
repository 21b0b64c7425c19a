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

const STORAGE_KEY = "zq-recent-products";
const MAX_PRODUCTS = 8;

const isRecentProduct = (entry: unknown): entry is RecentProduct =>
  isRecord(entry) && typeof entry.asin === "string" && typeof entry.at === "number";

function parseProducts(text: string | null): readonly RecentProduct[] {
  try {
    const stored: unknown = JSON.parse(text ?? "[]");
    return Array.isArray(stored) ? stored.filter(isRecentProduct).slice(0, MAX_PRODUCTS) : [];
  } catch {
    return [];
  }
}

let cache: { text: string | null; list: readonly RecentProduct[] } = { text: null, list: [] };

/** Returns the same array until the stored text changes, because `useSyncExternalStore` requires it. */
function readProducts(): readonly RecentProduct[] {
  const text = readStorage(STORAGE_KEY);
  if (text !== cache.text) cache = { text, list: parseProducts(text) };
  return cache.list;
}

const writeCount = createStore(0);

function writeProducts(list: readonly RecentProduct[] | null): void {
  writeStorage(STORAGE_KEY, list && JSON.stringify(list));
  writeCount.set(writeCount.get() + 1);
}

const clearProducts = () => writeProducts(null);

/** Returns the products opened on this device, newest first, and a function that clears them. */
export const useRecentProducts = (): [list: readonly RecentProduct[], clear: () => void] => [
  useSyncExternalStore(writeCount.subscribe, readProducts),
  clearProducts,
];

/** Adds the current page's product to the recent products, once it has loaded. */
export function useRecordRecentProduct(product: Omit<RecentProduct, "at"> | null | undefined): void {
  const { asin = "", title = null, brand = null } = product ?? {};
  useEffect(() => {
    if (!asin) return;
    const others = readProducts().filter((entry) => entry.asin !== asin);
    writeProducts([{ asin, title, brand, at: Date.now() }, ...others].slice(0, MAX_PRODUCTS));
  }, [asin, title, brand]);
}
