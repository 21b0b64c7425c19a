import { filterStrings } from "#core/api/api-error.ts";
import { readSessionJson, writeSessionItem } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

export const COMPARE_BASKET_LIMIT = 6;
const STORAGE_KEY = "zq.compare.v1";

const basket = createStore<readonly string[]>(filterStrings(readSessionJson(STORAGE_KEY)));

function saveBasket(asins: readonly string[]): void {
  writeSessionItem(STORAGE_KEY, JSON.stringify(asins));
  basket.set(asins);
}

/** The ASINs of the products to compare. They are stored until the window closes. */
export const compareBasket = {
  /** Returns false if the product was already added or the basket is full. */
  add(asin: string): boolean {
    const asins = basket.get();
    if (asins.includes(asin) || asins.length >= COMPARE_BASKET_LIMIT) return false;
    saveBasket([...asins, asin]);
    return true;
  },
  remove: (asin: string): void => saveBasket(basket.get().filter((it) => it !== asin)),
  clear: (): void => saveBasket([]),
};

export const useCompareBasket = (): readonly string[] => basket.use();
