import { DAY, HOUR } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Seller } from "#service/world/world.ts";

/** A seller that the workspace has found through Keepa. Its profile shows the data at `fetchedAt`. */
export interface FoundSeller {
  foundAt: number;
  fetchedAt: number;
  /**
   * When the storefront was fetched. The history of its size comes with it, and later profile updates keep that
   * history.
   */
  storefrontAt: number | null;
}

const SEED_SIZES = {
  small: { searches: 3, sellers: 40 },
  large: { searches: 8, sellers: 170 },
};

/** By seller ID. */
export const getFoundSellers = defineState("sellers.found", (workspace: Workspace) => {
  const foundById = new Map<string, FoundSeller>();
  if (workspace.sample === null || !workspace.hasKeepa) return foundById;
  const { searches, sellers } = SEED_SIZES[workspace.world.size];
  const rng = createRandom(`found sellers ${workspace.id}`);
  const largestSellers = workspace.world.sellers.slice(1, 1 + searches * sellers);
  const shuffledSellers = rng.sample(largestSellers, largestSellers.length);
  for (const [index, { id }] of shuffledSellers.entries()) {
    const time = workspace.clock.now() - 3 * HOUR - Math.floor(index / sellers) * 4 * DAY;
    foundById.set(id, { foundAt: time, fetchedAt: time, storefrontAt: null });
  }
  return foundById;
});

export function recordFoundSeller(
  workspace: Workspace,
  { id }: Seller,
  changes: Partial<FoundSeller> = {},
): FoundSeller {
  const now = workspace.clock.now();
  const foundById = getFoundSellers(workspace);
  const foundSeller = { fetchedAt: now, storefrontAt: null, ...foundById.get(id), foundAt: now, ...changes };
  foundById.set(id, foundSeller);
  return foundSeller;
}
