/** All pages of the application. Segments that start with ":" are parameters. */
export const APP_ROUTE_PATTERNS = [
  "/",
  "/alerts",
  "/assistant",
  "/brands",
  "/brands/:brand",
  "/business",
  "/calculator",
  "/competitors",
  "/competitors/:id",
  "/integrations",
  "/inventory",
  "/inventory/aging",
  "/inventory/bundles",
  "/inventory/restock",
  "/keepa",
  "/leads",
  "/listings",
  "/listings/bulk",
  "/listings/new",
  "/market",
  "/notifications",
  "/profit-analytics",
  "/reports",
  "/repricer",
  "/repricer/analytics",
  "/repricer/listings/:id",
  "/repricer/strategies",
  "/repricer/workflows",
  "/research",
  "/research/:asin",
  "/research/compare",
  "/reviews",
  "/saved",
  "/sellers",
  "/sellers/:seller",
  "/sellers/compare",
  "/settings",
  "/settings/about",
  "/settings/account",
  "/settings/audit-log",
  "/settings/data-sources",
  "/settings/keepa-tokens",
  "/settings/notifications",
  "/settings/repricer",
  "/settings/sheets",
  "/settings/sku-formats",
  "/settings/workspace",
  "/shipments",
  "/shipments/:id",
  "/subcategories",
  "/ungating",
  "/ungating/batches",
  "/watchlists",
] as const;

/** Old paths that links may still contain. The page redirects them. */
export const LEGACY_NAV_ROUTES = [
  "/storefronts",
  "/finder",
  "/deals",
  "/price-search",
  "/sourcing",
  "/suppliers",
  "/quarantine",
] as const;

/** A parameter's value: unreserved characters and percent escapes, but no escaped slash or backslash. */
const PARAM = /^(?:[\w.~-]|%(?!2f|5c)[\da-f]{2}){1,96}$/i;

const splitPath = (path: string) => path.slice(1).split("/");

const patterns = APP_ROUTE_PATTERNS.map(splitPath);

/** Whether the host may open this path in the page. */
export function isNavPath(path: unknown): path is string {
  if (typeof path !== "string" || path.length > 200 || !path.startsWith("/")) return false;
  if ((LEGACY_NAV_ROUTES as readonly string[]).includes(path)) return true;
  const pathSegments = splitPath(path);
  return patterns.some((pattern) => matchesPattern(pathSegments, pattern));
}

const matchesPattern = (pathSegments: string[], pattern: string[]) =>
  pattern.length === pathSegments.length &&
  pattern.every((segment, i) =>
    segment.startsWith(":") ? isValidParam(pathSegments[i]!) : segment === pathSegments[i],
  );

const isValidParam = (segment: string) => PARAM.test(segment) && segment !== "." && segment !== "..";

/** Pages whose query only contains the period and the tab. */
const REPORT_PATHS = ["/profit-analytics", "/reports"];

/**
 * Returns the URL to open in the next workspace when the user switches. It shows the same area, but none of the
 * previous workspace's records.
 */
export function getUrlAfterSwitch(path: string, query: string): string {
  if (REPORT_PATHS.includes(path)) return path + query;
  // The comparison would analyze the selected products again.
  const isList = path !== "/research/compare" && (APP_ROUTE_PATTERNS as readonly string[]).includes(path);
  return isList ? path : getUrlAfterSwitch(path.slice(0, path.lastIndexOf("/")) || "/", "");
}
