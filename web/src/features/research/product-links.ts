import type { Decimal } from "#core/api/records/common.ts";
import type { Fulfillment } from "#core/api/records/profit.ts";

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

export function researchLink(asin: string, origin?: Origin): string {
  if (isKeepaOrigin(origin)) return `/keepa?asin=${encodeURIComponent(asin)}`;
  return isResearchOrigin(origin) ? productPageLink(asin) : `${productPageLink(asin)}?run=ask`;
}

interface OriginRecord {
  origin?: Origin;
  data_source?: Origin;
}

export const originOf = ({ origin, data_source }: OriginRecord): string | undefined =>
  origin || (isKeepaOrigin(data_source) && data_source) || undefined;

export interface ProductRecord extends OriginRecord {
  asin: string;
  acquisition_cost?: Decimal | null;
  sale_price?: Decimal | null;
  /** The person typed the sale price. */
  sale_price_is_override?: boolean;
  fulfillment?: Fulfillment | null;
}

/** Opens a lead or another stored product, with the cost, price and way of sending that the person gave it. */
export function productLinkFor(record: ProductRecord): string {
  const { acquisition_cost: cost, sale_price: price } = record;
  const origin = originOf(record);
  const link = researchLink(record.asin, origin);
  if (isKeepaOrigin(origin)) return link;

  const values = new URLSearchParams();
  if ((cost ?? "") !== "") values.set("cost", String(cost));
  if (record.sale_price_is_override && (price ?? "") !== "") values.set("sale_price", String(price));
  if (record.fulfillment) values.set("fulfillment", record.fulfillment);
  if (values.size === 0) return link;
  return `${link}${link.includes("?") ? "&" : "?"}${values}`;
}
