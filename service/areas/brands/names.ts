import { z } from "zod";
import { normalizeBrandKey } from "#features/brands/brand-key.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { countNames } from "#service/kernel/statistics.ts";
import type { Product, World } from "#service/world/world.ts";

export const brandNameSchema = z.string().trim().min(1, "Enter a brand name.").max(100);
export const searchNameSchema = brandNameSchema.min(2, "Enter at least two characters.");

export const sortByRank = (products: readonly Product[]) => sortBy(products, ({ baseRank }) => baseRank);

/** Returns null for an empty list. */
export const getMostFrequentName = (names: readonly string[]) => countNames(names)[0]?.[0] ?? null;

/** Finds a brand regardless of case and spacing. An unknown brand keeps the typed name and has no products. */
export function getBrand(world: World, name: string) {
  const key = normalizeBrandKey(name);
  const brand =
    [...world.productsByBrand.keys()].find((knownBrand) => normalizeBrandKey(knownBrand) === key) ??
    name.trim();
  return { key, brand, products: sortByRank(world.productsByBrand.get(brand) ?? []) };
}
