import type { BusinessOverview } from "#core/api/records/business.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { clamp } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";

const clampCount = (count: number | null, max: number) => clamp(count ?? 0, 0, max);

interface HomeStockHealth extends Record<"skus" | "inStock" | "healthy" | "low" | "out", number> {
  daysOfSupply: number | null;
}

export interface HomeLowStockRow extends Record<"available" | "inbound" | "days", number | null> {
  sku: string;
  title: string | null;
}

/**
 * Counts the healthy, low and out-of-stock SKUs. The service's `low` count includes those that are out of stock, so
 * they are subtracted.
 */
export function stockHealthOf(
  counts: Record<"skus" | "inStock" | "low" | "days", number | null>,
): HomeStockHealth | null {
  const { skus, days: daysOfSupply } = counts;
  if (!skus) return null;
  const inStock = clampCount(counts.inStock, skus);
  const out = skus - inStock;
  const low = clampCount((counts.low ?? 0) - out, inStock);
  return { skus, inStock, healthy: inStock - low, low, out, daysOfSupply };
}

/**
 * Returns the rows of SKUs that are low on stock. If a row has no title, uses the title of a product or lead with the
 * same SKU or ASIN.
 */
export function lowStockRowsOf(overview: BusinessOverview, leads: readonly Lead[]): HomeLowStockRow[] {
  const titleByKey = new Map<string | null, string>();
  // Go backward, so that the first lead with an ASIN sets its title.
  for (const { asin, title } of leads.toReversed()) if (title) titleByKey.set(asin, title);
  for (const { seller_sku, asin, title } of [...overview.top_products, ...overview.worst_products]) {
    if (title) titleByKey.set(seller_sku, title).set(asin ?? seller_sku, title);
  }
  return overview.low_stock.map((row) => ({
    sku: row.seller_sku ?? "",
    title: row.title ?? titleByKey.get(row.seller_sku) ?? titleByKey.get(row.asin) ?? null,
    available: toNumberOrNull(row.available),
    inbound: toNumberOrNull(row.inbound),
    days: toNumberOrNull(row.days_of_supply),
  }));
}
