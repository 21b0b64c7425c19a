/** Routes for buy costs. */

import { z } from "zod";
import type { CostLot, ImportMatch } from "#core/api/records/inventory.ts";
import { asin, typedDate, wholeAsin } from "#service/kernel/fields.ts";
import { found } from "#service/kernel/refusal.ts";
import { created, del, get, post } from "#service/kernel/route.ts";
import type { Column } from "#service/kernel/tables.ts";
import { withoutTime } from "#service/kernel/written-values.ts";
import { accountOf } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { type Day, dayText, parseDay } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import type { Lot } from "#service/shop/sku.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { importRows, wholeCell } from "./import.ts";
import { compareRows, type PurchaseRow } from "./lot-import.ts";
import { cost, EXTRA_COSTS, skuName, skuSettingsOf, wholeNumber } from "./settings.ts";
import { suppliersOf } from "./suppliers.ts";

/** The maximum number of purchases in a list that isn't limited to one SKU. */
const MOST_LISTED = 500;

const units = wholeNumber({ min: 1, max: 1_000_000 });
const day = typedDate.transform(parseDay);
const supplier = z.string().trim().max(200, "Use at most 200 characters").nullish();

const lotFields = z.object({
  seller_sku: skuName,
  asin: asin.nullish(),
  units,
  unit_cost: cost,
  acquired_on: day,
  supplier,
  extra_costs: z.partialRecord(z.enum(["prep", "labeling", "freight", "other"]), cost.nullable()).default({}),
});

const LOT_COLUMNS = {
  sku: {},
  units: { holds: "count" },
  unit_cost: { holds: "amount" },
  prep_cost: { named: /^prep$/, holds: "amount" },
  labeling_cost: { named: /^labell?ing$/, holds: "amount" },
  freight_cost: { named: /^freight$/, holds: "amount" },
  other_cost: { holds: "amount" },
  purchase_date: {
    named:
      /^(date|date(of)?(purchased?|bought|acquired)|(purchased?|bought|acquired)(on|date)|(buy|order)date)$/,
    holds: "day",
  },
  currency: {},
  supplier: {},
  asin: {},
} satisfies Record<string, Column>;

const lotRow = (currency: string) =>
  z.object({
    sku: skuName,
    units: wholeCell(units),
    unit_cost: cost,
    prep_cost: cost.optional(),
    labeling_cost: cost.optional(),
    freight_cost: cost.optional(),
    other_cost: cost.optional(),
    purchase_date: z.preprocess((cell) => withoutTime(String(cell)), day).optional(),
    currency: z
      .string()
      .refine(
        (code) => code.toUpperCase() === currency,
        `Your costs are in ${currency}, and Zanquill doesn't convert currencies`,
      )
      .optional(),
    supplier,
    asin: z.string().transform(wholeAsin).pipe(asin).optional(),
  });

type Purchase = Pick<z.output<typeof lotFields>, "asin" | "units" | "unit_cost" | "supplier">;

function newLot(sku: string, day: Day, bought: Purchase, extras: (string | null | undefined)[]): NewLot {
  const { asin, units, unit_cost, supplier } = bought;
  const extra = sumOf(extras, (amount) => centsOf(amount ?? 0));
  return { sku, asin, day, units, extra, landed: centsOf(unit_cost) + extra, supplier: supplier || null };
}

const lotAnswer = (lot: Lot): CostLot => ({
  id: lot.id,
  units: lot.units,
  unit_cost: money(lot.landed - lot.extra),
  extra_unit_cost: money(lot.extra),
  landed_unit_cost: money(lot.landed),
  acquired_on: dayText(lot.day),
  supplier: lot.supplier,
});

const namedPurchase = ({ units, landed, day }: Omit<Lot, "id">) => ({
  units,
  landed_unit_cost: money(landed),
  acquired_on: dayText(day),
});

const matchAnswer = ({ listed, recorded }: { listed: NewLot; recorded: Lot }): ImportMatch => ({
  seller_sku: listed.sku,
  listed: namedPurchase(listed),
  recorded: namedPurchase(recorded),
});

export const costLotRoutes = [
  get("/finance/cost-lots", "inventory.see", ({ workspace, query }) => {
    const { seller_sku } = query(z.object({ seller_sku: z.string().optional() }));
    return accountOf(workspace)
      .skus.filter(({ sku }) => seller_sku === undefined || sku === seller_sku)
      .flatMap(({ lots }) => lots)
      .sort((a, b) => a.day - b.day)
      .reverse()
      .slice(0, seller_sku === undefined ? MOST_LISTED : undefined)
      .map(lotAnswer);
  }),

  post("/finance/cost-lots", { right: "inventory.edit", audit: "cost_lot.create" }, (context) => {
    const sent = context.body(lotFields);
    const account = accountOf(context.workspace);
    const lot = newLot(sent.seller_sku, sent.acquired_on, sent, Object.values(sent.extra_costs));
    const [id] = account.addLots([lot]);
    context.note({ target: lot.sku });
    return created(lotAnswer(found(account.lot(id!)).lot));
  }),

  del("/finance/cost-lots/:id", { right: "inventory.edit", audit: "cost_lot.delete" }, (context) => {
    const account = accountOf(context.workspace);
    const { id } = context.params;
    const { sku } = found(account.lot(id), "This buy cost no longer exists.");
    account.removeLot(id);
    context.note({ target: sku.sku });
  }),

  post("/finance/cost-lots/import", { right: "inventory.edit", audit: "cost_lot.import" }, (context) =>
    importRows(
      context,
      {
        columns: LOT_COLUMNS,
        required: ["sku", "units", "unit_cost"],
        row: lotRow(context.workspace.marketplace.currency),
      },
      (rows) => {
        const account = accountOf(context.workspace);
        const settings = skuSettingsOf(context.workspace);
        const purchases = rows.map((row): PurchaseRow => {
          const extras = EXTRA_COSTS.map((key) => row[key] ?? settings.get(row.sku)?.[key]);
          const lot = newLot(row.sku, row.purchase_date ?? account.today, row, extras);
          return {
            lot: row.purchase_date === undefined ? { ...lot, isDayGuessed: true } : lot,
            namesExtras: EXTRA_COSTS.some((key) => row[key] !== undefined),
          };
        });
        const { known, corrections, added, similar } = compareRows(account, purchases);
        const lots = [...added, ...corrections.map(({ listed }) => listed)];
        if (lots.length > 0) account.addLots(lots);
        return {
          imported: lots.length,
          known: known.length,
          corrected: corrections.map(matchAnswer),
          similar: similar.map(matchAnswer),
          undated: added.filter(({ isDayGuessed }) => isDayGuessed).length,
        };
      },
    ),
  ),

  get("/suppliers", "member", ({ workspace }) => suppliersOf(workspace)),
];
