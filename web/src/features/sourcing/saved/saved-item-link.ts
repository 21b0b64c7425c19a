import { asString, isRecord } from "#core/api/api-error.ts";
import type { SavedItem } from "#core/api/records/sourcing.ts";
import { reportUrl } from "#features/business/report-definition.ts";
import { readSellerFinderQuery, sellerFinderLink } from "#features/sellers/seller-search.ts";
import {
  brandLink,
  isKeepaOrigin,
  isResearchOrigin,
  researchLink,
  sellerLink,
} from "#frame/navigation/page-links.ts";

type Data = Record<string, unknown>;

/** Adds a query string. Skips empty strings, and values that aren't strings, numbers or booleans. */
function addQueryParams(path: string, values: Data): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(values)) {
    if (["string", "number", "boolean"].includes(typeof value) && value !== "")
      query.append(name, String(value));
  }
  return query.size > 0 ? `${path}?${query}` : path;
}

function getProductUrl(key: string, data: Data): string {
  const origin = asString(data.origin) ?? asString(data.source);
  // An item that was saved on the research page opens there, even if the product came from Keepa.
  const opensOnResearchPage = data.view === "research" && isKeepaOrigin(origin);
  return researchLink(key, opensOnResearchPage ? undefined : origin);
}

function getBrandSearchUrl(key: string, data: Data): string {
  const filters = isRecord(data.filters) ? data.filters : data;
  const params = Object.fromEntries(
    Object.entries(filters).map(([name, value]) => [name === "query" ? "q" : name, value]),
  );
  if (!key.startsWith("brands:{")) return addQueryParams("/brands", params);
  // The key contains JSON, so this is a search of the brand database, which has its own tab on the brands page.
  const { q, sort, desc } = data;
  return addQueryParams("/brands", { tab: "database", q, sort, desc, ...params });
}

function getSearchUrl(key: string, data: Data): string | null {
  const [prefix, type, ...queryParts] = key.split(":");
  if (type === undefined) return null;
  if (prefix === "sellers") return sellerFinderLink(readSellerFinderQuery(data.query) ?? {});
  if (prefix === "research")
    return addQueryParams("/research", { q: queryParts.join(":"), id_type: type === "AUTO" ? "" : type });
  return prefix === "brands" ? getBrandSearchUrl(key, data) : null;
}

function getReportUrl(key: string, data: Data): string {
  const keyParts = key.split(":");
  // Newer keys have a version before the type.
  const typeInKey = key.startsWith("v2:") ? keyParts[1] : keyParts[0];
  const params = isRecord(data.params) ? data.params : {};
  return reportUrl(asString(data.type) ?? typeInKey ?? "", params);
}

function getComparisonUrl(key: string, data: Data): string {
  const asins = Array.isArray(data.asins) ? data.asins : key.split(/[,\s]+/).filter(Boolean);
  const url = `/research/compare?asins=${encodeURIComponent(asins.join(","))}`;
  return isResearchOrigin(asString(data.source)) ? url : `${url}&run=ask`;
}

/** Returns the URL of a saved item's live page, or null if it has none. */
export function savedItemLink(item: Pick<SavedItem, "entity_type" | "entity_key" | "data">): string | null {
  const key = item.entity_key;
  const data: Data = item.data ?? {};
  switch (item.entity_type) {
    case "brand":
      return brandLink(key, isKeepaOrigin(asString(data.source)) ? "keepa" : undefined);
    case "seller":
      return sellerLink(key);
    case "asin":
    case "lead":
      return getProductUrl(key, data);
    case "category": {
      const [category, subcategory] = key.split(" › ").map((name) => name.trim());
      return addQueryParams("/subcategories", { category, subcategory });
    }
    case "search":
      return getSearchUrl(key, data);
    case "report":
      return getReportUrl(key, data);
    case "comparison":
      return getComparisonUrl(key, data);
    default:
      return null;
  }
}
