/**
 * Exports the inventory and the restock plan, and imports restock settings. A restock export can be imported unchanged.
 */
import { z } from "zod";
import { decimalCell } from "#core/api/csv.ts";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { iso } from "#service/kernel/clock.ts";
import { flag, moment } from "#service/kernel/fields.ts";
import { csv, sellerInName } from "#service/kernel/files.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Column } from "#service/kernel/tables.ts";
import { importRows, wholeCell } from "./import.ts";
import { inventoryOf } from "./inventory.ts";
import { changeSkuSettings, skuName, skuSettingFields, skuSettingsOf } from "./settings.ts";

const { shape } = skuSettingFields;

const settingCells = z.object({
  source_name: shape.source_name,
  source_url: shape.source_url,
  source_price: shape.source_price,
  coupon_pct: shape.coupon_pct,
  cashback_pct: shape.cashback_pct,
  gift_card_pct: shape.gift_card_pct,
  roi_target_pct: shape.roi_target_pct,
  lead_days: wholeCell(shape.lead_days).optional(),
  target_days: wholeCell(shape.target_days).optional(),
  alert_days: wholeCell(shape.alert_days).optional(),
  prep_cost: shape.prep_cost,
  labeling_cost: shape.labeling_cost,
  freight_cost: shape.freight_cost,
  other_cost: shape.other_cost,
  hidden: z.stringbool("Enter yes or no").optional(),
});

const restockRow = settingCells.extend({
  sku: skuName,
  asin: z.string().optional(),
  exported_at: moment.optional(),
});

const RESTOCK_COLUMNS: Record<keyof z.output<typeof restockRow>, Column> = {
  sku: {},
  asin: {},
  source_name: {},
  source_url: {},
  source_price: { holds: "amount" },
  coupon_pct: { holds: "percentage" },
  cashback_pct: { holds: "percentage" },
  gift_card_pct: { holds: "percentage" },
  roi_target_pct: { holds: "percentage" },
  lead_days: { holds: "count" },
  target_days: { holds: "count" },
  alert_days: { holds: "count" },
  prep_cost: { holds: "amount" },
  labeling_cost: { holds: "amount" },
  freight_cost: { holds: "amount" },
  other_cost: { holds: "amount" },
  hidden: {},
  exported_at: {},
};

const SETTINGS = settingCells.keyof().options;

/** Compares numbers by value, because spreadsheets turn 20.00 into 20. */
const plain = (setting: (typeof SETTINGS)[number], value: unknown) =>
  RESTOCK_COLUMNS[setting].holds && value != null ? Number(value) : value;

const PLAN = [
  "asin",
  "title",
  "status",
  "available",
  "inbound",
  "daily_rate",
  "days_left",
  "reorder_now",
  "reorder_qty",
] as const;

const VIEWS = {
  stock: {
    subject: "inventory",
    settings: [],
    figures: [
      ...PLAN,
      "channel",
      "fnsku",
      "reserved",
      "unfulfillable",
      "units_30d",
      "units_90d",
      "price",
      "fees_per_unit",
      "landed_unit_cost",
      "profit_per_unit",
      "roi_pct",
      "value_at_cost",
      "expected_sales_value",
      "hidden",
    ],
  },
  restock: {
    subject: "restock",
    settings: SETTINGS,
    figures: [
      ...PLAN,
      "price",
      "landed_unit_cost",
      "effective_source_cost",
      "projected_roi_pct",
      "profit_per_day",
    ],
  },
} satisfies Record<string, { subject: string; settings: string[]; figures: (keyof InventoryRow)[] }>;

const exportQuery = z.object({ view: z.enum(["stock", "restock"]).default("stock"), include_hidden: flag });

export const fileRoutes = [
  get(
    "/inventory/export.csv",
    { right: "inventory.see", audit: "inventory.export" },
    ({ workspace, query, now }) => {
      const { view, include_hidden } = query(exportQuery);
      const { subject, settings, figures } = VIEWS[view];
      const stored = skuSettingsOf(workspace);
      const lines = inventoryOf(workspace)
        .rows.filter(({ hidden }) => include_hidden || !hidden)
        .map((row) => {
          // Export the SKU's own settings. The row's settings include the plan's defaults, and importing those would
          // save them for every SKU.
          const own = { ...stored.get(row.seller_sku), hidden: row.hidden };
          // Export a surplus as 0, so that it doesn't reduce the sum of the column.
          const shown = { ...row, reorder_qty: row.reorder_qty && Math.max(0, row.reorder_qty) };
          const cells = [
            row.seller_sku,
            ...settings.map((key) => (RESTOCK_COLUMNS[key].holds ? decimalCell(own[key]) : own[key])),
            ...figures.map((key) => shown[key]),
            iso(now),
          ];
          return cells.map((cell) => (cell === true ? "yes" : cell === false ? "no" : cell));
        });
      const name = `zanquill-${subject}-${sellerInName(workspace)}.csv`;
      return csv(name, ["sku", ...settings, ...figures, "exported_at"], lines);
    },
  ),

  post("/inventory/restock/import", { right: "inventory.edit", audit: "inventory.import" }, (context) =>
    importRows(
      context,
      { columns: RESTOCK_COLUMNS, required: ["sku"], figures: VIEWS.restock.figures, row: restockRow },
      (rows) => {
        const overtaken = rows.flatMap(({ sku, exported_at, ...cells }) => {
          const own = { hidden: false, ...skuSettingsOf(context.workspace).get(sku) };
          const edited = SETTINGS.filter((it) => plain(it, cells[it]) !== plain(it, own[it]));
          const change = Object.fromEntries(edited.map((it) => [it, cells[it]]));
          return changeSkuSettings(context.workspace, sku, change, exported_at) ? sku : [];
        });
        return { imported: rows.length, overtaken };
      },
    ),
  ),
];
