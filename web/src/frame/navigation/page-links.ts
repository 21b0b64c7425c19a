/** Links that several areas use. */
import type { DataPlane } from "#core/api/records/common.ts";

/** The origin of a stored product. It determines which page opens the product. */
type Origin = string | null | undefined;

const RESEARCH_ORIGINS: readonly string[] = ["manual", "amazon_research", "supplier_scan", "deal_finder"];

const normalizeOrigin = (origin: Origin) => (origin ?? "").trim().toLowerCase();

export const isKeepaOrigin = (origin: Origin): boolean => normalizeOrigin(origin).startsWith("keepa");

/** Whether a product comes from the user's own Amazon research. If so, its page can run the research without asking. */
export function isResearchOrigin(origin: Origin): boolean {
  const name = normalizeOrigin(origin);
  return RESEARCH_ORIGINS.includes(name) || name.startsWith("scan:");
}

export const getProductPageLink = (asin: string) => `/research/${encodeURIComponent(asin)}`;

export const getKeepaProductLink = (asin: string) => `/keepa?asin=${encodeURIComponent(asin)}`;

export const getCompetitionLink = (asin: string) => `/market?asin=${encodeURIComponent(asin)}`;

export function researchLink(asin: string, origin?: Origin): string {
  if (isKeepaOrigin(origin)) return getKeepaProductLink(asin);
  return isResearchOrigin(origin) ? getProductPageLink(asin) : `${getProductPageLink(asin)}?run=ask`;
}

interface OriginRecord {
  origin?: Origin;
  data_source?: Origin;
}

/** Returns the record's origin. If it has none, but its data is from Keepa, returns the data source instead. */
export function originOf({ origin, data_source }: OriginRecord): string | undefined {
  if (origin) return origin;
  return data_source && isKeepaOrigin(data_source) ? data_source : undefined;
}

/**
 * Returns the link to a lead's product. The link doesn't contain the lead's cost and price, because other people may
 * see the URL. The page reads them from the lead.
 */
export function productLinkFor(lead: OriginRecord & { asin: string }): string {
  const origin = originOf(lead);
  const link = researchLink(lead.asin, origin);
  if (isKeepaOrigin(origin)) return link;
  return `${link}${link.includes("?") ? "&" : "?"}from=lead`;
}

export const brandLink = (brand: string, source?: DataPlane) =>
  `/brands/${encodeURIComponent(brand.toWellFormed())}${source ? `?source=${source}` : ""}`;

export const sellerLink = (sellerId: string) => `/sellers/${encodeURIComponent(sellerId)}`;

export const compareSellersLink = (sellerIds: readonly string[]) =>
  `/sellers/compare?ids=${sellerIds.map(encodeURIComponent).join(",")}`;

export const trackedSellerLink = (id: string, tab?: "alerts" | "history") =>
  `/competitors/${encodeURIComponent(id)}${tab ? `?tab=${tab}` : ""}`;
