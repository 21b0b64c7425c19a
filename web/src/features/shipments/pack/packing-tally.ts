import type { PlanItem } from "#core/api/records/shipments.ts";
import { sum, sumBy } from "#shared/arithmetic.ts";
import { type Boxes, unitsBySku } from "../box.ts";
import { checkBox, isError } from "../box-checks.ts";
import { countPlannedUnits } from "../plan-stages.ts";

type PlannedItem = Pick<PlanItem, "seller_sku" | "quantity">;

const cachedTotals = new WeakMap<Boxes, Map<string, number>>();

/** Returns a product's units in all boxes. The totals are cached, because every cell needs them. */
export function getPackedUnits(boxes: Boxes, { seller_sku }: PlannedItem): number {
  const totalsBySku = cachedTotals.get(boxes) ?? unitsBySku(boxes);
  cachedTotals.set(boxes, totalsBySku);
  return totalsBySku.get(seller_sku) ?? 0;
}

/** Returns how many units still have to be packed. The number is negative if too many are packed. */
export const getRemainingUnits = (boxes: Boxes, item: PlannedItem) =>
  item.quantity - getPackedUnits(boxes, item);

export function summarizePacking(boxes: Boxes, items: readonly PlannedItem[]) {
  const unmatchedCount = items.filter((item) => getRemainingUnits(boxes, item) !== 0).length;
  const errorCounts = boxes.map((box) => checkBox(box).filter(isError).length);
  return {
    plannedUnits: countPlannedUnits(items),
    packedUnits: sumBy(items, (item) => getPackedUnits(boxes, item)),
    isComplete: items.length > 0 && unmatchedCount === 0,
    issueCount: sum(errorCounts) + unmatchedCount,
    firstInvalidBox: boxes.find((_, index) => errorCounts[index]! > 0),
  };
}
