/** Buy costs. */

import { z } from "zod";
import type { CostLot, ImportDoubt } from "#core/api/records/inventory.ts";
import { asin, typedDate, wholeAsin } from "#service/kernel/fields.ts";
import { found } from "#service/kernel/refusal.ts";
import { created, del, get, post } from "#service/kernel/route.ts";
import type { Column } from "#service/kernel/tables.ts";
import { withoutTime } from "#service/kernel/written-values.ts";
import { accountOf } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { type Day, dayText, parseDay } from "#service/shop/days.ts";
import { centsOf, money } from "#service/shop/money.ts";
import { isClaim, type Lot, NEXT_PURCHASE } from "#service/shop/sku.ts";
import { sumOf } from "#ui/arithmetic.ts";
import { importRows, wholeCell } from "./import.ts";
import { sortedOut } from "./lot-import.ts";
import { cost, EXTRA_COSTS, skuName, skuSettingsOf, wholeNumber } from "./settings.ts";
import { suppliersOf } from "./suppliers.ts";

/** Of a list that names no SKU. */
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
        `Your costs are in ${currency}, and nothing is converted`,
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

export const lotAnswer = (lot: Lot): CostLot => ({
  id: lot.id,
  units: lot.units,
  unit_cost: money(lot.landed - lot.extra),
  extra_unit_cost: money(lot.extra),
  landed_unit_cost: money(lot.landed),
  acquired_on: dayText(lot.day),
  supplier: lot.supplier,
});

const namedPurchase = ({ units, landed, day, isDayGuessed, supplier }: NewLot) => ({
  units,
  landed_unit_cost: money(landed),
  acquired_on: isDayGuessed ? null : dayText(day),
  supplier,
});

const doubtAnswer = (held: NewLot, lot?: NewLot): ImportDoubt => ({
  seller_sku: held.sku,
  recorded: namedPurchase(held),
  ...(lot && { listed: namedPurchase(lot) }),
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
        dated: "purchase_date",
        row: lotRow(context.workspace.marketplace.currency),
      },
      (rows) => {
        const account = accountOf(context.workspace);
        const settings = skuSettingsOf(context.workspace);
        const purchases = rows.map((row) => {
          const extras = EXTRA_COSTS.map((key) => row[key] ?? settings.get(row.sku)?.[key]);
          // What a shipment told gives way to it, and has sold since.
          const shipped = account.sku(row.sku)?.lots.find(isClaim);
          return {
            lot: {
              ...newLot(row.sku, row.purchase_date ?? shipped?.day ?? account.today, row, extras),
              ...(row.purchase_date === undefined && { isDayGuessed: true as const }),
            },
            namesExtras: EXTRA_COSTS.some((key) => row[key] !== undefined),
          };
        });
        const { lots, adopted, corrected, doubted, omitted, beside, ...counts } = sortedOut(
          account,
          purchases,
        );
        const toldElse = (sku: string) =>
          sumOf(account.sku(sku)?.lots ?? [], (lot) => (isClaim(lot) ? lot.units : 0));
        const before = new Map(lots.map(({ sku }) => [sku, toldElse(sku)]));
        if (lots.length + adopted.length > 0) account.addLots([...lots, ...adopted]);
        // An invoice may be dated after its goods have left.
        const shipped = lots.flatMap((lot) => {
          const { sku, units, day } = lot;
          const held = account
            .sku(sku)!
            .lots.find(
              (it) => isClaim(it) && it.units === units && it.day < day && it.day > day - NEXT_PURCHASE,
            );
          return held ? { lot, held: { ...held, sku } } : [];
        });
        const replaced = lots.filter(
          ({ sku, isDayGuessed }) => isDayGuessed && toldElse(sku) < before.get(sku)!,
        );
        const firstDay = Math.min(...lots.map((lot) => lot.day));
        const sold = account.grouped(firstDay, account.today, ({ sku }) => sku);
        const isSoldOut = (sku: string) => account.stock(account.sku(sku)!).left.length === 0;
        const short = lots.flatMap(({ sku }) => (sold.get(sku)?.withoutCost && isSoldOut(sku) ? sku : []));
        return {
          imported: lots.length,
          ...counts,
          corrected: corrected.map(({ now, held }) => doubtAnswer(held, now)),
          doubted: doubted.map(({ held }) => doubtAnswer(held)),
          omitted: omitted.map((held) => doubtAnswer(held)),
          beside: [...beside, ...shipped].map(({ lot, held }) => doubtAnswer(held, lot)),
          replaced: replaced.map((lot) => doubtAnswer(lot)),
          short,
        };
      },
    ),
  ),

  get("/suppliers", "member", ({ workspace }) => suppliersOf(workspace)),
];
