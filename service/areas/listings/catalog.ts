/** The data about products and product types that was fetched from Amazon, and when. */
import type {
  BuyBoxRecord,
  CatalogRecord,
  ListingProvenance,
  ProductTypeDefinition,
} from "#core/api/records/listings.ts";
import { SECOND, toIsoString } from "#service/kernel/clock.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { getMarketplacePriceFactor } from "#service/shop/levels.ts";
import { isListed } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { getImportTime, getListingsByAsin, getSource, toListingRecord } from "./listings.ts";
import { findDefinition, getProductType } from "./product-types.ts";

/**
 * Holds when something was fetched, plus the Buy Box price seen then. Titles, brands and
 * definitions aren't copied: they are looked up again on reading, and the time decides whether
 * they may be shown.
 */
const getLatestFetches = defineState("listings.reads", (_: Workspace) => ({
  catalog: new Map<string, number>(),
  buyBoxes: new Map<string, { price: number | null; at: number }>(),
  types: new Map<string, number>(),
}));

/**
 * The age is computed on reading, so it grows between two reads of the same fetch: 90 seconds
 * after it, `age_seconds` is 90. It is cut off at 0 in case the observation lies ahead of the
 * workspace's clock.
 */
const createProvenance = (
  workspace: Workspace,
  operation: string,
  observedAt: number,
  note: string | null = null,
): ListingProvenance => ({
  source: getSource(workspace),
  operation,
  observed_at: toIsoString(observedAt),
  age_seconds: Math.max(0, Math.round((workspace.clock.now() - observedAt) / SECOND)),
  note,
});

const requireProduct = ({ world }: Workspace, asin: string) =>
  requireFound(world.findProduct(asin), `Amazon has no product with the ASIN ${asin}.`);

export function getStoredBuyBox(workspace: Workspace, asin: string): BuyBoxRecord | null {
  const latestFetch = getLatestFetches(workspace).buyBoxes.get(asin);
  // No fetch gives null, whereas a fetch that found no price gives a record with a null price and
  // a note. Callers can tell the two apart.
  if (!latestFetch) return null;
  const note = latestFetch.price === null ? "There was no offer in New condition." : null;
  return {
    price: latestFetch.price?.toFixed(2) ?? null,
    currency: workspace.marketplace.currency,
    provenance: createProvenance(workspace, "getItemOffers", latestFetch.at, note),
  };
}

/** The prices of the account's own new units in the workspace's marketplace. */
function getOwnPrices(workspace: Workspace, asin: string): number[] {
  // Account prices are in cents, so 2499 becomes 24.99. Prices of 0 are dropped, because they
  // would otherwise win as the lowest price in `getBuyBoxPrice`.
  const account = getAccount(workspace);
  return account
    .getSkusByAsin(asin)
    .filter(
      ({ condition, marketplace }) => condition === "new_new" && marketplace.id === workspace.marketplace.id,
    )
    .map((sku) => account.getShownPrice(sku, account.today) / 100)
    .filter((price) => price > 0);
}

/** The Buy Box price in the workspace's marketplace. */
export function getBuyBoxPrice(workspace: Workspace, product: Product): number | null {
  const marketPrice = workspace.world.getPrice(product);
  const prices = [
    ...getOwnPrices(workspace, product.asin),
    ...(marketPrice ? [marketPrice * getMarketplacePriceFactor(workspace.marketplace)] : []),
  ];
  // The lowest price wins, so an own offer at 18 beats a market price of 20. The check for an
  // empty list is needed because `Math.min()` without arguments returns Infinity.
  return prices.length > 0 ? Math.min(...prices) : null;
}

export function fetchBuyBox(workspace: Workspace, asin: string, now: number) {
  // An unknown ASIN is refused here, before anything is stored for it.
  const price = getBuyBoxPrice(workspace, requireProduct(workspace, asin));
  getLatestFetches(workspace).buyBoxes.set(asin, { price, at: now });
  return getStoredBuyBox(workspace, asin);
}

/**
 * Returns the stored catalog data of a product, if any. An import also stores it for the products that the seller
 * lists.
 */
export function getStoredCatalog(workspace: Workspace, asin: string): CatalogRecord | null {
  const lookupTime = getLatestFetches(workspace).catalog.get(asin);
  const ownSkus = getAccount(workspace).getSkusByAsin(asin);
  // An import counts as a source just for products of which the account has at least one SKU with
  // an offer.
  const importTime = ownSkus.some(({ offer }) => offer) ? getImportTime(workspace) : null;
  // An explicit lookup takes precedence over the import, even if the import is more recent. The
  // operation named in the provenance follows the same choice.
  const storedAt = lookupTime ?? importTime;
  const product = workspace.world.findProduct(asin);
  if (storedAt === null || !product) return null;
  const provenance = createProvenance(
    workspace,
    lookupTime ? "getCatalogItem" : "searchListingsItems",
    storedAt,
  );
  return {
    asin,
    item_name: product.title,
    brand: product.brand,
    image_url: product.image,
    product_type: getProductType(product),
    product_type_provenance: provenance,
    title_provenance: provenance,
    own_listings: getListingsByAsin(workspace, asin)
      .filter(({ listedSku }) => isListed(listedSku))
      .map((entry) => toListingRecord(workspace, entry)),
    buy_box: getStoredBuyBox(workspace, asin),
  };
}

export function lookUpCatalog(workspace: Workspace, asin: string, now: number) {
  // `requireProduct` runs before the time is stored, so a failed lookup leaves no trace. The
  // result is then read through `getStoredCatalog`, which gives a lookup and a later GET the same
  // shape.
  getLatestFetches(workspace).catalog.set(requireProduct(workspace, asin).asin, now);
  return getStoredCatalog(workspace, asin);
}

export function getStoredDefinition(workspace: Workspace, name: string): ProductTypeDefinition | null {
  const fetchedAt = getLatestFetches(workspace).types.get(name);
  const definition = findDefinition(name);
  // A definition that exists but hasn't been fetched in this workspace counts as not stored.
  return fetchedAt && definition
    ? { ...definition, provenance: createProvenance(workspace, "getDefinitionsProductType", fetchedAt) }
    : null;
}

export function fetchDefinition(workspace: Workspace, name: string, now: number) {
  // Refuses unknown names first, so that the map contains no times for types without a definition.
  requireFound(findDefinition(name), `Amazon has no product type ${name}.`);
  getLatestFetches(workspace).types.set(name, now);
  return getStoredDefinition(workspace, name);
}
