/*
 * Builds the links from a category to its best sellers, the product finder and, if it's top-level,
 * brand discovery.
 */
import type { KeepaCategory } from "#core/api/records/keepa.ts";

export function categoryKeepaLinks({ id, name }: KeepaCategory, isTopLevel: boolean) {
  // URLSearchParams encodes the name, so "Home & Kitchen" becomes `Home+%26+Kitchen` and its
  // ampersand doesn't start another parameter.
  const buildLink = (path: string, query: Record<string, string>) => `${path}?${new URLSearchParams(query)}`;
  const categoryParams = { category_id: String(id), category_name: name };
  return {
    bestSellers: buildLink("/keepa", { tab: "best", ...categoryParams }),
    findProducts: buildLink("/keepa", {
      tab: "finder",
      ...categoryParams,
      root: isTopLevel ? "1" : "0",
    }),
    brands: isTopLevel
      ? buildLink("/brands", { tab: "discover", source: "keepa", mode: "category", ...categoryParams })
      : null,
  };
}
