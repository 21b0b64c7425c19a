/** The data about products and product types that was fetched from Amazon, and when. */
import type {
  BuyBoxRecord,
  CatalogRecord,
  ListingProvenance,
  ProductTypeDefinition,
} from "#core/api/records/listings.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { found } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { levelIn } from "#service/shop/levels.ts";
import { isListed } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { importedAt, listingRecord, listingsOn, sourceOf } from "./listings.ts";
import { definitionOf, productTypeOf } from "./product-types.ts";

const readsOf = stateOf("listings.reads", (_: Workspace) => ({
  catalog: new Map<string, number>(),
  buyBoxes: new Map<string, { price: number | null; at: number }>(),
  types: new Map<string, number>(),
}));

const provenanceOf = (
  workspace: Workspace,
  operation: string,
  at: number,
  note: string | null = null,
): ListingProvenance => ({
  source: sourceOf(workspace),
  operation,
  observed_at: iso(at),
  age_seconds: Math.max(0, Math.round((workspace.clock.now() - at) / SECOND)),
  note,
});

const productAt = ({ world }: Workspace, asin: string) =>
  found(world.product(asin), `Amazon has no product with the ASIN ${asin}.`);

export function storedBuyBox(workspace: Workspace, asin: string): BuyBoxRecord | null {
  const read = readsOf(workspace).buyBoxes.get(asin);
  if (!read) return null;
  const note = read.price === null ? "There was no offer in New condition." : null;
  return {
    price: read.price?.toFixed(2) ?? null,
    currency: workspace.marketplace.currency,
    provenance: provenanceOf(workspace, "getItemOffers", read.at, note),
  };
}

/** The prices of the account's own new units in the workspace's marketplace. */
function ownPrices(workspace: Workspace, asin: string): number[] {
  const account = accountOf(workspace);
  return account
    .skusOf(asin)
    .filter(
      ({ condition, marketplace }) => condition === "new_new" && marketplace.id === workspace.marketplace.id,
    )
    .flatMap((sku) => account.shownPrice(sku, account.today) / 100 || []);
}

/** The Buy Box price in the workspace's marketplace. */
export function localBuyBoxPrice(workspace: Workspace, product: Product): number | null {
  const others = workspace.world.price(product);
  const prices = [
    ...ownPrices(workspace, product.asin),
    ...(others ? [others * levelIn(workspace.marketplace)] : []),
  ];
  return prices.length > 0 ? Math.min(...prices) : null;
}

export function fetchBuyBox(workspace: Workspace, asin: string, at: number) {
  const price = localBuyBoxPrice(workspace, productAt(workspace, asin));
  readsOf(workspace).buyBoxes.set(asin, { price, at });
  return storedBuyBox(workspace, asin);
}

/**
 * Returns the stored catalog data of a product, if any. An import also stores it for the products that the seller
 * lists.
 */
export function storedCatalog(workspace: Workspace, asin: string): CatalogRecord | null {
  const lookedUp = readsOf(workspace).catalog.get(asin);
  const at =
    lookedUp ??
    (accountOf(workspace)
      .skusOf(asin)
      .some(({ offer }) => offer)
      ? importedAt(workspace)
      : null);
  const product = workspace.world.product(asin);
  if (at === null || !product) return null;
  const provenance = provenanceOf(workspace, lookedUp ? "getCatalogItem" : "searchListingsItems", at);
  return {
    asin,
    item_name: product.title,
    brand: product.brand,
    image_url: product.image,
    product_type: productTypeOf(product),
    product_type_provenance: provenance,
    title_provenance: provenance,
    own_listings: listingsOn(workspace, asin)
      .filter(({ sku }) => isListed(sku))
      .map((entry) => listingRecord(workspace, entry)),
    buy_box: storedBuyBox(workspace, asin),
  };
}

export function lookUpCatalog(workspace: Workspace, asin: string, at: number) {
  readsOf(workspace).catalog.set(productAt(workspace, asin).asin, at);
  return storedCatalog(workspace, asin);
}

export function storedDefinition(workspace: Workspace, name: string): ProductTypeDefinition | null {
  const at = readsOf(workspace).types.get(name);
  const definition = definitionOf(name);
  return at && definition
    ? { ...definition, provenance: provenanceOf(workspace, "getDefinitionsProductType", at) }
    : null;
}

export function fetchDefinition(workspace: Workspace, name: string, at: number) {
  found(definitionOf(name), `Amazon has no product type ${name}.`);
  readsOf(workspace).types.set(name, at);
  return storedDefinition(workspace, name);
}
