import { hash } from "../kernel/random.ts";
import { CATEGORIES, type Category } from "./catalogue.ts";

const NAME_STARTS =
  `Tarn Fenn Marl Wick Bram Holl Ost Pell Copp Dunn Lark Thorn Elder Ash Birch Stone Hazel Kest Norr Quill
Rook Sedge Tam Vell Wren Yarr Gall Orr Cald Lind Brack`.split(/\s+/);
const NAME_ENDS = "ridge ora stead mere well ette row field ling haven wick dale ova croft combe mont".split(
  " ",
);

/** Like real brands, some have a period, an ampersand, a slash or an accent in their name. One looks like a formula. */
const UNUSUAL_NAMES = [
  "St. Brannoc",
  "Otter & Pine",
  "Kitchen/Craft Co.",
  "Maison Orée",
  "O'Dell Home",
  "7 Larches",
  "Bench #9",
  "=Level",
  "A/B & Co.",
];

/** A brand that launched just days before the world's first day, so it has no history yet. */
export const NEW_BRAND = "Sproutcombe";

const BRANDS = [
  ...UNUSUAL_NAMES,
  ...NAME_ENDS.flatMap((end) =>
    NAME_STARTS.filter((start) => start.toLowerCase() !== end).map((start) => start + end),
  ).sort((a, b) => hash(a) - hash(b)),
];

/** A category's own brands, largest first, and a few from the next category. */
export function getCategoryBrands(category: Category): string[] {
  // The categories take turns in picking a brand.
  const getBrandsAt = (index: number) =>
    BRANDS.filter((_, i) => i % CATEGORIES.length === index % CATEGORIES.length);
  const categoryIndex = CATEGORIES.indexOf(category);
  const ownBrands = getBrandsAt(categoryIndex);
  // Move the first brand down, so that the odd names aren't at the top of every list.
  ownBrands.splice(3, 0, ownBrands.shift()!);
  return [...ownBrands, ...getBrandsAt(categoryIndex + 1).slice(1, 4)];
}

/** Whether the brand is known to complain about resellers. */
export const opposesResellers = (brand: string) => hash(`${brand} complains`) % 12 === 0;
