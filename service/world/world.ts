import type { Clock } from "../kernel/clock.ts";
import { toUtcDay } from "../kernel/clock.ts";
import {
  CATEGORIZED_KINDS,
  CATEGORY_NODES,
  type CategoryNode,
  getCategoryPath,
  TOP_CATEGORIES,
} from "./categories.ts";
import { getMarketOn, getOffersOn, getPriceOn, isOffering, type Market, type Offer } from "./market.ts";
import { countNewProducts, createProducts, generateNewProducts, type Product } from "./products.ts";
import { AMAZON, createSellers, type Seller } from "./sellers.ts";
import { getUsedOffersOn } from "./used-offers.ts";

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
  readonly productsByBrand: ReadonlyMap<string, readonly Product[]>;
  /** The top-level categories. */
  categories: readonly CategoryNode[];
  findProduct(asin: string): Product | undefined;
  findSeller(id: string): Seller | undefined;
  findCategory(id: number): CategoryNode | undefined;
  /** All products in a category and its subcategories. */
  getCategoryProducts(category: CategoryNode): readonly Product[];
  /** All products that a seller ever offers. */
  getSellerProducts(seller: Seller): readonly Product[];
  /** The products that a seller offers on that day. */
  getStorefront(seller: Seller, at?: number): Product[];
  /**
   * Finds products with every word in their title, categories, ASIN or barcodes. An empty search returns all products.
   */
  searchProducts(text: string): Product[];
  /** The product's figures on that day. */
  getMarket(product: Product, at?: number): Market;
  /** Only the Buy Box price, which is much faster than `getMarket`. */
  getPrice(product: Product, at?: number): number | null;
  /** The new offers on that day, cheapest first. The cheapest has the Buy Box. */
  getOffers(product: Product, at?: number): Offer[];
  getUsedOffers(product: Product, at?: number): Offer[];
  /** One entry per day up to today, oldest first. Leaves out days before the product was listed. */
  getHistory(asin: string, days: number): Market[];
}

export const PRODUCT_COUNTS = { small: 600, large: 13_000 };
const SELLER_COUNTS = { small: 300, large: 26_000 };

const getWorldSize = (count: number) => (count < PRODUCT_COUNTS.large ? "small" : "large");

function lazy<T>(create: () => T): () => T {
  let value: T | undefined;
  return () => (value ??= create());
}

/** Groups entries by key. An entry can have several keys. */
function groupPairs<Key, Entry>(pairs: Iterable<readonly [Key, Entry]>): Map<Key, Entry[]> {
  const index = new Map<Key, Entry[]>();
  for (const [key, entry] of pairs) {
    const group = index.get(key);
    if (group) group.push(entry);
    else index.set(key, [entry]);
  }
  return index;
}

/** The parts of the world that never change. Each is only created when it's needed, to keep the start fast. */
function createWorldData(seed: string, count: number, firstDay: number) {
  const kinds = CATEGORIZED_KINDS.filter(({ kind }) => kind.isStaple || getWorldSize(count) === "large");
  const getOtherSellers = lazy(() => createSellers(seed, SELLER_COUNTS[getWorldSize(count)]));
  const getSellers = lazy(() => [AMAZON, ...getOtherSellers()]);
  const getFirstProducts = lazy(() => createProducts(seed, count, kinds, getOtherSellers(), firstDay));
  const getProductGenerator = lazy(() =>
    generateNewProducts(seed, getFirstProducts(), kinds, getOtherSellers(), firstDay),
  );
  const newProducts: Product[] = [];
  return {
    getSellers,
    getSellersById: lazy(() => new Map(getSellers().map((seller) => [seller.id, seller]))),
    initialIndex: createProductIndex(getFirstProducts),
    createExtendedIndex: (newProductCount: number) =>
      createProductIndex(
        lazy(() => {
          while (newProducts.length < newProductCount) newProducts.push(getProductGenerator().next().value);
          return [...getFirstProducts(), ...newProducts.slice(0, newProductCount)];
        }),
      ),
  };
}

/** A list of products, with indexes to look them up. */
function createProductIndex(getProducts: () => readonly Product[]) {
  return {
    getProducts,
    getProductsByAsin: lazy(() => new Map(getProducts().map((product) => [product.asin, product]))),
    getProductsByBrand: lazy(() => Map.groupBy(getProducts(), ({ brand }) => brand)),
    getProductsByCategory: lazy(() =>
      groupPairs(getProducts().flatMap((it) => getCategoryPath(it.leaf).map((node) => [node, it] as const))),
    ),
    getListingsBySeller: lazy(() =>
      groupPairs(
        getProducts().flatMap((product) =>
          product.sellers.map((listing) => [listing.seller, { product, listing }] as const),
        ),
      ),
    ),
    getSearchTexts: lazy(() =>
      getProducts().map(({ title, category, subcategory, asin, upc, ean }) =>
        [title, category.name, subcategory, asin, upc, ean].join(" ").toLowerCase(),
      ),
    ),
  };
}

const worldDataByKey = new Map<string, ReturnType<typeof createWorldData>>();

export function createWorld(
  seed: string,
  clock: Clock,
  count: number = PRODUCT_COUNTS.small,
  firstDay = toUtcDay(clock.now()),
): World {
  const key = `${count} ${firstDay} ${seed}`;
  const worldData = worldDataByKey.get(key) ?? createWorldData(seed, count, firstDay);
  worldDataByKey.set(key, worldData);
  let latest = { newProductCount: 0, productIndex: worldData.initialIndex };
  /** Returns the products that have come out so far. They don't disappear if the clock is set back. */
  function getProductIndex() {
    // Use the present time. Otherwise, catching up on past days would add products one day at a time.
    const newProductCount = countNewProducts(toUtcDay(clock.getActualTime()), count, firstDay);
    if (newProductCount > latest.newProductCount)
      latest = { newProductCount, productIndex: worldData.createExtendedIndex(newProductCount) };
    return latest.productIndex;
  }
  const getListings = (seller: Seller) => getProductIndex().getListingsBySeller().get(seller) ?? [];

  return {
    size: getWorldSize(count),
    get products() {
      return getProductIndex().getProducts();
    },
    get firstProducts() {
      return worldData.initialIndex.getProducts();
    },
    get sellers() {
      return worldData.getSellers();
    },
    get productsByBrand() {
      return getProductIndex().getProductsByBrand();
    },
    categories: TOP_CATEGORIES,
    findProduct: (asin) => getProductIndex().getProductsByAsin().get(asin),
    findSeller: (id) => worldData.getSellersById().get(id),
    findCategory: (id) => CATEGORY_NODES.get(id),
    getCategoryProducts: (category) => getProductIndex().getProductsByCategory().get(category) ?? [],
    getSellerProducts: (seller) => getListings(seller).map(({ product }) => product),
    getStorefront: (seller, at = clock.now()) =>
      getListings(seller)
        .filter(({ product, listing }) => isOffering(product, listing, toUtcDay(at)))
        .map(({ product }) => product),
    searchProducts(text) {
      const words = text.toLowerCase().split(/\s+/).filter(Boolean);
      const productIndex = getProductIndex();
      const searchTexts = productIndex.getSearchTexts();
      return productIndex
        .getProducts()
        .filter((_, i) => words.every((word) => searchTexts[i]!.includes(word)));
    },
    getMarket: (product, at = clock.now()) => getMarketOn(product, toUtcDay(at)),
    getPrice: (product, at = clock.now()) => getPriceOn(product, toUtcDay(at)),
    getOffers: (product, at = clock.now()) => getOffersOn(product, toUtcDay(at)),
    getUsedOffers: (product, at = clock.now()) => getUsedOffersOn(product, toUtcDay(at)),
    getHistory(asin, days) {
      const product = getProductIndex().getProductsByAsin().get(asin);
      if (!product) return [];
      const today = toUtcDay(clock.now());
      const first = Math.max(today - days + 1, toUtcDay(product.listedAt));
      return Array.from({ length: Math.max(0, today - first + 1) }, (_, i) =>
        getMarketOn(product, first + i),
      );
    },
  };
}
