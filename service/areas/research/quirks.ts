import { hash } from "#service/kernel/random.ts";
import { EXAMPLE } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

/** Each of these affects one product in 64. */
const QUIRKS = ["no-fees", "no-offers", "no-history", "fails"] as const;

/** Returns the failure that the sample service simulates for this product, if any. */
export const quirkOf = ({ asin }: Product) =>
  asin === EXAMPLE.asin ? undefined : QUIRKS[hash(`${asin} quirk`) % 64];
