import type { BoxData } from "#core/api/records/shipments.ts";
import {
  type Boxes,
  boxesFromServer,
  getSkuUnits,
  type ShipmentBox,
  sameBoxList,
  serializeBox,
} from "../box.ts";

/** Whether `box` could be a later version of `previous`: products may have been added, but none changed or removed. */
export const includesContentsOf = (box: ShipmentBox, previous: ShipmentBox) =>
  Object.keys(previous.contents).every((sku) => getSkuUnits(box, sku) === getSkuUnits(previous, sku));

/**
 * Gives the service's boxes the keys of the matching boxes in `knownBoxes`. It looks for the match with the fewest
 * changed, removed and added boxes. A copy of the box above counts as a smaller change, because that's how users
 * usually add boxes.
 */
export function assignBoxKeys(knownBoxes: Boxes, serverBoxes: readonly BoxData[]): ShipmentBox[] {
  const boxes = boxesFromServer(serverBoxes);
  // The usual case: the service returns the boxes that were just saved.
  if (sameBoxList(knownBoxes, boxes))
    return boxes.map((box, index) => ({ ...box, key: knownBoxes[index]!.key }));

  const [previous, current] = [knownBoxes.map(serializeBox), boxes.map(serializeBox)];
  const addCosts = current.map((text, at) => (text === current[at - 1] ? 1 : 2));
  const getChangeCost = (from: number, at: number) =>
    previous[from] === current[at] ? 0 : includesContentsOf(boxes[at]!, knownBoxes[from]!) ? 1 : 2;

  /** `costs[from][at]` is the cost of turning `previous.slice(from)` into `current.slice(at)`. */
  const costs = [current.map((_, at) => current.length - at).concat(0)];
  for (let from = previous.length - 1; from >= 0; from--) {
    const nextRow = costs[0]!;
    const row = nextRow.map(() => previous.length - from);
    for (let at = current.length - 1; at >= 0; at--)
      row[at] = Math.min(
        nextRow[at + 1]! + getChangeCost(from, at),
        nextRow[at]! + 1,
        row[at + 1]! + addCosts[at]!,
      );
    costs.unshift(row);
  }

  let from = 0;
  return boxes.map((box, at) => {
    const getCost = () => costs[from]![at]!;
    const isMatch = () =>
      from < knownBoxes.length && getCost() === costs[from + 1]![at + 1]! + getChangeCost(from, at);
    while (from < knownBoxes.length && !isMatch() && getCost() === costs[from + 1]![at]! + 1) from++;
    return isMatch() ? { ...box, key: knownBoxes[from++]!.key } : box;
  });
}
