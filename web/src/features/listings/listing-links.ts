import { isOwnPath } from "#core/api/safe-redirect.ts";

/** The form for a new offer on this product. Once Amazon accepts it, `returnPath` opens with the new SKU. */
export const newOfferLink = (asin: string, returnPath: string) =>
  `/listings/new?${new URLSearchParams({ asin, return: returnPath })}`;

export const safeReturnPath = (text: string | null | undefined) => (isOwnPath(text) ? text : null);

/** A path that `safeReturnPath` accepted, with `created_sku` and `created_asin` in its query. */
export function createdSkuReturnPath(path: string, sku: string, asin: string | null): string {
  const url = new URL(path, "http://app");
  url.searchParams.set("created_sku", sku);
  if (asin) url.searchParams.set("created_asin", asin);
  return url.pathname + url.search + url.hash;
}

export const submissionLink = (id: string) =>
  `/listings?tab=submissions&submission=${encodeURIComponent(id)}`;

export const skuSubmissionsLink = (sku: string) => `/listings?tab=submissions&sku=${encodeURIComponent(sku)}`;
