import type { KeepaCategory } from "#core/api/records/keepa.ts";

export function categoryKeepaLinks({ id, name }: KeepaCategory, isTopLevel: boolean) {
  const link = (path: string, query: Record<string, string>) => `${path}?${new URLSearchParams(query)}`;
  const named = { category_id: String(id), category_name: name };
  return {
    bestSellers: link("/keepa", { tab: "best", ...named }),
    findProducts: link("/keepa", { tab: "finder", category_id: String(id), root: isTopLevel ? "1" : "0" }),
    brands: isTopLevel
      ? link("/brands", { tab: "discover", source: "keepa", mode: "category", ...named })
      : null,
  };
}
