/*
 * Turns the current path into the title of the browser tab. `pageTitleOf` tries three sources in
 * order: the fixed titles, the patterns for pages with a variable segment, and finally a title
 * built from the last segment and the parent's title. The order matters, because a fixed path such
 * as `/research/compare` also fits a pattern. If nothing fits, the title is undefined and the tab
 * shows only the app's name.
 */
import { useEffect } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { capitalize } from "#shared/format.ts";

const APP_NAME = "Zanquill";

/** The titles of the pages, by path. Titles of sub-pages also name the parent page, after a middle dot. */
export const ROUTE_TITLES: Record<string, string> = {
  "/": "Overview",
  "/alerts": "Alert rules",
  "/assistant": "Assistant",
  "/brands": "Brands",
  "/business": "Profit Analytics",
  "/calculator": "Profit Calculator",
  "/competitors": "Seller Tracking",
  "/integrations": "Integrations",
  "/inventory": "Inventory",
  "/inventory/aging": "Inventory aging · Inventory",
  "/inventory/bundles": "Bundles · Inventory",
  "/inventory/restock": "Restock · Inventory",
  "/keepa": "Product Finder",
  "/leads": "Leads",
  "/listings": "Listings",
  "/listings/bulk": "Bulk upload · Listings",
  "/listings/new": "New offer · Listings",
  "/market": "Market Analysis",
  "/notifications": "Notifications",
  "/profit-analytics": "Profit Analytics",
  "/reports": "Reports",
  "/repricer": "Repricer",
  "/repricer/analytics": "Analytics · Repricer",
  "/repricer/strategies": "Strategies · Repricer",
  "/repricer/workflows": "Workflows · Repricer",
  "/research": "Product Research",
  "/research/compare": "Compare products · Product Research",
  "/reviews": "Review requests",
  "/saved": "Saved Research",
  "/sellers": "Sellers",
  "/sellers/compare": "Compare sellers · Sellers",
  "/settings": "Targets & costs · Settings",
  "/settings/about": "About · Settings",
  "/settings/account": "Account · Settings",
  "/settings/sheets": "Google Sheets export · Settings",
  "/settings/workspace": "Workspace · Settings",
  "/settings/audit-log": "Audit log · Settings",
  "/settings/data-sources": "Data sources · Settings",
  "/settings/keepa-tokens": "Keepa tokens · Settings",
  "/settings/notifications": "Notifications · Settings",
  "/settings/repricer": "Repricer · Settings",
  "/settings/sku-formats": "SKU formats · Settings",
  "/shipments": "Shipments",
  "/subcategories": "Subcategories",
  "/ungating": "Ungating",
  "/ungating/batches": "Bulk eligibility checks · Ungating",
  "/watchlists": "Watchlists",
};

/**
 * `decodeURIComponent` throws on malformed escapes such as `50%`. The raw segment is returned
 * then, so that a bad URL can't break rendering.
 */
function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

/**
 * Every pattern must capture the variable segment as its first group, because `pageTitleOf` passes
 * that group on without a check. The optional last part of the shipment pattern is non-capturing
 * and allows one sub-page, such as `/shipments/42/labels`.
 */
const TITLE_PATTERNS: [RegExp, (segment: string) => string][] = [
  [/^\/research\/([^/]+)$/, (asin) => `${decodeSegment(asin).toUpperCase()} · Product Research`],
  [/^\/brands\/([^/]+)$/, (brand) => `${decodeSegment(brand)} · Brands`],
  [/^\/sellers\/([^/]+)$/, (seller) => `${decodeSegment(seller)} · Sellers`],
  [/^\/competitors\/([^/]+)$/, () => "Tracked seller · Seller Tracking"],
  [/^\/shipments\/([^/]+)(?:\/[^/]+)?$/, () => "Shipment · Shipments"],
  [/^\/repricer\/listings\/([^/]+)$/, () => "Listing · Repricer"],
];

/** Builds a title from the URL, for pages that aren't in `ROUTE_TITLES`. */
function buildTitle(path: string): string | undefined {
  const slashIndex = path.lastIndexOf("/");
  // A top-level path has its only slash at index 0, so it has no parent to take a title from.
  const parent = slashIndex > 0 ? ROUTE_TITLES[path.slice(0, slashIndex)] : undefined;
  if (!parent) return undefined;
  const name = decodeSegment(path.slice(slashIndex + 1)).replaceAll("-", " ");
  // Only the last part of the parent's title is kept. For `/inventory/aging/by-age`, the parent is
  // `Inventory aging · Inventory`, so the result is `By age · Inventory`.
  return `${capitalize(name)} · ${parent.split(" · ").at(-1)}`;
}

export function pageTitleOf(address: string): string | undefined {
  // Trailing slashes are dropped so that `/settings/` finds the title of `/settings`. The root
  // becomes empty this way and is restored to `/`.
  const path = address.replace(/\/+$/, "") || "/";
  if (ROUTE_TITLES[path]) return ROUTE_TITLES[path];
  for (const [pattern, getTitle] of TITLE_PATTERNS) {
    const match = pattern.exec(path);
    if (match) return getTitle(match[1]!);
  }
  return buildTitle(path);
}

export function useDocumentTitle(): void {
  const title = pageTitleOf(usePathname());
  // Runs again only if the title changes, not on every navigation.
  useEffect(() => {
    document.title = title ? `${title} · ${APP_NAME}` : APP_NAME;
  }, [title]);
}
