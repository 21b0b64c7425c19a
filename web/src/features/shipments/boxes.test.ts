/*
 * Tests the functions that check, paste into, copy, send and group boxes, mostly through tables of
 * inputs and expected results. Most tests start from the same valid box and change only the fields
 * that matter to them. Expected texts are compared word for word, so a changed message has to be
 * changed here too.
 */
import { expect, test } from "vitest";
import {
  boxesToWire,
  formatBoxNumbers,
  groupAlikeBoxes,
  newBoxKey,
  type ShipmentBox,
  toSizeInput,
} from "./box.ts";
import { checkBox } from "./box-checks.ts";
import { addBoxesLike, parsePastedUnits, pasteColumn } from "./boxes/box-edits.ts";
import { createGridRows, rowLabel } from "./pack/grid-rows.ts";

/**
 * The default box passes every check. It holds two units, so excess size or weight is an error
 * unless a test sets `contents` to a single unit.
 */
const createBox = (changes: Partial<ShipmentBox> = {}): ShipmentBox => ({
  key: newBoxKey(),
  ...toSizeInput({ length: 12, width: 10, height: 10, weight: 5 }),
  contents: { A: 2 },
  ...changes,
});
const ONE = { A: 1 };

// The first two rows also test what is left out: an empty box doesn't report its blank weight, and
// a length of 99 isn't reported while other measures are missing.
test.each<[Partial<ShipmentBox>, string[]]>([
  [{ contents: {}, weight: "" }, ["Empty: put units in it or remove it"]],
  [{ width: "0", weight: "5lb", length: "99" }, ["Enter its width, weight"]],
  [
    { contents: { A: 600_000 }, height: " " },
    ["A: 600,000 units is over 500,000, the most one product can have in a box", "Enter its height"],
  ],
  [
    { length: "26", weight: "51" },
    [
      "A side is over 25 in: use a smaller box",
      "Over 50 lb: only a box with one oversize unit may be heavier",
    ],
  ],
  [
    { length: "26", weight: "51", contents: ONE },
    ["A side is over 25 in: allowed for one oversize unit", "Over 50 lb: add a “Team lift” label"],
  ],
  [{ weight: "46", weight_unit: "KG", contents: ONE }, ["Over 22.68 kg: add a “Mech lift” label"]],
  [{ length: "63.5", dimension_unit: "CM", weight: "22.68", weight_unit: "KG" }, []],
])("checks a box against Amazon's limits: %j", (changes, messages) => {
  expect(checkBox(createBox(changes)).map(({ message }) => message)).toEqual(messages);
});

// A blank line between numbers counts as 0, so later numbers stay level with their boxes, but
// blank lines at the end are dropped. Text is accepted as a heading in the first line only. One
// unreadable line rejects the whole paste.
test.each([
  ["12\r\n1,200\r\n\r\n\r\n", [12, 1200]],
  ["3\tx\n\n4", [3, 0, 4]],
  ["Units\n2.0\n3\n4.00", [2, 3, 4]],
  ["2.0", [2]],
  ["5\t7", null],
  ["12\n1.5", null],
  ["12\nabc", null],
  ["1.000\n2", null],
])("reads pasted units from %j", (text, column) => {
  expect(parsePastedUnits(text)).toEqual(column);
});

test("pastes a column from its box down to the last one", () => {
  const boxes = [createBox(), createBox(), createBox()];
  // The paste starts at the second box. The 0 removes the product from the third box, and the 7 is
  // dropped because no box is left for it.
  expect(pasteColumn(boxes, boxes[1]!.key, "A", [5, 0, 7]).map(({ contents }) => contents)).toEqual([
    { A: 2 },
    { A: 5 },
    {},
  ]);
});

test.each([
  [[3], "box 3"],
  [[1, 4, 5, 6], "boxes 1, 4–6"],
])("writes the box numbers %j as %s", (numbers, words) => {
  expect(formatBoxNumbers(numbers)).toBe(words);
});

test.each([
  [2.7, 2],
  [1000, 500],
  [Number.NaN, 0],
])("asking for %d copies adds %d boxes", (count, added) => {
  const source = createBox();
  expect(addBoxesLike([source], source.key, count).boxes).toHaveLength(1 + added);
});

// "0." reads as zero, which is no valid measure, so it becomes null just like "18in".
test("sends null for invalid measures", () => {
  expect(
    boxesToWire([createBox({ length: "0.", width: "18in", weight: " 7 ", contents: { A: 0, B: 1 } })]),
  ).toEqual([
    {
      length: null,
      width: null,
      height: "10",
      dimension_unit: "IN",
      weight: "7",
      weight_unit: "LB",
      contents: { B: 1 },
    },
  ]);
});

test.each<[string, { expanded?: number[]; held?: number[] }, string]>([
  ["shows identical boxes as one row", {}, "boxes 1–4, box 5"],
  ["shows each box of an expanded group", { expanded: [0], held: [1] }, "box 1, box 2, box 3, box 4, box 5"],
  ["doesn't group the focused box with others", { held: [2] }, "boxes 1–2, box 3, box 4, box 5"],
  ["keeps the focused group as one row", { expanded: [0], held: [2, 3] }, "box 1, box 2, boxes 3–4, box 5"],
])("%s", (_, { expanded = [], held = [] }, labels) => {
  // The first four boxes are alike although they are written differently: "12.00" equals "12", and
  // a product with 0 units is ignored. Only the fifth, with another weight, starts a new group.
  const boxes = [
    createBox(),
    createBox({ length: "12.00" }),
    createBox({ contents: { A: 2, B: 0 } }),
    createBox(),
    createBox({ weight: "6" }),
  ];
  const getKeys = (places: number[]) => new Set(places.map((place) => boxes[place]!.key));
  const rows = createGridRows(groupAlikeBoxes(boxes), {
    isEnabled: true,
    expanded: getKeys(expanded),
    activeKeys: getKeys(held),
  });
  expect(rows.map(rowLabel).join(", ")).toBe(labels);
});
