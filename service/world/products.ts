import { DAY } from "../kernel/clock.ts";
import { hash, mix, type Random, random } from "../kernel/random.ts";
import { brandsOf, isGuarded, NEWCOMER } from "./brands.ts";
import type { Category } from "./catalogue.ts";
import type { CategoryNode, Shelf } from "./categories.ts";
import { COLORS, picture } from "./picture.ts";
import { AMAZON, LARGE_SELLERS, type Seller } from "./sellers.ts";

/** A seller's place on a product, whether or not it offers it today. */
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
  /** Where it hangs in the category tree. */
  leaf: CategoryNode;
  /** 12 digits. */
  upc: string;
  /** 13 digits. */
  ean: string;
  /** A drawing, as a `data:` address. */
  image: string;
  color: string | null;
  size: string;
  /** Packed, in pounds. */
  weight: number;
  /** Packed, in inches, the longest side first. */
  dimensions: readonly [number, number, number];
  hazmat: boolean;
  /** Some of its sellers offer it used too. */
  isResold: boolean;
  /** Milliseconds since the epoch. */
  listedAt: number;
  rating: number;
  /** How many of its buyers write a review. */
  reviewShare: number;
  /** The price and rank that the daily ones move around. */
  basePrice: number;
  baseRank: number;
  /** Everybody who ever offers it. */
  sellers: readonly Listing[];
  /** The share of the time that each of them is away. */
  churn: number;
  /** Its brand is known to complain, and now and then clears the listing of most sellers. */
  isGuarded: boolean;
  /** What its daily figures are drawn from. */
  chance: number;
}

/** The product that the application's own examples name: a water bottle. */
export const EXAMPLE = { asin: "B0SB000001", upc: "008600000017", ean: "0008600000017" };

const COLOR_NAMES = Object.keys(COLORS) as (keyof typeof COLORS)[];

/** A barcode as spreadsheets leave it, without the zeros that it begins with. Any other text stays. */
export const bareCode = (text: string) => text.replace(/^0+(?=\d{6,}$)/, "");

/** The digit that completes a barcode (UPC, EAN or GTIN) whose other digits are given. */
export function checkDigit(digits: string): string {
  const sum = [...digits]
    .reverse()
    .reduce((total, digit, i) => total + Number(digit) * (i % 2 === 0 ? 3 : 1), 0);
  return String((10 - (sum % 10)) % 10);
}

/** The products of one kind, by the brands that make it. */
interface Line extends Shelf {
  brands: readonly string[];
}

/** Those that are there on the first day. */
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
  // The compare page's placeholder counts on to B0SB000003.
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

/** One in fifty came out in the weeks before the world's first day. Few offer them, and no sample account does. */
const isYoung = ({ asin, listedAt, sellers }: Product) =>
  listedAt > Date.UTC(2024, 9, 1) && sellers.length < 12 && asin !== EXAMPLE.asin;

/** For every so many first products, a new one comes out each day. */
const ONE_A_DAY = 2500;

export const newcomersBy = (day: number, count: number, firstDay: number) =>
  Math.floor((Math.max(0, day - firstDay) * count) / ONE_A_DAY);

/** What comes out after the first day, in that order and without end: new models by the brands that there are. */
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
  // Some brands are large, most are small.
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

/** How many offer the product at that place in the world: a handful, now and then dozens, rarely well over 100. */
function sellerCount(dice: Random, place: number): number {
  if (place % 250 === 77) return dice.int(170, 220);
  return place % 25 === 13 ? dice.int(34, 70) : 2 + Math.floor(dice.next() ** 2 * 15);
}

/** Two in turn, so that every seller has something; then large ones, half of them the brand's usual resellers. */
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
  // The larger size is dearer and heavier.
  const grade = (kind.sizes.indexOf(size) + dice.next()) / kind.sizes.length;
  const [low, high] = kind.price;
  const [light, heavy] = kind.weight;
  const weight = Math.round((light + (heavy - light) * grade) * 100) / 100;
  const side = Math.cbrt(weight * 95) * dice.between(0.9, 1.3);
  const inches = (factor: number) => Math.round(side * factor * 10) / 10;
  // Numbers that begin with 2 are never given to a real product.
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
    // Few are at the top.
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
