import { createStore } from "#core/page/store.ts";

const openAsin = createStore<string | null>(null);

/** Opens the Keepa analysis of a product on top of the current page. */
export function openKeepaSheet(asin: string | null | undefined): void {
  const wanted = asin?.trim().toUpperCase();
  if (wanted && wanted !== openAsin.get()) openAsin.set(wanted);
}

export function closeKeepaSheet(): void {
  if (openAsin.get() !== null) openAsin.set(null);
}

export const useKeepaSheetAsin = openAsin.use;
