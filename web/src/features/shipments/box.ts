import type { BoxSize, WireBox } from "#core/api/records/shipments.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";

export const SIDES = ["length", "width", "height"] as const;
export const MEASURES = [...SIDES, "weight"] as const;
export type BoxMeasure = (typeof MEASURES)[number];
export type BoxUnit = "dimension_unit" | "weight_unit";

/** Measurements are kept as text, exactly as typed. */
export type TypedBoxSize = Record<BoxMeasure | BoxUnit, string>;

/** A box as edited on the page. Its number is its position in the list. */
export interface ShipmentBox extends TypedBoxSize {
  /** Identifies the box on the page. The key is never sent to the service. */
  key: string;
  contents: Readonly<Record<string, number>>;
}

export type Boxes = readonly ShipmentBox[];
type Filled = Pick<ShipmentBox, "contents">;

let keysMade = 0;
export const newBoxKey = () => `box-${Date.now().toString(36)}-${++keysMade}`;

/** Check only own properties, because a SKU could have the same name as a built-in one, such as "constructor". */
export const unitsIn = ({ contents }: Filled, sku: string): number =>
  Object.hasOwn(contents, sku) ? contents[sku]! : 0;

export const packedEntries = ({ contents }: Filled) =>
  Object.entries(contents).filter(([, units]) => units > 0);

export const boxUnits = ({ contents }: Filled): number =>
  sumOf(Object.values(contents), (units) => Number(units) || 0);

export function unitsBySku(boxes: readonly Filled[]): Map<string, number> {
  const totals = new Map<string, number>();
  for (const box of boxes)
    for (const [sku, units] of packedEntries(box)) totals.set(sku, (totals.get(sku) ?? 0) + units);
  return totals;
}

const normalized = (measure: string) => toNumberOrNull(measure) ?? measure.trim();

const texts = new WeakMap<ShipmentBox, string>();

/** Returns a string that is equal for identical boxes. It's cached, because each box is compared with many others. */
export function boxText(box: ShipmentBox): string {
  const known = texts.get(box);
  if (known !== undefined) return known;
  const measures = MEASURES.map((measure) => normalized(box[measure]));
  const text = JSON.stringify([box.dimension_unit, box.weight_unit, measures, packedEntries(box).toSorted()]);
  texts.set(box, text);
  return text;
}

export const sameBox = (a: ShipmentBox, b: ShipmentBox): boolean => boxText(a) === boxText(b);

export const sameBoxList = (a: Boxes, b: Boxes): boolean =>
  a.length === b.length && a.every((box, index) => sameBox(box, b[index]!));

export interface BoxRun {
  /** The index of the first box in the run. */
  start: number;
  keys: string[];
}

export function groupAlikeBoxes(boxes: Boxes): BoxRun[] {
  const runs: BoxRun[] = [];
  boxes.forEach((box, start) => {
    const run = runs.at(-1);
    if (run && sameBox(boxes[run.start]!, box)) run.keys.push(box.key);
    else runs.push({ start, keys: [box.key] });
  });
  return runs;
}

/** Formats sorted box numbers, for example as "box 3" or "boxes 1, 4–6". */
export function boxPlaces(numbers: readonly number[]): string {
  const runs: number[][] = [];
  for (const number of numbers) {
    const run = runs.at(-1);
    if (run?.at(-1) === number - 1) run.push(number);
    else runs.push([number]);
  }
  const written = runs.map((run) => (run.length > 1 ? `${run[0]}–${run.at(-1)}` : String(run[0])));
  return `${numbers.length === 1 ? "box" : "boxes"} ${written.join(", ")}`;
}

/** Describes a box's size and weight, such as "18×14×12 in · 22.5 lb". */
export function boxSummary(box: TypedBoxSize): string {
  const sides = SIDES.map((side) => box[side].trim());
  const size = sides.every(Boolean)
    ? `${sides.join("×")} ${box.dimension_unit.toLowerCase()}`
    : "size not set";
  const weight = box.weight.trim();
  return `${size} · ${weight ? `${weight} ${box.weight_unit.toLowerCase()}` : "weight not set"}`;
}

export const typedSize = (size: BoxSize | null | undefined): TypedBoxSize => ({
  length: String(size?.length ?? ""),
  width: String(size?.width ?? ""),
  height: String(size?.height ?? ""),
  dimension_unit: size?.dimension_unit ?? "IN",
  weight: String(size?.weight ?? ""),
  weight_unit: size?.weight_unit ?? "LB",
});

export const boxesFromServer = (boxes: readonly WireBox[]): ShipmentBox[] =>
  boxes.map((box) => ({ key: newBoxKey(), ...typedSize(box), contents: { ...box.contents } }));

const sentMeasure = (text: string) => (toNumberOrNull(text) ? text.trim() : null);

export const boxesToWire = (boxes: Boxes): WireBox[] =>
  boxes.map((box) => ({
    length: sentMeasure(box.length),
    width: sentMeasure(box.width),
    height: sentMeasure(box.height),
    dimension_unit: box.dimension_unit,
    weight: sentMeasure(box.weight),
    weight_unit: box.weight_unit,
    contents: Object.fromEntries(packedEntries(box)),
  }));

/** Returns the boxes as the service will store them: half-typed measurements become blank. */
export const asSent = (boxes: Boxes): ShipmentBox[] =>
  boxesToWire(boxes).map((size, place) => ({ ...boxes[place]!, ...typedSize(size) }));

/** Returns the unit that all boxes share, or null if they differ. */
export const sharedUnit = (boxes: Boxes, field: BoxUnit): string | null =>
  boxes.every((box) => box[field] === boxes[0]?.[field]) ? (boxes[0]?.[field] ?? null) : null;
