import { hash } from "#service/kernel/random.ts";
import { EXAMPLE } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

/** Each is the lot of one product in 64. */
const QUIRKS = ["no-fees", "no-offers", "no-history", "fails"] as const;

/** What is out of the ordinary when a seller's account asks Amazon about a product. */
export const quirkOf = ({ asin }: Product) =>
  asin === EXAMPLE.asin ? undefined : QUIRKS[hash(`${asin} quirk`) % 64];
