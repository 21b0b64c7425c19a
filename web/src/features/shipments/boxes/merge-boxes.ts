import { keepEdits } from "#ui/form/values.ts";
import { asSent, type Boxes, packedEntries, type ShipmentBox, sameBox } from "../box.ts";
import { holdsAllOf } from "./follow-boxes.ts";

const byKey = (boxes: Boxes) => new Map(boxes.map((box) => [box.key, box]));

/** Groups the boxes that aren't in `base` by the key of the last `base` box before them. */
function addedBehind(boxes: Boxes, base: ReadonlyMap<string, ShipmentBox>) {
  let behind = "";
  return Map.groupBy(boxes, ({ key }) => {
    if (!base.has(key)) return behind;
    behind = key;
    return null;
  });
}

/**
 * Merges two people's changes to one box, such as its weight and its contents. Returns null if they conflict, or if
 * it may be a different box.
 */
function mergeBox(before: ShipmentBox, own: ShipmentBox, saved: ShipmentBox): ShipmentBox | null {
  // Don't merge boxes with different units, because a number typed in one unit would be wrong in the other.
  const areInOneUnit = own.dimension_unit === saved.dimension_unit && own.weight_unit === saved.weight_unit;
  if (!areInOneUnit || !holdsAllOf(saved, before)) return null;
  const merged = keepEdits(own, before, saved);
  if (!sameBox(merged, keepEdits(saved, before, own))) return null;
  return { ...merged, contents: Object.fromEntries(packedEntries(merged)) };
}

/**
 * Merges two people's changes to the boxes in `base`: `own` from this screen and `saved` from the service. Returns
 * null if they conflict.
 */
export function mergeBoxes(base: Boxes, own: Boxes, saved: Boxes): Boxes | null {
  const [known, mine, theirs] = [byKey(base), byKey(own), byKey(saved)];
  const sent = byKey(asSent(own));
  const [myNew, theirNew] = [addedBehind(own, known), addedBehind(saved, known)];
  const newBehind = (key: string) => [...(theirNew.get(key) ?? []), ...(myNew.get(key) ?? [])];

  const boxes = newBehind("");
  for (const before of base) {
    const [their, my] = [theirs.get(before.key), sent.get(before.key)];
    let box: ShipmentBox | null | undefined;
    if (their && sameBox(their, before)) box = mine.get(before.key);
    else if (my && sameBox(my, before)) box = their;
    else box = their && my ? mergeBox(before, my, their) : null;
    if (box === null) return null;
    boxes.push(...(box ? [box] : []), ...newBehind(before.key));
  }
  return boxes;
}

type Items = readonly { seller_sku: string }[];

/**
 * Leaves out products that are no longer in the plan, so that removing a product doesn't count as a change to its
 * boxes.
 */
export const ofItems = (boxes: Boxes, items: Items): ShipmentBox[] =>
  boxes.map((box) => ({
    ...box,
    contents: Object.fromEntries(
      Object.entries(box.contents).filter(([sku]) => items.some(({ seller_sku }) => seller_sku === sku)),
    ),
  }));
