import { hash } from "#service/kernel/random.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

/** Each of these affects one product in 64. */
const SIMULATED_FAULTS = ["no-fees", "no-offers", "no-history", "fails"] as const;

/** Returns the failure that the sample service simulates for this product, if any. */
export const getSimulatedFault = ({ asin }: Product) =>
  asin === EXAMPLE_PRODUCT.asin ? undefined : SIMULATED_FAULTS[hash(`${asin} quirk`) % 64];
