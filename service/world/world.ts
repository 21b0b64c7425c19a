import type { Clock } from "../kernel/clock.ts";
import { dayOf } from "../kernel/clock.ts";
import { CATEGORY_NODES, type CategoryNode, pathOf, SHELVES, TOP_CATEGORIES } from "./categories.ts";
import { isOffering, type Market, marketOn, type Offer, offersOn, priceOn } from "./market.ts";
import { createProducts, newcomers, newcomersBy, type Product } from "./products.ts";
import { AMAZON, createSellers, type Seller } from "./sellers.ts";
import { usedOffersOn } from "./used.ts";

export type { CategoryNode, Market, Offer, Product, Seller };

/**
 * The marketplace that all workspaces share. The same seed and first day always give the same products and sellers.
 * Prices, ranks and offers depend only on the day, so the past never changes. `at` is a time in milliseconds and
 * defaults to now.
 */
export interface World {
  /** Tests use the small one. Areas also create less sample data for it. */
  size: "small" | "large";
  /** All products that have come out so far, newest last. */
  readonly products: readonly Product[];
  /**
   * The products of the first day. Random data that is regenerated after a restart must only use these, or it would
   * change.
   */
  readonly firstProducts: readonly Product[];
  /** Amazon first, then the others from largest to smallest. */
  readonly sellers: readonly Seller[];
  /** The products of each brand, by brand name. */
  readonly brands: ReadonlyMap<string, readonly Product[]>;
  /** The top-level categories. */
  categories: readonly CategoryNode[];
  product(asin: string): Product | undefined;
  seller(id: string): Seller | undefined;
  category(id: number): CategoryNode | undefined;
  /** All products in a category and its subcategories. */
  productsIn(category: CategoryNode): readonly Product[];
  /** All products that a seller ever offers. */
  productsOf(seller: Seller): readonly Product[];
  /** The products that a seller offers on that day. */
  storefront(seller: Seller, at?: number): Product[];
  /**
   * Finds products with every word in their title, categories, ASIN or barcodes. An empty search returns all products.
   */
  search(text: string): Product[];
  /** The product's figures on that day. */
  market(product: Product, at?: number): Market;
  /** Only the Buy Box price, which is much faster than `market`. */
  price(product: Product, at?: number): number | null;
  /** The new offers on that day, cheapest first. The cheapest has the Buy Box. */
  offers(product: Product, at?: number): Offer[];
  usedOffers(product: Product, at?: number): Offer[];
  /** One entry per day up to today, oldest first. Leaves out days before the product was listed. */
  history(asin: string, days: number): Market[];
}

export const PRODUCTS = { small: 600, large: 13_000 };
const SELLERS = { small: 300, large: 26_000 };

const sizeOf = (count: number) => (count < PRODUCTS.large ? "small" : "large");

function lazy<T>(make: () => T): () => T {
  let made: T | undefined;
  return () => (made ??= make());
}

/** Groups entries by key. An entry can have several keys. */
function indexed<Key, Entry>(pairs: Iterable<readonly [Key, Entry]>): Map<Key, Entry[]> {
  const index = new Map<Key, Entry[]>();
  for (const [key, entry] of pairs) {
    const own = index.get(key);
    if (own) own.push(entry);
    else index.set(key, [entry]);
  }
  return index;
}

/** The parts of the world that never change. Each is only created when it's needed, to keep the start fast. */
function createStock(seed: string, count: number, firstDay: number) {
  const shelves = SHELVES.filter(({ kind }) => kind.isStaple || sizeOf(count) === "large");
  const others = lazy(() => createSellers(seed, SELLERS[sizeOf(count)]));
  const sellers = lazy(() => [AMAZON, ...others()]);
  const first = lazy(() => createProducts(seed, count, shelves, others(), firstDay));
  const coming = lazy(() => newcomers(seed, first(), shelves, others(), firstDay));
  const later: Product[] = [];
  return {
    sellers,
    byId: lazy(() => new Map(sellers().map((seller) => [seller.id, seller]))),
    first: createRange(first),
    withNewcomers: (added: number) =>
      createRange(
        lazy(() => {
          while (later.length < added) later.push(coming().next().value);
          return [...first(), ...later.slice(0, added)];
        }),
      ),
  };
}

/** A list of products, with indexes to look them up. */
function createRange(products: () => readonly Product[]) {
  return {
    products,
    byAsin: lazy(() => new Map(products().map((product) => [product.asin, product]))),
    byBrand: lazy(() => Map.groupBy(products(), ({ brand }) => brand)),
    byCategory: lazy(() =>
      indexed(products().flatMap((it) => pathOf(it.leaf).map((node) => [node, it] as const))),
    ),
    bySeller: lazy(() =>
      indexed(
        products().flatMap((product) =>
          product.sellers.map((listing) => [listing.seller, { product, listing }] as const),
        ),
      ),
    ),
    texts: lazy(() =>
      products().map(({ title, category, subcategory, asin, upc, ean }) =>
        [title, category.name, subcategory, asin, upc, ean].join(" ").toLowerCase(),
      ),
    ),
  };
}

const stocks = new Map<string, ReturnType<typeof createStock>>();

export function createWorld(
  seed: string,
  clock: Clock,
  count: number = PRODUCTS.small,
  firstDay = dayOf(clock.now()),
): World {
  const key = `${count} ${firstDay} ${seed}`;
  const stock = stocks.get(key) ?? createStock(seed, count, firstDay);
  stocks.set(key, stock);
  let latest = { added: 0, range: stock.first };
  /** Returns the products that have come out so far. They don't disappear if the clock is set back. */
  function range() {
    // Use the present time. Otherwise, catching up on past days would add products one day at a time.
    const added = newcomersBy(dayOf(clock.present()), count, firstDay);
    if (added > latest.added) latest = { added, range: stock.withNewcomers(added) };
    return latest.range;
  }
  const listingsOf = (seller: Seller) => range().bySeller().get(seller) ?? [];

  return {
    size: sizeOf(count),
    get products() {
      return range().products();
    },
    get firstProducts() {
      return stock.first.products();
    },
    get sellers() {
      return stock.sellers();
    },
    get brands() {
      return range().byBrand();
    },
    categories: TOP_CATEGORIES,
    product: (asin) => range().byAsin().get(asin),
    seller: (id) => stock.byId().get(id),
    category: (id) => CATEGORY_NODES.get(id),
    productsIn: (category) => range().byCategory().get(category) ?? [],
    productsOf: (seller) => listingsOf(seller).map(({ product }) => product),
    storefront: (seller, at = clock.now()) =>
      listingsOf(seller).flatMap(({ product, listing }) =>
        isOffering(product, listing, dayOf(at)) ? product : [],
      ),
    search(text) {
      const words = text.toLowerCase().split(/\s+/).filter(Boolean);
      const { products, texts: textsOf } = range();
      const texts = textsOf();
      return products().filter((_, i) => words.every((word) => texts[i]!.includes(word)));
    },
    market: (product, at = clock.now()) => marketOn(product, dayOf(at)),
    price: (product, at = clock.now()) => priceOn(product, dayOf(at)),
    offers: (product, at = clock.now()) => offersOn(product, dayOf(at)),
    usedOffers: (product, at = clock.now()) => usedOffersOn(product, dayOf(at)),
    history(asin, days) {
      const product = range().byAsin().get(asin);
      if (!product) return [];
      const today = dayOf(clock.now());
      const first = Math.max(today - days + 1, dayOf(product.listedAt));
      return Array.from({ length: Math.max(0, today - first + 1) }, (_, i) => marketOn(product, first + i));
    },
  };
}
