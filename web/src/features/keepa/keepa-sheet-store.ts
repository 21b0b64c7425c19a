import { createStore } from "#core/page/store.ts";

const openAsinStore = createStore<string | null>(null);

/** Opens the Keepa analysis of a product on top of the current page. */
export function openKeepaSheet(asin: string | null | undefined): void {
  const newAsin = asin?.trim().toUpperCase();
  if (newAsin && newAsin !== openAsinStore.get()) openAsinStore.set(newAsin);
}

export function closeKeepaSheet(): void {
  if (openAsinStore.get() !== null) openAsinStore.set(null);
}

export const useKeepaSheetAsin = openAsinStore.use;
