import { hash } from "#service/kernel/random.ts";
import type { Product } from "#service/world/world.ts";

/** Not every brand that files complaints has been reported. */
export const isOnComplaintsList = ({ isGuarded, brand }: Product) =>
  isGuarded && hash(`${brand} reported`) % 3 !== 0;
