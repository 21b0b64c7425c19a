/*
 * Turns the inventory overview into the texts around the stock table and into the number of SKUs
 * needing attention. The functions keep no state and work from the overview's totals, rows and
 * notes, with defaults where totals are missing.
 */
import type { InventoryOverview, InventoryRow, InventoryTotals } from "#core/api/records/inventory.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { BUY_COST_NOTE, rewordInventoryNotes } from "../data/inventory-texts.ts";
import { isPurchaseOnlyRow } from "../data/rows.ts";

/**
 * The result starts with a space because it is appended to a finished sentence. With 8 FBA, 3 FBM
 * and 1 unlisted SKU it ends in ": 8 FBA, 3 FBM, 1 from your purchases."; with no unlisted SKUs
 * the last part is dropped.
 */
function formatSkuCounts({
  skus = 0,
  fba_skus = 0,
  fbm_skus = 0,
  unlisted_skus = 0,
}: InventoryTotals): string {
  const purchasesText = unlisted_skus > 0 ? `, ${formatInteger(unlisted_skus)} from your purchases` : "";
  return ` ${formatCount(skus, "SKU")}: ${formatInteger(fba_skus)} FBA, ${formatInteger(fbm_skus)} FBM${purchasesText}.`;
}

export function describeInventory(overview: InventoryOverview | undefined): string {
  // Needs both rows and totals, so a loading or empty inventory gets the description without a
  // line of zeros.
  const counts = overview?.rows?.length && overview.kpis ? formatSkuCounts(overview.kpis) : "";
  return `Every SKU you sell, FBA and FBM, with what it cost you, what it's worth and how long it will last.${counts} Opening this page never contacts Amazon; Sync from Amazon does.`;
}

/**
 * The last note is one of two: a single purchase-only row is enough to replace the general buy
 * cost note.
 */
export const getInventoryNotes = ({ notes, future_lots, rows }: InventoryOverview) => [
  ...rewordInventoryNotes(notes),
  "Totals add up known values only; * marks a value that includes units beyond your recorded buy costs.",
  ...(future_lots > 0
    ? [
        `${formatCount(future_lots, "buy cost")} dated after today ${future_lots === 1 ? "is" : "are"} not stock yet and not valued.`,
      ]
    : []),
  rows?.some(isPurchaseOnlyRow)
    ? "Rows marked “Your purchases” are stock known only from your buy costs (valued first in, first out), not from an Amazon report."
    : BUY_COST_NOTE,
];

/** Returns how many SKUs are out of stock or due for a reorder. A SKU that is both is only counted once. */
export const countNeedingAttention = (
  { reorder_now = 0, out_of_stock = 0 }: InventoryTotals,
  rows: readonly InventoryRow[],
) =>
  reorder_now +
  out_of_stock -
  rows.filter((row) => !row.hidden && row.reorder_now && row.status === "out_of_stock").length;
