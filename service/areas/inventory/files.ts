/**
 * Exports the inventory and the restock plan, and imports restock settings. A restock export can be imported unchanged.
 */
import { z } from "zod";
import { type CsvValue, formatDecimalCell } from "#core/api/csv.ts";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { flag, timestamp } from "#service/kernel/fields.ts";
import { createCsvResponse, getWorkspaceSlug } from "#service/kernel/files.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Column } from "#service/kernel/tables.ts";
import { createNumberCellSchema, importRows } from "./import.ts";
import { getInventory } from "./inventory.ts";
import {
  changeSkuSettings,
  getSkuSettings,
  type SkuSettings,
  skuSchema,
  skuSettingsSchema,
} from "./settings.ts";

/**
 * The cells reuse the rules of the settings form, so a file can't save a value that the form would
 * refuse.
 */
const { shape } = skuSettingsSchema;

/**
 * Counts of days need a conversion from text first. The amounts and percentages use their rules
 * directly. The keys also define SETTING_NAMES, and with it the order of the setting columns in a
 * restock export.
 */
const settingCellsSchema = z.object({
  source_name: shape.source_name,
  source_url: shape.source_url,
  source_price: shape.source_price,
  coupon_pct: shape.coupon_pct,
  cashback_pct: shape.cashback_pct,
  gift_card_pct: shape.gift_card_pct,
  roi_target_pct: shape.roi_target_pct,
  lead_days: createNumberCellSchema(shape.lead_days).optional(),
  target_days: createNumberCellSchema(shape.target_days).optional(),
  alert_days: createNumberCellSchema(shape.alert_days).optional(),
  prep_cost: shape.prep_cost,
  labeling_cost: shape.labeling_cost,
  freight_cost: shape.freight_cost,
  other_cost: shape.other_cost,
  hidden: z.stringbool("Enter yes or no").optional(),
});

/**
 * Adds the columns that identify a row. asin is accepted but not used by the import, and
 * exported_at tells how old the file's settings are.
 */
const restockRowSchema = settingCellsSchema.extend({
  sku: skuSchema,
  asin: z.string().optional(),
  exported_at: timestamp.optional(),
});

/**
 * The Record type requires an entry for each field of restockRowSchema, so a new setting can't be
 * added without describing its column.
 */
const RESTOCK_COLUMNS: Record<keyof z.output<typeof restockRowSchema>, Column> = {
  sku: {},
  asin: {},
  source_name: {},
  source_url: {},
  source_price: { type: "amount" },
  coupon_pct: { type: "percentage" },
  cashback_pct: { type: "percentage" },
  gift_card_pct: { type: "percentage" },
  roi_target_pct: { type: "percentage" },
  lead_days: { type: "count" },
  target_days: { type: "count" },
  alert_days: { type: "count" },
  prep_cost: { type: "amount" },
  labeling_cost: { type: "amount" },
  freight_cost: { type: "amount" },
  other_cost: { type: "amount" },
  hidden: {},
  exported_at: {},
};

const SETTING_NAMES = settingCellsSchema.keyof().options;

type SettingName = (typeof SETTING_NAMES)[number];

/**
 * Columns with a type hold numbers. The typeless ones, such as source_name and hidden, are
 * compared and exported as they are.
 */
const isNumberSetting = (name: SettingName) => RESTOCK_COLUMNS[name].type !== undefined;

/** Compares numbers by value, because spreadsheets turn 20.00 into 20. */
function isSameSetting(name: SettingName, a: unknown, b: unknown): boolean {
  // Null and undefined are left out of the numeric comparison because Number(null) is 0, which
  // would make an empty setting equal to a real 0.
  const areNumbers = isNumberSetting(name) && a != null && b != null;
  return areNumbers ? Number(a) === Number(b) : a === b;
}

const PLAN_COLUMNS = [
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

/**
 * Each view lists its settings first and then its figures, and the export builds both headings and
 * cells in that order. In the stock view hidden is a mere figure, but in the restock view it is a
 * setting that can be edited and imported. The restock figures also serve as the import's
 * information columns, so they aren't reported as unknown.
 */
const EXPORT_VIEWS = {
  stock: {
    subject: "inventory",
    settings: [],
    figures: [
      ...PLAN_COLUMNS,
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
    settings: SETTING_NAMES,
    figures: [
      ...PLAN_COLUMNS,
      "price",
      "landed_unit_cost",
      "effective_source_cost",
      "projected_roi_pct",
      "profit_per_day",
    ],
  },
} satisfies Record<string, { subject: string; settings: string[]; figures: (keyof InventoryRow)[] }>;

const exportQuerySchema = z.object({
  view: z.enum(["stock", "restock"]).default("stock"),
  include_hidden: flag,
});

type ExportView = (typeof EXPORT_VIEWS)[keyof typeof EXPORT_VIEWS];

/**
 * Returns the cells between the SKU and the export time. storedSettings is undefined for a SKU
 * without settings of its own, and its setting cells then stay empty except for hidden. A reorder
 * quantity of null stays null, and -12 becomes 0.
 */
function createExportCells(
  row: InventoryRow,
  { settings, figures }: ExportView,
  storedSettings: SkuSettings | undefined,
): CsvValue[] {
  // Export the SKU's own settings. The row's settings include the plan's defaults, and importing those would save them
  // for every SKU.
  const ownSettings = { ...storedSettings, hidden: row.hidden };
  // Export a surplus as 0, so that it doesn't reduce the sum of the column.
  const exportedRow = { ...row, reorder_qty: row.reorder_qty && Math.max(0, row.reorder_qty) };
  // Numeric settings go through the decimal format, and text goes out unchanged.
  const settingCells = settings.map((key) =>
    isNumberSetting(key) ? formatDecimalCell(ownSettings[key]) : ownSettings[key],
  );
  const figureCells = figures.map((key) => exportedRow[key]);
  // The import reads hidden with z.stringbool, which accepts "yes" and "no", so the exported words
  // can be read back.
  return [...settingCells, ...figureCells].map((cell) => {
    if (typeof cell !== "boolean") return cell;
    return cell ? "yes" : "no";
  });
}

export const fileRoutes = [
  get(
    "/inventory/export.csv",
    { permission: "inventory.see", audit: "inventory.export" },
    ({ workspace, parseQuery, now }) => {
      const { view, include_hidden } = parseQuery(exportQuerySchema);
      const { subject, settings, figures } = EXPORT_VIEWS[view];
      const settingsBySku = getSkuSettings(workspace);
      // One time for the whole file. It comes back in each row on import, where it is compared
      // with later changes.
      const exportedAt = toIsoString(now);
      const lines = getInventory(workspace)
        .rows.filter(({ hidden }) => include_hidden || !hidden)
        .map((row) => [
          row.seller_sku,
          ...createExportCells(row, EXPORT_VIEWS[view], settingsBySku.get(row.seller_sku)),
          exportedAt,
        ]);
      const name = `zanquill-${subject}-${getWorkspaceSlug(workspace)}.csv`;
      // The headings must keep the order of the cells above: SKU, settings, figures, export time.
      return createCsvResponse(name, ["sku", ...settings, ...figures, "exported_at"], lines);
    },
  ),

  post("/inventory/restock/import", { permission: "inventory.edit", audit: "inventory.import" }, (context) =>
    importRows(
      context,
      {
        columns: RESTOCK_COLUMNS,
        required: ["sku"],
        infoColumns: EXPORT_VIEWS.restock.figures,
        rowSchema: restockRowSchema,
      },
      (rows) => {
        const skusWithNewerSettings: string[] = [];
        for (const { sku, exported_at, ...cells } of rows) {
          // A SKU without a stored hidden value counts as visible. Without this default, an
          // exported "no" would look like an edit.
          const ownSettings = { hidden: false, ...getSkuSettings(context.workspace).get(sku) };
          // Only settings that differ from the stored ones are passed on, so an unchanged export
          // changes nothing. A missing cell is passed on as undefined, not as null, if the SKU has
          // a value for that setting.
          const editedNames = SETTING_NAMES.filter((it) => !isSameSetting(it, cells[it], ownSettings[it]));
          const change = Object.fromEntries(editedNames.map((it) => [it, cells[it]]));
          // With the export time, settings changed since then can be skipped one by one while
          // other cells of the same row are still saved. The result tells whether any were
          // skipped.
          const wereSettingsSkipped = changeSkuSettings(context.workspace, sku, change, exported_at);
          if (wereSettingsSkipped) skusWithNewerSettings.push(sku);
        }
        // imported counts all rows of the file, including unchanged ones and those with skipped
        // settings.
        return { imported: rows.length, overtaken: skusWithNewerSettings };
      },
    ),
  ),
];
