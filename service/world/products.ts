import { DAY } from "../kernel/clock.ts";
import { hash, mix, type Random, random } from "../kernel/random.ts";
import { brandsOf, isGuarded, NEWCOMER } from "./brands.ts";
import type { Category } from "./catalogue.ts";
import type { CategoryNode, Shelf } from "./categories.ts";
import { COLORS, picture } from "./picture.ts";
import { AMAZON, LARGE_SELLERS, type Seller } from "./sellers.ts";

/** A seller of a product, whether or not they offer it today. */
export interface Listing {
  seller: Seller;
  fulfillment: "FBA" | "FBM" | "AMZ";
  chance: number;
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
  isGuarded: boolean;
  /** The seed for its daily figures. */
  chance: number;
}

/** The product that the application uses in its examples: a water bottle. */
export const EXAMPLE = { asin: "B0SB000001", upc: "008600000017", ean: "0008600000017" };

const COLOR_NAMES = Object.keys(COLORS) as (keyof typeof COLORS)[];

/** Removes a barcode's leading zeros, because spreadsheets do so too. Returns other text unchanged. */
export const bareCode = (text: string) => text.replace(/^0+(?=\d{6,}$)/, "");

/** Calculates the last digit of a barcode (UPC, EAN or GTIN) from the digits before it. */
export function checkDigit(digits: string): string {
  const sum = [...digits]
    .reverse()
    .reduce((total, digit, i) => total + Number(digit) * (i % 2 === 0 ? 3 : 1), 0);
  return String((10 - (sum % 10)) % 10);
}

/** A kind of product and the brands that make it. */
interface Line extends Shelf {
  brands: readonly string[];
}

/** Creates the products that exist on the first day. */
export function createProducts(
  seed: string,
  count: number,
  shelves: readonly Shelf[],
  sellers: readonly Seller[],
  firstDay: number,
): Product[] {
  const dice = random(`${seed} products`);
  const lines = shelves.map((shelf): Line => ({ ...shelf, brands: brandsOf(shelf.category) }));
  const byTitle = new Map<string, Product>();
  for (let i = 0; byTitle.size < count; i++) {
    const line = lines[i % lines.length]!;
    const looks = drawLooks(dice, line, Math.floor(i / lines.length));
    if (byTitle.has(looks.title)) continue;
    byTitle.set(
      looks.title,
      createProduct(dice, line, looks, drawSellers(dice, sellers, looks.brand, byTitle.size)),
    );
  }
  const products = [...byTitle.values()];
  const [bottle] = products
    .filter(
      ({ title, sellers }) => title.includes("Water Bottle") && sellers.length > 5 && sellers.length < 20,
    )
    .sort((a, b) => a.baseRank - b.baseRank);
  if (bottle) Object.assign(bottle, EXAMPLE);
  // The placeholder on the compare page also mentions B0SB000002 and B0SB000003, so give two knives these ASINs.
  const knives = products.filter(({ subcategory }) => subcategory === "Chef's Knives");
  for (const [i, knife] of knives.slice(0, 2).entries()) knife.asin = `B0SB00000${i + 2}`;
  const young = products.filter(isYoung);
  for (const product of young) product.listedAt = (firstDay - 1 - (product.chance % 55)) * DAY;
  for (const product of young.filter(({ category }) => category === young[0]?.category).slice(0, 4)) {
    Object.assign(product, {
      brand: NEWCOMER,
      title: product.title.replace(product.brand, NEWCOMER),
      isGuarded: isGuarded(NEWCOMER),
      listedAt: (firstDay - 3 - (product.chance % 9)) * DAY,
    });
  }
  return products;
}

/**
 * Whether a product came out in the weeks before the world's first day. About one in 50 did. They have few sellers, and
 * the sample accounts don't offer them.
 */
const isYoung = ({ asin, listedAt, sellers }: Product) =>
  listedAt > Date.UTC(2024, 9, 1) && sellers.length < 12 && asin !== EXAMPLE.asin;

/** One new product comes out each day for every 2,500 products that exist on the first day. */
const ONE_A_DAY = 2500;

export const newcomersBy = (day: number, count: number, firstDay: number) =>
  Math.floor((Math.max(0, day - firstDay) * count) / ONE_A_DAY);

/**
 * Generates an endless sequence of products that come out after the first day, oldest first. They are new models from
 * existing brands.
 */
export function* newcomers(
  seed: string,
  first: readonly Product[],
  shelves: readonly Shelf[],
  sellers: readonly Seller[],
  firstDay: number,
): Generator<Product, never> {
  const dice = random(`${seed} newcomers`);
  const titles = new Set<string>();
  for (;;) {
    const listedAt = (firstDay + Math.ceil(((titles.size + 1) * ONE_A_DAY) / first.length)) * DAY;
    const { brand, category } = dice.pick(first);
    const line = { ...dice.pick(shelves.filter((it) => it.category === category)), brands: [brand] };
    const looks = drawLooks(dice, line, dice.int(0, 999));
    const title = `${looks.title} (${new Date(listedAt).getUTCFullYear()} Model)`;
    if (titles.has(title)) continue;
    titles.add(title);
    const offered = drawSellers(dice, sellers, brand, first.length + titles.size).slice(0, 11);
    yield { ...createProduct(dice, line, { ...looks, title }, offered), listedAt };
  }
}

function drawLooks(dice: Random, { kind, brands }: Line, turn: number) {
  // A few brands are large, but most are small.
  const brand = brands[Math.floor(dice.next() ** 1.7 * brands.length)]!;
  const variant = kind.variants[turn % kind.variants.length]!;
  const size = dice.pick(kind.sizes);
  const color = dice.pick(COLOR_NAMES);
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
function sellerCount(dice: Random, place: number): number {
  if (place % 250 === 77) return dice.int(170, 220);
  return place % 25 === 13 ? dice.int(34, 70) : 2 + Math.floor(dice.next() ** 2 * 15);
}

/**
 * Picks two sellers by rotation, so that everyone sells something. The rest are large sellers, half of them regular
 * resellers of the brand.
 */
function drawSellers(dice: Random, sellers: readonly Seller[], brand: string, place: number): Seller[] {
  const large = Math.min(LARGE_SELLERS, sellers.length);
  const count = sellerCount(dice, place);
  const own = hash(brand);
  const chosen = new Set([0, 1].map((i) => sellers[(2 * place + i) % sellers.length]!));
  while (chosen.size < count) {
    const luck = dice.chance(0.5) ? dice.next() : mix(own + dice.int(0, 11)) / 2 ** 32;
    chosen.add(sellers[Math.floor(luck ** 2.2 * large)]!);
  }
  return [...chosen];
}

function createProduct(
  dice: Random,
  { category, subcategory, kind, leafOf }: Line,
  { brand, variant, size, color, title }: ReturnType<typeof drawLooks>,
  offered: readonly Seller[],
): Product {
  const asin = `B0${dice.text(8, "BCDFGHJKLMNPQRSTVWXYZ0123456789")}`;
  const chance = hash(asin);
  const listing = (seller: Seller, fulfillment: Listing["fulfillment"]): Listing => ({
    seller,
    fulfillment,
    chance: mix(chance ^ seller.chance),
  });
  // Larger sizes cost more and weigh more.
  const grade = (kind.sizes.indexOf(size) + dice.next()) / kind.sizes.length;
  const [low, high] = kind.price;
  const [light, heavy] = kind.weight;
  const weight = Math.round((light + (heavy - light) * grade) * 100) / 100;
  const side = Math.cbrt(weight * 95) * dice.between(0.9, 1.3);
  const inches = (factor: number) => Math.round(side * factor * 10) / 10;
  // Real products never have a barcode that starts with 2.
  const code = `2${dice.text(10, "0123456789")}`;
  const upc = code + checkDigit(code);
  return {
    asin,
    title,
    brand,
    category,
    subcategory,
    leaf: leafOf(variant),
    upc,
    ean: `0${upc}`,
    image: picture(kind.shape, color),
    color: kind.isColored ? color : null,
    size,
    weight,
    dimensions: [inches(1.5), inches(1), inches(0.62)],
    hazmat: kind.isFluid && dice.chance(0.3),
    isResold: kind.isResold,
    listedAt: Date.UTC(2025, 0, 1) - dice.int(20, 2600) * DAY,
    rating: Math.round(dice.between(3.4, 4.9) * 10) / 10,
    reviewShare: dice.between(0.005, 0.04),
    basePrice: low + (high - low) * grade,
    // Only a few products rank near the top.
    baseRank: Math.ceil(100 * (category.size / 2000) ** Math.sqrt(dice.next())),
    sellers: [
      ...(dice.chance(0.3) ? [listing(AMAZON, "AMZ")] : []),
      ...offered.map((seller) => listing(seller, dice.chance(0.7) ? "FBA" : "FBM")),
    ],
    churn: dice.pick([0, 0.05, 0.15, 0.3]),
    isGuarded: isGuarded(brand),
    chance,
  };
}
