/** Each edit returns a new list, in which unchanged boxes are still the same objects. */

import { ungrouped } from "#ui/controls/typed-number.ts";
import {
  type Boxes,
  type BoxUnit,
  newBoxKey,
  type ShipmentBox,
  type TypedBoxSize,
  typedSize,
  unitsBySku,
  unitsIn,
} from "../box.ts";

const MOST_COPIES = 500;

function changeBoxes(boxes: Boxes, keys: Iterable<string>, change: (box: ShipmentBox) => ShipmentBox): Boxes {
  const chosen = new Set(keys);
  return boxes.map((box) => (chosen.has(box.key) ? change(box) : box));
}

function setBoxUnits(box: ShipmentBox, sku: string, units: number): ShipmentBox {
  const { [sku]: _, ...others } = box.contents;
  return { ...box, contents: units >= 1 ? { ...box.contents, [sku]: Math.trunc(units) } : others };
}

export const setUnitsOnBoxes = (boxes: Boxes, keys: readonly string[], sku: string, units: number) =>
  changeBoxes(boxes, keys, (box) => setBoxUnits(box, sku, units));

/** Puts all unpacked units of a product into one box. */
export function fillRemaining(boxes: Boxes, key: string, sku: string, planned: number): Boxes {
  const missing = planned - (unitsBySku(boxes).get(sku) ?? 0);
  if (missing <= 0) return boxes;
  return changeBoxes(boxes, [key], (box) => setBoxUnits(box, sku, unitsIn(box, sku) + missing));
}

export const setBoxField = (
  boxes: Boxes,
  keys: readonly string[],
  field: keyof TypedBoxSize,
  value: string,
) => changeBoxes(boxes, keys, (box) => ({ ...box, [field]: value }));

/** Only changes the unit. The numbers aren't converted. */
export const setAllUnits = (boxes: Boxes, field: BoxUnit, unit: string): Boxes =>
  boxes.map((box) => (box[field] === unit ? box : { ...box, [field]: unit }));

/** Copies the size and weight of one box to the boxes in `selection`, or to all boxes by default. */
export function applyBoxSize(boxes: Boxes, key: string, selection?: ReadonlySet<string>): Boxes {
  const source = boxes.find((box) => box.key === key);
  if (!source) return boxes;
  return changeBoxes(boxes, selection ?? boxes.map((box) => box.key), (box) =>
    box === source ? box : { ...box, ...typedSize(source) },
  );
}

export function addBoxesLike(boxes: Boxes, key: string, count: number): { boxes: Boxes; added: string[] } {
  const at = boxes.findIndex((box) => box.key === key);
  const source = boxes[at];
  if (!source || !(count >= 1)) return { boxes, added: [] };
  const copies = Array.from({ length: Math.min(Math.trunc(count), MOST_COPIES) }, () => ({
    ...source,
    key: newBoxKey(),
    contents: { ...source.contents },
  }));
  return { boxes: boxes.toSpliced(at + 1, 0, ...copies), added: copies.map((copy) => copy.key) };
}

/**
 * Parses a column of units copied from a spreadsheet, with or without its heading. Returns null for anything else,
 * such as cells side by side. "1.000" is rejected because it could mean a thousand.
 */
export function parsePastedUnits(text: string): number[] | null {
  const lines = text.replaceAll("\r", "").split("\n");
  const rows = lines.slice(0, lines.findLastIndex((line) => line.trim() !== "") + 1);
  const cells = rows.map((line) => ungrouped((rows.length > 1 ? line.split("\t")[0]! : line).trim()));
  if (cells.length > 1 && /\p{L}/u.test(cells[0]!)) cells.shift();
  return cells.every((cell) => /^(\d+(\.0{1,2})?)?$/.test(cell)) ? cells.map(Number) : null;
}

/** Pastes the values into this box and the ones below it. Extra values are dropped. */
export function pasteColumn(boxes: Boxes, key: string, sku: string, values: readonly number[]): Boxes {
  const first = boxes.findIndex((box) => box.key === key);
  if (first < 0) return boxes;
  return boxes.map((box, index) => {
    const units = values[index - first];
    return units === undefined ? box : setBoxUnits(box, sku, units);
  });
}
