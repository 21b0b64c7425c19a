import { DAY } from "../kernel/clock.ts";
import { hash, type Random, random } from "../kernel/random.ts";
import { BRANDS, CATEGORIES, type Category, COLORS, isColored, isFluid, type Kind } from "./catalogue.ts";
import { picture } from "./picture.ts";
import { AMAZON, type Seller } from "./sellers.ts";

export interface Product {
  asin: string;
  title: string;
  brand: string;
  category: Category;
  subcategory: string;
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
  /** Milliseconds since the epoch. */
  listedAt: number;
  rating: number;
  /** How many of its buyers write a review. */
  reviewShare: number;
  /** The price and rank that the daily ones move around. */
  basePrice: number;
  baseRank: number;
  /** Everybody who ever offers it. */
  sellers: readonly { seller: Seller; fulfillment: "FBA" | "FBM" | "AMZ"; chance: number }[];
  /** What its daily figures are drawn from. */
  chance: number;
}

/** The product that the application's own examples name: a water bottle. */
export const EXAMPLE = { asin: "B0SB000001", upc: "008600000017", ean: "0008600000017" };

/** The digit that completes a barcode (UPC, EAN or GTIN) whose other digits are given. */
export function checkDigit(digits: string): string {
  const sum = [...digits]
    .reverse()
    .reduce((total, digit, i) => total + Number(digit) * (i % 2 === 0 ? 3 : 1), 0);
  return String((10 - (sum % 10)) % 10);
}

/** The products of one kind, by the brands that make it. */
interface Line {
  category: Category;
  subcategory: string;
  kind: Kind;
  brands: readonly string[];
}

export function createProducts(seed: string, count: number, sellers: readonly Seller[]): Product[] {
  const dice = random(`${seed} products`);
  const lines = CATEGORIES.flatMap((category) =>
    Object.entries(category.subcategories).flatMap(([subcategory, kinds]) =>
      kinds.map((kind): Line => ({ category, subcategory, kind, brands: dice.sample(BRANDS, 20) })),
    ),
  );
  const byTitle = new Map<string, Product>();
  for (let i = 0; byTitle.size < count; i++) {
    const product = createProduct(dice, sellers, lines[i % lines.length]!);
    if (!byTitle.has(product.title)) byTitle.set(product.title, product);
  }
  const products = [...byTitle.values()];
  const [bottle] = products
    .filter(({ title, sellers }) => title.includes("Water Bottle") && sellers.length > 5)
    .sort((a, b) => a.baseRank - b.baseRank);
  if (bottle) Object.assign(bottle, EXAMPLE);
  return products;
}

function createProduct(
  dice: Random,
  sellers: readonly Seller[],
  { category, subcategory, kind, brands }: Line,
): Product {
  const brand = dice.pick(brands);
  const asin = `B0${dice.text(8, "BCDFGHJKLMNPQRSTVWXYZ0123456789")}`;
  const variant = dice.pick(kind.variants);
  const size = dice.pick(kind.sizes);
  const color = dice.pick(Object.keys(COLORS)) as keyof typeof COLORS;
  const name = variant.startsWith("with") ? `${kind.name} ${variant}` : `${variant} ${kind.name}`;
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
  const offered = dice.sample(sellers, 2 + Math.floor(dice.next() ** 2 * 15));
  return {
    asin,
    title: [`${brand} ${name}`, size, ...(isColored(kind) ? [color] : [])].join(", "),
    brand,
    category,
    subcategory,
    upc,
    ean: `0${upc}`,
    image: picture(kind.shape, color),
    color: isColored(kind) ? color : null,
    size,
    weight,
    dimensions: [inches(1.5), inches(1), inches(0.62)],
    hazmat: isFluid(kind) && dice.chance(0.3),
    listedAt: Date.UTC(2025, 0, 1) - dice.int(20, 2600) * DAY,
    rating: Math.round(dice.between(3.4, 4.9) * 10) / 10,
    reviewShare: dice.between(0.005, 0.04),
    basePrice: low + (high - low) * grade,
    // Few are at the top.
    baseRank: Math.ceil(100 * (category.size / 2000) ** Math.sqrt(dice.next())),
    sellers: [
      ...(dice.chance(0.3) ? [{ seller: AMAZON, fulfillment: "AMZ" as const }] : []),
      ...offered.map((seller) => ({
        seller,
        fulfillment: dice.chance(0.7) ? ("FBA" as const) : ("FBM" as const),
      })),
    ].map((it) => ({ ...it, chance: hash(asin + it.seller.id) })),
    chance: hash(asin),
  };
}
