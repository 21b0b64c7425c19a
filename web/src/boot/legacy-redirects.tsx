import { Navigate, type Params, useLocation, useParams } from "react-router";

/** URLs from earlier releases. Links and bookmarks may still use them. */
export const LEGACY_REDIRECTS = [
  ["/approvals", "/ungating"],
  ["/finance", "/profit-analytics"],
  ["/storefronts", "/competitors?tab=sellers"],
  ["/storefronts/:id", "/competitors/:id"],
  ["/storefronts/*", "/competitors?tab=sellers"],
  ["/sign-in", "/login"],
  ["/finder", "/keepa"],
  ["/repricer/settings", "/settings/repricer"],
  ["/listings/sku-templates", "/settings/sku-formats"],
  ["/deals", "/leads"],
  ["/deals/*", "/leads"],
  ["/price-search", "/leads"],
  ["/settings/deal-alerts", "/settings"],
  ["/sourcing", "/leads"],
  ["/suppliers", "/leads"],
  ["/quarantine", "/saved"],
] as const;

const UUID = /^[\da-f]{8}-([\da-f]{4}-){3}[\da-f]{12}$/i;

/** Returns the new URL for an old one. Only the storefront analysis keeps its query. */
export function rewriteLegacyTarget(target: string, { id = "" }: Params, search: string): string {
  const query = new URLSearchParams(search);
  if (target.startsWith("/competitors") && query.get("tab") === "analyze") {
    const seller = query.get("seller");
    return `/competitors?tab=analyze${seller ? `&seller=${encodeURIComponent(seller)}` : ""}`;
  }
  if (!target.includes(":id")) return target;
  return UUID.test(id) ? target.replace(":id", encodeURIComponent(id)) : "/competitors?tab=sellers";
}

export function LegacyRedirect({ to }: { to: string }) {
  const params = useParams();
  const { search, key } = useLocation();
  // Use the location's key, because the old URL may be opened again before the first redirect has rendered. The new key
  // triggers another redirect.
  return <Navigate key={key} to={rewriteLegacyTarget(to, params, search)} replace />;
}
