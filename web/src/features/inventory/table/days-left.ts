import type { InventoryRow } from "#core/api/records/inventory.ts";
import { clamp } from "#shared/arithmetic.ts";
import { formatDecimal } from "#shared/format.ts";

type PlanDays = Pick<InventoryRow, "lead_days" | "target_days" | "alert_days">;

function getTone(days: number, leadDays: number, reorderPoint: number) {
  if (days < leadDays) return "late";
  return days <= reorderPoint ? "soon" : "ok";
}

/**
 * Calculates the days-left bar. Its full width represents full cover, and `fill` and `notch` are percentages of that
 * width.
 */
export function calculateDaysLeftBar(days: number, { lead_days, target_days, alert_days }: PlanDays) {
  const reorderPoint = lead_days + alert_days;
  const fullCover = Math.max(lead_days + target_days, reorderPoint + 1);
  return {
    reorderPoint,
    fullCover,
    fill: clamp((days / fullCover) * 100, 3, 100),
    notch: (reorderPoint / fullCover) * 100,
    tone: getTone(days, lead_days, reorderPoint),
    text: formatDecimal(days, days < 10 ? 1 : 0),
  } as const;
}
