import { z } from "zod";
import { normalizeBrandKey } from "#features/brands/brand-key.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Product, World } from "#service/world/world.ts";

export const brandName = z.string().trim().min(1, "Enter a brand name.").max(100);
export const searchedName = brandName.min(2, "Enter at least two characters.");

export const bestRankedFirst = (products: readonly Product[]) => sorted(products, ({ baseRank }) => baseRank);

/** Finds a brand regardless of case and spacing. An unknown brand keeps the typed name and has no products. */
export function brandNamed(world: World, name: string) {
  const key = normalizeBrandKey(name);
  const brand = [...world.brands.keys()].find((known) => normalizeBrandKey(known) === key) ?? name.trim();
  return { key, brand, products: bestRankedFirst(world.brands.get(brand) ?? []) };
}
