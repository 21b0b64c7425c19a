/*
 * Turns a catalog item into what other features need: a link, a display name, an entry to save, or
 * a change to the compare basket.
 */
import { toast } from "sonner";
import type { CatalogItem } from "#core/api/records/research.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { COMPARE_BASKET_LIMIT, compareBasket } from "#frame/compare/compare-basket.ts";
import { researchLink } from "#frame/navigation/page-links.ts";

const SOURCE = "amazon_research";

export const getProductLink = (asin: string) => researchLink(asin, SOURCE);

/**
 * An empty title also falls back to the ASIN, not only null.
 */
export const getProductName = ({ title, asin }: Pick<CatalogItem, "title" | "asin">) => title || asin;

export const toSavedProduct = (item: CatalogItem): SavedItemInput => ({
  entity_type: "asin",
  entity_key: item.asin,
  label: getProductName(item),
  data: { source: SOURCE, view: "research" },
  shared: false,
});

/**
 * The caller passes the current state, which decides between removing and adding. A refused add
 * shows the limit in a toast.
 */
export function toggleCompare(asin: string, isInBasket: boolean): void {
  if (isInBasket) compareBasket.remove(asin);
  else if (!compareBasket.add(asin)) toast.error(`Compare holds up to ${COMPARE_BASKET_LIMIT} products`);
}
