import { expect, test } from "vitest";
import { keepEdits, keepListEdits } from "./values.ts";

const part = (sku: string, quantity = 1) => ({ sku, quantity });
const [a, b, c, d] = [part("a"), part("b"), part("c"), part("d")];

test.each([
  ["a new order, if nobody else changed the list", [b, a], [a, b], [a, b], [b, a]],
  ["a colleague's new order", [a, b], [a, b], [b, a], [b, a]],
  ["the entries that each person added and removed", [a, c], [a, b], [a, b, d], [a, d, c]],
  ["a new quantity of an entry that both have", [part("a", 5), b], [a, b], [a, b, c], [part("a", 5), b, c]],
  ["each person's new quantity", [part("a", 5), b], [a, b], [a, part("b", 7)], [part("a", 5), part("b", 7)]],
  ["a colleague's removal of an entry", [a, b, c], [a, b], [a], [a, c]],
])("a merged list keeps %s", (_, current, before, next, merged) => {
  expect(keepListEdits(current, before, next, ({ sku }) => sku)).toEqual(merged);
});

test("the later edit of a field wins, and parts that form a single field aren't mixed", () => {
  const isOneField = (part: object) => "unit" in part;
  const before = { name: "Old", tags: ["a"], limit: { amount: 5, unit: "$" }, on: false };
  const theirs = { name: "Theirs", tags: ["b"], limit: { amount: 5, unit: "%" }, on: true };
  const mine = { name: "Mine", tags: ["c"], limit: { amount: 7, unit: "$" }, on: false };
  expect(keepEdits(mine, before, theirs, { isOneField })).toEqual({ ...mine, on: true });
});
