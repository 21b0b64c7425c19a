import { getLeads } from "#service/areas/sourcing/leads/leads.ts";
import { getWatchlists } from "#service/areas/sourcing/watchlists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/**
 * Returns a function that checks whether a product is already a lead or on a watchlist, in Amazon or Keepa research.
 */
export function createFollowStatusGetter(workspace: Workspace) {
  const leadAsins = new Set(getLeads(workspace).map(({ asin }) => asin));
  const watchedAsins = new Set(
    getWatchlists(workspace).flatMap(({ items }) => items.map(({ asin }) => asin)),
  );
  return (asin: string) => ({ in_leads: leadAsins.has(asin), in_watchlist: watchedAsins.has(asin) });
}
