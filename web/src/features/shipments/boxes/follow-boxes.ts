import type { WireBox } from "#core/api/records/shipments.ts";
import { type Boxes, boxesFromServer, boxText, type ShipmentBox, sameBoxList, unitsIn } from "../box.ts";

/** Whether `box` could be a later version of `before`: products may have been added, but none changed or removed. */
export const holdsAllOf = (box: ShipmentBox, before: ShipmentBox) =>
  Object.keys(before.contents).every((sku) => unitsIn(box, sku) === unitsIn(before, sku));

/**
 * Gives the service's boxes the keys of the matching `known` boxes. It looks for the match with the fewest changed,
 * removed and added boxes. A copy of the box above counts as a smaller change, because that's how users usually add
 * boxes.
 */
export function followBoxes(known: Boxes, saved: readonly WireBox[]): ShipmentBox[] {
  const boxes = boxesFromServer(saved);
  // The usual case: the service returns the boxes that were just saved.
  if (sameBoxList(known, boxes)) return boxes.map((box, place) => ({ ...box, key: known[place]!.key }));

  const [before, now] = [known.map(boxText), boxes.map(boxText)];
  const adding = now.map((text, at) => (text === now[at - 1] ? 1 : 2));
  const changing = (from: number, at: number) =>
    before[from] === now[at] ? 0 : holdsAllOf(boxes[at]!, known[from]!) ? 1 : 2;

  /** `costs[from][at]` is the cost of turning `before.slice(from)` into `now.slice(at)`. */
  const costs = [now.map((_, at) => now.length - at).concat(0)];
  for (let from = before.length - 1; from >= 0; from--) {
    const next = costs[0]!;
    const row = next.map(() => before.length - from);
    for (let at = now.length - 1; at >= 0; at--)
      row[at] = Math.min(next[at + 1]! + changing(from, at), next[at]! + 1, row[at + 1]! + adding[at]!);
    costs.unshift(row);
  }

  let from = 0;
  return boxes.map((box, at) => {
    const cost = () => costs[from]![at]!;
    const isKept = () => from < known.length && cost() === costs[from + 1]![at + 1]! + changing(from, at);
    while (from < known.length && !isKept() && cost() === costs[from + 1]![at]! + 1) from++;
    return isKept() ? { ...box, key: known[from++]!.key } : box;
  });
}
