/** A brand search: which source it uses, how its results become rows, and how it's saved. */
import type { DataPlane } from "#core/api/plane.ts";
import type { BrandSearchHit, KeepaBrandSearchResult } from "#core/api/records/brands.ts";
import type { SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import type { SelectedCategory } from "#features/sellers/keepa-category-picker.tsx";
import { getKeepaProductLink, getProductPageLink } from "#frame/navigation/page-links.ts";

export type BrandSearchMode = "name" | "category";

export interface BrandSearchForm {
  mode: BrandSearchMode;
  text: string;
  category: SelectedCategory | null;
}

export interface BrandDiscoverInitial extends BrandSearchForm {
  /** The preferred source, which may not be available. */
  source?: DataPlane;
}

export interface LastBrandSearch {
  source: DataPlane;
  /** The typed name, or the name of the category. */
  query: string;
  /** Null for a search by name. */
  category: SelectedCategory | null;
}

export const BRAND_SOURCE_LABELS = { keepa: "Keepa", amazon: "Amazon catalog" };
/** For use in the middle of a sentence. */
export const BRAND_SOURCE_NAMES = { keepa: "Keepa", amazon: "the Amazon catalog" };
export const RESEARCH_LABELS = { keepa: "Research with Keepa", amazon: "Research on Amazon" };

/**
 * A set category is the only sign of a category search, so LastBrandSearch stores no separate mode
 * that could disagree with it.
 */
export const getSearchMode = ({ category }: LastBrandSearch): BrandSearchMode =>
  category ? "category" : "name";

/**
 * An available preference wins; otherwise Keepa comes before Amazon. With neither available the
 * result is still "keepa", so callers must check availability before they search.
 */
export function chooseSource(
  preferred: DataPlane | undefined,
  available: Record<DataPlane, boolean>,
): DataPlane {
  if (preferred && available[preferred]) return preferred;
  return available.keepa || !available.amazon ? "keepa" : "amazon";
}

/**
 * Puts the exact match first unless its key is already among the hits, where it keeps its place.
 * This avoids two rows with the same brand_key.
 */
export const getKeepaHits = ({ exact, hits }: KeepaBrandSearchResult) =>
  exact && !hits.some(({ brand_key }) => brand_key === exact.brand_key) ? [exact, ...hits] : hits;

/**
 * Clears these fields whatever the response held. With watched false, a star stays off until the
 * watchlist has loaded or the user clicks it.
 */
export const toCatalogHit = (hit: BrandSearchHit): BrandSearchHit => ({
  ...hit,
  asin_total: null,
  researched_at: null,
  watched: false,
});

/** Adds another page of catalog results, which can repeat brands from earlier pages. */
export function mergeHits(
  rows: readonly BrandSearchHit[],
  hits: readonly BrandSearchHit[],
): BrandSearchHit[] {
  // A Map keeps a key's first position when its value is replaced, so brands stay in the order
  // they were first seen. The sort below relies on this for ties.
  const hitByKey = new Map(rows.map((row) => [row.brand_key, row]));
  for (const hit of hits) {
    const row = hitByKey.get(hit.brand_key);
    // Only the count and samples are combined; the other fields stay as the earlier row had them.
    // A missing count adds 0, and earlier samples come first in the three that are kept. For a new
    // brand this is undefined, so the hit itself is stored.
    const combinedHit = row && {
      ...row,
      in_results: (row.in_results ?? 0) + (hit.in_results ?? 0),
      sample: [...row.sample, ...hit.sample].slice(0, 3),
    };
    hitByKey.set(hit.brand_key, combinedHit ?? hit);
  }
  // The sort is stable, so brands with equal counts don't change places when another page loads.
  // Missing counts rank as 0.
  return [...hitByKey.values()].sort((a, b) => (b.in_results ?? 0) - (a.in_results ?? 0));
}

export const brandSampleLink = (asin: string, source: DataPlane) =>
  source === "keepa" ? getKeepaProductLink(asin) : getProductPageLink(asin);

/**
 * The key uses the category's id where there is one, as in "brands:keepa:category:12", and
 * otherwise the typed name, as in "brands:amazon:name:acme". For a category, data.query is left
 * empty because category_name carries the text.
 */
export function toSavedBrandSearch(search: LastBrandSearch): SavedItemInput {
  const { source, query, category } = search;
  const mode = getSearchMode(search);
  return {
    entity_type: "search",
    entity_key: `brands:${source}:${mode}:${category?.id ?? query}`,
    label: `Brands: ${query}${category ? " (category)" : ""} · ${BRAND_SOURCE_LABELS[source]}`,
    data: {
      scope: "brands",
      source,
      mode,
      query: category ? "" : query,
      category_id: category?.id ?? null,
      category_name: category?.name ?? null,
    },
    shared: false,
  };
}

/**
 * Turns saved data back into a page address, with query renamed to q. Null and empty values are
 * skipped, so a name search for "acme" on Amazon gives
 * /brands?tab=discover&run=1&source=amazon&mode=name&q=acme. Missing data leaves just the tab and
 * run parameters.
 */
export function savedBrandSearchLink({ data }: Pick<SavedItem, "data">): string {
  const { source, mode, query: q, category_id, category_name } = data ?? {};
  const query = new URLSearchParams({ tab: "discover", run: "1" });
  for (const [name, value] of Object.entries({ source, mode, q, category_id, category_name })) {
    if ((value ?? "") !== "") query.set(name, String(value));
  }
  return `/brands?${query}`;
}
