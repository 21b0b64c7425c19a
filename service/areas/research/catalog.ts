import type { Provenance } from "#core/api/records/common.ts";
import type { CatalogItem } from "#core/api/records/research.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";

export const requireProduct = ({ world }: Workspace, asin: string) =>
  requireFound(world.findProduct(asin), `Amazon's catalog has no product ${asin}.`);

/** Describes where and when data from Amazon was fetched. */
export const createProvenance = ({ mode }: Workspace, at: number) =>
  ({
    status: mode === "demo" ? "sample" : "live",
    source: mode === "demo" ? "sample data" : "Amazon catalog",
    as_of: toIsoString(at),
    confidence: null,
    note: null,
  }) satisfies Provenance;

/** How many separately sold items a pack contains. The contents of a single box, such as gloves, don't count. */
export const getPackSize = ({ size }: Product) => Number(/(?:Pack|Set) of (\d+)/.exec(size)?.[1] ?? 1);

/** A product as Amazon's catalog showed it at the time. */
export function toCatalogItem(workspace: Workspace, product: Product, at: number): CatalogItem {
  const { rank } = workspace.world.getMarket(product, at);
  return {
    asin: product.asin,
    title: product.title,
    brand: product.brand,
    category: product.category.name,
    package_quantity: getPackSize(product),
    identifiers: [
      { id_type: "UPC", value: product.upc },
      { id_type: "EAN", value: product.ean },
    ],
    sales_ranks: rank === null ? [] : [{ rank, category: product.category.name, is_root: true }],
    image_urls: [product.image],
    provenance: createProvenance(workspace, at),
  };
}

/** Access rules for routes that only read a listing from Amazon. */
export const AMAZON_READ_OPTIONS = { permission: "member", requirements: ["amazon"], audit: false } as const;
