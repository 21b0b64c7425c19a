import type { ProductSearchHit } from "#core/api/records/shipments.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import type { Sku } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { MAX_FOUND_PRODUCTS } from "#ui/product/found-products.ts";
import { getLastSyncTime, getStoredPrice } from "./responses.ts";
import { isShippable } from "./validation.ts";

const MAX_UNLISTED = 3;

interface Match {
  field: string;
  /** Whether a whole code matches, such as a scanned barcode. */
  isExact: boolean;
}

/** Returns the kind of barcode that the text is, if it's the product's. Scanners may add leading zeros. */
function findBarcodeType(text: string, product: Product | null): string | undefined {
  if (!/^\d{11,14}$/.test(text) || text.padStart(14, "0") !== product?.upc.padStart(14, "0")) return;
  if (text.length <= 12) return "UPC";
  return text.length === 13 ? "EAN" : "GTIN";
}

/** Returns which field of a product or its SKU matches the text. */
function findMatch(text: string, product: Product | null, sku?: Sku): Match | undefined {
  const codes = [
    { field: "SKU", code: sku?.name },
    { field: "ASIN", code: sku?.asin ?? product?.asin },
    { field: "FNSKU", code: sku?.fnsku },
  ];
  const exactCode = codes.find(({ code }) => code?.toLowerCase() === text);
  if (exactCode) return { field: exactCode.field, isExact: true };
  const barcodeType = findBarcodeType(text, product);
  if (barcodeType) return { field: barcodeType, isExact: true };

  const partialCode = sku && codes.find(({ code }) => code?.toLowerCase().includes(text));
  if (partialCode) return { field: partialCode.field, isExact: false };
  const title = (sku?.title ?? product?.title ?? "").toLowerCase();
  if (text.split(/\s+/).every((word) => title.includes(word))) return { field: "title", isExact: false };
}

/**
 * Returns the user's FBA products, followed by a few that need a listing first. If a whole code matches, returns only
 * exact matches.
 */
export function searchProducts(
  context: { workspace: Workspace; now: number },
  searchText: string,
): ProductSearchHit[] {
  const text = searchText.trim().toLowerCase();
  const account = getAccount(context.workspace);
  if (!account.hasEverConnected) return [];
  /** Returns a list with the match, or an empty one. */
  const getMatches = (product: Product | null, sku?: Sku) => {
    const match = findMatch(text, product, sku);
    return match ? [{ ...match, product, sku }] : [];
  };
  const ownMatches = account.skus.filter(isShippable).flatMap((sku) => getMatches(sku.product, sku));
  const unlistedMatches = context.workspace.world.products
    .filter(({ asin }) => !account.getSkusByAsin(asin).some(isShippable))
    .flatMap((product) => getMatches(product));
  const exactMatches = [...ownMatches, ...unlistedMatches].filter(({ isExact }) => isExact);

  return (exactMatches.length > 0 ? exactMatches : [...ownMatches, ...unlistedMatches.slice(0, MAX_UNLISTED)])
    .slice(0, MAX_FOUND_PRODUCTS)
    .map(({ field, product, sku }) => ({
      seller_sku: sku?.name ?? null,
      asin: sku?.asin ?? product?.asin ?? null,
      fnsku: sku?.fnsku ?? null,
      condition: sku?.condition ?? null,
      title: sku?.title ?? product?.title ?? null,
      image_url: product?.image ?? null,
      matched_on: field,
      fulfillable_qty: sku?.available ?? null,
      inventory_observed_at: sku ? getLastSyncTime(context) : null,
      list_price: getStoredPrice(context, product),
      needs_listing: !sku,
      listing_url: sku || !product ? null : `/listings/new?asin=${product.asin}`,
    }));
}
