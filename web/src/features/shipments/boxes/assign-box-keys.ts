import type { BoxData } from "#core/api/records/shipments.ts";
import {
  type Boxes,
  boxesFromServer,
  getSkuUnits,
  type ShipmentBox,
  sameBox,
  sameBoxList,
  serializeBox,
} from "../box.ts";

/** Whether `box` could be a later version of `previous`: products may have been added, but none changed or removed. */
export const includesContentsOf = (box: ShipmentBox, previous: ShipmentBox) =>
  Object.keys(previous.contents).every((sku) => getSkuUnits(box, sku) === getSkuUnits(previous, sku));

function getChangeCost(knownBox: ShipmentBox, box: ShipmentBox, isSame = sameBox(knownBox, box)): number {
  if (isSame) return 0;
  return includesContentsOf(box, knownBox) ? 1 : 2;
}

/**
 * Returns a table in which `costs[knownIndex][index]` is the cost of turning `knownBoxes.slice(knownIndex)` into
 * `boxes.slice(index)`.
 */
function calculateCosts(knownBoxes: Boxes, boxes: Boxes): number[][] {
  // Users usually add boxes by copying the one above.
  const addCosts = boxes.map((box, index) => (index > 0 && sameBox(box, boxes[index - 1]!) ? 1 : 2));
  // Serialize each box only once, because a plan can have thousands of them.
  const texts = boxes.map(serializeBox);
  // After the last known box, all remaining boxes are new.
  const costs = [boxes.map((_, index) => boxes.length - index).concat(0)];
  for (let knownIndex = knownBoxes.length - 1; knownIndex >= 0; knownIndex--) {
    const knownBox = knownBoxes[knownIndex]!;
    const knownText = serializeBox(knownBox);
    const nextRow = costs[0]!;
    // The last cost is for removing all remaining known boxes. The loop below replaces the others.
    const row = nextRow.map(() => knownBoxes.length - knownIndex);
    for (let index = boxes.length - 1; index >= 0; index--) {
      const isSame = texts[index] === knownText;
      const costIfChanged = nextRow[index + 1]! + getChangeCost(knownBox, boxes[index]!, isSame);
      const costIfRemoved = nextRow[index]! + 1;
      const costIfAdded = row[index + 1]! + addCosts[index]!;
      row[index] = Math.min(costIfChanged, costIfRemoved, costIfAdded);
    }
    costs.unshift(row);
  }
  return costs;
}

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

  const costs = calculateCosts(knownBoxes, boxes);
  const boxesWithKeys: ShipmentBox[] = [];
  let knownIndex = 0;
  while (boxesWithKeys.length < boxes.length) {
    const index = boxesWithKeys.length;
    const box = boxes[index]!;
    const knownBox = knownBoxes[knownIndex];
    if (!knownBox) {
      boxesWithKeys.push(box);
      continue;
    }
    const cost = costs[knownIndex]![index]!;
    const nextCosts = costs[knownIndex + 1]!;
    const isMatch = cost === nextCosts[index + 1]! + getChangeCost(knownBox, box);
    const wasKnownBoxRemoved = cost === nextCosts[index]! + 1;
    if (isMatch) {
      boxesWithKeys.push({ ...box, key: knownBox.key });
      knownIndex++;
    } else if (wasKnownBoxRemoved) knownIndex++;
    else boxesWithKeys.push(box);
  }
  return boxesWithKeys;
}
