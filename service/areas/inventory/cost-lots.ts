/** Routes for buy costs. */

import { z } from "zod";
import type { CostLot, ImportMatch } from "#core/api/records/inventory.ts";
import { asin, restoreAsin, typedDate } from "#service/kernel/fields.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { del, get, post, respondCreated } from "#service/kernel/route.ts";
import type { Column } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { removeTime } from "#service/kernel/written-values.ts";
import { getAccount } from "#service/shop/account.ts";
import type { NewLot } from "#service/shop/changes.ts";
import { type Day, formatDay, parseDay } from "#service/shop/days.ts";
import { centsToAmount, toWholeCents } from "#service/shop/money.ts";
import type { Lot } from "#service/shop/sku.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { createNumberCellSchema, importRows } from "./import.ts";
import { comparePurchases, type PurchaseRow } from "./lot-import.ts";
import { costSchema, createWholeNumberSchema, EXTRA_COSTS, getSkuSettings, skuSchema } from "./settings.ts";
import { getSuppliers } from "./suppliers.ts";

/** The maximum number of purchases in a list that isn't limited to one SKU. */
const MAX_LISTED = 500;

/**
 * Shared by the JSON route and the file import, so both refuse 0 and anything above 1,000,000. The
 * import wraps it in a number conversion, because a cell arrives as text.
 */
const unitsSchema = createWholeNumberSchema({ min: 1, max: 1_000_000 });
/**
 * After validation a date is a Day, which the list route sorts by subtraction and createLot stores
 * unchanged.
 */
const daySchema = typedDate.transform(parseDay);
const supplierSchema = z.string().trim().max(200, "Use at most 200 characters").nullish();

/**
 * Checks the body for a single buy cost. Extra costs may be left out or null, and createLot counts
 * both as 0. A key outside the four named kinds is refused rather than dropped from the landed
 * cost.
 */
const lotSchema = z.object({
  seller_sku: skuSchema,
  asin: asin.nullish(),
  units: unitsSchema,
  unit_cost: costSchema,
  acquired_on: daySchema,
  supplier: supplierSchema,
  extra_costs: z
    .partialRecord(z.enum(["prep", "labeling", "freight", "other"]), costSchema.nullable())
    .default({}),
});

/**
 * The patterns contain only lowercase letters without spaces, so they fit normalized headings:
 * "Date Purchased" is matched as "datepurchased" and "acquired_on" as "acquiredon". The anchors
 * keep a pattern from matching part of a longer heading, such as "expirationdate".
 */
const LOT_COLUMNS = {
  sku: {},
  units: { type: "count" },
  unit_cost: { type: "amount" },
  prep_cost: { headingPattern: /^prep$/, type: "amount" },
  labeling_cost: { headingPattern: /^labell?ing$/, type: "amount" },
  freight_cost: { headingPattern: /^freight$/, type: "amount" },
  other_cost: { type: "amount" },
  purchase_date: {
    headingPattern:
      /^(date|date(of)?(purchased?|bought|acquired)|(purchased?|bought|acquired)(on|date)|(buy|order)date)$/,
    type: "day",
  },
  currency: {},
  supplier: {},
  asin: {},
} satisfies Record<string, Column>;

/** A long number as a spreadsheet shows it, such as "8.50012E+11". */
const SHORTENED_NUMBER = /^\d([.,]\d+)?E\+\d+$/i;

/**
 * Built for each import, because the accepted currency and the SKU check depend on the workspace.
 * A SKU that looks shortened still passes if the account really has a SKU with that name. The
 * currency column is only checked and doesn't reach the lot.
 */
function createLotRowSchema(workspace: Workspace) {
  const { currency } = workspace.marketplace;
  return z.object({
    // Several SKUs can get the same short form, so their costs would be mixed up.
    sku: skuSchema.refine(
      (sku) => !SHORTENED_NUMBER.test(sku) || getAccount(workspace).findSku(sku),
      "A spreadsheet shortened this SKU. Format the column as text, and enter the full SKU",
    ),
    units: createNumberCellSchema(unitsSchema),
    unit_cost: costSchema,
    prep_cost: costSchema.optional(),
    labeling_cost: costSchema.optional(),
    freight_cost: costSchema.optional(),
    other_cost: costSchema.optional(),
    purchase_date: z.preprocess((cell) => removeTime(String(cell)), daySchema).optional(),
    currency: z
      .string()
      .refine(
        (code) => code.toUpperCase() === currency,
        `Your costs are in ${currency}, and Zanquill doesn't convert currencies`,
      )
      .optional(),
    supplier: supplierSchema,
    asin: z.string().transform(restoreAsin).pipe(asin).optional(),
  });
}

/**
 * The fields that a JSON body and an imported row have in common, so that createLot can serve
 * both.
 */
type Purchase = Pick<z.output<typeof lotSchema>, "asin" | "units" | "unit_cost" | "supplier">;

function createLot(
  sku: string,
  day: Day,
  purchase: Purchase,
  extraAmounts: (string | null | undefined)[],
): NewLot {
  // Amounts become whole cents before they are added, which avoids decimal rounding errors. With a
  // unit cost of "9.50" and a prep cost of "0.50", extra is 50 and landed is 950 + 50 = 1000. All
  // amounts are per unit, so the number of units plays no part here.
  const { asin, units, unit_cost, supplier } = purchase;
  const extra = sumBy(extraAmounts, (amount) => toWholeCents(amount ?? 0));
  // landed already includes extra. Code that needs the bare purchase price has to subtract extra
  // again, as toCostLot does. An empty supplier is stored as null, so there is one form for "no
  // supplier".
  return {
    sku,
    asin,
    day,
    units,
    extra,
    landed: toWholeCents(unit_cost) + extra,
    supplier: supplier || null,
  };
}

/**
 * Reverses createLot: a lot with landed 1000 and extra 50 gives a unit cost of 9.50, an extra cost
 * of 0.50 and a landed cost of 10.00.
 */
const toCostLot = (lot: Lot): CostLot => ({
  id: lot.id,
  units: lot.units,
  unit_cost: centsToAmount(lot.landed - lot.extra),
  extra_unit_cost: centsToAmount(lot.extra),
  landed_unit_cost: centsToAmount(lot.landed),
  acquired_on: formatDay(lot.day),
  supplier: lot.supplier,
});

/**
 * Takes a lot without its id, so that it can describe both a purchase from the file and one
 * already recorded.
 */
const toPurchaseSummary = ({ units, landed, day }: Omit<Lot, "id">) => ({
  units,
  landed_unit_cost: centsToAmount(landed),
  acquired_on: formatDay(day),
});

const toImportMatch = ({ listed, recorded }: { listed: NewLot; recorded: Lot }): ImportMatch => ({
  seller_sku: listed.sku,
  listed: toPurchaseSummary(listed),
  recorded: toPurchaseSummary(recorded),
});

export const costLotRoutes = [
  get("/finance/cost-lots", "inventory.see", ({ workspace, parseQuery }) => {
    const { seller_sku } = parseQuery(z.object({ seller_sku: z.string().optional() }));
    const isForAllSkus = seller_sku === undefined;
    // The sort is stable, so reversing it also puts the later of two lots from the same day first.
    // Sorting by b.day - a.day would keep such lots in their recorded order. flatMap creates a new
    // array, so the account's own lots aren't reordered.
    const newestLots = getAccount(workspace)
      .skus.filter(({ name }) => isForAllSkus || name === seller_sku)
      .flatMap(({ lots }) => lots)
      .sort((a, b) => a.day - b.day)
      .reverse();
    // The limit is applied after sorting, so the oldest purchases are the ones left out. A list
    // for one SKU is complete.
    return (isForAllSkus ? newestLots.slice(0, MAX_LISTED) : newestLots).map(toCostLot);
  }),

  post("/finance/cost-lots", { permission: "inventory.edit", audit: "cost_lot.create" }, (context) => {
    const fields = context.parseBody(lotSchema);
    const account = getAccount(context.workspace);
    const lot = createLot(fields.seller_sku, fields.acquired_on, fields, Object.values(fields.extra_costs));
    // addLots takes a list and returns the ids in a list, so a single purchase is wrapped and its
    // id unpacked. The response is then built from the stored lot, not from the request.
    const [id] = account.addLots([lot]);
    context.addAuditDetails({ target: lot.sku });
    return respondCreated(toCostLot(requireFound(account.findLot(id!)).lot));
  }),

  del("/finance/cost-lots/:id", { permission: "inventory.edit", audit: "cost_lot.delete" }, (context) => {
    const account = getAccount(context.workspace);
    const { id } = context.params;
    // Look up the lot before removing it, because the audit entry needs the name of its SKU. An
    // unknown id ends the request here, before anything changes.
    const { sku } = requireFound(account.findLot(id), "This buy cost no longer exists.");
    account.removeLot(id);
    context.addAuditDetails({ target: sku.name });
  }),

  post("/finance/cost-lots/import", { permission: "inventory.edit", audit: "cost_lot.import" }, (context) =>
    importRows(
      context,
      {
        columns: LOT_COLUMNS,
        required: ["sku", "units", "unit_cost"],
        rowSchema: createLotRowSchema(context.workspace),
      },
      (rows) => {
        const account = getAccount(context.workspace);
        const settings = getSkuSettings(context.workspace);
        const purchases = rows.map((row): PurchaseRow => {
          // A cost in the row wins over the SKU's saved cost, even if it is 0, because ?? only
          // skips null and undefined. If neither exists, createLot counts 0.
          const extras = EXTRA_COSTS.map((key) => row[key] ?? settings.get(row.sku)?.[key]);
          const lot = createLot(row.sku, row.purchase_date ?? account.today, row, extras);
          // isDayGuessed marks lots that got today's date for lack of a purchase date.
          // hasExtraCosts looks at the file's cells only, so costs filled in from the SKU's
          // settings don't count as stated in the file.
          return {
            lot: row.purchase_date === undefined ? { ...lot, isDayGuessed: true } : lot,
            hasExtraCosts: EXTRA_COSTS.some((key) => row[key] !== undefined),
          };
        });
        const { duplicates, corrections, added, similar } = comparePurchases(account, purchases);
        // Corrections are saved in the form listed in the file. Duplicates are only counted, so
        // importing a file again doesn't record the same purchases twice.
        const lots = [...added, ...corrections.map(({ listed }) => listed)];
        if (lots.length > 0) account.addLots(lots);
        // undated covers new purchases only, while imported also includes corrections.
        return {
          imported: lots.length,
          known: duplicates.length,
          corrected: corrections.map(toImportMatch),
          similar: similar.map(toImportMatch),
          undated: added.filter(({ isDayGuessed }) => isDayGuessed).length,
        };
      },
    ),
  ),

  get("/suppliers", "member", ({ workspace }) => getSuppliers(workspace)),
];
