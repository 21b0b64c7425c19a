import type { ProductSearchHit } from "#core/api/records/shipments.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import type { Sku } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { MOST_FOUND } from "#ui/product/found-products.ts";
import { lastSync, storedPrice } from "./answers.ts";
import { isShippable } from "./validation.ts";

const MOST_UNLISTED = 3;

interface Match {
  field: string;
  /** Whether a whole code matches, such as a scanned barcode. */
  isExact: boolean;
}

/** Returns which field of a product or its SKU matches the text. */
function matchOf(text: string, product: Product | null, sku?: Sku): Match | undefined {
  const codes = Object.entries({ SKU: sku?.sku, ASIN: sku?.asin ?? product?.asin, FNSKU: sku?.fnsku });
  const exact = codes.find(([, code]) => code?.toLowerCase() === text);
  if (exact) return { field: exact[0], isExact: true };
  if (/^\d{11,14}$/.test(text) && text.padStart(14, "0") === product?.upc.padStart(14, "0"))
    return { field: text.length <= 12 ? "UPC" : text.length === 13 ? "EAN" : "GTIN", isExact: true };
  const partial = sku && codes.find(([, code]) => code?.toLowerCase().includes(text));
  if (partial) return { field: partial[0], isExact: false };
  const title = (sku?.title ?? product?.title ?? "").toLowerCase();
  return text.split(/\s+/).every((word) => title.includes(word))
    ? { field: "title", isExact: false }
    : undefined;
}

/**
 * Returns the user's FBA products, followed by a few that need a listing first. If a whole code matches, returns only
 * exact matches.
 */
export function searchProducts(
  moment: { workspace: Workspace; now: number },
  typed: string,
): ProductSearchHit[] {
  const text = typed.trim().toLowerCase();
  const account = accountOf(moment.workspace);
  if (!account.hasBusiness) return [];
  const find = (product: Product | null, sku?: Sku) => {
    const match = matchOf(text, product, sku);
    return match ? [{ ...match, product, sku }] : [];
  };
  const own = account.skus.filter(isShippable).flatMap((sku) => find(sku.product, sku));
  const unlisted = moment.workspace.world.products
    .filter(({ asin }) => !account.skusOf(asin).some(isShippable))
    .flatMap((product) => find(product));
  const exact = [...own, ...unlisted].filter(({ isExact }) => isExact);

  return (exact.length > 0 ? exact : [...own, ...unlisted.slice(0, MOST_UNLISTED)])
    .slice(0, MOST_FOUND)
    .map(({ field, product, sku }) => ({
      seller_sku: sku?.sku ?? null,
      asin: sku?.asin ?? product?.asin ?? null,
      fnsku: sku?.fnsku ?? null,
      condition: sku?.condition ?? null,
      title: sku?.title ?? product?.title ?? null,
      image_url: product?.image ?? null,
      matched_on: field,
      fulfillable_qty: sku?.available ?? null,
      inventory_observed_at: sku ? lastSync(moment) : null,
      list_price: storedPrice(moment, product),
      needs_listing: !sku,
      listing_url: sku || !product ? null : `/listings/new?asin=${product.asin}`,
    }));
}
