/*
 * Defines the form rules for recording a purchase of one SKU: schemas that turn typed text into
 * values, the texts a form starts with, and a running landed cost. The extra costs have their own
 * schema because the purchase form and the form for a SKU's defaults both use it.
 */
import { z } from "zod";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import { createMoneySchema, optionalText } from "./typed-numbers.ts";

export const EXTRA_COST_FIELDS = [
  { key: "prep", label: "Prep" },
  { key: "labeling", label: "Labeling" },
  { key: "freight", label: "Freight" },
  { key: "other", label: "Other" },
] as const;

export const createExtraCostsSchema = (currency?: string | null) =>
  z.object({
    prep: createMoneySchema(currency),
    labeling: createMoneySchema(currency),
    freight: createMoneySchema(currency),
    other: createMoneySchema(currency),
  });

/**
 * The schema's input type, so these are the texts in the fields and not the parsed amounts.
 */
type ExtraCosts = z.input<ReturnType<typeof createExtraCostsSchema>>;

/**
 * Units accept leading zeros, so "007" becomes 7, while "0", "1.5" and an empty text are refused.
 * Unlike the extra costs, the unit cost is piped into a string check, which makes it required.
 */
export const createBuyCostSchema = (currency?: string | null) =>
  z.object({
    units: z
      .string()
      .regex(/^0*[1-9]\d*$/, "A whole number above 0")
      .transform(Number),
    unit_cost: createMoneySchema(currency).pipe(z.string("Enter the unit cost")),
    acquired_on: z.string().min(1, "Enter the date"),
    supplier: optionalText,
    extra_costs: createExtraCostsSchema(currency),
  });

export const getDefaultExtraCosts = (row: InventoryRow): ExtraCosts => ({
  prep: toMoneyText(row.prep_cost),
  labeling: toMoneyText(row.labeling_cost),
  freight: toMoneyText(row.freight_cost),
  other: toMoneyText(row.other_cost),
});

export const getInitialBuyCost = (row: InventoryRow): z.input<ReturnType<typeof createBuyCostSchema>> => ({
  units: "",
  unit_cost: "",
  acquired_on: new Date().toISOString().slice(0, 10),
  supplier: row.source_name ?? "",
  extra_costs: getDefaultExtraCosts(row),
});

/** Calculates the costs from the values typed so far. */
export function calculateLandedCost(
  { unit_cost, extra_costs }: z.input<ReturnType<typeof createBuyCostSchema>>,
  currency?: string | null,
) {
  // Text that doesn't parse has no data and becomes null, so a half-typed amount never throws.
  const parseAmount = (text: string) => toNumberOrNull(createMoneySchema(currency).safeParse(text).data);
  const extras = sumBy(Object.values(extra_costs), (text) => parseAmount(text) ?? 0);
  const unitCost = parseAmount(unit_cost);
  // With 8.50 and extras of 0.30, 0.15 and 0.60 this gives 1.05 and 9.55. An unreadable extra
  // counts as 0, but without a unit cost there is no landed cost.
  return { extras, landedUnitCost: unitCost === null ? null : unitCost + extras };
}
