import { textsIn } from "#core/api/api-error.ts";
import { readSessionJson, writeSessionItem } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";

export const COMPARE_BASKET_LIMIT = 6;
const KEY = "zq.compare.v1";

const basket = createStore<readonly string[]>(textsIn(readSessionJson(KEY)));

function write(asins: readonly string[]): void {
  writeSessionItem(KEY, JSON.stringify(asins));
  basket.set(asins);
}

/** The ASINs of the products to compare. They are stored until the window closes. */
export const compareBasket = {
  /** Returns false if the product was already added or the basket is full. */
  add(asin: string): boolean {
    const asins = basket.get();
    if (asins.includes(asin) || asins.length >= COMPARE_BASKET_LIMIT) return false;
    write([...asins, asin]);
    return true;
  },
  remove: (asin: string): void => write(basket.get().filter((it) => it !== asin)),
  clear: (): void => write([]),
};

export const useCompareBasket = (): readonly string[] => basket.use();
