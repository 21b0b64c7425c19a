/*
 * Converts sourcing settings in both directions between an inventory row and the texts of a form.
 * toSourcingValues fills the fields from the row, and the schema checks the typed texts and turns
 * them into values to save, with null for an empty field. The schema's input type is the return
 * type of toSourcingValues, so the two must list the same fields.
 */
import { z } from "zod";
import type { InventoryRow, RestockPlanSettings } from "#core/api/records/inventory.ts";
import { toFormText, toMoneyText } from "#ui/form/number-text.ts";
import { PLAN_SETTING_FIELDS, type RestockDayKey } from "../plan-settings.ts";
import {
  cleanNumberInput,
  createMoneySchema,
  createNumberSchema,
  isNumberInRange,
  optionalText,
} from "./typed-numbers.ts";

/** If the field is empty, the SKU uses the workspace's setting. */
function validateDayField(key: RestockDayKey) {
  // The test is on the text and not on the number, so "0" becomes 0 and still meets the range
  // check, while an empty field becomes null and skips it. "1.5" and "-3" fail the digits pattern.
  const { min, max } = PLAN_SETTING_FIELDS[key];
  return z
    .string()
    .trim()
    .regex(/^\d*$/, `A whole number of days, ${min} to ${max}`)
    .transform((text) => (text ? Number(text) : null))
    .refine((days) => days === null || (days >= min && days <= max), `Between ${min} and ${max} days`);
}

export const createSourcingSchema = (currency?: string | null) =>
  z
    .object({
      source_name: optionalText,
      source_url: optionalText.refine(
        (link) => link === null || /^https?:\/\//i.test(link),
        "Start the link with https://",
      ),
      source_price: createMoneySchema(currency),
      coupon_pct: createNumberSchema(100),
      cashback_pct: createNumberSchema(100),
      gift_card_pct: createNumberSchema(100),
      roi_target_pct: z.string().transform(cleanNumberInput),
      lead_days: validateDayField("lead_days"),
      target_days: validateDayField("target_days"),
      alert_days: validateDayField("alert_days"),
      notes: optionalText,
    })
    .refine(({ roi_target_pct }) => isNumberInRange(roi_target_pct ?? "", { min: -100, max: 10_000 }));

export function toSourcingValues(
  row: InventoryRow,
  plan: RestockPlanSettings | undefined,
): z.input<ReturnType<typeof createSourcingSchema>> {
  // An empty text means that the SKU follows the workspace. With a workspace lead of 14 days, a
  // row with 14 gives "" and a row with 21 gives "21".
  const formatOwnDays = (key: RestockDayKey) => (plan && row[key] !== plan[key] ? String(row[key]) : "");
  return {
    source_name: toFormText(row.source_name),
    source_url: toFormText(row.source_url),
    source_price: toMoneyText(row.source_price),
    coupon_pct: toFormText(row.coupon_pct),
    cashback_pct: toFormText(row.cashback_pct),
    gift_card_pct: toFormText(row.gift_card_pct),
    roi_target_pct: toFormText(row.roi_target_pct),
    lead_days: formatOwnDays("lead_days"),
    target_days: formatOwnDays("target_days"),
    alert_days: formatOwnDays("alert_days"),
    notes: toFormText(row.notes),
  };
}
