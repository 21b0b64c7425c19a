import type { MonitoredProduct } from "#core/api/records/alerts.ts";
import { observationsOf } from "#service/areas/research/observations.ts";
import { openLeads } from "#service/areas/sourcing/leads/leads.ts";
import { watchlistsOf } from "#service/areas/sourcing/watchlists.ts";
import { iso } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { checkedSellers } from "./records.ts";
import { offerWatchOf } from "./state.ts";

export const MOST_PRODUCTS = 500;

/**
 * Returns the products that the user added and those from the enabled sources, up to the limit. Products that can be
 * checked come first, because the others would only use up the limit.
 */
export function monitoredProducts(workspace: Workspace): MonitoredProduct[] {
  const watch = offerWatchOf(workspace);
  const { settings, products } = watch;
  const all = new Map<string, MonitoredProduct>();
  function add(asin: string | null, origin: MonitoredProduct["origins"][number], isAuthorized = false): void {
    if (!asin) return;
    const [before, watched] = [all.get(asin), products.get(asin)];
    all.set(asin, {
      asin,
      title: workspace.world.product(asin)?.title ?? null,
      origins: [...new Set([...(before?.origins ?? []), origin])],
      amazon_authorized: Boolean(isAuthorized || before?.amazon_authorized || watched?.isConfirmed),
      last_checked_at: watched?.checkedAt ? iso(watched.checkedAt) : null,
      last_status: watched?.status ?? null,
    });
  }

  for (const [asin, { isManual }] of products) if (isManual) add(asin, "manual");
  if (settings.include_watchlists)
    for (const { items } of watchlistsOf(workspace, "amazon"))
      for (const { asin } of items) add(asin, "watchlist");
  if (settings.include_inventory)
    for (const { asin } of accountOf(workspace).skus.filter(isListed)) add(asin, "inventory", true);
  if (settings.include_leads)
    for (const { asin, origin } of openLeads(workspace, "amazon"))
      add(asin, "lead", origin.startsWith("supplier"));
  if (settings.include_sightings) {
    const ids = new Set(checkedSellers(watch).map(({ seller_id }) => seller_id));
    const observations = observationsOf(workspace);
    for (const { asin } of observations.products())
      if (observations.seen(observations.latest(asin)!).offers.some(({ seller }) => ids.has(seller.id)))
        add(asin, "sighting");
  }
  return sorted([...all.values()], (it) => it.amazon_authorized, "desc").slice(0, MOST_PRODUCTS);
}
