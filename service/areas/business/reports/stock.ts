import type { InventoryRow } from "#core/api/records/inventory.ts";
import { AGED_AFTER_DAYS } from "#service/areas/inventory/rows.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { countOf, humanizeLabel } from "#shared/format.ts";
import { stockOf } from "../stock.ts";
import { type Column, metricsSection, notesSection, type ReportBody, tableSection } from "./sections.ts";

const PRODUCT: Column<InventoryRow>[] = [
  ["SKU", "text", (row) => row.seller_sku],
  ["Product", "text", (row) => row.title],
  ["Available", "count", (row) => row.available],
];

export function inventoryReport(workspace: Workspace): ReportBody {
  const account = accountOf(workspace);
  const { rows, kpis, atCost, uncosted, inStock, medianDays } = stockOf(workspace);
  const stock = { source: "Your Amazon account", currency: workspace.marketplace.currency };
  const aged = rows.flatMap((row) => {
    const sku = account.sku(row.seller_sku)!;
    const batches =
      sku.channel === "FBA" ? account.ages(sku).filter(({ days }) => days > AGED_AFTER_DAYS) : [];
    const units = sumOf(batches, (batch) => batch.units);
    return units > 0 ? { ...row, available: sku.available, units, oldest: batches.at(-1)!.days } : [];
  });
  return {
    title: "Inventory",
    subtitle: countOf(kpis.skus, "SKU"),
    sections: [
      metricsSection(
        "Summary",
        [
          ["SKUs in stock", "count", inStock],
          ["SKUs out of stock", "count", kpis.out_of_stock],
          ["SKUs to reorder now", "count", kpis.reorder_now],
          ["Units available", "count", kpis.units_available.value],
          ["Units inbound", "count", kpis.units_inbound.value],
          ["Median days of supply", "days", medianDays],
          ["Stock at cost", "usd", atCost],
        ],
        stock,
      ),
      tableSection(
        "Stock and restock",
        sorted(rows, (row) => row.days_left),
        [
          ...PRODUCT,
          ["Inbound", "count", (row) => row.inbound, "Not FBA"],
          ["Status", "text", (row) => humanizeLabel(row.status)],
          ["Units per day", "number", (row) => row.daily_rate, "No sales"],
          ["Days of supply", "days", (row) => row.days_left, "No sales"],
          ["Reorder now", "bool", (row) => row.reorder_now],
          ["Restock quantity", "count", (row) => Math.max(0, row.reorder_qty ?? 0)],
          ["Value at cost", "usd", (row) => row.value_at_cost, "No buy cost"],
        ],
        { ...stock, empty_message: "No SKUs in your inventory yet." },
      ),
      tableSection(
        "Aged units",
        sorted(aged, ({ units }) => units, "desc"),
        [
          ...PRODUCT,
          [`Over ${AGED_AFTER_DAYS} days`, "count", ({ units }) => units],
          ["Oldest", "days", ({ oldest }) => oldest],
        ],
        { ...stock, empty_message: `No units have been at Amazon for more than ${AGED_AFTER_DAYS} days.` },
      ),
      notesSection(
        "Days of supply and restock quantities are estimates, from recent sales and your restock plan.",
        atCost !== null &&
          uncosted > 0 &&
          `Stock at cost leaves out ${countOf(uncosted, "SKU")} without a buy cost.`,
        kpis.hidden_skus > 0 && `Leaves out ${countOf(kpis.hidden_skus, "hidden SKU")}.`,
      ),
    ],
  };
}
