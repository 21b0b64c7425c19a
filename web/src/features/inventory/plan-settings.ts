import type { RestockPlanSettings } from "#core/api/records/inventory.ts";

/** The fields, in the order in which the form shows them. `min` and `max` are inclusive. */
export const PLAN_SETTING_FIELDS = {
  lead_days: { label: "Lead time", help: "Days from ordering to sellable at Amazon", min: 1, max: 365 },
  target_days: { label: "Cover", help: "Days of stock you want after a reorder lands", min: 1, max: 365 },
  alert_days: {
    label: "Alert window",
    help: "Extra days before the lead time to flag a reorder",
    min: 0,
    max: 180,
  },
  low_stock_units: { label: "Low stock at", help: "Units at or below this are low", min: 0, max: 100_000 },
  overstock_days: {
    label: "Overstock after",
    help: "Days of stock beyond this are overstock",
    min: 7,
    max: 1000,
  },
} satisfies Record<keyof RestockPlanSettings, unknown>;

/** The settings that a SKU can override. */
export type RestockDayKey = "lead_days" | "target_days" | "alert_days";
