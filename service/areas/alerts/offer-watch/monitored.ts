/*
 * Builds the list of products that the offer watch covers. Products the user added come first,
 * followed by each enabled source, and all go through `addProduct`, which merges duplicates by
 * ASIN. The merged list is then sorted and cut to the limit. Nothing is stored: the list is built
 * again on each call from the current settings and records.
 */
import type { MonitoredProduct } from "#core/api/records/alerts.ts";
import { getObservations } from "#service/areas/research/observations.ts";
import { getOpenLeads } from "#service/areas/sourcing/leads/leads.ts";
import { getWatchlists } from "#service/areas/sourcing/watchlists.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { getActiveSellers } from "./records.ts";
import { getOfferWatch } from "./state.ts";

export const MAX_PRODUCTS = 500;

/**
 * Returns the products that the user added and those from the enabled sources, up to the limit. Products that can be
 * checked come first, because the others would only use up the limit.
 */
export function getMonitoredProducts(workspace: Workspace): MonitoredProduct[] {
  const watch = getOfferWatch(workspace);
  const { settings, products } = watch;
  const productByAsin = new Map<string, MonitoredProduct>();
  function addProduct(
    asin: string | null,
    origin: MonitoredProduct["origins"][number],
    { isAuthorized = false } = {},
  ): void {
    if (!asin) return;
    const existing = productByAsin.get(asin);
    const watched = products.get(asin);
    // Merges instead of replacing: a product from a watchlist that is also in the inventory gets
    // both origins, and once one source authorizes it, a later one can't undo that.
    productByAsin.set(asin, {
      asin,
      title: workspace.world.findProduct(asin)?.title ?? null,
      origins: [...new Set([...(existing?.origins ?? []), origin])],
      amazon_authorized: Boolean(isAuthorized || existing?.amazon_authorized || watched?.isConfirmed),
      last_checked_at: watched?.checkedAt ? toIsoString(watched.checkedAt) : null,
      last_status: watched?.status ?? null,
    });
  }

  // `products` can also hold records of products that the user didn't add, so those are left to
  // the sources below.
  for (const [asin, { isManual }] of products) if (isManual) addProduct(asin, "manual");
  if (settings.include_watchlists)
    for (const { items } of getWatchlists(workspace, "amazon"))
      for (const { asin } of items) addProduct(asin, "watchlist");
  if (settings.include_inventory)
    for (const { asin } of getAccount(workspace).skus.filter(isListed))
      addProduct(asin, "inventory", { isAuthorized: true });
  if (settings.include_leads)
    for (const { asin, origin } of getOpenLeads(workspace, "amazon"))
      addProduct(asin, "lead", { isAuthorized: origin.startsWith("supplier") });
  if (settings.include_sightings) {
    // Offers carry the seller's own id, so this collects `seller_id` and not the id of the
    // followed entry.
    const sellerIds = new Set(getActiveSellers(watch).map(({ seller_id }) => seller_id));
    const observations = getObservations(workspace);
    for (const { asin } of observations.getProducts()) {
      // Looks only at the latest observation of each product, so a seller that appeared only in
      // older ones doesn't add it.
      const { offers } = observations.getSnapshot(observations.getLatest(asin)!);
      if (offers.some(({ seller }) => sellerIds.has(seller.id))) addProduct(asin, "sighting");
    }
  }
  // The sort must come before the cut. With 450 authorized and 100 other products, all 450 stay
  // and 50 of the others fill the list.
  return sortBy([...productByAsin.values()], (it) => it.amazon_authorized, "desc").slice(0, MAX_PRODUCTS);
}
