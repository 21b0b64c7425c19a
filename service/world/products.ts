import { DAY } from "../kernel/clock.ts";
import { createRandom, hash, mix, type Random } from "../kernel/random.ts";
import { getCategoryBrands, NEW_BRAND, opposesResellers } from "./brands.ts";
import type { Category } from "./catalogue.ts";
import type { CategorizedKind, CategoryNode } from "./categories.ts";
import { COLORS, getPicture } from "./picture.ts";
import { AMAZON, LARGE_SELLER_COUNT, type Seller } from "./sellers.ts";

/** A seller of a product, whether or not they offer it today. */
export interface Listing {
  seller: Seller;
  fulfillment: "FBA" | "FBM" | "AMZ";
  seed: number;
}

export interface Product {
  asin: string;
  title: string;
  brand: string;
  category: Category;
  subcategory: string;
  /** Its lowest category in the category tree. */
  leaf: CategoryNode;
  /** 12 digits. */
  upc: string;
  /** 13 digits. */
  ean: string;
  /** A drawing, as a data URL. */
  image: string;
  color: string | null;
  size: string;
  /** The weight including packaging, in pounds. */
  weight: number;
  /** The dimensions including packaging, in inches, longest side first. */
  dimensions: readonly [number, number, number];
  hazmat: boolean;
  /** Some of its sellers also offer it used. */
  isResold: boolean;
  /** Milliseconds since the epoch. */
  listedAt: number;
  rating: number;
  /** The share of buyers who write a review. */
  reviewShare: number;
  /** The daily price and rank vary around these values. */
  basePrice: number;
  baseRank: number;
  /** Everyone who ever offers it. */
  sellers: readonly Listing[];
  /** The fraction of the time that a given seller isn't offering the product. */
  churn: number;
  /** Whether its brand is known to complain about resellers. From time to time, the brand gets most sellers removed. */
  brandOpposesResellers: boolean;
  /** The seed for its daily figures. */
  seed: number;
}

/** The product that the application uses in its examples: a water bottle. */
export const EXAMPLE_PRODUCT = { asin: "B0SB000001", upc: "008600000017", ean: "0008600000017" };

const COLOR_NAMES = Object.keys(COLORS) as (keyof typeof COLORS)[];

/** Removes a barcode's leading zeros, because spreadsheets do so too. Returns other text unchanged. */
export const removeLeadingZeros = (text: string) => text.replace(/^0+(?=\d{6,}$)/, "");

/** Calculates the last digit of a barcode (UPC, EAN or GTIN) from the digits before it. */
export function getCheckDigit(digits: string): string {
  const sum = [...digits]
    .reverse()
    .reduce((total, digit, i) => total + Number(digit) * (i % 2 === 0 ? 3 : 1), 0);
  return String((10 - (sum % 10)) % 10);
}

/** A kind of product and the brands that make it. */
interface ProductLine extends CategorizedKind {
  brands: readonly string[];
}

/** Creates the products that exist on the first day. */
export function createProducts(
  seed: string,
  count: number,
  kinds: readonly CategorizedKind[],
  sellers: readonly Seller[],
  firstDay: number,
): Product[] {
  const rng = createRandom(`${seed} products`);
  const lines = kinds.map((kind): ProductLine => ({ ...kind, brands: getCategoryBrands(kind.category) }));
  const productsByTitle = new Map<string, Product>();
  for (let i = 0; productsByTitle.size < count; i++) {
    const line = lines[i % lines.length]!;
    const traits = pickTraits(rng, line, Math.floor(i / lines.length));
    if (productsByTitle.has(traits.title)) continue;
    productsByTitle.set(
      traits.title,
      createProduct(rng, line, traits, pickSellers(rng, sellers, traits.brand, productsByTitle.size)),
    );
  }
  const products = [...productsByTitle.values()];
  assignExampleAsins(products);
  launchRecentProducts(products, firstDay);
  return products;
}

/** Gives some products the ASINs that the application uses in its examples. */
function assignExampleAsins(products: readonly Product[]): void {
  const [bottle] = products
    .filter(
      ({ title, sellers }) => title.includes("Water Bottle") && sellers.length > 5 && sellers.length < 20,
    )
    .sort((a, b) => a.baseRank - b.baseRank);
  if (bottle) Object.assign(bottle, EXAMPLE_PRODUCT);
  // The placeholder on the compare page also mentions B0SB000002 and B0SB000003, so give two knives these ASINs.
  const knives = products.filter(({ subcategory }) => subcategory === "Chef's Knives");
  for (const [i, knife] of knives.slice(0, 2).entries()) knife.asin = `B0SB00000${i + 2}`;
}

/** Spreads the launches of recent products over the last weeks. A few of these products are from a new brand. */
function launchRecentProducts(products: readonly Product[], firstDay: number): void {
  const recentProducts = products.filter(isRecent);
  for (const product of recentProducts) product.listedAt = (firstDay - 1 - (product.seed % 55)) * DAY;
  const sameCategory = recentProducts.filter(({ category }) => category === recentProducts[0]?.category);
  for (const product of sameCategory.slice(0, 4)) {
    Object.assign(product, {
      brand: NEW_BRAND,
      title: product.title.replace(product.brand, NEW_BRAND),
      brandOpposesResellers: opposesResellers(NEW_BRAND),
      listedAt: (firstDay - 3 - (product.seed % 9)) * DAY,
    });
  }
}

/**
 * Whether a product came out in the weeks before the world's first day. About one in 50 did. They have few sellers, and
 * the sample accounts don't offer them.
 */
const isRecent = ({ asin, listedAt, sellers }: Product) =>
  listedAt > Date.UTC(2024, 9, 1) && sellers.length < 12 && asin !== EXAMPLE_PRODUCT.asin;

/** One new product comes out each day for every 2,500 products that exist on the first day. */
const PRODUCTS_PER_DAILY_LAUNCH = 2500;

export const countNewProducts = (day: number, initialCount: number, firstDay: number) =>
  Math.floor((Math.max(0, day - firstDay) * initialCount) / PRODUCTS_PER_DAILY_LAUNCH);

/**
 * Generates an endless sequence of products that come out after the first day, oldest first. They are new models from
 * existing brands.
 */
export function* generateNewProducts(
  seed: string,
  firstProducts: readonly Product[],
  kinds: readonly CategorizedKind[],
  sellers: readonly Seller[],
  firstDay: number,
): Generator<Product, never> {
  const rng = createRandom(`${seed} newcomers`);
  const titles = new Set<string>();
  for (;;) {
    const listedAt =
      (firstDay + Math.ceil(((titles.size + 1) * PRODUCTS_PER_DAILY_LAUNCH) / firstProducts.length)) * DAY;
    const { brand, category } = rng.pick(firstProducts);
    const line = { ...rng.pick(kinds.filter((it) => it.category === category)), brands: [brand] };
    const traits = pickTraits(rng, line, rng.int(0, 999));
    const title = `${traits.title} (${new Date(listedAt).getUTCFullYear()} Model)`;
    if (titles.has(title)) continue;
    titles.add(title);
    const productSellers = pickSellers(rng, sellers, brand, firstProducts.length + titles.size).slice(0, 11);
    yield { ...createProduct(rng, line, { ...traits, title }, productSellers), listedAt };
  }
}

function pickTraits(rng: Random, { kind, brands }: ProductLine, index: number) {
  // A few brands are large, but most are small.
  const brand = brands[Math.floor(rng.next() ** 1.7 * brands.length)]!;
  const variant = kind.variants[index % kind.variants.length]!;
  const size = rng.pick(kind.sizes);
  const color = rng.pick(COLOR_NAMES);
  const name = variant.startsWith("with") ? `${kind.name} ${variant}` : `${variant} ${kind.name}`;
  return {
    brand,
    variant,
    size,
    color,
    title: `${brand} ${name}, ${size}${kind.isColored ? `, ${color}` : ""}`,
  };
}

/** How many sellers a product has: usually a handful, sometimes dozens, rarely well over 100. */
function pickSellerCount(rng: Random, productIndex: number): number {
  if (productIndex % 250 === 77) return rng.int(170, 220);
  return productIndex % 25 === 13 ? rng.int(34, 70) : 2 + Math.floor(rng.next() ** 2 * 15);
}

/**
 * Picks two sellers by rotation, so that everyone sells something. The rest are large sellers, half of them regular
 * resellers of the brand.
 */
function pickSellers(rng: Random, sellers: readonly Seller[], brand: string, productIndex: number): Seller[] {
  const largeCount = Math.min(LARGE_SELLER_COUNT, sellers.length);
  const count = pickSellerCount(rng, productIndex);
  const brandHash = hash(brand);
  const selected = new Set([0, 1].map((i) => sellers[(2 * productIndex + i) % sellers.length]!));
  while (selected.size < count) {
    // Each brand has 12 regular resellers.
    const position = rng.chance(0.5) ? rng.next() : mix(brandHash + rng.int(0, 11)) / 2 ** 32;
    selected.add(sellers[Math.floor(position ** 2.2 * largeCount)]!);
  }
  return [...selected];
}

function createProduct(
  rng: Random,
  { category, subcategory, kind, getLeaf }: ProductLine,
  { brand, variant, size, color, title }: ReturnType<typeof pickTraits>,
  sellers: readonly Seller[],
): Product {
  const asin = `B0${rng.text(8, "BCDFGHJKLMNPQRSTVWXYZ0123456789")}`;
  const seed = hash(asin);
  const createListing = (seller: Seller, fulfillment: Listing["fulfillment"]): Listing => ({
    seller,
    fulfillment,
    seed: mix(seed ^ seller.seed),
  });
  // Larger sizes cost more and weigh more.
  const sizeShare = (kind.sizes.indexOf(size) + rng.next()) / kind.sizes.length;
  const [low, high] = kind.price;
  const [light, heavy] = kind.weight;
  const weight = Math.round((light + (heavy - light) * sizeShare) * 100) / 100;
  const baseLength = Math.cbrt(weight * 95) * rng.between(0.9, 1.3);
  const toInches = (factor: number) => Math.round(baseLength * factor * 10) / 10;
  // Real products never have a barcode that starts with 2.
  const code = `2${rng.text(10, "0123456789")}`;
  const upc = code + getCheckDigit(code);
  return {
    asin,
    title,
    brand,
    category,
    subcategory,
    leaf: getLeaf(variant),
    upc,
    ean: `0${upc}`,
    image: getPicture(kind.shape, color),
    color: kind.isColored ? color : null,
    size,
    weight,
    dimensions: [toInches(1.5), toInches(1), toInches(0.62)],
    hazmat: kind.isFluid && rng.chance(0.3),
    isResold: kind.isResold,
    listedAt: Date.UTC(2025, 0, 1) - rng.int(20, 2600) * DAY,
    rating: Math.round(rng.between(3.4, 4.9) * 10) / 10,
    reviewShare: rng.between(0.005, 0.04),
    basePrice: low + (high - low) * sizeShare,
    // Only a few products rank near the top.
    baseRank: Math.ceil(100 * (category.size / 2000) ** Math.sqrt(rng.next())),
    sellers: [
      ...(rng.chance(0.3) ? [createListing(AMAZON, "AMZ")] : []),
      ...sellers.map((seller) => createListing(seller, rng.chance(0.7) ? "FBA" : "FBM")),
    ],
    churn: rng.pick([0, 0.05, 0.15, 0.3]),
    brandOpposesResellers: opposesResellers(brand),
    seed,
  };
}
