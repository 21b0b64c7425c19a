import { z } from "zod";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import { optionalText, typedMoney } from "./typed-numbers.ts";

export const EXTRA_COST_FIELDS = [
  { key: "prep", label: "Prep" },
  { key: "labeling", label: "Labeling" },
  { key: "freight", label: "Freight" },
  { key: "other", label: "Other" },
] as const;

export const extraCostsSchema = (currency?: string | null) =>
  z.object({
    prep: typedMoney(currency),
    labeling: typedMoney(currency),
    freight: typedMoney(currency),
    other: typedMoney(currency),
  });

type ExtraCosts = z.input<ReturnType<typeof extraCostsSchema>>;

export const buyCostSchema = (currency?: string | null) =>
  z.object({
    units: z
      .string()
      .regex(/^0*[1-9]\d*$/, "A whole number above 0")
      .transform(Number),
    unit_cost: typedMoney(currency).pipe(z.string("Enter the unit cost")),
    acquired_on: z.string().min(1, "Enter the date"),
    supplier: optionalText,
    extra_costs: extraCostsSchema(currency),
  });

export const defaultExtraCosts = (row: InventoryRow): ExtraCosts => ({
  prep: toMoneyText(row.prep_cost),
  labeling: toMoneyText(row.labeling_cost),
  freight: toMoneyText(row.freight_cost),
  other: toMoneyText(row.other_cost),
});

export const newBuyCost = (row: InventoryRow): z.input<ReturnType<typeof buyCostSchema>> => ({
  units: "",
  unit_cost: "",
  acquired_on: new Date().toISOString().slice(0, 10),
  supplier: row.source_name ?? "",
  extra_costs: defaultExtraCosts(row),
});

/** Calculates the costs from the values typed so far. */
export function landedCost(
  { unit_cost, extra_costs }: z.input<ReturnType<typeof buyCostSchema>>,
  currency?: string | null,
) {
  const amountOf = (text: string) => toNumberOrNull(typedMoney(currency).safeParse(text).data);
  const extras = sumOf(Object.values(extra_costs), (text) => amountOf(text) ?? 0);
  const unit = amountOf(unit_cost);
  return { extras, landed: unit === null ? null : unit + extras };
}
