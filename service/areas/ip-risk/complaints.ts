import { hash } from "#service/kernel/random.ts";
import type { Product } from "#service/world/world.ts";

/** Most brands that complain have been reported by somebody, not all. */
export const isOnComplaintsList = ({ isGuarded, brand }: Product) =>
  isGuarded && hash(`${brand} reported`) % 3 !== 0;
