import { expect, test } from "vitest";
import { costRoom } from "./cautions.ts";

test.each([
  ["15.50", { fits: false, text: "$1.50 over max cost" }],
  [14, { fits: true, text: "$0.00 of room under max cost" }],
  [null, null],
])("compares a cost of %s with a Max cost of 14", (cost, room) => {
  expect(costRoom("14.00", cost)).toEqual(room);
});
