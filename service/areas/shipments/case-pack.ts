/*
 * Turns the case pack figures of a plan's products into a new list of boxes, with a summary of
 * what changes. Products with both a units-per-box and a box count yield new boxes; the remaining
 * products decide which existing boxes survive a replacement. The plan itself isn't modified, so
 * the same call serves a preview and a real change, where the caller stores the returned boxes.
 */
import type { BoxData, CasePackPreview } from "#core/api/records/shipments.ts";
import { boxUnits, getPackedEntries } from "#features/shipments/box.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { sumBy } from "#shared/arithmetic.ts";
import type { PlanContext } from "./plan.ts";
import { boxSizeFields, getShipmentDefaults } from "./settings.ts";

export const MAX_BOXES = 5000;

/**
 * Creates one box per case. With `replace`, removes all other boxes, except those with products that have no case
 * pack.
 */
export function createCasePackBoxes(
  { workspace, plan }: PlanContext,
  replace: boolean,
): { boxes: BoxData[]; preview: CasePackPreview } {
  const casePackItems = plan.items.filter((item) => item.units_per_box && item.boxes);
  const uncased_skus = plan.items
    .filter((item) => !casePackItems.includes(item))
    .map((item) => item.seller_sku);
  if (casePackItems.length === 0) rejectRequest(422, "No product has a case pack.");
  const newBoxCount = sumBy(casePackItems, (item) => item.boxes!);
  if (plan.boxes.length + newBoxCount > MAX_BOXES)
    rejectRequest(422, `A plan can have up to ${MAX_BOXES} boxes.`);

  const size = boxSizeFields.parse(getShipmentDefaults(workspace).box ?? {});
  // A product with 12 units per box and 3 boxes gives three separate boxes, each holding 12 units
  // of that SKU and the default size.
  const newBoxes = casePackItems.flatMap(({ seller_sku, units_per_box, boxes }) =>
    Array.from({ length: boxes! }, () => ({ ...size, contents: { [seller_sku]: units_per_box! } })),
  );
  // One uncased product is enough to keep a box whole, even if cased products are in it too. An
  // empty box has no such product, so `replace` removes it.
  const shouldKeep = (box: BoxData) =>
    !replace || getPackedEntries(box).some(([sku]) => uncased_skus.includes(sku));
  // Kept boxes come first, in their old order. `removed_boxes` holds positions in the old list
  // counted from 1, so dropping the second and fourth box gives [2, 4].
  return {
    boxes: [...plan.boxes.filter(shouldKeep), ...newBoxes],
    preview: {
      added: newBoxes.length,
      cased_skus: casePackItems.map((item) => item.seller_sku),
      removed_boxes: plan.boxes.flatMap((box, index) => (shouldKeep(box) ? [] : index + 1)),
      removed_units: plan.boxes.reduce((units, box) => units + (shouldKeep(box) ? 0 : boxUnits(box)), 0),
      uncased_skus,
    },
  };
}
