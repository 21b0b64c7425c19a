import type { CasePackPreview, WireBox } from "#core/api/records/shipments.ts";
import { boxUnits, packedEntries } from "#features/shipments/box.ts";
import { refuse } from "#service/kernel/refusal.ts";
import type { Scene } from "./plan.ts";
import { boxSize, defaultsOf } from "./settings.ts";

export const MOST_BOXES = 5000;

/**
 * Creates one box per case. With `replace`, removes all other boxes, except those with products that have no case
 * pack.
 */
export function casePack(
  { workspace, plan }: Scene,
  replace: boolean,
): { boxes: WireBox[]; preview: CasePackPreview } {
  const cased = plan.items.filter((item) => item.units_per_box && item.boxes);
  const uncased_skus = plan.items.filter((item) => !cased.includes(item)).map((item) => item.seller_sku);
  if (cased.length === 0) refuse(422, "No product has a case pack.");
  if (cased.reduce((count, item) => count + item.boxes!, plan.boxes.length) > MOST_BOXES)
    refuse(422, `A plan can have up to ${MOST_BOXES} boxes.`);

  const size = boxSize.parse(defaultsOf(workspace).box ?? {});
  const added = cased.flatMap(({ seller_sku, units_per_box, boxes }) =>
    Array.from({ length: boxes! }, () => ({ ...size, contents: { [seller_sku]: units_per_box! } })),
  );
  const stays = (box: WireBox) => !replace || packedEntries(box).some(([sku]) => uncased_skus.includes(sku));
  return {
    boxes: [...plan.boxes.filter(stays), ...added],
    preview: {
      added: added.length,
      cased_skus: cased.map((item) => item.seller_sku),
      removed_boxes: plan.boxes.flatMap((box, index) => (stays(box) ? [] : index + 1)),
      removed_units: plan.boxes.reduce((units, box) => units + (stays(box) ? 0 : boxUnits(box)), 0),
      uncased_skus,
    },
  };
}
