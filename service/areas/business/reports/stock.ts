/*
 * Builds the inventory report from the current stock, so it takes no period. The stock summary
 * supplies the key numbers and the rows of the restock table, and the account adds the age of the
 * stock, which the summary's rows are joined to by seller SKU. The result has a summary, a restock
 * table, a table of aged units and notes on what the numbers leave out.
 */
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { AGED_AFTER_DAYS } from "#service/areas/inventory/rows.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCount, humanizeLabel } from "#shared/format.ts";
import { getStockSummary } from "../stock.ts";
import {
  type Column,
  createMetricsSection,
  createNotesSection,
  createTableSection,
  type ReportBody,
} from "./sections.ts";

/**
 * Both tables begin with these columns. Rows for aged units therefore keep all the fields of an
 * inventory row.
 */
const PRODUCT_COLUMNS: Column<InventoryRow>[] = [
  ["SKU", "text", (row) => row.seller_sku],
  ["Product", "text", (row) => row.title],
  ["Available", "count", (row) => row.available],
];

export function createInventoryReport(workspace: Workspace): ReportBody {
  const account = getAccount(workspace);
  const { rows, kpis, valueAtCost, uncostedCount, inStock, medianDays } = getStockSummary(workspace);
  const sectionOptions = { source: "Your Amazon account", currency: workspace.marketplace.currency };
  // Returning an empty list drops a row, so this filters and extends the rows in one pass.
  const agedRows = rows.flatMap((row) => {
    // Relies on the account knowing each SKU in the summary. Otherwise the next line would fail on
    // `sku.channel`.
    const sku = account.findSku(row.seller_sku)!;
    // Stock outside FBA has no batches here and so drops out below. The comparison is strict: a
    // batch exactly AGED_AFTER_DAYS old doesn't count.
    const batches =
      sku.channel === "FBA" ? account.getStockAges(sku).filter(({ days }) => days > AGED_AFTER_DAYS) : [];
    const units = sumBy(batches, (batch) => batch.units);
    // `units` counts just the aged units, while `available` is replaced by the SKU's own number. A
    // positive sum means there is at least one batch, so `at(-1)` finds one. It gives the oldest
    // only as long as getStockAges lists batches from youngest to oldest.
    return units > 0 ? { ...row, available: sku.available, units, oldest: batches.at(-1)!.days } : [];
  });
  // A restock quantity that is null or negative shows as 0, so -12 becomes 0 and 30 stays 30.
  // Empty cells in the sales columns say "No sales" instead of the default "Unknown". The note
  // about SKUs without a buy cost needs a stock value to qualify, so it is left out when that
  // value is null.
  return {
    title: "Inventory",
    subtitle: formatCount(kpis.skus, "SKU"),
    sections: [
      createMetricsSection(
        "Summary",
        [
          ["SKUs in stock", "count", inStock],
          ["SKUs out of stock", "count", kpis.out_of_stock],
          ["SKUs to reorder now", "count", kpis.reorder_now],
          ["Units available", "count", kpis.units_available.value],
          ["Units inbound", "count", kpis.units_inbound.value],
          ["Median days of supply", "days", medianDays],
          ["Stock at cost", "usd", valueAtCost],
        ],
        sectionOptions,
      ),
      createTableSection(
        "Stock and restock",
        sortBy(rows, (row) => row.days_left),
        [
          ...PRODUCT_COLUMNS,
          ["Inbound", "count", (row) => row.inbound, "Not FBA"],
          ["Status", "text", (row) => humanizeLabel(row.status)],
          ["Units per day", "number", (row) => row.daily_rate, "No sales"],
          ["Days of supply", "days", (row) => row.days_left, "No sales"],
          ["Reorder now", "bool", (row) => row.reorder_now],
          ["Restock quantity", "count", (row) => Math.max(0, row.reorder_qty ?? 0)],
          ["Value at cost", "usd", (row) => row.value_at_cost, "No buy cost"],
        ],
        { ...sectionOptions, empty_message: "No SKUs in your inventory yet." },
      ),
      createTableSection(
        "Aged units",
        sortBy(agedRows, ({ units }) => units, "desc"),
        [
          ...PRODUCT_COLUMNS,
          [`Over ${AGED_AFTER_DAYS} days`, "count", ({ units }) => units],
          ["Oldest", "days", ({ oldest }) => oldest],
        ],
        {
          ...sectionOptions,
          empty_message: `No units have been at Amazon for more than ${AGED_AFTER_DAYS} days.`,
        },
      ),
      createNotesSection(
        "Days of supply and restock quantities are estimates, from recent sales and your restock plan.",
        valueAtCost !== null &&
          uncostedCount > 0 &&
          `Stock at cost leaves out ${formatCount(uncostedCount, "SKU")} without a buy cost.`,
        kpis.hidden_skus > 0 && `Leaves out ${formatCount(kpis.hidden_skus, "hidden SKU")}.`,
      ),
    ],
  };
}
