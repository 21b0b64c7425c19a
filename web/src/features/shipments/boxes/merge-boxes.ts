import type { WireBox } from "#core/api/records/shipments.ts";
import { asSent, type Boxes, type ShipmentBox, sameBox } from "../box.ts";

const byKey = (boxes: Boxes) => new Map(boxes.map((box) => [box.key, box]));

/** The boxes that aren't in `base`, by the key of the one of `base` that they stand behind. */
function addedBehind(boxes: Boxes, base: ReadonlyMap<string, ShipmentBox>) {
  let behind = "";
  return Map.groupBy(boxes, ({ key }) => {
    if (!base.has(key)) return behind;
    behind = key;
    return null;
  });
}

/**
 * What two people made of the boxes in `base`: `own` on this screen and `saved` at the service. Each box is one
 * person's as a whole. Null where both have changed or removed the same one.
 */
export function mergeBoxes(base: Boxes, own: Boxes, saved: Boxes): Boxes | null {
  const [known, mine, theirs] = [byKey(base), byKey(own), byKey(saved)];
  const sent = byKey(asSent(own));
  const [myNew, theirNew] = [addedBehind(own, known), addedBehind(saved, known)];
  const newBehind = (key: string) => [...(theirNew.get(key) ?? []), ...(myNew.get(key) ?? [])];

  const boxes = newBehind("");
  for (const before of base) {
    const isChangedIn = (list: ReadonlyMap<string, ShipmentBox>) => {
      const box = list.get(before.key);
      return !box || !sameBox(box, before);
    };
    const isTheirs = isChangedIn(theirs);
    if (isTheirs && isChangedIn(sent)) return null;
    const box = (isTheirs ? theirs : mine).get(before.key);
    boxes.push(...(box ? [box] : []), ...newBehind(before.key));
  }
  return boxes;
}

type Items = readonly { seller_sku: string }[];

/** Without the units of products that left the plan: a box that only lost those was changed by nobody. */
export const ofItems = <Box extends Pick<WireBox, "contents">>(boxes: readonly Box[], items: Items): Box[] =>
  boxes.map((box) => ({
    ...box,
    contents: Object.fromEntries(
      Object.entries(box.contents).filter(([sku]) => items.some(({ seller_sku }) => seller_sku === sku)),
    ),
  }));
