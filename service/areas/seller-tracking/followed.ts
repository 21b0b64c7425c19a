import { leadsOf } from "#service/areas/sourcing/leads/leads.ts";
import { watchlistsOf } from "#service/areas/sourcing/watchlists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/**
 * Returns a function that checks whether a product is already a lead or on a watchlist, in Amazon or Keepa research.
 */
export function followedProducts(workspace: Workspace) {
  const leads = new Set(leadsOf(workspace).map(({ asin }) => asin));
  const watched = new Set(watchlistsOf(workspace).flatMap(({ items }) => items.map(({ asin }) => asin)));
  return (asin: string) => ({ in_leads: leads.has(asin), in_watchlist: watched.has(asin) });
}
