import { DAY, HOUR } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Seller } from "#service/world/world.ts";

/** A seller that the workspace has found through Keepa. Its profile shows the data at `fetchedAt`. */
export interface Found {
  foundAt: number;
  fetchedAt: number;
  /**
   * When the storefront was fetched. The history of its size comes with it, and later profile updates keep that
   * history.
   */
  storefrontAt: number | null;
}

const SEEDS = {
  small: { searches: 3, sellers: 40 },
  large: { searches: 8, sellers: 170 },
};

/** By seller ID. */
export const foundSellers = stateOf("sellers.found", (workspace: Workspace) => {
  const found = new Map<string, Found>();
  if (workspace.sample === null || !workspace.hasKeepa) return found;
  const { searches, sellers } = SEEDS[workspace.world.size];
  const dice = random(`found sellers ${workspace.id}`);
  const largest = workspace.world.sellers.slice(1, 1 + searches * sellers);
  const pool = dice.sample(largest, largest.length);
  for (const [place, { id }] of pool.entries()) {
    const at = workspace.clock.now() - 3 * HOUR - Math.floor(place / sellers) * 4 * DAY;
    found.set(id, { foundAt: at, fetchedAt: at, storefrontAt: null });
  }
  return found;
});

export function noteFound(workspace: Workspace, { id }: Seller, changes: Partial<Found> = {}): Found {
  const now = workspace.clock.now();
  const all = foundSellers(workspace);
  const found = { fetchedAt: now, storefrontAt: null, ...all.get(id), foundAt: now, ...changes };
  all.set(id, found);
  return found;
}
