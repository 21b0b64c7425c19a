/*
 * Builds links to the submissions tab and adds a created SKU to a return path.
 */
import { isAppPath } from "#core/api/safe-redirect.ts";

export const safeReturnPath = (text: string | null | undefined) => (isAppPath(text) ? text : null);

/** Adds `created_sku` and `created_asin` to a path that `safeReturnPath` accepted. */
export function createdSkuReturnPath(path: string, sku: string, asin: string | null): string {
  // The base is there because `URL` can't parse a bare path; the result leaves it out again.
  const url = new URL(path, "http://app");
  url.searchParams.set("created_sku", sku);
  if (asin) url.searchParams.set("created_asin", asin);
  return url.pathname + url.search + url.hash;
}

export const getSubmissionUrl = (id: string) =>
  `/listings?tab=submissions&submission=${encodeURIComponent(id)}`;

/**
 * Encoding keeps an `&` or `#` inside a SKU from cutting the value short.
 */
export const getSkuSubmissionsUrl = (sku: string) =>
  `/listings?tab=submissions&sku=${encodeURIComponent(sku)}`;
