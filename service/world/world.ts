import type { Clock } from "../kernel/clock.ts";
import { dayOf, type Market, marketOn, type Offer, offersOn } from "./market.ts";
import { createProducts, type Product } from "./products.ts";
import { AMAZON, createSellers, type Seller } from "./sellers.ts";

export type { Market, Offer, Product, Seller };

/**
 * The marketplace that all workspaces see: the same products and sellers for the same seed. Their prices, ranks and
 * offers follow from the day alone, so the past never changes and the clock moves the present.
 */
export interface World {
  /** Tests run in the small one; what is seeded for a workspace follows it. */
  size: "small" | "large";
  products: readonly Product[];
  sellers: readonly Seller[];
  product(asin: string): Product | undefined;
  seller(id: string): Seller | undefined;
  /** Products that hold every word in title, categories, ASIN or barcode; all for no words. */
  search(text: string): Product[];
  /** The product's figures today, or on the day of another moment. */
  market(product: Product, at?: number): Market;
  /** Today's offers, from the lowest price, which holds the Buy Box, to the highest. */
  offers(product: Product): Offer[];
  /** One entry a day, the oldest first, up to and with today; none before the product was listed. */
  history(asin: string, days: number): Market[];
}

export const PRODUCTS = { small: 600, large: 12_000 };

export function createWorld(seed: string, clock: Clock, count: number = PRODUCTS.small): World {
  const others = createSellers(seed);
  const sellers = [AMAZON, ...others];
  const products = createProducts(seed, count, others);
  const byAsin = new Map(products.map((product) => [product.asin, product]));
  const byId = new Map(sellers.map((seller) => [seller.id, seller]));
  const texts = products.map(({ title, category, subcategory, asin, upc, ean }) =>
    [title, category.name, subcategory, asin, upc, ean].join(" ").toLowerCase(),
  );
  const today = () => dayOf(clock.now());

  return {
    size: count < PRODUCTS.large ? "small" : "large",
    products,
    sellers,
    product: (asin) => byAsin.get(asin),
    seller: (id) => byId.get(id),
    search(text) {
      const words = text.toLowerCase().split(/\s+/).filter(Boolean);
      return products.filter((_, i) => words.every((word) => texts[i]!.includes(word)));
    },
    market: (product, at = clock.now()) => marketOn(product, dayOf(at)),
    offers: (product) => offersOn(product, today()),
    history(asin, days) {
      const product = byAsin.get(asin);
      if (!product) return [];
      const first = Math.max(today() - days + 1, dayOf(product.listedAt));
      return Array.from({ length: Math.max(0, today() - first + 1) }, (_, i) => marketOn(product, first + i));
    },
  };
}
