/** Reads the URL of the brands page. The URL can fill in the forms, but never starts a search. */
import { findKnownValue } from "#ui/controls/select-options.ts";
import type { BrandDiscoverInitial } from "../discover/brand-search.ts";

const BRAND_VIEWS = ["discover", "database", "recent", "watchlist", "saved"] as const;
export type BrandView = (typeof BRAND_VIEWS)[number];

export const toBrandView = (name: string | null): BrandView =>
  findKnownValue(BRAND_VIEWS, name) ?? "discover";

export function parseDiscoverForm(query: URLSearchParams): BrandDiscoverInitial {
  const id = Number(query.get("category_id"));
  return {
    source: findKnownValue(["keepa", "amazon"], query.get("source")),
    mode: query.get("mode") === "category" ? "category" : "name",
    text: query.get("q") ?? "",
    category: Number.isFinite(id) && id > 0 ? { id, name: query.get("category_name") } : null,
  };
}
