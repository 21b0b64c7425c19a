/** Each edit returns a new list, in which unchanged boxes are still the same objects. */

import { removeThousandsCommas } from "#ui/controls/typed-number.ts";
import {
  type Boxes,
  type BoxSizeInput,
  type BoxUnitField,
  getSkuUnits,
  newBoxKey,
  type ShipmentBox,
  toSizeInput,
  unitsBySku,
} from "../box.ts";

const MAX_COPIES = 500;

function changeBoxes(boxes: Boxes, keys: Iterable<string>, change: (box: ShipmentBox) => ShipmentBox): Boxes {
  const selectedKeys = new Set(keys);
  return boxes.map((box) => (selectedKeys.has(box.key) ? change(box) : box));
}

function setBoxUnits(box: ShipmentBox, sku: string, units: number): ShipmentBox {
  const { [sku]: _, ...otherContents } = box.contents;
  return { ...box, contents: units >= 1 ? { ...box.contents, [sku]: Math.trunc(units) } : otherContents };
}

export const setUnitsOnBoxes = (boxes: Boxes, keys: readonly string[], sku: string, units: number) =>
  changeBoxes(boxes, keys, (box) => setBoxUnits(box, sku, units));

/** Puts all unpacked units of a product into one box. */
export function fillRemaining(boxes: Boxes, key: string, sku: string, plannedUnits: number): Boxes {
  const missingUnits = plannedUnits - (unitsBySku(boxes).get(sku) ?? 0);
  if (missingUnits <= 0) return boxes;
  return changeBoxes(boxes, [key], (box) => setBoxUnits(box, sku, getSkuUnits(box, sku) + missingUnits));
}

export const setBoxField = (
  boxes: Boxes,
  keys: readonly string[],
  field: keyof BoxSizeInput,
  value: string,
) => changeBoxes(boxes, keys, (box) => ({ ...box, [field]: value }));

/** Only changes the unit. The numbers aren't converted. */
export const setAllUnits = (boxes: Boxes, field: BoxUnitField, unit: string): Boxes =>
  boxes.map((box) => (box[field] === unit ? box : { ...box, [field]: unit }));

/** Copies the size and weight of one box to the boxes in `selection`, or to all boxes by default. */
export function applyBoxSize(boxes: Boxes, key: string, selection?: ReadonlySet<string>): Boxes {
  const source = boxes.find((box) => box.key === key);
  if (!source) return boxes;
  return changeBoxes(boxes, selection ?? boxes.map((box) => box.key), (box) =>
    box === source ? box : { ...box, ...toSizeInput(source) },
  );
}

export function addBoxesLike(
  boxes: Boxes,
  key: string,
  count: number,
): { boxes: Boxes; addedKeys: string[] } {
  const index = boxes.findIndex((box) => box.key === key);
  const source = boxes[index];
  if (!source || !(count >= 1)) return { boxes, addedKeys: [] };
  const copies = Array.from({ length: Math.min(Math.trunc(count), MAX_COPIES) }, () => ({
    ...source,
    key: newBoxKey(),
    contents: { ...source.contents },
  }));
  return { boxes: boxes.toSpliced(index + 1, 0, ...copies), addedKeys: copies.map((copy) => copy.key) };
}

/** A whole number such as "12" or "12.00", or nothing. */
const UNITS_CELL = /^(\d+(\.0{1,2})?)?$/;

/**
 * Parses a column of units copied from a spreadsheet, with or without its heading. Returns null for anything else,
 * such as cells side by side. "1.000" is rejected because it could mean a thousand.
 */
export function parsePastedUnits(text: string): number[] | null {
  const lines = text.replaceAll("\r", "").split("\n");
  const lastFilledIndex = lines.findLastIndex((line) => line.trim() !== "");
  const rows = lines.slice(0, lastFilledIndex + 1);
  const hasSeveralRows = rows.length > 1;
  // Only the first column counts. A single row isn't split, so that cells side by side are refused.
  const firstColumn = hasSeveralRows ? rows.map((row) => row.split("\t")[0]!) : rows;
  const cells = firstColumn.map((cell) => removeThousandsCommas(cell.trim()));
  const hasHeading = hasSeveralRows && /\p{L}/u.test(cells[0]!);
  const unitCells = hasHeading ? cells.slice(1) : cells;
  return unitCells.every((cell) => UNITS_CELL.test(cell)) ? unitCells.map(Number) : null;
}

/** Pastes the values into this box and the ones below it. Extra values are dropped. */
export function pasteColumn(boxes: Boxes, key: string, sku: string, values: readonly number[]): Boxes {
  const startIndex = boxes.findIndex((box) => box.key === key);
  if (startIndex < 0) return boxes;
  return boxes.map((box, index) => {
    const units = values[index - startIndex];
    return units === undefined ? box : setBoxUnits(box, sku, units);
  });
}
