import { keepEdits } from "#ui/form/values.ts";
import { type Boxes, getPackedEntries, type ShipmentBox, sameBox, toStoredBoxes } from "../box.ts";
import { includesContentsOf } from "./assign-box-keys.ts";

const mapByKey = (boxes: Boxes) => new Map(boxes.map((box) => [box.key, box]));

/** Stands for the start of the list, where no `base` box comes before an added one. */
const LIST_START = "";

/** Groups the boxes that aren't in `base` by the key of the last `base` box before them. */
function groupAddedBoxes(boxes: Boxes, base: ReadonlyMap<string, ShipmentBox>) {
  let previousKey = LIST_START;
  return Map.groupBy(boxes, ({ key }) => {
    if (!base.has(key)) return previousKey;
    previousKey = key;
    return null;
  });
}

/**
 * Merges two people's changes to one box, such as its weight and its contents. Returns null if they conflict, or if
 * it may be a different box.
 */
function mergeBox(baseBox: ShipmentBox, localBox: ShipmentBox, serverBox: ShipmentBox): ShipmentBox | null {
  // Don't merge boxes with different units, because a number typed in one unit would be wrong in the other.
  const haveSameUnits =
    localBox.dimension_unit === serverBox.dimension_unit && localBox.weight_unit === serverBox.weight_unit;
  if (!haveSameUnits || !includesContentsOf(serverBox, baseBox)) return null;
  const merged = keepEdits(localBox, baseBox, serverBox);
  // If both people changed the same field, the result depends on whose changes are applied last.
  const mergedInReverse = keepEdits(serverBox, baseBox, localBox);
  if (!sameBox(merged, mergedInReverse)) return null;
  return { ...merged, contents: Object.fromEntries(getPackedEntries(merged)) };
}

/**
 * Returns a box with both people's changes. Returns undefined if one of them removed it, and null if the changes
 * conflict.
 */
function resolveBox(
  baseBox: ShipmentBox,
  localBox: ShipmentBox | undefined,
  serverBox: ShipmentBox | undefined,
): ShipmentBox | null | undefined {
  const isUnchangedOnServer = serverBox && sameBox(serverBox, baseBox);
  if (isUnchangedOnServer) return localBox;
  const localBoxAsStored = localBox && toStoredBoxes([localBox])[0];
  const isUnchangedLocally = localBoxAsStored && sameBox(localBoxAsStored, baseBox);
  if (isUnchangedLocally) return serverBox;
  return serverBox && localBoxAsStored ? mergeBox(baseBox, localBoxAsStored, serverBox) : null;
}

/**
 * Merges two people's changes to the boxes in `base`: `localBoxes` from this screen and `serverBoxes` from the service.
 * Returns null if they conflict.
 */
export function mergeBoxes(base: Boxes, localBoxes: Boxes, serverBoxes: Boxes): Boxes | null {
  const baseByKey = mapByKey(base);
  const localByKey = mapByKey(localBoxes);
  const serverByKey = mapByKey(serverBoxes);
  const addedLocally = groupAddedBoxes(localBoxes, baseByKey);
  const addedOnServer = groupAddedBoxes(serverBoxes, baseByKey);
  const getAddedAfter = (key: string) => [
    ...(addedOnServer.get(key) ?? []),
    ...(addedLocally.get(key) ?? []),
  ];

  const boxes = getAddedAfter(LIST_START);
  for (const baseBox of base) {
    const { key } = baseBox;
    const box = resolveBox(baseBox, localByKey.get(key), serverByKey.get(key));
    if (box === null) return null;
    if (box) boxes.push(box);
    boxes.push(...getAddedAfter(key));
  }
  return boxes;
}

type Items = readonly { seller_sku: string }[];

/**
 * Leaves out products that are no longer in the plan, so that removing a product doesn't count as a change to its
 * boxes.
 */
export const keepPlannedProducts = (boxes: Boxes, items: Items): ShipmentBox[] =>
  boxes.map((box) => ({
    ...box,
    contents: Object.fromEntries(
      Object.entries(box.contents).filter(([sku]) => items.some(({ seller_sku }) => seller_sku === sku)),
    ),
  }));
