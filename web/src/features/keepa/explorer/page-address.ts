/*
 * Translates between the finder's address, its remembered mode and the values the page works with.
 * Reading accepts several names for a mode while writing uses one, so older links keep working and
 * new ones look alike. Links to moved tabs become redirects, and a linked category becomes a
 * starting filter.
 */
import type { KeepaCategoryMatch, KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import type { UrlFormat } from "#ui/hooks/use-url-state.ts";
import type { FinderMode } from "./finder-modes.ts";

type Query = Pick<URLSearchParams, "get">;

export const FINDER_MODE_ORDER: readonly FinderMode[] = ["finder", "best", "deals"];

/** The names that `tab` accepts for each mode. The page writes the first one. */
const FINDER_TAB_ALIASES: Record<FinderMode, string[]> = {
  finder: ["filters", "finder", "find-products"],
  best: ["best-sellers", "best", "bestsellers"],
  deals: ["price-drops", "deals", "drops"],
};

/** Tabs that have moved to other pages. */
const FINDER_TAB_REDIRECTS = new Map([
  ["storefronts", "/competitors?tab=analyze"],
  ["tokens", "/settings/keepa-tokens"],
]);

export const MODE_URL_FORMAT: UrlFormat<{ mode: FinderMode }> = {
  // Case is ignored, so "Best-Sellers" gives `best`. An unknown or absent tab gives an empty
  // object, which leaves the choice to the caller's default.
  read(query) {
    const tab = query.get("tab")?.toLowerCase() ?? "";
    const mode = FINDER_MODE_ORDER.find((it) => FINDER_TAB_ALIASES[it].includes(tab));
    return mode ? { mode } : {};
  },
  write: ({ mode }) => ({ tab: FINDER_TAB_ALIASES[mode][0] }),
};

export function getRedirect(query: Query): string | undefined {
  const target = FINDER_TAB_REDIRECTS.get(query.get("tab") ?? "");
  const seller = query.get("seller");
  if (!target || !seller) return target;
  // `tab=storefronts&seller=A1` gives `/competitors?tab=analyze&seller=A1`. The tokens target has
  // no query yet, so there the seller follows a "?".
  return `${target}${target.includes("?") ? "&" : "?"}seller=${encodeURIComponent(seller)}`;
}

/** Returns the category from a link, and the filter for it. */
export function parseLinkedCategory(query: Query): {
  category?: KeepaCategoryMatch;
  selection?: KeepaFinderSelection;
} {
  // An absent ID becomes 0 and text such as "abc" becomes NaN; the next check rejects both.
  const id = Number(query.get("category_id"));
  if (!(Number.isFinite(id) && id > 0)) return {};
  // A root category is filtered as text and any other category as a number, each under its own
  // key.
  return {
    category: { id, name: query.get("category_name") || String(id) },
    selection: query.get("root") === "1" ? { rootCategory: [String(id)] } : { categories_include: [id] },
  };
}

const MODE_KEY = "zq-finder-mode";

export const toFinderMode = (text: string | null) => findKnownValue(FINDER_MODE_ORDER, text);
export const readFinderMode = () => toFinderMode(readStorage(MODE_KEY));
export const storeFinderMode = (mode: FinderMode) => writeStorage(MODE_KEY, mode);
