import { hash } from "#service/kernel/random.ts";
import type { Product } from "#service/world/world.ts";

/**
 * Whether a brand is on the list of reported complaints. Some brands that file complaints aren't on the list, because
 * nobody has reported them.
 */
export function isOnComplaintsList({ brandOpposesResellers, brand }: Product): boolean {
  const hasBeenReported = hash(`${brand} reported`) % 3 !== 0;
  return brandOpposesResellers && hasBeenReported;
}
