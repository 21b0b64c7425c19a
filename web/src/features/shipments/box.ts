import type { BoxData, BoxSize } from "#core/api/records/shipments.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";

export const SIDES = ["length", "width", "height"] as const;
export const MEASURES = [...SIDES, "weight"] as const;
export type BoxMeasure = (typeof MEASURES)[number];
export type BoxUnitField = "dimension_unit" | "weight_unit";

/** Measurements are kept as text, exactly as typed. */
export type BoxSizeInput = Record<BoxMeasure | BoxUnitField, string>;

/** A box as edited on the page. Its number is its position in the list. */
export interface ShipmentBox extends BoxSizeInput {
  /** Identifies the box on the page. The key is never sent to the service. */
  key: string;
  contents: Readonly<Record<string, number>>;
}

export type Boxes = readonly ShipmentBox[];
type WithContents = Pick<ShipmentBox, "contents">;

let lastKeyNumber = 0;
export const newBoxKey = () => `box-${Date.now().toString(36)}-${++lastKeyNumber}`;

/** Check only own properties, because a SKU could have the same name as a built-in one, such as "constructor". */
export const getSkuUnits = ({ contents }: WithContents, sku: string): number =>
  Object.hasOwn(contents, sku) ? contents[sku]! : 0;

export const getPackedEntries = ({ contents }: WithContents) =>
  Object.entries(contents).filter(([, units]) => units > 0);

export const boxUnits = ({ contents }: WithContents): number =>
  sumBy(Object.values(contents), (units) => Number(units) || 0);

export function unitsBySku(boxes: readonly WithContents[]): Map<string, number> {
  const totals = new Map<string, number>();
  for (const box of boxes)
    for (const [sku, units] of getPackedEntries(box)) totals.set(sku, (totals.get(sku) ?? 0) + units);
  return totals;
}

const normalizeMeasure = (measure: string) => toNumberOrNull(measure) ?? measure.trim();

const serializedBoxes = new WeakMap<ShipmentBox, string>();

/** Returns a string that is equal for identical boxes. It's cached, because each box is compared with many others. */
export function serializeBox(box: ShipmentBox): string {
  const cached = serializedBoxes.get(box);
  if (cached !== undefined) return cached;
  const measures = MEASURES.map((measure) => normalizeMeasure(box[measure]));
  const text = JSON.stringify([
    box.dimension_unit,
    box.weight_unit,
    measures,
    getPackedEntries(box).toSorted(),
  ]);
  serializedBoxes.set(box, text);
  return text;
}

export const sameBox = (a: ShipmentBox, b: ShipmentBox): boolean => serializeBox(a) === serializeBox(b);

export const sameBoxList = (a: Boxes, b: Boxes): boolean =>
  a.length === b.length && a.every((box, index) => sameBox(box, b[index]!));

export interface BoxGroup {
  /** The index of the first box in the group. */
  start: number;
  keys: string[];
}

export function groupAlikeBoxes(boxes: Boxes): BoxGroup[] {
  const groups: BoxGroup[] = [];
  boxes.forEach((box, start) => {
    const group = groups.at(-1);
    if (group && sameBox(boxes[group.start]!, box)) group.keys.push(box.key);
    else groups.push({ start, keys: [box.key] });
  });
  return groups;
}

/** Formats sorted box numbers, for example as "box 3" or "boxes 1, 4–6". */
export function formatBoxNumbers(numbers: readonly number[]): string {
  const ranges: number[][] = [];
  for (const number of numbers) {
    const range = ranges.at(-1);
    if (range?.at(-1) === number - 1) range.push(number);
    else ranges.push([number]);
  }
  const formattedRanges = ranges.map((range) =>
    range.length > 1 ? `${range[0]}–${range.at(-1)}` : String(range[0]),
  );
  return `${numbers.length === 1 ? "box" : "boxes"} ${formattedRanges.join(", ")}`;
}

/** Describes a box's size and weight, such as "18×14×12 in · 22.5 lb". */
export function boxSummary(box: BoxSizeInput): string {
  const sides = SIDES.map((side) => box[side].trim());
  const size = sides.every(Boolean)
    ? `${sides.join("×")} ${box.dimension_unit.toLowerCase()}`
    : "size not set";
  const weight = box.weight.trim();
  return `${size} · ${weight ? `${weight} ${box.weight_unit.toLowerCase()}` : "weight not set"}`;
}

/** Replaces a comma, which is always a decimal comma, because sizes and weights never reach 1,000. */
export const toDecimalPoint = (measure: string) => measure.replace(",", ".");

export const toSizeInput = (size: BoxSize | null | undefined): BoxSizeInput => ({
  length: String(size?.length ?? ""),
  width: String(size?.width ?? ""),
  height: String(size?.height ?? ""),
  dimension_unit: size?.dimension_unit ?? "IN",
  weight: String(size?.weight ?? ""),
  weight_unit: size?.weight_unit ?? "LB",
});

export const boxesFromServer = (boxes: readonly BoxData[]): ShipmentBox[] =>
  boxes.map((box) => ({ key: newBoxKey(), ...toSizeInput(box), contents: { ...box.contents } }));

const toValidMeasure = (text: string) => (toNumberOrNull(text) ? text.trim() : null);

export const boxesToWire = (boxes: Boxes): BoxData[] =>
  boxes.map((box) => ({
    length: toValidMeasure(box.length),
    width: toValidMeasure(box.width),
    height: toValidMeasure(box.height),
    dimension_unit: box.dimension_unit,
    weight: toValidMeasure(box.weight),
    weight_unit: box.weight_unit,
    contents: Object.fromEntries(getPackedEntries(box)),
  }));

/** Returns the boxes as the service will store them: half-typed measurements become blank. */
export const toStoredBoxes = (boxes: Boxes): ShipmentBox[] =>
  boxesToWire(boxes).map((size, index) => ({ ...boxes[index]!, ...toSizeInput(size) }));

/** Returns the unit that all boxes share, or null if they differ. */
export const getCommonUnit = (boxes: Boxes, field: BoxUnitField): string | null =>
  boxes.every((box) => box[field] === boxes[0]?.[field]) ? (boxes[0]?.[field] ?? null) : null;
