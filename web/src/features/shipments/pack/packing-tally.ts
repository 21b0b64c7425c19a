import type { PlanItem } from "#core/api/records/shipments.ts";
import { sum, sumOf } from "#shared/arithmetic.ts";
import { type Boxes, unitsBySku } from "../box.ts";
import { checkBox, isError } from "../box-checks.ts";
import { plannedUnits } from "../plan-stages.ts";

type Planned = Pick<PlanItem, "seller_sku" | "quantity">;

const totals = new WeakMap<Boxes, Map<string, number>>();

/** Returns a product's units in all boxes. The totals are cached, because every cell needs them. */
export function packedOf(boxes: Boxes, { seller_sku }: Planned): number {
  const bySku = totals.get(boxes) ?? unitsBySku(boxes);
  totals.set(boxes, bySku);
  return bySku.get(seller_sku) ?? 0;
}

/** Returns how many units still have to be packed. The number is negative if too many are packed. */
export const leftOf = (boxes: Boxes, item: Planned) => item.quantity - packedOf(boxes, item);

export function packingTally(boxes: Boxes, items: readonly Planned[]) {
  const unmatched = items.filter((item) => leftOf(boxes, item) !== 0).length;
  const errors = boxes.map((box) => checkBox(box).filter(isError).length);
  return {
    total: plannedUnits(items),
    packed: sumOf(items, (item) => packedOf(boxes, item)),
    isComplete: items.length > 0 && unmatched === 0,
    issues: sum(errors) + unmatched,
    firstFaulty: boxes.find((_, index) => errors[index]! > 0),
  };
}
