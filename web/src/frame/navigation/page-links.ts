/** Links to pages that several areas link to. */
import type { DataPlane } from "#core/api/records/common.ts";

/** Where a stored product record came from decides which page it opens in. */
type Origin = string | null | undefined;

const RESEARCH_ORIGINS: readonly string[] = ["manual", "amazon_research", "supplier_scan", "deal_finder"];

const normalized = (origin: Origin) => (origin ?? "").trim().toLowerCase();

export const isKeepaOrigin = (origin: Origin): boolean => normalized(origin).startsWith("keepa");

/** The seller's own research at Amazon, so the product page may go on with it unasked. */
export function isResearchOrigin(origin: Origin): boolean {
  const name = normalized(origin);
  return RESEARCH_ORIGINS.includes(name) || name.startsWith("scan:");
}

export const productPageLink = (asin: string) => `/research/${encodeURIComponent(asin)}`;

export const keepaProductLink = (asin: string) => `/keepa?asin=${encodeURIComponent(asin)}`;

export const competitionLink = (asin: string) => `/market?asin=${encodeURIComponent(asin)}`;

export function researchLink(asin: string, origin?: Origin): string {
  if (isKeepaOrigin(origin)) return keepaProductLink(asin);
  return isResearchOrigin(origin) ? productPageLink(asin) : `${productPageLink(asin)}?run=ask`;
}

interface OriginRecord {
  origin?: Origin;
  data_source?: Origin;
}

export const originOf = ({ origin, data_source }: OriginRecord): string | undefined =>
  origin || (isKeepaOrigin(data_source) && data_source) || undefined;

/** Opens a lead's product. Cost and price stay out of the address, which others may see: its page reads the lead. */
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
