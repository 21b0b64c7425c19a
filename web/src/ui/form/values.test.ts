/*
 * Checks merges of three versions: the user's values, the values they started from, and newer ones
 * from a colleague. The table covers lists whose entries have ids, and the last test covers
 * objects.
 */
import { expect, test } from "vitest";
import { keepEdits, keepListEdits } from "./values.ts";

const createPart = (sku: string, quantity = 1) => ({ sku, quantity });
const [a, b, c, d] = [createPart("a"), createPart("b"), createPart("c"), createPart("d")];

// Newer entries come first, then the user's additions. In the third row, the ids are a, b, d, c,
// and b drops out because the user removed it, which leaves a, d, c.
test.each([
  ["a new order, if nobody else changed the list", [b, a], [a, b], [a, b], [b, a]],
  ["a colleague's new order", [a, b], [a, b], [b, a], [b, a]],
  ["the entries that each person added and removed", [a, c], [a, b], [a, b, d], [a, d, c]],
  [
    "a new quantity of an entry that both have",
    [createPart("a", 5), b],
    [a, b],
    [a, b, c],
    [createPart("a", 5), b, c],
  ],
  [
    "each person's new quantity",
    [createPart("a", 5), b],
    [a, b],
    [a, createPart("b", 7)],
    [createPart("a", 5), createPart("b", 7)],
  ],
  ["a colleague's removal of an entry", [a, b, c], [a, b], [a], [a, c]],
])("a merged list keeps %s", (_, current, original, next, merged) => {
  expect(keepListEdits(current, original, next, ({ sku }) => sku)).toEqual(merged);
});

// The limit stays 7 $, because mixing both edits would give 7 %. Only `on` is unedited, so it
// becomes true.
test("the later edit of a field wins, and parts that form a single field aren't mixed", () => {
  const isOneField = (part: object) => "unit" in part;
  const original = { name: "Old", tags: ["a"], limit: { amount: 5, unit: "$" }, on: false };
  const theirs = { name: "Theirs", tags: ["b"], limit: { amount: 5, unit: "%" }, on: true };
  const mine = { name: "Mine", tags: ["c"], limit: { amount: 7, unit: "$" }, on: false };
  expect(keepEdits(mine, original, theirs, { isOneField })).toEqual({ ...mine, on: true });
});
