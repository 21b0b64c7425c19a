/*
 * Builds the actions offered for one stock row. Opening and hiding are passed in by the caller,
 * while copying and links are handled here. Without an ASIN, the research and "Copy ASIN" entries
 * become falsy values in the list instead of actions.
 */
import { Copy, Eye, EyeOff, PanelRight, Search } from "lucide-react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { getProductPageLink } from "#frame/navigation/page-links.ts";
import { copyToClipboard } from "#ui/clipboard.ts";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import type { RowAction, RowActionSet } from "#ui/table/row-actions.tsx";

/**
 * Separate from the row's menu and exported, so it can be used with nothing but an ASIN.
 */
export const createResearchAction = (asin: string): RowAction => ({
  label: "Open in Product Research",
  icon: Search,
  href: getProductPageLink(asin),
});

export const createStockRowActions = (
  { seller_sku, asin, hidden }: InventoryRow,
  onOpen: (sku: string) => void,
  onHide: (change: { skus: string[]; hidden: boolean }) => void,
): RowActionSet => ({
  heading: seller_sku,
  menuLabel: `Actions for ${seller_sku}`,
  menu: [
    { label: "Show details", icon: PanelRight, onSelect: () => onOpen(seller_sku) },
    asin && createResearchAction(asin),
    <OpenOnAmazonMenuItem key="amazon" asin={asin} />,
    "separator",
    { label: "Copy SKU", icon: Copy, onSelect: () => copyToClipboard(seller_sku, "SKU") },
    asin && { label: "Copy ASIN", icon: Copy, onSelect: () => copyToClipboard(asin, "ASIN") },
    "separator",
    {
      label: hidden ? "Show again" : "Hide from totals and restock",
      icon: hidden ? Eye : EyeOff,
      // Sends the opposite of the row's current state. The single SKU goes in an array because the
      // bulk action uses the same request.
      onSelect: () => onHide({ skus: [seller_sku], hidden: !hidden }),
    },
  ],
});
